/** Small values that all music lists share. */

export const findingsPageSize1000 = 100;
export const resultPageSize1500 = 200;
export const queuePageSize1500 = 50;
export const musicLanguageTags1500: readonly string[] = [
  "unknown",
  "instrumental",
  "multilingual",
  "de",
  "en",
  "nl",
  "fr",
  "es",
  "pt",
  "ru",
  "el",
];

export function shuffleList<Item>(list: readonly Item[], random: () => number = Math.random): Item[] {
  const shuffled = [...list];
  for (let last = shuffled.length - 1; last > 0; last--) {
    const value = random();
    if (!(value >= 0 && value < 1)) throw new RangeError("Random value must be in [0, 1)");
    const other = Math.floor(value * (last + 1));
    [shuffled[last], shuffled[other]] = [shuffled[other] as Item, shuffled[last] as Item];
  }
  return shuffled;
}

export { formatHoursMinutesSeconds as formatDuration1500 } from "../shell/base/format-minutes";

export function uniqueNonEmpty<Item>(list: readonly (Item | null | undefined)[]): Item[] {
  return [...new Set(list.filter((item): item is Item => Boolean(item)))];
}
