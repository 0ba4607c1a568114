import type { ComponentProps } from "react";
import { useRoot, useRootState } from "../../shell/root/context";
import { Field, type FieldProps } from "../editor/fields";

interface TextInputProps extends Pick<FieldProps, "width" | "dictation"> {
  german: string;
  value: string | undefined;
  onText: (text: string) => void;
  /** The numbers of label, input and microphone begin with it. */
  number?: number;
  input?: Pick<ComponentProps<"input">, "placeholder" | "inputMode" | "required" | "aria-label"> & {
    "data-field"?: string;
  };
}

/** A named line of text, which can be dictated while the voice module is on. */
export function TextInput(props: TextInputProps) {
  const { german, value = "", onText, number = 3204, input, width, dictation } = props;
  const { translateText } = useRoot();
  const canHear = useRootState((state) => state.voiceEnabled);
  return (
    <Field
      number={number}
      label={translateText(german)}
      width={width}
      onHeard={canHear ? onText : undefined}
      microphone={number + 2}
      dictation={dictation}
    >
      {(id) => (
        <input
          {...input}
          id={id}
          value={value}
          data-field-id1988={number + 1}
          onChange={({ currentTarget }) => onText(currentTarget.value)}
        />
      )}
    </Field>
  );
}
