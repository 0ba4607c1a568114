import { useState } from "react";

interface ListInputProps {
  id?: string;
  values: readonly string[];
  label: string;
  onChange: (values: string[]) => void;
}

/** One line of text for a list of names, with semicolons between them. */
export function ListInput({ id, values, label, onChange }: ListInputProps) {
  const [text, setText] = useState(() => joinEntries(values));
  const [known, setKnown] = useState(values);
  if (!sameEntries(known, values)) {
    setKnown(values);
    // What is being typed stays as it is, with a semicolon at its end too.
    if (!sameEntries(splitEntries(text), values)) setText(joinEntries(values));
  }
  return (
    <input
      data-field-id1988="3903"
      id={id}
      aria-label={label}
      value={text}
      onChange={(event) => {
        setText(event.currentTarget.value);
        onChange(splitEntries(event.currentTarget.value));
      }}
    />
  );
}

export function splitEntries(text: string): string[] {
  return text
    .split(/[;\n]/)
    .map((entry) => entry.trim())
    .filter((entry) => entry !== "");
}

function joinEntries(entries: readonly string[]): string {
  return entries.join("; ");
}

function sameEntries(first: readonly string[], second: readonly string[]): boolean {
  return JSON.stringify(first) === JSON.stringify(second);
}
