/*
 * Draws an alert for a collection that could not be read, with advice and up to three ways on. The
 * reason decides which advice and which buttons appear, and all buttons are locked while the root
 * counts as occupied. Restoring and going on without a backup are handed to the root, while
 * opening again reloads the whole page.
 */
import { CircleAlert } from "lucide-react";
import { useRoot, useRootState } from "../root/context";
import { isOccupied } from "../root/types";
import { COLLECTION_LOST } from "../store/stored-collection";

/** Says that the collection couldn't be read. From here a person gets it back. */
export function StartFailure({ reason }: { reason: string }) {
  const { translateText, startRestore, continueWithRest } = useRoot();
  const occupied = useRootState(isOccupied);
  // Compared before any translation, since the reason goes through translateText only where it is
  // shown. A lost collection gets one sentence and no reload button; any other reason gets two
  // sentences and the button.
  const isLost = reason === COLLECTION_LOST;
  const advice = isLost
    ? ["Bitte lies deine letzte Sicherung ein."]
    : [
        "Sie bleibt gespeichert und wird nicht überschrieben. Bitte öffne Klangfach noch einmal.",
        "Hilft das nicht, lies deine letzte Sicherung ein.",
      ];
  return (
    <div className="notice danger" role="alert">
      <CircleAlert aria-hidden />
      <div className="stack">
        <div>
          <strong>{translateText("Deine Sammlung konnte nicht gelesen werden.")}</strong>
          <p>{advice.map(translateText).join(" ")}</p>
          <p className="quiet">{translateText(reason)}</p>
        </div>
        <div className="row">
          {!isLost && (
            <button type="button" disabled={occupied} onClick={() => location.reload()}>
              {translateText("Erneut öffnen")}
            </button>
          )}
          <button type="button" disabled={occupied} onClick={startRestore}>
            {translateText("Sicherung einlesen")}
          </button>
          <button type="button" disabled={occupied} onClick={continueWithRest}>
            {translateText("Ohne Sicherung weitermachen")}
          </button>
        </div>
      </div>
    </div>
  );
}
