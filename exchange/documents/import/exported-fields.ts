import { derived } from "../../../ui/collection/rules/derived";
import { fourDigitYear } from "../../../ui/collection/rules/display";
import type { MediaRecord } from "../../../ui/collection/rules/record";
import { exportRecordCells } from "../export/cells";
import { sameJson } from "./same-json";
import { readAlbumCells } from "./table-candidates";

/** What comes back of a medium when its exported table is read. */
const exportedFields = derived(
  (record: MediaRecord): Readonly<Record<string, unknown>> =>
    readAlbumCells({
      ...exportRecordCells(record, "de"),
      year: fourDigitYear(record.year) || record.year,
      packaging: record.packaging || "auto",
    }),
);

/**
 * Whether a file says something else than the medium. Some of what is exported is worked out for people, such as the
 * title of a cassette from its contents: it differs from what is stored, and still says nothing new.
 */
export function saysMore(record: MediaRecord, field: string, value: unknown): boolean {
  if (value === undefined || value === "") return false;
  const stored = (record as unknown as Readonly<Record<string, unknown>>)[field];
  return !sameJson(value, stored) && !sameJson(value, exportedFields(record)[field]);
}
