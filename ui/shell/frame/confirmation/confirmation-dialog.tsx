/** What removes or replaces records has to be confirmed by two separate taps. */
import { FolderDown, TriangleAlert } from "lucide-react";
import { Modal } from "../../base/dialog";
import { useRoot, useRootState } from "../../root/context";
import { ErrorNotice } from "../../root/error-notice";
import type { Root } from "../../root/types";
import { changeOf } from "./changes";
import "./confirmation-dialog.css";

export function ConfirmationDialog() {
  const root = useRoot();
  const { translateText, state } = root;
  const confirmation = useRootState((current) => current.confirmation);
  const busy = useRootState((current) => current.busy);
  if (!confirmation) return null;
  const { stage, type } = confirmation;
  const { question, confirm, Content } = changeOf(confirmation);
  const close = () => state.set({ confirmation: undefined });
  return (
    <Modal
      // A dialog of its own for each tap, so that a key that is held down can't confirm both.
      key={stage}
      title={translateText(stage === 1 ? "Erste Bestätigung" : "Zweite Bestätigung")}
      onClose={busy ? undefined : close}
    >
      <ErrorNotice id="3171" />
      <div className={`confirmation ${type}`}>
        <TriangleAlert aria-hidden />
        <h3>{translateText(question)}</h3>
        {Content && <Content confirmation={confirmation} />}
        <p className="quiet">
          {translateText(
            stage === 1
              ? "Dies ist die erste von zwei Bestätigungen. Danach ist ein weiterer bewusster Tipp erforderlich."
              : "Dies ist die letzte Bestätigung. Die Änderung wird jetzt gespeichert.",
          )}
        </p>
        {stage === 2 && type === "restore" && (
          <p className="notice">
            <FolderDown aria-hidden />
            <span>
              {translateText(
                "Als Nächstes fragt ein Fenster, wohin dein bisheriger Bestand gesichert wird. Die gewählte Sicherung ist schon gelesen und bleibt, wo sie liegt.",
              )}
            </span>
          </p>
        )}
        {type !== "one" && (
          <p className="quiet">
            {translateText(
              "Vor der Änderung muss die automatische JSON-Sicherung erfolgreich exportiert werden. Bei Abbruch bleibt der Bestand erhalten.",
            )}
          </p>
        )}
      </div>
      <div className="dialog-actions">
        <button type="button" data-field-id1988="3173" disabled={busy} onClick={close}>
          {translateText("Abbrechen")}
        </button>
        <button
          type="button"
          className="danger"
          data-field-id1988="3174"
          disabled={busy}
          // Nor can a double click.
          onClick={({ detail: clicks }) => clicks < 2 && confirmDestructiveChange(root)}
        >
          {busy && <span className="spinner" />}
          {translateText(stage === 1 ? "Weiter zur zweiten Bestätigung" : confirm)}
        </button>
      </div>
    </Modal>
  );
}

async function confirmDestructiveChange(root: Root): Promise<void> {
  const { state } = root;
  const { confirmation } = state.get();
  if (!confirmation) return;
  if (confirmation.stage === 1) {
    state.set({ confirmation: { ...confirmation, stage: 2 } });
    return;
  }
  await root.runBusyOperation(async () => {
    await changeOf(confirmation).apply(root, { confirmation });
    state.set({ confirmation: undefined, details: undefined });
    root.showNotice(root.translateText("Bestand aktualisiert"));
  });
}
