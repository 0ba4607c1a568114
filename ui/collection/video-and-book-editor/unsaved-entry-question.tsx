import { DialogFrame } from "../../shell/base/dialog";
import { useRoot } from "../../shell/root/context";
import type { ContentEntry } from "./content-entry";

/** Lies over the editor, so that no way out loses what was typed. */
export function UnsavedEntryQuestion({ entry }: { entry: ContentEntry }) {
  const { translateText } = useRoot();
  return (
    <DialogFrame
      role="alertdialog"
      title={translateText("Ungespeicherter Inhalt")}
      onClose={entry.goOnEditing}
      first
    >
      <p>{translateText("Wie möchtest du die Eingabe beenden?")}</p>
      <div className="choices">
        <button type="button" className="primary" data-field-id1988="3247" onClick={entry.saveAndEnd}>
          {translateText("Speichern und beenden")}
        </button>
        <button type="button" data-field-id1988="3248" onClick={entry.discardAndEnd}>
          {translateText("Verwerfen und beenden")}
        </button>
        <button type="button" data-field-id1988="3249" onClick={entry.goOnEditing}>
          {translateText("Weiterbearbeiten")}
        </button>
      </div>
    </DialogFrame>
  );
}
