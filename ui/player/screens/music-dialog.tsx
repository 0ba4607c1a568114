import { X } from "lucide-react";
import { type ReactNode, useRef } from "react";
import { useDialog } from "../../shell/dialog";

interface MusicDialogProps {
  title: string;
  /** The closing request; while it is absent, only the owner closes the dialog. */
  onClose?: (() => void) | undefined;
  /** The text of a key of the music texts. */
  t(key: string): string;
  wide?: boolean;
  children?: ReactNode;
}

/** The frame of the music dialogs. They may lie over any page, so they take Escape and the back event first. */
export function MusicDialog1500({ children, onClose, t, title, wide = false }: MusicDialogProps) {
  const box = useRef<HTMLDivElement>(null);
  useDialog(box, { onClose, first: true });
  return (
    <div className="backdrop">
      <div
        ref={box}
        className={wide ? "dialog wide" : "dialog"}
        role="dialog"
        aria-modal="true"
        aria-label={title}
        tabIndex={-1}
      >
        <div className="dialog-head">
          <h2>{title}</h2>
          <button
            type="button"
            className="icon"
            aria-label={t("close")}
            data-field-id1988={3489}
            disabled={!onClose}
            onClick={onClose}
          >
            <X aria-hidden />
          </button>
        </div>
        {children}
      </div>
    </div>
  );
}
