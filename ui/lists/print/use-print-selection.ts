import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { kindLabel } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import { filterSorted, prepareSorts, type SortCriterion, sortRecords } from "../../../records/sort";
import { CULTURES, type Language } from "../../../shared/languages";
import { runWhenIdle } from "../../shell/base/idle";
import { useAfterPaint } from "../../shell/base/use-after-paint";
import {
  defaultPrintFilters,
  describeFilters,
  filterPrintSelection,
  loadPrintFilters,
  type PrintFilters1604,
  preparePrintFilters,
  storePrintFilters,
} from "./selection";

const ROWS_AT_ONCE = 80;

export interface PrintSelection {
  /** As typed; the matches follow a moment later. */
  filters: PrintFilters1604;
  /** Whether the matches are those of the filters and the order by now. */
  isCurrent: boolean;
  setFilters(change: Partial<PrintFilters1604>): void;
  /** No filter, and every match picked. */
  reset(): void;
  /** All that a medium of the collection can be filtered by. */
  genres: readonly string[];
  kinds: readonly string[];
  matches: readonly MediaRecord[];
  /** How many of the matches are drawn. */
  shown: number;
  showMore(): void;
  isPicked(record: MediaRecord): boolean;
  toggle(record: MediaRecord): void;
  pick(all: boolean): void;
  picked: readonly MediaRecord[];
  /** The filters in one line. */
  summary: string;
}

/** Which media are printed: by filters, which are kept, and by ticks, which go with the page. */
export function usePrintSelection(
  items: readonly MediaRecord[],
  sort: readonly SortCriterion[],
  language: Language,
  tr: (german: string) => string,
): PrintSelection {
  const [filters, changeFilters] = useState(loadPrintFilters);
  /** Nothing stands for all matches. */
  const [pickedIds, setPickedIds] = useState<ReadonlySet<string>>();
  const [shown, setShown] = useState(ROWS_AT_ONCE);
  const wanted = useMemo(() => ({ filters, sort }), [filters, sort]);
  const applied = useAfterPaint(wanted);

  const sorted = useMemo(
    () => sortRecords(items, applied.sort, CULTURES[language]),
    [items, applied.sort, language],
  );
  useEffect(() => {
    function* prepare() {
      yield* preparePrintFilters(items);
      yield* prepareSorts(items, CULTURES[language]);
    }
    return runWhenIdle(prepare());
  }, [items, language]);
  const matches = useMemo(() => filterPrintSelection(sorted, applied.filters), [sorted, applied.filters]);
  const picked = useMemo(
    () => (pickedIds ? filterSorted(matches, ({ id }) => pickedIds.has(id)) : matches),
    [matches, pickedIds],
  );
  const [genres, kinds] = useMemo(() => {
    const order = new Intl.Collator(language).compare;
    return [items.flatMap((record) => record.genres ?? []), items.map(kindLabel)].map((names) =>
      [...new Set(names)].sort(order),
    ) as [string[], string[]];
  }, [items, language]);

  function setFilters(change: Partial<PrintFilters1604>): void {
    const next = { ...filters, ...change };
    changeFilters(next);
    storePrintFilters(next);
    setShown(ROWS_AT_ONCE);
  }
  // A tick may come while the list is still that of the filters before.
  const latest = useRef(filters);
  useEffect(() => {
    latest.current = filters;
  }, [filters]);
  const toggle = useCallback(
    ({ id }: MediaRecord) =>
      setPickedIds((current) => {
        const next = new Set(
          current ?? filterPrintSelection(sorted, latest.current).map((match) => match.id),
        );
        if (!next.delete(id)) next.add(id);
        return next;
      }),
    [sorted],
  );
  const isPicked = ({ id }: MediaRecord) => pickedIds?.has(id) ?? true;
  return {
    filters,
    isCurrent: applied === wanted,
    setFilters,
    reset() {
      setFilters(defaultPrintFilters);
      setPickedIds(undefined);
    },
    genres,
    kinds,
    matches,
    shown,
    showMore: () => setShown(shown + ROWS_AT_ONCE),
    isPicked,
    toggle,
    pick: (all) => setPickedIds(all ? undefined : new Set()),
    picked,
    summary: describeFilters(applied.filters, language, tr),
  };
}
