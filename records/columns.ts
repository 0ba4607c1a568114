import { rankTexts } from "../shared/collate";

/** For each item of a list the rank of one of its values: a whole number from 0. */
export type Column = readonly number[];

export function textColumn(texts: readonly string[], collator: Intl.Collator): Column {
  const ranks = rankTexts(texts, collator);
  return texts.map((text) => ranks.get(text) ?? 0);
}

/** Sorts by the first column in which two items differ. Equal ones keep their order, unless a comparison is given. */
export function sortByColumns<Item>(
  items: readonly Item[],
  columns: readonly Column[],
  compareEqual?: (a: Item, b: Item) => number,
): Item[] {
  let order = new Uint32Array(items.length).map((_, index) => index);
  for (const column of columns.toReversed()) order = sortByColumn(order, column);
  const sorted = items.map((_, place) => items[order[place] ?? 0] as Item);
  if (compareEqual === undefined) return sorted;

  const isEqual = (a: number, b: number) =>
    columns.every((column) => column[order[a] ?? 0] === column[order[b] ?? 0]);
  for (let start = 0, end = 1; start < sorted.length; start = end++) {
    while (end < sorted.length && isEqual(start, end)) end++;
    if (end - start < 2) continue;
    for (const [offset, item] of sorted.slice(start, end).sort(compareEqual).entries()) {
      sorted[start + offset] = item;
    }
  }
  return sorted;
}

/** Packs rank and place into one number each, because plain numbers sort many times faster than compared items. */
function sortByColumn(order: Uint32Array, column: Column): Uint32Array<ArrayBuffer> {
  const { length } = order;
  const packed = new Float64Array(length).map(
    (_, place) => (column[order[place] ?? 0] ?? 0) * length + place,
  );
  packed.sort();
  return order.map((_, place) => order[(packed[place] ?? 0) % length] ?? 0);
}

/** The first items that a sort would give, without sorting the others. */
export function firstInOrder<Item>(
  items: Iterable<Item>,
  count: number,
  compare: (a: Item, b: Item) => number,
): Item[] {
  const first: Item[] = [];
  for (const item of items) {
    let place = first.length;
    while (place > 0 && compare(item, first[place - 1] as Item) < 0) place--;
    if (place === count) continue;
    first.splice(place, 0, item);
    if (first.length > count) first.pop();
  }
  return first;
}
