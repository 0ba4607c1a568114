/** Reads a file that a person picked into the media that it describes. */

import type { MediaKind } from "../../records/kinds";
import { isPlainRecord } from "../../shared/json";
import { readWorkbook } from "../sheets/read-workbook";
import type { InflateFallback } from "../sheets/read-zip";
import type { WorkbookTable } from "../sheets/workbook-table";
import { type ImportSource1010, withKind } from "./candidate";
import { adviceForSongs } from "./join/songs-apart";
import { tableCandidates } from "./join/table-candidates";
import { adviceForIds, nameUnreadColumns } from "./join/unread-columns";
import { nameSheets } from "./join/unread-lines";
import { workbookCandidates } from "./join/workbook-candidates";
import { parseCsv } from "./read/delimited-text";
import { jsonCandidates } from "./read/json-candidates";
import { joinSplitLines } from "./read/split-lines";
import { parseStrictJson } from "./read/strict-json";
import { type ColumnMapping, defaultColumnMapping, isOwnTable } from "./understand/fields";
import { asMeant, sortSheets } from "./understand/foreign-tables";

interface ImportFile {
  name: string;
  /** Of a text file. */
  text?: string;
  /** Of a workbook. */
  bytes?: Uint8Array<ArrayBuffer>;
  inflateFallback?: InflateFallback;
  /** Told how much of the file was read, from 0 to 1. */
  onProgress?(share: number): void;
}

export async function readImportFile(file: ImportFile): Promise<ImportSource1010> {
  const { text, bytes, inflateFallback, onProgress } = file;
  const extension = /\.[^.]*$/.exec(file.name.toLowerCase())?.[0];
  switch (extension) {
    case ".pdf":
      throw new Error("PDF ist ein Ausgabeformat und kann nicht sicher als Datenbestand importiert werden");
    case ".xlsx": {
      if (!bytes) throw new Error("Binäre XLSX-Daten fehlen");
      const tables = asMeant(
        await readWorkbook(bytes, {
          ...(inflateFallback && { inflateFallback }),
          ...(onProgress && { onProgress }),
        }),
        file.name,
      );
      return workbookSource(tables);
    }
    case ".json": {
      if (text === undefined) throw new Error("JSON-Text fehlt");
      const document = parseStrictJson(text);
      if (!isPlainRecord(document)) throw new Error("Ungültiger JSON-Import");
      return jsonCandidates(document);
    }
    case ".csv":
    case ".tsv":
    case ".txt": {
      if (text === undefined) throw new Error("CSV-Text fehlt");
      const read = parseCsv(text, {
        ...(extension === ".tsv" && { separator: "\t" }),
        ...(onProgress && { onProgress }),
      });
      const [table = read] = asMeant([joinSplitLines(read)], file.name);
      return tableImportSource(table, defaultColumnMapping(table));
    }
    default:
      throw new Error("Unterstützte Eingabeformate: XLSX, CSV, TSV und Klangfach-JSON");
  }
}

function workbookSource(tables: readonly WorkbookTable[]): ImportSource1010 {
  const isOwn = tables.some(({ headers }) => isOwnTable(headers));
  const { lists, songs, others } = isOwn ? { lists: tables, songs: [], others: [] } : sortSheets(tables);
  const [single] = lists;
  const source: ImportSource1010 =
    single && !isOwn && lists.length + songs.length === 1
      ? tableImportSource(single, defaultColumnMapping(single))
      : { format: "xlsx", ...workbookCandidates([...lists, ...songs]) };
  const names = isOwn ? [] : nameSheets(lists, others);
  return { ...source, warnings: [...source.warnings, ...names], tables };
}

/** What one table gives when its columns are read in a certain way, and perhaps all of its media are of one kind. */
export function tableImportSource(
  table: WorkbookTable,
  mapping: ColumnMapping,
  kind?: MediaKind,
): ImportSource1010 {
  const isCsv = table.name === "CSV";
  const read = tableCandidates(table, mapping, table.name);
  const candidates = kind ? read.map((candidate) => withKind(candidate, kind)) : read;
  const withoutIds = adviceForIds(table, mapping);
  const warnings = [
    ...(withoutIds.length > 0 ? withoutIds : adviceForSongs(read)),
    ...(isOwnTable(table.headers) ? nameUnreadColumns([table], () => mapping) : []),
  ];
  return { format: isCsv ? "csv" : "xlsx", candidates, warnings, tables: [table] };
}
