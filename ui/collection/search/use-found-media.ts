import { useDeferredValue, useMemo } from "react";
import { useRoot, useRootState } from "../../shell/root/context";
import { useStore } from "../../shell/store";
import { type FoundMedia, findMedia, findVisibleItems, searchFilters } from "./found-media";

/** What the criteria find. It follows them a moment later, so that a typed letter shows at once. */
export function useFoundMedia(): FoundMedia {
  const { search } = useRoot();
  const items = useRootState((state) => state.items);
  const preferences = useRootState((state) => state.preferences);
  const criteria = useStore(search.state, (state) => state.criteria);
  const asked = useDeferredValue(
    useMemo(() => ({ items, preferences, criteria }), [items, preferences, criteria]),
  );
  return useMemo(() => {
    const visibleItems = findVisibleItems(asked.items, asked.preferences);
    return findMedia(visibleItems, searchFilters(asked.criteria, asked.preferences));
  }, [asked]);
}
