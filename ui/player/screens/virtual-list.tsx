/** A list of recordings that draws only the rows near what is seen, once it is long. */
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { MusicRecord1500 } from "../../../shared/music";

const LONGEST_WHOLE_LIST = 400;
const ROW_HEIGHT = 152;
const FEWEST_ROWS = 40;
const ROWS_AROUND = 12;
const PIXELS_BELOW = 900;

/** The rows from `start` to before `end`. */
interface RowWindow {
  readonly start: number;
  readonly end: number;
}

export interface VirtualRecordListProps {
  records: readonly MusicRecord1500[];
  /** The scrolling element around the list. */
  scrollRef: RefObject<HTMLElement | null>;
  renderRow(record: MusicRecord1500, index: number): ReactNode;
  disabled?: boolean;
}

/** Where each row begins, and at the end where the list ends. */
function offsetsOf(records: readonly MusicRecord1500[], heights: ReadonlyMap<string, number>): Float64Array {
  const offsets = new Float64Array(records.length + 1);
  records.forEach(({ id }, index) => {
    offsets[index + 1] = (offsets[index] as number) + (heights.get(id) ?? ROW_HEIGHT);
  });
  return offsets;
}

/** The first row that doesn't begin above the position. */
function firstRowAt(offsets: Float64Array, position: number): number {
  let low = 0;
  let high = offsets.length - 1;
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((offsets[middle] as number) < position) low = middle + 1;
    else high = middle;
  }
  return low;
}

export function VirtualRecordList1604({
  disabled = false,
  records,
  renderRow,
  scrollRef,
}: VirtualRecordListProps) {
  const list = useRef<HTMLDivElement>(null);
  const heights = useRef(new Map<string, number>());
  const [measured, setMeasured] = useState(0);
  const [rows, setRows] = useState<RowWindow>({ start: 0, end: FEWEST_ROWS });
  const isVirtual = !disabled && records.length > LONGEST_WHOLE_LIST;
  // biome-ignore lint/correctness/useExhaustiveDependencies: `measured` says that the heights changed
  const offsets = useMemo(() => offsetsOf(records, heights.current), [records, measured]);

  useLayoutEffect(() => {
    const scroller = scrollRef.current;
    const view = scroller?.ownerDocument.defaultView;
    if (!isVirtual || !scroller || !view) return;
    const choose = () => {
      const box = scroller.getBoundingClientRect();
      const top = Math.max(0, box.top - (list.current?.getBoundingClientRect().top ?? 0));
      const first = firstRowAt(offsets, top);
      const start = Math.max(0, first - ROWS_AROUND);
      let end = Math.min(records.length, Math.max(start + FEWEST_ROWS, first + ROWS_AROUND));
      const bottom = top + scroller.clientHeight + PIXELS_BELOW;
      while (end < records.length && (offsets[end] as number) < bottom) end += 1;
      setRows((shown) => (shown.start === start && shown.end === end ? shown : { start, end }));
    };
    choose();
    scroller.addEventListener("scroll", choose, { passive: true });
    view.addEventListener("resize", choose);
    return () => {
      scroller.removeEventListener("scroll", choose);
      view.removeEventListener("resize", choose);
    };
  }, [isVirtual, offsets, records, scrollRef]);

  const { end, start } = isVirtual ? rows : { start: 0, end: records.length };

  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows have other elements to watch
  useEffect(() => {
    const box = list.current;
    const Observer = (box?.ownerDocument.defaultView as (Window & typeof globalThis) | null)?.ResizeObserver;
    if (!isVirtual || !box || !Observer) return;
    const observer = new Observer((entries) => {
      let changed = false;
      for (const { borderBoxSize, target } of entries) {
        const id = (target as HTMLElement).dataset.recordId ?? "";
        const height = borderBoxSize[0]?.blockSize ?? target.getBoundingClientRect().height;
        if (height <= 0 || Math.abs(height - (heights.current.get(id) ?? ROW_HEIGHT)) <= 0.5) continue;
        heights.current.set(id, height);
        changed = true;
      }
      if (changed) setMeasured((count) => count + 1);
    });
    for (const row of box.querySelectorAll("[data-record-id]")) observer.observe(row);
    return () => observer.disconnect();
  }, [isVirtual, records, start, end]);

  const above = offsets[start] ?? 0;
  const below = (offsets[records.length] ?? 0) - (offsets[Math.min(end, records.length)] ?? 0);
  return (
    <div ref={list} className="music-list">
      {isVirtual && above > 0 && <div aria-hidden style={{ height: above, pointerEvents: "none" }} />}
      {records.slice(start, end).map((record, place) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: a queue may hold a recording twice
          key={`${record.id}-${start + place}`}
          data-record-id={record.id}
          data-ordinal={start + place + 1}
          data-field-key1988={`${record.id}-${start + place}`}
        >
          {renderRow(record, start + place)}
        </div>
      ))}
      {isVirtual && below > 0 && <div aria-hidden style={{ height: below, pointerEvents: "none" }} />}
    </div>
  );
}
