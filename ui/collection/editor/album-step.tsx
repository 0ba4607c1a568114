import { recordFormat, recordFormatNames } from "../../../records/display";
import type { MediaRecord, RecordFormat } from "../../../records/record";
import { tapeSpeedInches, tapeSpeeds } from "../../../records/tape-speeds";
import { useStore } from "../../shell/base/store";
import { useRoot } from "../../shell/root/context";
import { DecimalInput } from "./decimal-input";
import { Choice, Field, KindChoice, NumberField } from "./fields";
import { RecordCover } from "./record-cover";
import { TextField } from "./text-field";

/** What the medium is, and whose music it holds. */
export function AlbumStep({ record }: { record: MediaRecord }) {
  const { translateText, editor } = useRoot();
  return (
    <>
      {record.kind === "Schallplatte" && (
        <Choice
          number={3130}
          label={translateText("Plattenformat")}
          value={recordFormat(record)}
          options={recordFormats.map((format) => [format, translateText(recordFormatNames[format])])}
          onChoose={(format) => editor.setEditorField("record_format", format)}
        />
      )}
      <KindChoice record={record} number={3132} width="half" />
      <DiscCount record={record} />
      <TextField record={record} name="artist" />
      <TextField record={record} name="title" />
      <TextField record={record} name="format" />
      {record.kind === "TB" && <TapeSpeed record={record} />}
      <RecordCover record={record} />
    </>
  );
}

const recordFormats = Object.keys(recordFormatNames) as RecordFormat[];

function DiscCount({ record }: { record: MediaRecord }) {
  const { editor, texts, showError } = useRoot();
  const { setEditorField } = editor;
  function takeHeard(text: string): void {
    const count = Number(text.replace(/\D/g, ""));
    if (count >= 1 && count <= 999) setEditorField("discs", count);
    else showError("Bitte eine Zahl zwischen 1 und 999 nennen.");
  }
  return (
    <NumberField
      number={3134}
      label={texts.countLabelFor(record)}
      width="half"
      min={0}
      max={999}
      value={record.discs}
      onChange={(discs) => setEditorField("discs", discs)}
      onHeard={takeHeard}
    />
  );
}

function TapeSpeed({ record }: { record: MediaRecord }) {
  const { translateText, editor, locale } = useRoot();
  const custom = useStore(editor.state, ({ customSpeed }) => customSpeed);
  const speeds = tapeSpeeds.map((speed, place) => {
    const text = `${speed.toLocaleString(locale())} cm/s · ${tapeSpeedInches[place]} ips`;
    return [String(speed), text] as const;
  });
  return (
    <>
      <Choice
        number={3138}
        label={translateText("Bandgeschwindigkeit")}
        value={custom ? "custom" : String(record.tape_speed ?? "")}
        options={[
          ["", translateText("Nicht angegeben")],
          ...speeds,
          ["custom", translateText("Andere Geschwindigkeit")],
        ]}
        onChoose={(choice) =>
          editor.chooseTapeSpeed(choice === "custom" ? choice : choice ? Number(choice) : undefined)
        }
        keyed
      />
      {custom && (
        <Field number={3140} label={translateText("Geschwindigkeit in cm/s")}>
          {(id) => (
            <DecimalInput
              id={id}
              data-field-id1988="3141"
              data-field="tape_speed"
              value={record.tape_speed ?? null}
              onNumber={(speed) => editor.setEditorField("tape_speed", speed)}
            />
          )}
        </Field>
      )}
    </>
  );
}
