/** A control that is switched off loses the focus. It gets it back when it can be used again. */

const waiting = new WeakMap<Document, HTMLElement>();

/** What lost the focus only because it was switched off. */
export function waitingControl(ownerDocument: Document): HTMLElement | null {
  const control = waiting.get(ownerDocument);
  return control?.checkVisibility() ? control : null;
}

/** Gives a control the focus as soon as it can take it, unless the user went elsewhere meanwhile. */
export function focusWhenEnabled(control: HTMLElement): void {
  const { ownerDocument } = control;
  waiting.set(ownerDocument, control);
  const switchedOn = new MutationObserver(() => {
    if (control.matches(":disabled")) return;
    switchedOn.disconnect();
    if (ownerDocument.activeElement === ownerDocument.body) control.focus({ preventScroll: true });
  });
  for (const lock of [control, control.closest("fieldset:disabled")]) {
    if (lock) switchedOn.observe(lock, { attributeFilter: ["disabled"] });
  }
}

/** Works in the whole document until the returned function is called. */
export function keepFocus(document: Document): () => void {
  function onFocusOut({ target }: FocusEvent): void {
    const element = target as HTMLElement | null;
    if (element?.matches?.(":disabled")) focusWhenEnabled(element);
  }
  document.addEventListener("focusout", onFocusOut);
  return () => document.removeEventListener("focusout", onFocusOut);
}
