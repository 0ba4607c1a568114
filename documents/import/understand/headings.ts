/** Finds out what the columns are for in lists that people keep themselves or that other programs write. */
import { albumWords, columnWords, nameWords, numberWords, songWords } from "../../../texts/list-words";
import type { ColumnMapping, ImportField } from "./fields";

/** The same with and without accents, for many people leave them out. */
export function headingKey(text: string): string {
  return text
    .normalize("NFKD")
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, "");
}

const keysOf = (words: readonly string[]) => words.map(headingKey);
const fieldKeys = Object.entries(columnWords satisfies Partial<Record<ImportField, readonly string[]>>).map(
  ([field, words]) => [field as ImportField, keysOf(words)] as const,
);
const albumKeys = keysOf(albumWords);
const songKeys = keysOf(songWords);
const nameKeys = keysOf(nameWords);
const numberKeys = keysOf(numberWords);

/** The column with the numbers under which the labels sell their records; -1 for none. */
export function findCatalogueNumbers(headers: readonly string[]): number {
  return headers.findIndex((header) => numberKeys.includes(headingKey(header)));
}

/** Adds the columns whose titles anybody would understand, where no exported title has claimed the field. */
export function familiarColumns(headers: readonly string[], known: ColumnMapping): ColumnMapping {
  const mapping = { ...known };
  const keys = headers.map(headingKey);
  const take = (field: ImportField, titles: readonly string[]) => {
    const used = Object.values(mapping);
    const column = titles
      .map((title) => keys.indexOf(title))
      .find((place) => place >= 0 && !used.includes(place));
    if (column !== undefined) mapping[field] ??= column;
  };
  const album = keys.findIndex((key) => albumKeys.includes(key));
  if (album >= 0) mapping.title = album;
  for (const [field, titles] of fieldKeys) take(field, titles);
  // Where there is no artist, the name may be theirs.
  if (album >= 0) take("trackTitle", mapping.artist === undefined ? songKeys : [...songKeys, ...nameKeys]);
  // Nobody numbers songs without naming them: "Track" is their title then.
  const { trackPosition = -1 } = mapping;
  if (mapping.trackTitle === undefined && keys[trackPosition] === "track") {
    mapping.trackTitle = trackPosition;
    delete mapping.trackPosition;
  }
  // Some lists know the year only from the day of the release.
  if (mapping.released !== undefined) mapping.year ??= mapping.released;
  return mapping;
}
