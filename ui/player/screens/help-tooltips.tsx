/** Shows what a control does once the pointer rests on it, or at once for the keyboard. */
import { useEffect, useRef } from "react";

const REST_MS = 2000;
const TOOLTIP_ID = "help-tooltip1602";
/** The tooltip's largest height with the distance that it keeps from the window's lower edge. */
const ROOM = 155;
const MARGIN = 8;
const RIGHT_MARGIN = 10;
const GAP = 7;
/** Lower than this no line of text fits between the window's edge and the control. */
const LOWEST = 40;

/** Elements say their help in `data-help1602`. */
export function HelpTooltips1602({ enabled }: { enabled: boolean }) {
  const mark = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    const document = enabled && mark.current?.ownerDocument;
    return document ? showHelpTooltips(document) : undefined;
  }, [enabled]);
  return <span ref={mark} hidden />;
}

function helpedElement(target: EventTarget | null): HTMLElement | undefined {
  return (target as Element | null)?.closest?.<HTMLElement>("[data-help1602]") ?? undefined;
}

/** Many icons are only named, which needs no second time. */
const isNamed = (element: HTMLElement, help: string) =>
  (element.ariaLabel ?? element.textContent).includes(help);

/**
 * Tells a screen reader what the controls do that the Tab key may come to. A description that only arrives with the
 * focus would be said twice: with the control, and as a change of it.
 */
function describeStops(document: Document): void {
  for (const element of document.querySelectorAll<HTMLElement>("[data-help1602]")) {
    const { help1602: help = "" } = element.dataset;
    if (element.tabIndex < 0 || element.ariaDescription === help || isNamed(element, help)) continue;
    element.ariaDescription = help;
  }
}

/** Works in the whole document until the returned function is called. */
function showHelpTooltips(document: Document): () => void {
  const view = document.defaultView;
  if (!view) return () => {};
  const tooltip = document.createElement("div");
  tooltip.id = TOOLTIP_ID;
  tooltip.className = "help-tooltip";
  tooltip.role = "tooltip";
  let anchor: HTMLElement | undefined;
  let description: string | null = null;
  let timer: number | undefined;
  /** What the pointer was moved to. */
  let pointed: HTMLElement | undefined;
  /** Who presses a control wants no help with it, and the tooltip would lie over what is wanted next. */
  let pressed: HTMLElement | undefined;
  /** Arrows lead past many controls of the same kind, whose text would cover what comes next. */
  let isPassing = false;

  function hide(): void {
    view?.clearTimeout(timer);
    if (!anchor) return;
    if (description === null) anchor.removeAttribute("aria-describedby");
    else anchor.setAttribute("aria-describedby", description);
    anchor = undefined;
    tooltip.remove();
  }

  function show(element: HTMLElement): void {
    hide();
    const text = element.dataset.help1602;
    if (!view || !text || !element.isConnected) return;
    // Controls whose words give way to a sign in small windows need the help only there.
    const words = element.querySelector("span");
    if (words?.textContent === text && words.checkVisibility()) return;
    anchor = element;
    description = element.getAttribute("aria-describedby");
    if (element.ariaDescription !== text && !isNamed(element, text)) {
      element.setAttribute("aria-describedby", description ? `${description} ${TOOLTIP_ID}` : TOOLTIP_ID);
    }
    const { bottom, left, top } = element.getBoundingClientRect();
    const y = Math.max(MARGIN, Math.min(bottom + GAP, view.innerHeight - ROOM));
    tooltip.textContent = text;
    tooltip.style.maxHeight = "";
    document.body.append(tooltip);
    // Without the page's scroll bar, which would lie over the tooltip.
    const furthest = document.documentElement.clientWidth - RIGHT_MARGIN - tooltip.offsetWidth;
    tooltip.style.left = `${Math.max(MARGIN, Math.min(left, furthest))}px`;
    // The control must stay free for the click: near the lower edge a short text still fits below it, a long one not.
    const height = tooltip.offsetHeight;
    const fitsBelow = bottom + GAP + height <= view.innerHeight - MARGIN;
    const above = top - GAP - y;
    const liesAbove = !fitsBelow && above >= LOWEST;
    if (liesAbove) tooltip.style.maxHeight = `${above}px`;
    tooltip.style.top = `${fitsBelow ? bottom + GAP : liesAbove ? Math.max(y, top - GAP - height) : y}px`;
  }

  const staysInside = ({ relatedTarget }: MouseEvent | FocusEvent) =>
    relatedTarget instanceof (view as Window & typeof globalThis).Node &&
    (anchor?.contains(relatedTarget) || tooltip.contains(relatedTarget));

  const controller = new AbortController();
  const { signal } = controller;
  const listening = { signal, capture: true };
  // Lists change below a pointer that rests, as when somebody types a search: only a move points at something.
  document.addEventListener(
    "pointermove",
    ({ target }) => {
      const element = helpedElement(target);
      if (element === pointed || element === pressed) return;
      pointed = element;
      pressed = undefined;
      if (!element || element === anchor) return;
      view.clearTimeout(timer);
      timer = view.setTimeout(() => show(element), REST_MS);
    },
    listening,
  );
  // What is taken away below the pointer is never left.
  document.addEventListener("pointerover", () => anchor?.isConnected === false && hide(), listening);
  document.addEventListener(
    "pointerout",
    (event) => {
      if (staysInside(event)) return;
      pointed = undefined;
      hide();
    },
    listening,
  );
  document.addEventListener("focusout", (event) => staysInside(event) || hide(), listening);
  document.addEventListener(
    "focusin",
    ({ target }) => {
      const element = helpedElement(target);
      if (element && element === target && !isPassing && element.matches(":focus-visible")) show(element);
    },
    listening,
  );
  document.addEventListener(
    "keydown",
    ({ key }) => {
      if (key === "Tab") describeStops(document);
      isPassing = key.startsWith("Arrow");
      if (key === "Escape") hide();
    },
    listening,
  );
  document.addEventListener(
    "pointerdown",
    ({ target }) => {
      if (target === tooltip) return;
      hide();
      pressed = helpedElement(target);
    },
    listening,
  );
  // A long text scrolls by itself.
  view.addEventListener("scroll", ({ target }) => target !== tooltip && hide(), listening);
  view.addEventListener("resize", hide, { signal });
  return () => {
    controller.abort();
    hide();
  };
}
