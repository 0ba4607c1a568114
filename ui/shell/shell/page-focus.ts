import { type RefObject, useEffect, useRef } from "react";
import type { AppPageId } from "../root/navigation";

/** The control that changed the page is often gone with the old one; the keyboard then goes on within the new page. */
export function usePageFocus(page: AppPageId, area: RefObject<HTMLElement | null>): void {
  const last = useRef(page);
  useEffect(() => {
    const changed = last.current !== page;
    last.current = page;
    if (changed && document.activeElement === document.body) area.current?.focus({ preventScroll: true });
  }, [page, area]);
}
