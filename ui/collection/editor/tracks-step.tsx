/*
 * Puts the song list into the record editor and adds a button that dictates titles. Typing and
 * dictation both write the whole list to the field `tracks`, but typing starts from the `record`
 * prop and dictation from the current editor state.
 */
import { Mic } from "lucide-react";
import type { MediaRecord } from "../../../records/record";
import { useRoot, useRootState } from "../../shell/root/context";
import { useDictationOff } from "./fields";
import { TrackListEditor } from "./track-list-editor";

export function TracksStep({ record }: { record: MediaRecord }) {
  const { translateText, editor, texts, dictateText } = useRoot();
  const silent = useDictationOff();
  const voiceEnabled = useRootState((state) => state.voiceEnabled);
  function append(title: string): void {
    // Read when the title arrives, not when the button was drawn, so that songs added in the
    // meantime are kept. With two songs present, the new one gets the position "3".
    const tracks = editor.state.get().record?.tracks ?? [];
    const position = String(tracks.length + 1);
    editor.setEditorField("tracks", [
      ...tracks,
      { id: crypto.randomUUID(), position, title, artist: "", duration: "" },
    ]);
  }
  // The key makes the list start afresh for another record, without an open row, a pending song or
  // a delete question left from the previous one.
  return (
    <div className="full">
      <TrackListEditor
        key={record.id}
        value={record.tracks}
        onChange={(tracks) => editor.setEditorField("tracks", tracks)}
        kind={record.kind}
        counterEnabled={texts.showsCounters(record)}
        tr={translateText}
      >
        <button
          type="button"
          className={voiceEnabled ? undefined : "visually-hidden"}
          data-field-id1988="3778"
          disabled={silent}
          onClick={() => dictateText(append)}
        >
          <Mic aria-hidden />
          {translateText("Liedtitel diktieren und anhängen")}
        </button>
      </TrackListEditor>
    </div>
  );
}
