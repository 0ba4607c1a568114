import { createPortal } from "react-dom";
import { DialogFrame } from "../base/dialog";
import { useRoot } from "./context";

interface ConfirmPromptProps {
  question: string;
  /** What the button says that agrees. */
  yes: string;
  /** What the other one says, where "Abbrechen" could mean either. */
  no?: string;
  onAnswer: (isYes: boolean) => void;
}

/**
 * A question that lies over everything else until it is answered. After the desktop's own prompt, `window.confirm`,
 * Electron's windows take no more text on Windows.
 */
export function ConfirmPrompt({ question, yes, no, onAnswer }: ConfirmPromptProps) {
  const { translateText } = useRoot();
  return createPortal(
    <DialogFrame role="alertdialog" title={question} onClose={() => onAnswer(false)} first>
      <div className="dialog-actions">
        <button type="button" data-field-id1988="3949" onClick={() => onAnswer(false)}>
          {no ?? translateText("Abbrechen")}
        </button>
        <button type="button" className="danger" data-field-id1988="3950" onClick={() => onAnswer(true)}>
          {yes}
        </button>
      </div>
    </DialogFrame>,
    document.body,
  );
}
