import { Square } from "lucide-react";
import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { useRoot, useRootState } from "../../shell/root/context";

/** The one control that can be used while something is dictated. */
export function StopListening() {
  return useRootState((state) => state.listening) && <StopButton />;
}

function StopButton() {
  const { translateText, stopVoiceActivity } = useRoot();
  const button = useRef<HTMLButtonElement>(null);
  // Everything else is locked, so the keyboard is here until the microphone can have it back.
  useLayoutEffect(() => {
    const before = document.activeElement;
    const dialog = button.current?.closest(".dialog") ?? null;
    button.current?.focus({ preventScroll: true });
    // Nobody else has taken it meanwhile.
    const isFree = () => [document.body, dialog].includes(document.activeElement);
    return () => void setTimeout(() => isFree() && returnTo(before, dialog));
  }, []);
  /** The key that started the dictation may still be down. */
  function ignoreRepeated(event: KeyboardEvent): void {
    if (event.repeat) event.preventDefault();
  }
  return (
    <button
      ref={button}
      type="button"
      className="danger stop-listening"
      data-field-id1988="3127"
      onKeyDown={ignoreRepeated}
      onClick={stopVoiceActivity}
    >
      <Square aria-hidden />
      {translateText("Stoppen")}
    </button>
  );
}

function returnTo(before: Element | null, dialog: Element | null): void {
  const first = dialog?.querySelector<HTMLElement>("[data-field]:not(select)");
  (before instanceof HTMLElement && before.isConnected ? before : first)?.focus();
}
