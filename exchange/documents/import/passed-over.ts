/** What somebody has changed in those cells of the program's tables that hold no more than words for people. */
import { sameValue } from "../../../shared/json";
import { LANGUAGES } from "../../../shared/languages";
import type { MediaRecord, Packaging } from "../../../ui/collection/rules/record";
import { packagingWords } from "../../../ui/texts/export-words";
import { keyedText } from "../../../ui/texts/read";
import { packagingWord } from "../export/cells";
import { bookColumns, cassetteColumns } from "../export/detail-sheets";
import { albumFields } from "./album-cells";
import { CLEARED, type ImportCandidate } from "./candidate";
import { exportedCells } from "./exported-fields";
import type { ImportField } from "./fields";
import type { TableLine } from "./table-line";

/** Each line has its id, its kind and its place. */
const clearable = [...albumFields, "barcode" as const].filter(
  (field) => !["id", "kind", "shelf", "position"].includes(field),
);

/** Most lines of a table have the same empty cells: they share one list. */
export function emptyCellReader(): (line: TableLine) => readonly ImportField[] {
  const lists = new Map<string, readonly ImportField[]>();
  return (line) => {
    const empty = clearable.filter((field) => line.value(field) === "");
    const key = empty.join();
    const known = lists.get(key) ?? empty;
    lists.set(key, known);
    return known;
  };
}

/** Which packaging somebody has written in place of the word that the program had worked out. */
export function editedPackaging(
  target: MediaRecord,
  candidate: ImportCandidate,
): Packaging | "unknown" | undefined {
  const { album, packagingWord: word } = candidate;
  if (!word || !isOfToday(target, candidate)) return undefined;
  // Otherwise the word may just be an old one.
  const isSameAlbum = album.title === target.title && album.discs === target.discs;
  const isWorkedOut = LANGUAGES.some((language) => packagingWord(target, language) === word);
  if (!isSameAlbum || isWorkedOut) return undefined;
  const says = (key: string) =>
    LANGUAGES.some((language) => keyedText(packagingWords, language, key) === word);
  if (says("Box")) return "box";
  return ["Einzelalbum", "Doppelalbum", "Mehrfachalbum"].some(says) ? "album" : "unknown";
}

/** Whether the medium is still the one that the program wrote into the file, as far as one can tell. */
function isOfToday(target: MediaRecord, { album, identifiersComplete }: ImportCandidate): boolean {
  return identifiersComplete && album.synced_at === target.synced_at && album.version === target.version;
}

/**
 * The messages for cells that are empty, where the medium has something to say. An old table just doesn't know it yet, if a
 * release was compared since.
 */
export function clearedCells(target: MediaRecord, candidate: ImportCandidate): string[] {
  const { emptied = [] } = candidate;
  if (emptied.length === 0 || !isOfToday(target, candidate)) return [];
  const cells: Readonly<Record<string, unknown>> = exportedCells(target);
  const details: Readonly<Record<string, unknown>> = { ...target.video, ...target.book };
  const titles: Readonly<Record<string, string>> = { ...cassetteColumns, ...bookColumns };
  return emptied.flatMap((field) => {
    if (Object.hasOwn(cells, field)) return cells[field] === "" ? [] : CLEARED + field;
    return details[field] ? CLEARED + titles[field] : [];
  });
}

/** The fields in which a file says otherwise than the medium, with the details of books and video cassettes one by one. */
export function differingColumns(target: MediaRecord, field: string, value: unknown): readonly string[] {
  if (field !== "book" && field !== "video") return [field];
  const titles: Readonly<Record<string, string>> = field === "book" ? bookColumns : cassetteColumns;
  const before: object = target[field] ?? {};
  const columns = Object.entries(value as object).flatMap(([detail, text]) =>
    sameValue((before as Record<string, unknown>)[detail], text) ? [] : (titles[detail] ?? []),
  );
  return columns.length > 0 ? columns : [field];
}
