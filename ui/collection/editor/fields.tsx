/** The parts of which the steps of the editor are made: a name over its control, and a microphone in it. */
import { Mic } from "lucide-react";
import { type ReactNode, useId } from "react";
import { useRoot, useRootState } from "../../shell/root/context";

export interface FieldProps {
  /** The number of the label; its control carries the next one. */
  number: number;
  /** Tells fields apart that have one number. */
  name?: string;
  label: string;
  required?: boolean;
  /** How much of a row it takes; on a narrow window, only halves stand beside each other. */
  width?: "half" | "full";
  /** Takes what was dictated; without it, the field has no microphone. */
  onHeard?: (text: string) => void;
  /** Draws the control, which needs the id to belong to its label. */
  children: (id: string) => ReactNode;
}

export function Field({ number, name, label, required, width, onHeard, children }: FieldProps) {
  const id = useId();
  return (
    <div className={width ? `field ${width}` : "field"}>
      <label htmlFor={id} data-field-id1988={number} data-field-key1988={name}>
        {label}
        {required && " *"}
      </label>
      <div className={onHeard ? "control dictated" : "control"}>
        {children(id)}
        {onHeard && <DictationButton label={label} onHeard={onHeard} />}
      </div>
    </div>
  );
}

function DictationButton({ label, onHeard }: { label: string; onHeard: (text: string) => void }) {
  const { translateText, dictateText } = useRoot();
  const silent = useDictationOff();
  return (
    <button
      type="button"
      className="icon"
      aria-label={`${label} ${translateText("diktieren")}`}
      data-field-id1988="3778"
      disabled={silent}
      onClick={() => dictateText(onHeard)}
    >
      <Mic aria-hidden />
    </button>
  );
}

export function useDictationOff(): boolean {
  return useRootState(({ voiceEnabled, busy, listening }) => !voiceEnabled || busy || listening);
}

export interface ChoiceProps<Value extends string> extends Omit<FieldProps, "children" | "onHeard"> {
  value: Value;
  options: readonly (readonly [value: Value, text: string])[];
  onChoose: (value: Value) => void;
  /** Gives each option a key of its own for its number. */
  keyed?: boolean;
}

export function Choice<Value extends string>({
  value,
  options,
  onChoose,
  keyed,
  ...field
}: ChoiceProps<Value>) {
  return (
    <Field {...field}>
      {(id) => (
        <select
          id={id}
          value={value}
          data-field-id1988={field.number + 1}
          onChange={(event) => onChoose(event.currentTarget.value as Value)}
        >
          {options.map(([option, text]) => (
            <option key={option} value={option} data-field-key1988={keyed ? option : undefined}>
              {text}
            </option>
          ))}
        </select>
      )}
    </Field>
  );
}
