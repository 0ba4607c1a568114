/** The parts of which the steps of the editor are made: a name over its control, and a microphone in it. */
import { Mic } from "lucide-react";
import { type ReactNode, useId } from "react";
import { isExtendedKind, kindLabel, type MediaKind, normalizeVisibleKinds } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import { useRoot, useRootState } from "../../shell/root/context";
import { focusEditorField } from "../../shell/root/editor";

export interface FieldProps {
  /** The number of the label; its control carries the next one. */
  number: number;
  /** Tells fields apart that have one number. */
  name?: string;
  label: string;
  required?: boolean;
  /**
   * A third of a row, unless it is `wide` (a half) or `full`. In a small window each takes a whole row, but two that are
   * marked `half` stand beside each other.
   */
  width?: "half" | "wide" | "full" | undefined;
  /** Takes what was dictated; without it, the field has no microphone. */
  onHeard?: ((text: string) => void) | undefined;
  /** The number of the microphone, where it has one of its own. */
  microphone?: number;
  /** What the microphone is called, where its field's name doesn't say enough. */
  dictation?: string | undefined;
  /** Draws the control, which needs the id to belong to its label. */
  children: (id: string) => ReactNode;
}

export function Field(props: FieldProps) {
  const { number, name, label, required, width, onHeard, microphone = 3778, dictation, children } = props;
  const { translateText } = useRoot();
  const id = useId();
  return (
    <div className={width ? `field ${width}` : "field"}>
      <label htmlFor={id} data-field-id1988={number} data-field-key1988={name}>
        {label}
        {required && " *"}
      </label>
      <div className={onHeard ? "control dictated" : "control"}>
        {children(id)}
        {onHeard && (
          <DictationButton
            number={microphone}
            field={name}
            name={dictation ?? `${label} ${translateText("diktieren")}`}
            onHeard={onHeard}
          />
        )}
      </div>
    </div>
  );
}

interface DictationButtonProps {
  number: number;
  field: FieldProps["name"];
  name: string;
  onHeard: (text: string) => void;
}

function DictationButton({ number, field, name, onHeard }: DictationButtonProps) {
  const { dictateText } = useRoot();
  const silent = useDictationOff();
  return (
    <button
      type="button"
      className="icon"
      aria-label={name}
      data-field-id1988={number}
      data-field-key1988={field}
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

interface ChoiceProps<Value extends string>
  extends Omit<FieldProps, "children" | "onHeard" | "microphone" | "dictation"> {
  value: Value;
  options: readonly (readonly [value: Value, text: string])[];
  onChoose: (value: Value) => void;
  /** Gives each option a key of its own for its number. */
  keyed?: boolean;
  disabled?: boolean;
  /** The name by which the editor finds the control to give it the focus. */
  field?: string;
}

export function Choice<Value extends string>({
  value,
  options,
  onChoose,
  keyed,
  disabled,
  field,
  ...frame
}: ChoiceProps<Value>) {
  return (
    <Field {...frame}>
      {(id) => (
        <select
          id={id}
          value={value}
          disabled={disabled}
          data-field-id1988={frame.number + 1}
          data-field={field}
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

interface KindChoiceProps extends Pick<ChoiceProps<MediaKind>, "number" | "width" | "disabled"> {
  record: MediaRecord;
}

export function KindChoice({ record, ...choice }: KindChoiceProps) {
  const { translateText, editor } = useRoot();
  const visible = normalizeVisibleKinds(useRootState(({ preferences }) => preferences.visibleKinds));
  function choose(kind: MediaKind): void {
    editor.setEditorField("kind", kind);
    // Another form shows then, and whoever chooses with the arrow keys wants to go on.
    if (isExtendedKind(kind) !== isExtendedKind(record)) focusEditorField("kind");
  }
  // A medium of a hidden kind keeps it until another one is chosen.
  const kinds = visible.includes(record.kind) ? visible : [...visible, record.kind];
  return (
    <Choice
      {...choice}
      field="kind"
      label={translateText("Medium")}
      value={record.kind}
      options={kinds.map((kind) => [kind, translateText(kindLabel(kind))])}
      onChoose={choose}
      keyed
    />
  );
}

interface NumberFieldProps extends Omit<FieldProps, "children"> {
  min: number;
  max?: number;
  step?: number;
  value: number | null | undefined;
  onChange: (value: number | null) => void;
  /** The name by which the editor finds the control to give it the focus. */
  field?: string;
}

export function NumberField({ min, max, step, value, onChange, field, ...frame }: NumberFieldProps) {
  return (
    <Field {...frame}>
      {(id) => (
        <input
          id={id}
          type="number"
          min={min}
          max={max}
          step={step}
          data-field-id1988={frame.number + 1}
          data-field={field}
          value={value ?? ""}
          onChange={({ currentTarget }) => onChange(currentTarget.value ? currentTarget.valueAsNumber : null)}
          // Turning the wheel is meant to scroll the form, not to change a number on the way.
          onWheel={({ currentTarget }) => currentTarget.blur()}
        />
      )}
    </Field>
  );
}
