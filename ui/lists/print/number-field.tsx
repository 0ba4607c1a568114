/*
 * Shows a labelled number input that keeps the raw text during typing and the caller's value
 * otherwise. Each keystroke is reported at once as a number, even outside least and most.
 */
import { useState } from "react";

interface NumberFieldProps {
  label: string;
  value: number;
  least: number;
  most: number;
  ids: readonly [field: string, input: string];
  onChange(value: number): void;
}

/** Keeps what is being typed: on the way to 12 one passes 1, which is no size yet. */
export function NumberField({
  label,
  value,
  least,
  most,
  ids: [fieldId, inputId],
  onChange,
}: NumberFieldProps) {
  // Undefined means that nothing is being typed; an empty string is typed text and keeps the field
  // empty.
  const [typed, setTyped] = useState<string>();
  return (
    <label className="field" data-field-id1988={fieldId}>
      <span className="quiet">{label}</span>
      <input
        type="number"
        min={least}
        max={most}
        data-field-id1988={inputId}
        value={typed ?? value}
        onChange={({ currentTarget }) => {
          setTyped(currentTarget.value);
          onChange(Number(currentTarget.value));
        }}
        onBlur={() => setTyped(undefined)}
      />
    </label>
  );
}
