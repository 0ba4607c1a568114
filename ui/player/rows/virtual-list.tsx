/** A list of recordings that draws only the rows near what is seen, once it is long. */
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { MusicRecord1500 } from "../../../shared/music";
import { createRowHeights } from "./row-heights";
import { followRowKeys } from "./row-keys";

const LONGEST_WHOLE_LIST = 400;
/** Until the first rows are measured. */
const ROW_HEIGHT = 36;
const FEWEST_ROWS = 40;
const ROWS_AROUND = 12;
const PIXELS_BELOW = 900;
/** More rows at once would hold up the keys, and the music's next title. */
const ROWS_AT_ONCE = 20;
/** What follows comes, and what is left behind goes, while somebody may be scrolling. */
const ROWS_A_STEP = 12;
/** In place of the rows that aren't drawn. The browser must not hold the view on it, or the list runs away. */
const emptySpace = { pointerEvents: "none", overflowAnchor: "none" } as const;

/** The rows from `start` to before `end`. */
interface Rows {
  start: number;
  end: number;
}

interface WantedRows extends Rows {
  /** Those among them that are seen. */
  seen: Rows;
}

interface VirtualRecordListProps {
  records: readonly MusicRecord1500[];
  /** The scrolling element around the list. */
  scrollRef: RefObject<HTMLElement | null>;
  renderRow(record: MusicRecord1500, index: number): ReactNode;
  disabled?: boolean;
  /** How many records the list will have once all are loaded: a long list never starts as one that is drawn whole. */
  total?: number;
  /** Where the first row stands in a longer list that moves on: rows keep their elements when it does. */
  first?: number;
}

export function VirtualRecordList1604({
  disabled = false,
  first = 0,
  records,
  renderRow,
  scrollRef,
  total = 0,
}: VirtualRecordListProps) {
  const list = useRef<HTMLDivElement>(null);
  const isVirtual = !disabled && Math.max(records.length, total) > LONGEST_WHOLE_LIST;
  const measured = useRef(new Map<string, number>());
  /** Rows that were never seen count as high as the first ones that were, at the width that the list has. */
  const [usual, setUsual] = useState({ height: ROW_HEIGHT, width: 0 });
  const heights = useMemo(
    () =>
      createRowHeights(records.length, (row) => measured.current.get(records[row]?.id ?? "") ?? usual.height),
    [records, usual],
  );
  const [changes, setChanges] = useState(0);
  /** What is seen of the list, as the last scrolling told. */
  const seen = useRef({ top: 0, height: 0 });
  const [near, setNear] = useState<WantedRows>(() => rowsFromStart(Math.min(records.length, FEWEST_ROWS)));

  // biome-ignore lint/correctness/useExhaustiveDependencies: rows of other heights may leave room for more
  useLayoutEffect(choose, [changes, heights]);

  function choose(): void {
    const { height, top } = seen.current;
    const topRow = heights.rowAt(top);
    const start = Math.max(0, topRow - ROWS_AROUND);
    let end = Math.min(records.length, Math.max(start + FEWEST_ROWS, topRow + ROWS_AROUND));
    while (end < records.length && heights.start(end) < top + height + PIXELS_BELOW) end += 1;
    const inView = { start: Math.max(0, topRow - 1), end: Math.min(end, heights.rowAt(top + height) + 1) };
    setNear((last) => (last.start === start && last.end === end ? last : { start, end, seen: inView }));
  }

  useEffect(() => {
    const scroller = scrollRef.current;
    return list.current && scroller ? followRowKeys(list.current, scroller) : undefined;
  }, [scrollRef]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `choose` belongs to the heights
  useEffect(() => {
    const scroller = scrollRef.current;
    const view = scroller?.ownerDocument.defaultView as (Window & typeof globalThis) | null | undefined;
    if (!isVirtual || !scroller || !view) return;
    const look = () => {
      // A hidden list keeps its rows.
      if (!list.current || scroller.clientHeight === 0) return;
      const top = scroller.getBoundingClientRect().top - list.current.getBoundingClientRect().top;
      seen.current = { top: Math.max(0, top), height: scroller.clientHeight };
      choose();
    };
    look();
    scroller.addEventListener("scroll", look, { passive: true });
    const observer = new view.ResizeObserver(look);
    observer.observe(scroller);
    return () => {
      scroller.removeEventListener("scroll", look);
      observer.disconnect();
    };
  }, [heights, isVirtual, scrollRef]);

  const { end, start } = useRowsInSteps(records, first, isVirtual ? near : rowsFromStart(records.length));

  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows have other elements to watch
  useEffect(() => {
    const box = list.current;
    const view = box?.ownerDocument.defaultView as (Window & typeof globalThis) | null | undefined;
    if (!isVirtual || !box || !view) return;
    const observer = new view.ResizeObserver((entries) => {
      const rows = entries.map(({ borderBoxSize: [size], target }) => {
        const { ordinal, recordId = "" } = (target as HTMLElement).dataset;
        return {
          id: recordId,
          row: Number(ordinal) - 1,
          height: size?.blockSize ?? 0,
          width: size?.inlineSize,
        };
      });
      const shown = rows.filter(({ height }) => height > 0);
      const width = Math.round(shown[0]?.width ?? usual.width);
      if (width !== usual.width) {
        // In another width all rows are of another height.
        measured.current = new Map(shown.map(({ height, id }) => [id, height]));
        const total = shown.reduce((sum, { height }) => sum + height, 0);
        setUsual({ height: Math.round(total / shown.length), width });
        return;
      }
      const changed = shown.filter(({ height, row }) => heights.set(row, height));
      for (const { height, id } of changed) measured.current.set(id, height);
      if (changed.length > 0) setChanges((count) => count + 1);
    });
    for (const row of box.querySelectorAll("[data-record-id]")) observer.observe(row);
    return () => observer.disconnect();
  }, [heights, isVirtual, start, end, usual]);

  const last = Math.min(end, records.length);
  const above = heights.start(start);
  const below = heights.start(records.length) - heights.start(last);
  return (
    <div ref={list} className="music-list" data-whole={!isVirtual || undefined}>
      {above > 0 && <div aria-hidden style={{ ...emptySpace, height: above }} />}
      {records.slice(start, last).map((record, place) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: a queue may hold a recording twice
          key={`${record.id}-${first + start + place}`}
          data-record-id={record.id}
          data-ordinal={start + place + 1}
          data-field-key1988={`${record.id}-${start + place}`}
        >
          {renderRow(record, start + place)}
        </div>
      ))}
      {below > 0 && <div aria-hidden style={{ ...emptySpace, height: below }} />}
    </div>
  );
}

