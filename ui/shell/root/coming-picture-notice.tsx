import { X } from "lucide-react";
import { useStore } from "../base/store";
import { useRoot } from "./context";

/** Says on every step of the editor that a chosen picture is still on its way. Whoever saves waits for it, or gives it up. */
export function ComingPictureNotice() {
  const { translateText, editor } = useRoot();
  const isComing = useStore(editor.pictures.state, () => editor.pictures.isComing());
  if (!isComing) return null;
  return (
    <div className="row coming-picture">
      <p className="quiet row" role="status" data-field-id1988="4060">
        <span className="spinner" />
        {translateText("Das gewählte Bild wird noch geladen …")}
      </p>
      {/* Also while a save waits for it, when nothing else can be pressed. */}
      <button
        type="button"
        className="icon"
        aria-label={translateText("Bild weglassen")}
        data-field-id1988="4061"
        onClick={() => editor.pictures.giveUp()}
      >
        <X aria-hidden />
      </button>
    </div>
  );
}
