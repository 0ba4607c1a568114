/** Keeps the head rows of dialogs and pages in view, one below the other, by measuring their heights. */
import { useEffect, useLayoutEffect } from "react";
import type { AppPageId } from "../root/navigation";

interface Mark {
  attribute: string;
  variable: string;
}

const DIALOG: Mark = { attribute: "data-sticky-dialog1602", variable: "--dialog-top1602" };
const PAGE: Mark = { attribute: "data-sticky-head1602", variable: "--head-top1602" };

const DIALOG_ROWS = ":scope > :is(.dialog-head, header, .tabs, .segments)";
const PAGE_ROWS = ":is(.page-head, .cloud-heading, .cloud-toggles, .tabs, .segments)";

export function useStickyHeaders1602(page: AppPageId): void {
  useLayoutEffect(
    () =>
      keepStacked(document.body, DIALOG, () =>
        [...document.querySelectorAll(".dialog")].map((box) => box.querySelectorAll(DIALOG_ROWS)),
      ),
    [],
  );

  // The rows belong to the page that shows, so its id starts the measuring anew.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    const area = document.querySelector<HTMLElement>(".subpage-main");
    if (!area) return;
    const rows = `:scope > ${PAGE_ROWS}, :scope > section > ${PAGE_ROWS}`;
    return keepStacked(area, PAGE, () => [area.querySelectorAll(rows)]);
  }, [page]);
}

/** Measures now and after each change, once for each drawn frame; the answer takes every mark away. */
function keepStacked(area: HTMLElement, mark: Mark, findStacks: () => NodeListOf<Element>[]): () => void {
  let frame = 0;

  function measure(): void {
    frame = 0;
    for (const stack of findStacks()) {
      let top = 0;
      for (const row of stack) {
        if (!(row instanceof HTMLElement) || row.getClientRects().length === 0) continue;
        row.setAttribute(mark.attribute, "true");
        row.style.setProperty(mark.variable, `${top}px`);
        top += row.getBoundingClientRect().height;
      }
    }
  }
  function schedule(): void {
    frame ||= requestAnimationFrame(measure);
  }

  measure();
  const additions = new MutationObserver(schedule);
  additions.observe(area, { childList: true, subtree: true });
  const sizes = new ResizeObserver(schedule);
  sizes.observe(area);
  window.addEventListener("resize", schedule);
  return () => {
    cancelAnimationFrame(frame);
    additions.disconnect();
    sizes.disconnect();
    window.removeEventListener("resize", schedule);
    for (const row of area.querySelectorAll<HTMLElement>(`[${mark.attribute}]`)) {
      row.removeAttribute(mark.attribute);
      row.style.removeProperty(mark.variable);
    }
  };
}
