import { type RefObject, useEffect } from "react";
import type { AppPageId } from "../root/navigation";

/** The control that changed the page is often gone with the old one; the keyboard then goes on within the new page. */
export function usePageFocus(page: AppPageId, area: RefObject<HTMLElement | null>): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page begins anew
  useEffect(() => {
    // The music page changes its face only after the shell.
    const timer = setTimeout(() => {
      if (document.activeElement === document.body) area.current?.focus({ preventScroll: true });
    });
    return () => clearTimeout(timer);
  }, [page, area]);
}
