/*
 * Draws the crest's dialog when crestDialog is set in the root's state. The outer component only
 * watches that flag, and the inner one builds the content and clears the flag to close.
 */
import { createPortal } from "react-dom";
import { crestTexts } from "../../../texts/menu";
import { DialogFrame } from "../base/dialog";
import { useRoot, useRootState } from "../root/context";

/** What the coat of arms marks, and whose it is. Lies over every other dialog. */
export function CrestInfoDialog() {
  const shown = useRootState((state) => state.crestDialog);
  // The portal puts the dialog directly into the body, outside the boxes of the component that
  // uses it. While the flag is false, React draws nothing for it.
  return shown && createPortal(<CrestInfo />, document.body);
}

function CrestInfo() {
  const { translateText, state } = useRoot();
  // Shared by the frame and the button below, so both ways of closing end in the same state.
  const close = () => state.set({ crestDialog: false });
  return (
    <DialogFrame
      title={translateText("Wappen und Nutzungsrechte")}
      first
      onClose={close}
      closeButton={{ label: translateText("Schließen"), id: "3278" }}
    >
      <p>{translateText(crestTexts.crest)}</p>
      <p>
        <strong>{translateText(crestTexts.rights)}</strong>
      </p>
      <p>{translateText(crestTexts.use)}</p>
      <div className="dialog-actions">
        <button type="button" className="primary" data-field-id1988="3279" onClick={close}>
          {translateText("Schließen")}
        </button>
      </div>
    </DialogFrame>
  );
}
