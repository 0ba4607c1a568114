import { derived } from "../../../records/derived";
import { fourDigitYear } from "../../../records/display";
import type { MediaRecord } from "../../../records/record";
import { exportRecordCells } from "../../export/cells";
import { readAlbumCells } from "../understand/album-cells";
import type { SameText } from "../understand/retyped-cells";

type Fields = Readonly<Record<string, unknown>>;

/** What an exported table says of a medium. */
export const exportedCells = derived((record: MediaRecord) => exportRecordCells(record, "de"));

/** What comes back of a medium when its exported table is read. */
const exportedFields = derived(
  (record: MediaRecord): Fields =>
    readAlbumCells({
      ...exportedCells(record),
      year: fourDigitYear(record.year) || record.year,
    }),
);

/** What other media have as their own, a book has among its details. */
export const bookParts: ReadonlyMap<string, "author" | "publisher" | "binding"> = new Map([
  ["artist", "author"],
  ["labels", "publisher"],
  ["format", "binding"],
]);

export const asText = (value: unknown) => [value].flat().join(", ");

/**
 * Whether a file says something else than the medium. Some of what is exported is worked out for people, such as the
 * title of a cassette from its contents: it differs from what is stored, and still says nothing new.
 */
export function saysMore(record: MediaRecord, field: string, value: unknown, isSame: SameText): boolean {
  if (value === undefined || value === "") return false;
  const part = record.kind === "Buch" ? bookParts.get(field) : undefined;
  if (part && matches(record.book?.[part], asText(value), isSame)) return false;
  const stored = field === "packaging" ? record.packaging || "auto" : (record as unknown as Fields)[field];
  return !matches(stored, value, isSame) && !matches(exportedFields(record)[field], value, isSame);
}

function matches(stored: unknown, found: unknown, isSame: SameText): boolean {
  if (typeof stored === "string" && typeof found === "string") return isSame(stored, found);
  if (!stored || !found || typeof stored !== "object" || typeof found !== "object") return stored === found;
  const fields = new Set([...Object.keys(stored), ...Object.keys(found)]);
  return [...fields].every((field) => matches((stored as Fields)[field], (found as Fields)[field], isSame));
}
