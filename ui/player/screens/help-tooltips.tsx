/** Shows what a control does once the pointer rests on it, or at once for the keyboard. */
import { useEffect, useRef } from "react";

const REST_MS = 2000;
const TOOLTIP_ID = "help-tooltip1602";
/** The tooltip's largest size with the distance that it keeps from the window's edges. */
const ROOM = { width: 370, height: 155 };
const MARGIN = 8;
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
    anchor = element;
    description = element.getAttribute("aria-describedby");
    element.setAttribute("aria-describedby", description ? `${description} ${TOOLTIP_ID}` : TOOLTIP_ID);
    const { bottom, left, top } = element.getBoundingClientRect();
    const x = Math.max(MARGIN, Math.min(left, view.innerWidth - ROOM.width));
    const y = Math.max(MARGIN, Math.min(bottom + GAP, view.innerHeight - ROOM.height));
    tooltip.textContent = text;
    tooltip.style.left = `${x}px`;
    tooltip.style.top = `${y}px`;
    // Near the lower edge the text lies above its control, which must stay free for the click.
    const above = top - GAP - y;
    tooltip.style.maxHeight = y < bottom && above >= LOWEST ? `${above}px` : "";
    document.body.append(tooltip);
  }

  const staysInside = ({ relatedTarget }: MouseEvent | FocusEvent) =>
    relatedTarget instanceof (view as Window & typeof globalThis).Node &&
    (anchor?.contains(relatedTarget) || tooltip.contains(relatedTarget));

  const controller = new AbortController();
  const { signal } = controller;
  const listening = { signal, capture: true };
  document.addEventListener(
    "pointerover",
    ({ target }) => {
      const element = helpedElement(target);
      if (!element || element === anchor) return;
      view.clearTimeout(timer);
      timer = view.setTimeout(() => show(element), REST_MS);
    },
    listening,
  );
  document.addEventListener("pointerout", (event) => staysInside(event) || hide(), listening);
  document.addEventListener("focusout", (event) => staysInside(event) || hide(), listening);
  document.addEventListener(
    "focusin",
    ({ target }) => {
      const element = helpedElement(target);
      if (element && element === target && element.matches(":focus-visible")) show(element);
    },
    listening,
  );
  document.addEventListener("keydown", ({ key }) => key === "Escape" && hide(), listening);
  // A long text scrolls by itself.
  view.addEventListener("scroll", ({ target }) => target !== tooltip && hide(), listening);
  view.addEventListener("resize", hide, { signal });
  return () => {
    controller.abort();
    hide();
  };
}
