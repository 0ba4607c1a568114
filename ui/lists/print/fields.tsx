/** The fields of the print template. */
import { useState } from "react";

/** The field numbers of a label and of its control. */
type FieldIds = readonly [field: string, input: string];

/**
 * least and most become the input's min and max, which don't stop anyone from typing, so onChange
 * can be given a number outside the range.
 */
interface NumberFieldProps {
  label: string;
  value: number;
  least: number;
  most: number;
  ids: FieldIds;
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
  // While this is undefined the field shows value; any string goes before it, even an empty one.
  // Losing the focus clears it, and so does the wheel, by taking the focus away.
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
          // An emptied field stays empty on the screen but reports 0, since Number("") is 0.
          onChange(Number(currentTarget.value));
        }}
        onBlur={() => setTyped(undefined)}
        // Turning the wheel is meant to scroll the page.
        onWheel={({ currentTarget }) => currentTarget.blur()}
      />
    </label>
  );
}

/**
 * Value ties the options to what onChange gets. The cast of the select's plain string holds
 * because its entries are made from these options alone.
 */
interface ChoiceFieldProps<Value extends string> {
  label: string;
  value: Value;
  options: readonly (readonly [value: Value, label: string])[];
  ids: FieldIds;
  onChange(value: Value): void;
}

export function ChoiceField<Value extends string>(props: ChoiceFieldProps<Value>) {
  const { label, value, options, ids, onChange } = props;
  return (
    <label className="field" data-field-id1988={ids[0]}>
      <span className="quiet">{label}</span>
      <select
        aria-label={label}
        data-field-id1988={ids[1]}
        value={value}
        onChange={({ currentTarget }) => onChange(currentTarget.value as Value)}
      >
        {options.map(([option, text]) => (
          <option key={option} value={option}>
            {text}
          </option>
        ))}
      </select>
    </label>
  );
}

interface SwitchFieldProps {
  label: string;
  on: boolean;
  disabled?: boolean;
  ids: FieldIds;
  /**
   * Tells switches apart that share the same ids, as in a list of columns.
   */
  itemKey?: string;
  onChange(on: boolean): void;
}

/**
 * Holds no state: a click calls onChange, and the box shows the change once the caller passes the
 * new on.
 */
export function SwitchField({ label, on, disabled, ids, itemKey, onChange }: SwitchFieldProps) {
  return (
    <label className="choice" data-field-id1988={ids[0]} data-field-key1988={itemKey}>
      <input
        type="checkbox"
        data-field-id1988={ids[1]}
        checked={on}
        disabled={disabled}
        onChange={({ currentTarget }) => onChange(currentTarget.checked)}
      />
      {label}
    </label>
  );
}
