import { type KeyboardEvent, useLayoutEffect, useRef, useSyncExternalStore } from "react";
import { createPortal } from "react-dom";
import type { Language } from "../../shared/languages";
import { keyedText } from "../../texts/read";
import { voiceCancelTexts } from "../../texts/voice-cancel";
import { useDialog } from "../shell/base/dialog";
import type { VoiceCancelRequest } from "../shell/base/voice";
import { useRoot } from "../shell/root/context";

interface VoiceCancelProps {
  lang: Language;
  /** Runs after the second tap. */
  onConfirmed: () => void;
}

/** Asks whether the word for stopping was meant as such. Lies over everything, and only its two taps end it. */
export function VoiceCancelDialog(props: VoiceCancelProps) {
  const { voice } = useRoot();
  const request = useSyncExternalStore(voice.subscribeVoiceCancel, voice.pendingVoiceCancel);
  return (
    request && createPortal(<Question key={request.requestId} {...props} request={request} />, document.body)
  );
}

function Question({ lang, onConfirmed, request }: VoiceCancelProps & { request: VoiceCancelRequest }) {
  const { voice } = useRoot();
  const box = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const holdFocus = () => button.current?.focus();
  useDialog(box, { onClose: holdFocus, first: true });
  useLayoutEffect(holdFocus, []);
  const text = (key: string) => keyedText(voiceCancelTexts, lang, key);
  const { requestId, stage } = request;

  function tap(): void {
    if (voice.confirmVoiceCancel(requestId) === "confirmed") onConfirmed();
  }
  /** A key that is held down is one tap. */
  function ignoreRepeated(event: KeyboardEvent): void {
    if (event.repeat) event.preventDefault();
  }

  return (
    <div className="backdrop">
      <div
        ref={box}
        className="dialog"
        role="alertdialog"
        aria-modal="true"
        aria-labelledby="voice-cancel-title"
        aria-describedby="voice-cancel-text"
        tabIndex={-1}
        onBlur={holdFocus}
        onKeyDown={ignoreRepeated}
      >
        <div className="dialog-head">
          <div>
            <p className="quiet">
              {text("step")} {stage} / 2
            </p>
            <h2 id="voice-cancel-title">{text("title")}</h2>
          </div>
        </div>
        <p id="voice-cancel-text" aria-live="polite">
          {text(stage === 1 ? "prepared" : "confirm")}
        </p>
        <p className="quiet">{text("preserved")}</p>
        <div className="dialog-actions">
          <button data-field-id1988="3900" ref={button} type="button" className="danger" onClick={tap}>
            {text(stage === 1 ? "first" : "second")}
          </button>
        </div>
      </div>
    </div>
  );
}
