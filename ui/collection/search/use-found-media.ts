import { useEffect, useMemo } from "react";
import { runWhenIdle } from "../../shell/base/idle";
import { useStore } from "../../shell/base/store";
import { useAfterPaint } from "../../shell/base/use-after-paint";
import { useRoot, useRootState } from "../../shell/root/context";
import { type FoundMedia, findMedia, findVisibleItems, searchFilters } from "../../shell/root/found-media";
import { noCriteria, type SearchCriteria } from "../../shell/root/search-criteria";
import { prepareSearch } from "../rules/search";

/** What the criteria find. It follows them a moment later, so that a typed letter shows at once. */
export function useFoundMedia(): FoundMedia & { criteria: SearchCriteria; isCollectionEmpty: boolean } {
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
  const found = useMemo(
    () => findMedia(visibleItems, searchFilters(asked.criteria, asked.preferences)),
    [visibleItems, asked],
  );
  return { ...found, criteria: asked.criteria, isCollectionEmpty: asked.items.length === 0 };
}
