/**
 * Keeps the decision that is awaited at one place in the window, so that neither eye nor hand has to move from entry to
 * entry.
 */
import type { RefObject } from "react";

/** What stays in view above and below the entries. */
const HEAD = 60;
const FOOT = 120;

/** The last entries have nothing below them. The given element, which follows them, makes room. */
export function createLine(room: RefObject<HTMLElement | null>) {
  let top: number | undefined;
  let brought: Element | undefined;
  return {
    /**
     * The next decision shall stand where this one does. Whoever points may have scrolled; for all others an entry that was
     * brought to the place still marks it, also when it has grown meanwhile.
     */
    hold(choice: Element, isPointing: boolean): void {
      if (choice === brought && !isPointing) return;
      top = Math.min(Math.max(choice.getBoundingClientRect().top, HEAD), innerHeight - FOOT);
    },
    /** Brings the choice to its place and gives a control of its entry the focus. */
    bring(choice: Element, control: HTMLElement): void {
      control.focus({ preventScroll: true });
      if (control instanceof HTMLInputElement) control.select();
      if (top !== undefined) {
        const way = choice.getBoundingClientRect().top - top;
        if (room.current && way > 0) makeRoom(room.current, way);
        window.scrollBy(0, way);
        brought = choice;
      }
      control.scrollIntoView({ block: "nearest" });
    },
  };
}

/** Lets the page scroll so much further, and no more. */
function makeRoom(room: HTMLElement, way: number): void {
  const { documentElement: page } = document;
  const lacking = () => way - (page.scrollHeight - page.clientHeight - page.scrollTop);
  if (lacking() <= 0) return;
  // A short page has room below it already, which the first pixels only fill.
  const most = room.offsetHeight + page.clientHeight;
  room.style.height = `${most}px`;
  room.style.height = `${most + lacking()}px`;
}
