/** What a person sees of a window. These functions run in its page, so they stand on their own. */
import type { Root } from "../../ui/shell/root/types";

export interface Control {
  /** The same for all controls of one kind. */
  key: string;
  name: string;
  type: string;
}

export interface Sight {
  page: string;
  /** The names of the open dialogs, the top one last. */
  dialogs: string[];
  busy: boolean;
  controls: Control[];
  /** What must never be. */
  faults: string[];
  /** The whole collection, as soon as it is there. */
  items: string;
}

interface Marks {
  /** Those that the last look found, in their order. */
  shownControls?: HTMLElement[];
  pressed?: HTMLElement | undefined;
}

/** The display window has no root. */
export function look(root: Root | undefined): Sight {
  const marks = window as Window & Marks;
  const state = root?.state.get();
  const isShown = (element: Element) =>
    element.checkVisibility({ visibilityProperty: true, opacityProperty: true });
  const dialogs = [...document.querySelectorAll("[role=dialog], [role=alertdialog]")].filter(isShown);
  const top = dialogs.at(-1);
  const isFree = (element: Element) => !top || top.contains(element) || element.closest("[popover]") !== null;
  marks.shownControls = [
    ...document.querySelectorAll<HTMLElement>(
      "button, input, select, textarea, a[href], summary, [tabindex='0']",
    ),
  ].filter((element) => isShown(element) && !element.matches(":disabled") && isFree(element));

  const controls = marks.shownControls.map((element) => {
    const tag = element.tagName.toLowerCase();
    const field = element.closest<HTMLElement>("[data-field-id1988]")?.dataset.fieldId1988;
    const text = (element.ariaLabel ?? element.textContent).trim().replace(/\d+/g, "0").slice(0, 30);
    const name = `${tag}${field ? `#${field}` : ""} ${text}`;
    return { key: field ? `${tag}#${field}` : name, name, type: (element as HTMLInputElement).type };
  });

  const faults: string[] = [];
  const { clientWidth, scrollWidth } = document.documentElement;
  if (scrollWidth > clientWidth + 1) faults.push("the page is wider than its window");
  const unfinished = /.{0,15}(?:\bundefined\b|\bNaN\b|\[object |\{[a-z]+\}).{0,10}/g;
  // biome-ignore lint/performance/useDomNodeTextContent: only what shows counts, line by line
  for (const [text] of document.body.innerText.matchAll(unfinished)) faults.push(`unfinished text: ${text}`);
  for (const element of document.querySelectorAll<HTMLElement>("main *, [role=dialog] *")) {
    const isWider = element.scrollWidth > element.clientWidth + 1 && element.clientWidth >= 40;
    // Rows of tabs slide under the finger.
    if (!isWider || element.matches("input, textarea, select, .slides")) continue;
    if (/auto|scroll/.test(getComputedStyle(element).overflowX)) {
      faults.push(`scrolls sideways: ${element.tagName}.${element.className}`);
    }
  }
  const questions = dialogs.filter((dialog) => !dialog.matches(".wide") && !dialog.querySelector("input"));
  if (questions.length > 1) faults.push("two questions over each other");
  const { pressed } = marks;
  if (document.activeElement === document.body && pressed?.matches("button:enabled") && isShown(pressed)) {
    faults.push(`the keyboard is nowhere after ${pressed.dataset.fieldId1988 ?? pressed.textContent}`);
  }
  return {
    page: state?.page ?? document.title,
    dialogs: dialogs.map((dialog) => dialog.ariaLabel ?? ""),
    busy: Boolean(state?.busy || state?.panelBusy),
    controls,
    faults,
    items: state?.loaded ? JSON.stringify(state.items) : "",
  };
}

/** Brings a control into view and tells where to click it, and what lies over it by mistake. */
export function aim(index: number): { x: number; y: number; cover: string } | undefined {
  const marks = window as Window & Marks;
  const control = marks.shownControls?.[index];
  if (!control?.isConnected) return undefined;
  control.scrollIntoView({ block: "center", inline: "center", behavior: "instant" });
  const { height, left, top, width } = control.getBoundingClientRect();
  const [x, y] = [left + width / 2, top + height / 2];
  const over = document.elementFromPoint(x, y);
  const labels = [...((control as HTMLInputElement).labels ?? [])];
  const isFree =
    !over || control.contains(over) || over.contains(control) || labels.some((label) => label.contains(over));
  // What opens over a page covers some of it until one goes on elsewhere.
  const isMeant = over?.closest(
    "[popover], .backdrop, .quick-panel, .dock-more, .volume, .notice, .swatch, .help-tooltip, .audio-spectrum",
  );
  marks.pressed = isFree ? control : undefined;
  return { x, y, cover: isFree || isMeant ? "" : `${over?.tagName}.${over?.className}` };
}

/** Gives a control the keyboard, as Tab would after a while. */
export function reach(index: number): void {
  (window as Window & Marks).shownControls?.[index]?.focus();
}
