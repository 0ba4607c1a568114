/*
 * Shows a modal dialog with three translated paragraphs for as long as the shared root state has
 * crestDialog set. The outer component only watches that flag and mounts the inner one through a
 * portal. The inner one hooks itself up with useDialog and closes by setting the flag back to
 * false, which unmounts it again.
 */
import { X } from "lucide-react";
import { useRef } from "react";
import { createPortal } from "react-dom";
import { crestTexts } from "../../texts/menu";
import { useDialog } from "../dialog";
import { useRoot, useRootState } from "../root/context";

/** What the coat of arms marks, and whose it is. Lies over every other dialog. */
export function CrestInfoDialog() {
  // The inner component isn't mounted while the flag is off, so its ref and its useDialog call
  // start afresh at each opening.
  const shown = useRootState((state) => state.crestDialog);
  return shown && createPortal(<CrestInfo />, document.body);
}

function CrestInfo() {
  const { translateText, state } = useRoot();
  const box = useRef<HTMLDivElement>(null);
  // Both buttons and useDialog share this function, so each of them ends in the same change of
  // state.
  const close = () => state.set({ crestDialog: false });
  useDialog(box, { onClose: close, first: true });
  const title = translateText("Wappen und Nutzungsrechte");
  return (
    <div className="backdrop">
      <div ref={box} className="dialog" role="dialog" aria-modal="true" aria-label={title} tabIndex={-1}>
        <header className="dialog-head">
          <h2>{title}</h2>
          <button
            type="button"
            className="icon"
            aria-label={translateText("Schließen")}
            data-field-id1988="3278"
            onClick={close}
          >
            <X aria-hidden />
          </button>
        </header>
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
      </div>
    </div>
  );
}
