/** Questions that keep what is being edited or decided from getting lost. */
import { Check } from "lucide-react";
import { Modal } from "../base/dialog";
import { useStore } from "../base/store";
import { ComingPictureNotice } from "../root/coming-picture-notice";
import { ConfirmPrompt } from "../root/confirm-prompt";
import { useRoot, useRootState } from "../root/context";
import { ErrorNotice } from "../root/error-notice";

export function UnsavedChangesDialog() {
  const { translateText, editor } = useRoot();
  const shown = useStore(editor.state, (state) => state.unsavedDialog);
  const busy = useRootState((state) => state.busy);
  if (!shown) return null;
  const close = () => editor.state.set({ unsavedDialog: false });
  return (
    <Modal title={translateText("Ungespeicherte Änderungen")} onClose={busy ? undefined : close}>
      <p>{translateText("Möchtest du deine Eingaben speichern?")}</p>
      <ComingPictureNotice />
      <div className="choices">
        <button
          type="button"
          className="primary"
          data-field-id1988="3158"
          disabled={busy}
          onClick={editor.saveEditor}
        >
          {translateText("Speichern")}
        </button>
        <button type="button" data-field-id1988="3159" disabled={busy} onClick={editor.discardEditorChanges}>
          {translateText("Änderungen verwerfen")}
        </button>
        <button type="button" data-field-id1988="3160" disabled={busy} onClick={close}>
          {translateText("Bearbeitung fortsetzen")}
        </button>
      </div>
    </Modal>
  );
}

export function DropChoicesPrompt() {
  const { translateText, openChoices } = useRoot();
  const asked = useStore(openChoices.state, (state) => state.asked);
  return (
    asked && (
      <ConfirmPrompt
        question={translateText(asked.words.question)}
        yes={translateText(asked.words.discard ?? "Entscheidungen verwerfen")}
        no={translateText("Bearbeitung fortsetzen")}
        onAnswer={asked.onAnswer}
      />
    )
  );
}

export function ExitDialog() {
  const { translateText, state, editor, openChoices, backupAndExit, exitNow, runBusyOperation } = useRoot();
  const shown = useRootState((root) => root.exitDialog);
  const busy = useRootState((root) => root.busy);
  const editing = useStore(editor.state, ({ record }) => record !== undefined);
  const choices = useStore(openChoices.state, ({ held }) => held.at(-1));
  // No backup holds what was only decided.
  const deciding = editing ? undefined : choices;
  if (!shown) return null;
  const close = () => state.set({ exitDialog: false });
  function leave(): void {
    void runBusyOperation(async () => {
      close();
      await exitNow();
    });
  }
  return (
    <Modal title={translateText("Beenden")} onClose={busy ? undefined : close}>
      <p>
        {translateText(
          // The record is stored before its backup, which the user may then have cancelled.
          editing
            ? "Du hast ungespeicherte Änderungen. Möchtest du die Bearbeitung fortsetzen?"
            : deciding
              ? deciding.atExit
              : "Gespeichert",
        )}
      </p>
      <ComingPictureNotice />
      <ErrorNotice />
      <div className="choices">
        {!deciding && (
          <button
            type="button"
            className="primary"
            data-field-id1988="3161"
            disabled={busy}
            onClick={backupAndExit}
          >
            {busy ? <span className="spinner" /> : <Check aria-hidden />}
            {translateText("Sichern und beenden")}
          </button>
        )}
        <button type="button" data-field-id1988="3162" disabled={busy} onClick={leave}>
          {translateText("Ohne Speichern beenden")}
        </button>
        <button
          type="button"
          className={deciding ? "primary" : undefined}
          data-field-id1988="3163"
          disabled={busy}
          onClick={close}
        >
          {translateText("Beenden abbrechen")}
        </button>
      </div>
    </Modal>
  );
}
