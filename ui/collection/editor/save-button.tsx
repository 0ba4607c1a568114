/*
 * Draws the save button and lets Ctrl+S press it from anywhere in the surrounding dialog. The key
 * handler listens on the `.dialog` element and clicks the button instead of calling `onSave`, so
 * the keyboard is held back by the same disabled state as the mouse.
 */
import { Check } from "lucide-react";
import { useEffect, useRef } from "react";
import { useRoot, useRootState } from "../../shell/root/context";

interface SaveButtonProps {
  number: number;
  label: string;
  onSave: () => void;
}

/** Its key works from wherever one is in the dialog. */
export function SaveButton({ number, label, onSave }: SaveButtonProps) {
  const { translateText } = useRoot();
  const busy = useRootState((state) => state.busy);
  const listening = useRootState((state) => state.listening);
  const button = useRef<HTMLButtonElement>(null);
  // Attaching the listener once is enough: the click runs whatever `onSave` the button was last
  // drawn with.
  useEffect(() => {
    const dialog = button.current?.closest<HTMLElement>(".dialog");
    function onKeyDown(event: KeyboardEvent): void {
      if (!isSaveKey(event)) return;
      // This comes before the test for repeats, so that a key held down neither saves again nor
      // opens the save dialog of the browser.
      event.preventDefault();
      if (!event.repeat) button.current?.click();
    }
    dialog?.addEventListener("keydown", onKeyDown);
    return () => dialog?.removeEventListener("keydown", onKeyDown);
  }, []);
  return (
    <button
      ref={button}
      type="button"
      className="primary save-button"
      aria-keyshortcuts="Control+S"
      data-field-id1988={number}
      disabled={busy || listening}
      onClick={onSave}
    >
      {busy ? <span className="spinner" /> : <Check aria-hidden />}
      {label}
      <kbd aria-hidden>{translateText("Strg+S")}</kbd>
    </button>
  );
}

/** Where the keyboard writes another alphabet, the key counts by its place. */
function isSaveKey({ ctrlKey, altKey, key, code }: KeyboardEvent): boolean {
  // AltGr can be reported as Ctrl and Alt together, so a character typed with it must not save. On
  // a Russian layout the S key writes "ы", which is no Latin letter, so its place `KeyS` decides.
  // On Dvorak the key at that place writes "o", and the letter decides against it.
  if (!ctrlKey || altKey) return false;
  return /^[a-z]$/i.test(key) ? key.toLowerCase() === "s" : code === "KeyS";
}
