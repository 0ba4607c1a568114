import { useEffect, useMemo } from "react";
import { runWhenIdle } from "../../shell/base/idle";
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
import { noCriteria } from "../../shell/root/search-criteria";
import { prepareSearch } from "../rules/search";

export interface ListedMedia extends FoundMedia {
  /** How many rows there are; for a moment, only the first of them are known in their order. */
  count: number;
  isCollectionEmpty: boolean;
}

const ROWS_IN_VIEW = 12;

/** What the criteria find. It follows them a moment later, so that a typed letter shows at once. */
export function useFoundMedia(): ListedMedia {
  const { search } = useRoot();
  const items = useRootState((state) => state.items);
  const preferences = useRootState((state) => state.preferences);
  const criteria = useStore(search.state, (state) => state.criteria);
  const asked = useAfterPaint(
    useMemo(() => ({ items, preferences, criteria }), [items, preferences, criteria]),
  );
  const visibleItems = findVisibleItems(asked.items, asked.preferences);
  useEffect(
    () => runWhenIdle(prepareSearch(visibleItems, searchFilters(noCriteria, asked.preferences))),
    [visibleItems, asked.preferences],
  );
  // After each letter, what is in view comes first.
  const isInView = useAfterPaint(asked.criteria) === asked.criteria;
  const filters = useMemo(() => searchFilters(asked.criteria, asked.preferences), [asked]);
  return useMemo(() => {
    const isCollectionEmpty = asked.items.length === 0;
    if (!isInView) return { ...findFirstMedia(visibleItems, filters, ROWS_IN_VIEW), isCollectionEmpty };
    const found = findMedia(visibleItems, filters);
    return { ...found, count: found.rows.length, isCollectionEmpty };
  }, [visibleItems, asked, filters, isInView]);
}
