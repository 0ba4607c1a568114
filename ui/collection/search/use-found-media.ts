import { useMemo } from "react";
import { useStore } from "../../shell/base/store";
import { useAfterPaint } from "../../shell/base/use-after-paint";
import { useRoot, useRootState } from "../../shell/root/context";
import {
  type FoundMedia,
  findFirstMedia,
  findMedia,
  findVisibleItems,
  searchFilters,
} from "../../shell/root/found-media";

export interface ListedMedia extends FoundMedia {
  /** How many rows there are, of which only those that are shown have to be known. */
  count: number;
  isCollectionEmpty: boolean;
}

const ROWS_IN_VIEW = 12;

/** What the criteria find. It follows them a moment later, so that a typed letter shows at once. */
export function useFoundMedia(): ListedMedia {
  const { search } = useRoot();
  const items = useRootState((state) => state.items);
  const preferences = useRootState((state) => state.preferences);
  const isExport = useRootState(({ page }) => page === "export");
  const criteria = useStore(search.state, (state) => state.criteria);
  const shown = useStore(search.state, (state) => state.shown);
  const asked = useAfterPaint(
    useMemo(() => ({ items, preferences, criteria }), [items, preferences, criteria]),
  );
  const visibleItems = findVisibleItems(asked.items, asked.preferences);
  const found = useMemo(() => {
    const filters = searchFilters(asked.criteria, asked.preferences);
    const isCollectionEmpty = asked.items.length === 0;
    // Nobody sees the order of the others, but an export writes them all.
    if (!isExport) return { ...findFirstMedia(visibleItems, filters, shown), isCollectionEmpty };
    const all = findMedia(visibleItems, filters);
    return { ...all, count: all.rows.length, isCollectionEmpty };
  }, [visibleItems, asked, shown, isExport]);
  // After each letter, what is in view comes first.
  const isInView = useAfterPaint(asked.criteria) === asked.criteria;
  return useMemo(
    () => (isInView ? found : { ...found, rows: found.rows.slice(0, ROWS_IN_VIEW) }),
    [found, isInView],
  );
}
