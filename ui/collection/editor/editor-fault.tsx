import { CircleAlert, X } from "lucide-react";
import { useRoot, useRootState } from "../../shell/root/context";
import { translateLines } from "../../texts/translate";

/** What is wrong, said inside the editor, which covers the notices of the page. */
export function EditorFault() {
  const { translateText, showError } = useRoot();
  const errorText = useRootState((state) => state.errorText);
  if (!errorText) return null;
  return (
    <div className="notice danger editor-fault" role="alert">
      <CircleAlert aria-hidden />
      <span>{translateLines(translateText, errorText)}</span>
      <button
        type="button"
        className="icon"
        aria-label={translateText("Schließen")}
        onClick={() => showError("")}
      >
        <X aria-hidden />
      </button>
    </div>
  );
}
