/** Reads what a line of the program's own tables holds as it is stored, beside the cells for people. */
import { errorMessage } from "../../../shared/errors";
import { archiveColumns } from "../../export/cells";
import { RAW_POSITION, RAW_PREFIX, RAW_SHELF } from "../../export/columns";
import { emptyFields, isRawField, type RawField, rawFields } from "./raw-fields";
import { isCutOff } from "./retyped-cells";
import type { TableLine } from "./table-line";

export function findRawFields(headers: readonly string[]): readonly RawField[] {
  const columns = headers.filter(
    (header) => header.startsWith(RAW_PREFIX) && header !== RAW_SHELF && header !== RAW_POSITION,
  );
  return [...new Set(columns.map((header) => header.slice(RAW_PREFIX.length)).filter(isRawField))];
}

const archiveFields: ReadonlySet<string> = new Set(archiveColumns);

/** What the program stores of a medium; it stands in one of its lines. Empty in all others. */
export function archiveOf(line: TableLine, fields: readonly RawField[]): string {
  if (!line.isOwn) return "";
  const texts = fields.map((field) => (archiveFields.has(field) ? line.cell(RAW_PREFIX + field) : ""));
  return texts.some(Boolean) ? texts.join("\0") : "";
}

interface StoredFields {
  stored: Record<string, unknown>;
  errors: readonly string[];
  /** All of them are there, and not only those that each line repeats. */
  isWhole: boolean;
  /** Something was too long for a program's cells. */
  isCutOff: boolean;
}

export function readStored(line: TableLine, fields: readonly RawField[]): StoredFields {
  const stored: Record<string, unknown> = {};
  const errors: string[] = [];
  const isWhole = archiveOf(line, fields) !== "";
  let hasCut = false;
  for (const field of line.isOwn ? fields : []) {
    const text = line.cell(RAW_PREFIX + field) ?? "";
    if (archiveFields.has(field) && !isWhole) continue;
    if (text === "" && !emptyFields.has(field)) continue;
    try {
      stored[field] = rawFields[field](text, field);
    } catch (error) {
      if (isCutOff(text)) hasCut = true;
      else errors.push(errorMessage(error));
    }
  }
  const places = { shelf: line.cell(RAW_SHELF), position: line.cell(RAW_POSITION) };
  for (const [field, place] of Object.entries(places)) if (line.isOwn && place) stored[field] = place;
  return { stored, errors, isWhole, isCutOff: hasCut };
}
