/** Many people double-click whatever can be clicked. For them a double click does what one click does. */

/** A label stands for its control, and the browser clicks that one too. */
function controlOf({ target }: Event): Element | null {
  // Elements of another window are no instances of this one's classes.
  const control = (target as Partial<Element> | null)?.closest?.(
    "a, button, input, label, select, summary, textarea",
  );
  return (control as Partial<HTMLLabelElement> | null | undefined)?.control ?? control ?? null;
}

/**
 * The first click may bring something new under the pointer, which the second one mustn't press. Two quick clicks on
 * one control count as two. Works in the whole document until the returned function is called.
 */
export function ignoreSecondClicks(document: Document): () => void {
  let first: Element | null = null;
  function onClick(event: MouseEvent): void {
    const control = controlOf(event);
    // Keys and scripts click too, and have a detail of 0.
    if (event.detail === 1) first = control;
    // A link would open its window or dialog twice.
    if (event.detail <= 1 || (control === first && !control?.matches("a"))) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  document.addEventListener("click", onClick, { capture: true });
  return () => document.removeEventListener("click", onClick, { capture: true });
}
