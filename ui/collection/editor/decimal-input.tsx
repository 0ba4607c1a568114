import { type ComponentProps, useState } from "react";
import { useRoot } from "../../shell/root/context";

interface DecimalInputProps extends Omit<ComponentProps<"input">, "value" | "onChange"> {
  value: number | null;
  onNumber: (value: number | null) => void;
}

/**
 * A number that may have a fraction, after a comma or a point. An input of the browser's own would drop the comma where
 * the system's language has none, and 9,53 became 953.
 */
export function DecimalInput({ value, onNumber, ...input }: DecimalInputProps) {
  const { locale } = useRoot();
  const [text, setText] = useState("");
  const isTyped = readDecimal(text) === value;
  return (
    <input
      {...input}
      inputMode="decimal"
      aria-invalid={isTyped && value === null && text !== ""}
      value={isTyped ? text : (value?.toLocaleString(locale(), { useGrouping: false }) ?? "")}
      onChange={({ currentTarget }) => {
        // Who also writes the unit means the number.
        const typed = currentTarget.value.replace(/[^\d.,]/g, "");
        setText(typed);
        onNumber(readDecimal(typed));
      }}
    />
  );
}

function readDecimal(text: string): number | null {
  const digits = text.replace(",", ".");
  return /^\d+(?:\.\d*)?$/.test(digits) ? Number(digits) : null;
}
