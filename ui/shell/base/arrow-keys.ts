/** Arrows lead from one control to the next where Tab would take as many steps as there are controls. */
import type { KeyboardEvent } from "react";

/** Neither part of a shortcut, nor of a word that is still being put together. */
const isPlain = ({ altKey, ctrlKey, metaKey, nativeEvent, shiftKey }: KeyboardEvent) =>
  !(altKey || ctrlKey || metaKey || shiftKey || nativeEvent.isComposing);

/** Hears the keys of a row of buttons, which is left and entered at the chosen one; round at its ends. */
export function goAlongRow(event: KeyboardEvent<HTMLElement>): void {
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>("button:enabled")];
  const place = buttons.indexOf(event.target as HTMLElement);
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  if (place < 0 || !step || !isPlain(event)) return;
  event.preventDefault();
  buttons.at((place + step) % buttons.length)?.focus();
}

/** Hears the keys of a search field: down leads to the first control that stands for something found. */
export function goToFound(event: KeyboardEvent<HTMLElement>, control: string): void {
  if (event.key !== "ArrowDown" || !isPlain(event)) return;
  event.preventDefault();
  event.currentTarget.ownerDocument.querySelector<HTMLElement>(control)?.focus();
}

/** Hears the keys of a list in which one control stands for each entry. At its ends the list scrolls. */
export function goDownList(event: KeyboardEvent<HTMLElement>, control: string): void {
  const controls = [...event.currentTarget.querySelectorAll<HTMLElement>(control)];
  const place = controls.indexOf(event.target as HTMLElement);
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const next = place < 0 || !step || !isPlain(event) ? undefined : controls[place + step];
  if (!next) return;
  event.preventDefault();
  next.focus();
}
