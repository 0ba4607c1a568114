import { derived } from "../../../ui/collection/rules/derived";
import { fourDigitYear } from "../../../ui/collection/rules/display";
import type { MediaRecord } from "../../../ui/collection/rules/record";
import { exportRecordCells } from "../export/cells";
import { readAlbumCells } from "./table-candidates";

/**
 * What comes back of a medium when its exported table is read. Some of it is worked out for people, such as the title
 * of a cassette from its contents, so it may differ from what is stored and still say nothing new.
 */
export const exportedFields = derived(
  (record: MediaRecord): Readonly<Record<string, unknown>> =>
    readAlbumCells({
      ...exportRecordCells(record, "de"),
      year: fourDigitYear(record.year) || record.year,
      packaging: record.packaging || "auto",
    }),
);
