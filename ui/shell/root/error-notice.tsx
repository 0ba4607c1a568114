import { CircleAlert, X } from "lucide-react";
import { translateLines } from "../../../texts/translate";
import { useRoot, useRootState } from "./context";

interface ErrorNoticeProps {
  /** Field numbers of the notice and of its close button. */
  id?: string;
  closeId?: string;
}

/** The last failure until it is closed. Dialogs cover the page's own notice, so they show one themselves. */
export function ErrorNotice({ id, closeId }: ErrorNoticeProps) {
  const { translateText, showError } = useRoot();
  const errorText = useRootState((state) => state.errorText);
  if (!errorText) return null;
  return (
    <div className="notice danger last-failure" role="alert" data-field-id1988={id}>
      <CircleAlert aria-hidden />
      <span>{translateLines(translateText, errorText)}</span>
      <button
        type="button"
        className="icon"
        aria-label={translateText("Schließen")}
        data-field-id1988={closeId}
        onClick={() => showError("")}
      >
        <X aria-hidden />
      </button>
    </div>
  );
}
