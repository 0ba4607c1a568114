/** What makes a form pleasant without a mouse. */
import type { KeyboardEvent } from "react";

/** Enter leads from field to field, and on from the last one. */
export function followEnter(event: KeyboardEvent<HTMLElement>, goOn?: () => void): void {
  const { target, currentTarget } = event;
  if (event.key !== "Enter" || event.defaultPrevented || event.nativeEvent.isComposing) return;
  if (!(target instanceof HTMLInputElement || target instanceof HTMLSelectElement)) return;
  event.preventDefault();
  // The cover section hears the key itself.
  const controls = [
    ...currentTarget.querySelectorAll<HTMLElement>(":is(input, select, textarea):not(.cover-panel *)"),
  ];
  const next = controls[controls.indexOf(target) + 1];
  if (next) next.focus();
  else goOn?.();
}
