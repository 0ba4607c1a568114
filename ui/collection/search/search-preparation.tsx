import { useEffect } from "react";
import { prepareSearch } from "../../../records/search";
import { runWhenIdle } from "../../shell/base/idle";
import { useStore } from "../../shell/base/store";
import { useRoot, useRootState } from "../../shell/root/context";
import { findVisibleItems, searchFilters } from "../../shell/root/found-media";
import { noCriteria } from "../../shell/root/search-criteria";

/**
 * Works out what a search needs while the person is still on the way to it, so that the first letter finds as soon as
 * all others. Whoever only plays music is spared the memory. Draws nothing, and by itself leaves the pages alone.
 */
export function SearchPreparation() {
  const { search } = useRoot();
  const isNear = useRootState(({ page }) => page !== "player" && page !== "music");
  const preferences = useRootState((state) => state.preferences);
  const items = useRootState((state) => findVisibleItems(state.items, state.preferences));
  const hasQuery = useStore(search.state, ({ criteria }) => criteria.query !== "");
  useEffect(() => {
    if (!isNear) return undefined;
    return runWhenIdle(prepareSearch(items, searchFilters(noCriteria, preferences), hasQuery));
  }, [isNear, items, preferences, hasQuery]);
  return null;
}
