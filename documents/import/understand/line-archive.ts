/** Reads what a line of the program's own tables holds as it is stored, beside the cells for people. */

import type { ReleaseIdentifier } from "../../../records/record";
import { errorMessage } from "../../../shared/errors";
import { archiveColumns } from "../../export/cells";
import { RAW_POSITION, RAW_PREFIX, RAW_SHELF } from "../../export/columns";
import { withShownAuthor, withShownBarcodes } from "./edited-cells";
import { emptyFields, isRawField, type RawField, rawFields } from "./raw-fields";
import { isCutOff, sameTextIn } from "./retyped-cells";
import type { TableLine } from "./table-line";

export function findRawColumns(headers: readonly string[]): ReadonlySet<RawField> {
  const columns = headers.filter(
    (header) => header.startsWith(RAW_PREFIX) && header !== RAW_SHELF && header !== RAW_POSITION,
  );
  return new Set(columns.map((header) => header.slice(RAW_PREFIX.length)).filter(isRawField));
}

const archiveFields: ReadonlySet<string> = new Set(archiveColumns);

interface Archive {
  /** The program wrote it into this line. */
  isThere: boolean;
  /** With all identifiers of the medium, not only its barcode. */
  hasIdentifiers: boolean;
  /** Something was too long for a program's cells. */
  isCutOff: boolean;
}

export const noArchive: Archive = { isThere: false, hasIdentifiers: false, isCutOff: false };

/** Adds what is stored beside the cells that are shown. */
export function readArchive(
  line: TableLine,
  fields: ReadonlySet<RawField>,
  album: Record<string, unknown>,
  errors: string[],
): Archive {
  const isSame = sameTextIn(line);
  const textOf = (field: RawField) => line.cell(RAW_PREFIX + field) ?? "";
  // It stands in one of a medium's lines, and never consists of empty cells.
  const hasArchive = [...fields].some((field) => archiveFields.has(field) && textOf(field) !== "");
  const cutOff = new Set<RawField>();
  for (const field of fields) {
    const text = textOf(field);
    if (archiveFields.has(field) && !hasArchive) continue;
    if (text === "" && !emptyFields.has(field)) continue;
    const isShown = Object.hasOwn(album, field);
    if (isShown && field !== "identifiers") continue;
    try {
      const stored = rawFields[field](text, field);
      album[field] = isShown
        ? withShownBarcodes(stored, album.identifiers as ReleaseIdentifier[], isSame)
        : stored;
    } catch (error) {
      if (isCutOff(text)) cutOff.add(field);
      else errors.push(errorMessage(error));
    }
  }
  if (album.book) album.book = withShownAuthor(album, isSame);
  return {
    isThere: hasArchive,
    hasIdentifiers: hasArchive && fields.has("identifiers") && !cutOff.has("identifiers"),
    isCutOff: cutOff.size > 0,
  };
}
