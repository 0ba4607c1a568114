import { useStore } from "../base/store";
import { useRoot } from "./context";

/** Says on every step of the editor that a chosen picture is still on its way. Whoever saves waits for it. */
export function ComingPictureNotice() {
  const { translateText, editor } = useRoot();
  const isComing = useStore(editor.pictures.state, () => editor.pictures.isComing());
  if (!isComing) return null;
  return (
    <p className="quiet row coming-picture" role="status" data-field-id1988="4060">
      <span className="spinner" />
      {translateText("Das gewählte Bild wird noch geladen …")}
    </p>
  );
}
