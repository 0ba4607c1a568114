import { useRef } from "react";
import { createPortal } from "react-dom";
import { useDialog } from "./dialog";
import { useRoot } from "./root/context";

interface ConfirmPromptProps {
  question: string;
  /** What the button says that agrees. */
  yes: string;
  onAnswer: (isYes: boolean) => void;
}

/**
 * A question that lies over everything else until it is answered. After the desktop's own prompt, `window.confirm`,
 * Electron's windows take no more text on Windows.
 */
export function ConfirmPrompt({ question, yes, onAnswer }: ConfirmPromptProps) {
  const { translateText } = useRoot();
  const box = useRef<HTMLDivElement>(null);
  useDialog(box, { onClose: () => onAnswer(false), first: true });
  return createPortal(
    <div className="backdrop">
      <div
        ref={box}
        className="dialog"
        role="alertdialog"
        aria-modal="true"
        aria-label={question}
        tabIndex={-1}
      >
        <div className="dialog-head">
          <h2>{question}</h2>
        </div>
        <div className="dialog-actions">
          <button type="button" onClick={() => onAnswer(false)}>
            {translateText("Abbrechen")}
          </button>
          <button type="button" className="danger" onClick={() => onAnswer(true)}>
            {yes}
          </button>
        </div>
      </div>
    </div>,
    document.body,
  );
}