function rowsFromStart(end: number): WantedRows {
  return { start: 0, end, seen: { start: 0, end: Math.min(end, ROWS_AT_ONCE) } };
}

/** The rows that are drawn by now: those that are seen at once, the others little by little. */
function useRowsInSteps(records: readonly MusicRecord1500[], first: number, wanted: WantedRows): Rows {
  const head = records
    .slice(0, 3)
    .map(({ id }) => id)
    .join();
  const [drawn, setDrawn] = useState({ head, first, rows: wanted.seen });
  // Another list begins anew; one that moved on, or got longer, keeps what it has.
  const isOther = drawn.head !== head && drawn.first === first;
  const rows = isOther ? wanted.seen : withSeen(drawn.rows, wanted.seen);
  if (drawn.head !== head || drawn.first !== first || rows !== drawn.rows) setDrawn({ head, first, rows });
  const next = { start: stepTo(rows.start, wanted.start), end: stepTo(rows.end, wanted.end) };
  const isDone = next.start === rows.start && next.end === rows.end;
  useEffect(() => {
    if (isDone) return;
    const timer = setTimeout(() => setDrawn({ head, first, rows: { start: next.start, end: next.end } }));
    return () => clearTimeout(timer);
  }, [first, head, isDone, next.end, next.start]);
  return rows;
}

function withSeen(drawn: Rows, seen: Rows): Rows {
  if (drawn.end <= seen.start || drawn.start >= seen.end) return seen;
  if (drawn.start <= seen.start && drawn.end >= seen.end) return drawn;
  return { start: Math.min(drawn.start, seen.start), end: Math.max(drawn.end, seen.end) };
}

function stepTo(from: number, to: number): number {
  return from + Math.max(-ROWS_A_STEP, Math.min(ROWS_A_STEP, to - from));
}
