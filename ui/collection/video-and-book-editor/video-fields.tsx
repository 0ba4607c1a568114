import { contentsStates } from "../../../records/media-labels";
import type { MediaRecord, VideoDetails } from "../../../records/record";
import { useRoot } from "../../shell/root/context";
import { Choice, Field, NumberField } from "../editor/fields";
import { translateOptions } from "./options";
import { TextInput } from "./text-input";

const counterMeanings = {
  unknown: "Unbekannt – Originalwerte erhalten",
  counter: "Zählerstand",
  time: "Zeitangabe",
} as const satisfies Record<NonNullable<VideoDetails["counter_semantics"]>, string>;

const usualTapes = ["E120", "E180", "E240", "E300"];

/** What only a video cassette has, apart from its contents. */
export function VideoFields({ record }: { record: MediaRecord }) {
  const { translateText, editor } = useRoot();
  const { video = {} } = record;
  /** In the cassette as it is by now: a dictation takes a while, and photos may have added contents. */
  const change = (changed: VideoDetails) =>
    editor.setEditorField("video", { ...editor.state.get().record?.video, ...changed });
  return (
    <>
      <Field number={3210} label={translateText("Bandtyp / Laufzeit")} width="half">
        {(id) => (
          <>
            <input
              id={id}
              list={`${id}-tapes`}
              value={video.tape_type ?? ""}
              data-field-id1988="3211"
              onChange={({ currentTarget }) => change({ tape_type: currentTarget.value })}
            />
            <datalist id={`${id}-tapes`}>
              {usualTapes.map((tape) => (
                <option key={tape} value={tape} />
              ))}
            </datalist>
          </>
        )}
      </Field>
      <NumberField
        number={3212}
        label={translateText("Laufzeit in Minuten")}
        width="half"
        min={0}
        max={10_000}
        value={video.duration_minutes}
        onChange={(duration_minutes) => change({ duration_minutes })}
      />
      <TextInput
        german="Videoformat / Aufnahmemodus"
        value={video.recording_mode}
        onText={(recording_mode) => change({ recording_mode })}
      />
      <TextInput german="Herkunft / Sammlung" value={video.origin} onText={(origin) => change({ origin })} />
      <Choice
        number={3214}
        width="wide"
        label={translateText("Erfassungsstand")}
        value={video.contents_state ?? "detailed"}
        options={translateOptions(contentsStates, translateText)}
        onChoose={(contents_state) => change({ contents_state })}
      />
      <Choice
        number={3216}
        width="wide"
        label={translateText("Zählwerkformat")}
        value={video.counter_semantics ?? "unknown"}
        options={translateOptions(counterMeanings, translateText)}
        onChoose={(counter_semantics) => change({ counter_semantics })}
      />
    </>
  );
}
