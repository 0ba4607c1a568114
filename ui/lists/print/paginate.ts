/** Distributes the rows of a list over pages, so that each shelf begins under a heading of its own. */
import { collatorFor } from "../../../shared/collate";

export type ShelfPageItem1200<Row> =
  | { kind: "heading"; shelf: string /** The shelf began on an earlier page. */; continued: boolean }
  | { kind: "row"; row: Row /** Its place in the whole list. */; index: number };

export type ShelfPage<Row> = ShelfPageItem1200<Row>[];

/**
 * All pages, at least one. A shelf that fits on a page is never split. Heights are in any one unit; a row that fits on
 * no page fails.
 */
export function paginateByShelf1200<Row>(...list: Parameters<typeof shelfPages<Row>>): ShelfPage<Row>[] {
  return [...shelfPages(...list)];
}

/** The same pages one by one: heights are asked for only as far as the next page needs them. */
export function* shelfPages<Row>(
  rows: readonly Row[],
  shelfOf: (row: Row) => string,
  heightOf: (row: Row, index: number) => number,
  available: number,
  heading = 26,
  locale = "de-DE",
): Generator<ShelfPage<Row>> {
  if (!Number.isFinite(available) || available <= heading) {
    throw new Error("Der Seitenkopf lässt zu wenig Platz für die Liste.");
  }
  const shelves = Map.groupBy(rows.keys(), (index) => shelfOf(rows[index] as Row));
  const { compare } = collatorFor(locale);
  const ordered = [...shelves].sort(([a], [b]) => Number(a === "") - Number(b === "") || compare(a, b));

  const heights: number[] = [];
  function measure(index: number): number {
    const height = heights[index] ?? heightOf(rows[index] as Row, index);
    if (!Number.isFinite(height) || height <= 0 || height + heading > available) {
      throw new Error(
        "Eine Tabellenzeile ist zu hoch. Bitte weniger Spalten oder eine kleinere Schrift wählen.",
      );
    }
    heights[index] = height;
    return height;
  }
  /** Whether these rows with their heading fit on a page that is filled up to here. */
  function fits(indexes: readonly number[], filled: number): boolean {
    let end = filled + heading;
    return indexes.every((index) => {
      end += measure(index);
      return end <= available;
    });
  }

  let page: ShelfPage<Row> = [];
  let used = 0;
  for (const [shelf, indexes] of ordered) {
    const isSplit = !fits(indexes, used) && fits(indexes, 0);
    if (page.length > 0 && (isSplit || !fits(indexes.slice(0, 1), used))) {
      yield page;
      page = [];
      used = 0;
    }
    page.push({ kind: "heading", shelf, continued: false });
    used += heading;
    for (const index of indexes) {
      const height = measure(index);
      if (used + height > available) {
        yield page;
        page = [{ kind: "heading", shelf, continued: true }];
        used = heading;
      }
      page.push({ kind: "row", row: rows[index] as Row, index });
      used += height;
    }
  }
  if (page.length > 0 || rows.length === 0) yield page;
}
