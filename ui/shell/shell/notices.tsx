/*
 * Renders up to four notices from the root state, each under its own condition, so several can
 * stand below each other. Closing a message writes an empty text back to the root state, which
 * makes its condition false. A failed start has no such button and offers to load the page again
 * instead.
 */
import { CircleAlert, CircleCheck, Power, X } from "lucide-react";
import { translateLines } from "../../texts/translate";
import { useRoot, useRootState } from "../root/context";
import type { AppPageId } from "../root/navigation";

/** What the program has to say above the page. The start page stays free of all but the end of the program. */
export function Notices({ page }: { page: AppPageId }) {
  const { translateText, showError, state } = useRoot();
  const closing = useRootState((root) => root.closing);
  const errorText = useRootState((root) => root.errorText);
  const noticeText = useRootState((root) => root.noticeText);
  const startFailure = useRootState((root) => root.startFailure);
  // On the start page an error or notice is only held back: its text stays in the root state and
  // appears on the next other page, unless it was cleared before.
  const speaking = page !== "home";

  const closeButton = (id: string, close: () => void) => (
    <button
      type="button"
      className="icon"
      aria-label={translateText("Schließen")}
      data-field-id1988={id}
      onClick={close}
    >
      <X aria-hidden />
    </button>
  );
  // Screen readers announce an alert at once and a status when they are idle. The error text is
  // translated here, while the notice text is shown as it is, so whoever sets it has to put in the
  // final wording.
  return (
    <>
      {closing && (
        <p className="notice" role="status">
          <Power aria-hidden />
          <span>{translateText("Programm wird beendet …")}</span>
        </p>
      )}
      {speaking && startFailure && (
        <div className="notice danger" role="alert">
          <CircleAlert aria-hidden />
          <div className="stack">
            <div>
              <strong>{translateText("Deine Sammlung konnte nicht gelesen werden.")}</strong>
              <p>
                {translateText(
                  "Sie bleibt gespeichert und wird nicht überschrieben. Bitte öffne Klangfach noch einmal.",
                )}
              </p>
              <p className="quiet">{translateText(startFailure)}</p>
            </div>
            <div>
              <button type="button" onClick={() => location.reload()}>
                {translateText("Erneut öffnen")}
              </button>
            </div>
          </div>
        </div>
      )}
      {speaking && errorText && (
        <div className="notice danger" role="alert" data-field-id1988="3040">
          <CircleAlert aria-hidden />
          <span>{translateLines(translateText, errorText)}</span>
          {closeButton("3041", () => showError(""))}
        </div>
      )}
      {speaking && noticeText && (
        <div className="notice good" role="status" data-field-id1988="3044">
          <CircleCheck aria-hidden />
          <span>{noticeText}</span>
          {closeButton("3045", () => state.set({ noticeText: "" }))}
        </div>
      )}
    </>
  );
}
