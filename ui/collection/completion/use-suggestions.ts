import { useEffect, useState } from "react";
import { derived } from "../../../records/derived";
import type { MediaRecord } from "../../../records/record";
import { type SuggestionLists, suggestionLists } from "../../../records/suggestions";
import { runWhenIdle } from "../../shell/base/idle";
import { useRoot, useRootState } from "../../shell/root/context";
import { findVisibleItems } from "../../shell/root/found-media";

const NONE: readonly string[] = [];

/** The lists that were worked out for a collection, for as long as it lives. */
const listsOf = derived((_items: readonly MediaRecord[]) => new Map<string, readonly string[]>());

/**
 * The values that the visible media hold for a field, the most frequent first. The list is empty until the page had
 * the time to work it out, and an older one stays until the new one is there.
 */
export function useSuggestions(
  field: keyof SuggestionLists | undefined,
  compilationArtists = true,
): readonly string[] {
  const locale = useRoot().locale();
  const items = useRootState((state) => findVisibleItems(state.items, state.preferences));
  const [list, setList] = useState(NONE);
  useEffect(() => {
    if (!field) return undefined;
    const lists = listsOf(items);
    const name = [field, compilationArtists, locale].join();
    const known = lists.get(name);
    if (known) {
      setList(known);
      return undefined;
    }
    return runWhenIdle(suggestionLists(items, compilationArtists, locale)[field], (ranked) => {
      lists.set(name, ranked);
      setList(ranked);
    });
  }, [field, items, compilationArtists, locale]);
  return field ? list : NONE;
}
