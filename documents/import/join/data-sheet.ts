/** Reads the sheet on which an exported workbook has its media as they were stored. */
import type { MediaTrack } from "../../../records/record";
import { isValidTrack } from "../../../records/validate";
import { isWholeNumber } from "../../../shared/checks";
import { isPlainRecord, sameValue } from "../../../shared/json";
import { DATA_HEADERS } from "../../export/columns";
import type { WorkbookTable } from "../../sheets/workbook-table";
import type { AlbumFields } from "../candidate";
import { parseStrictJson } from "../read/strict-json";
import { INVALID_TRACKS } from "../understand/song-cells";

export interface StoredMedium {
  /** Workbooks of earlier versions have only what no cell shows. */
  album: AlbumFields;
  /** Absent if they weren't exported. */
  tracks?: readonly MediaTrack[];
}

const MOST_PARTS = 1000;
const INVALID_DATA = "Ungültige Zusatzdaten";

/** By their ids. */
export function readDataSheet(tables: readonly WorkbookTable[]): ReadonlyMap<string, StoredMedium> {
  const data = tables.find(({ headers }) => sameValue(headers, DATA_HEADERS));
  const parts = new Map<string, Map<number, string>>();
  for (const [id = "", number = "", text = ""] of data?.rows ?? []) {
    const part = Number(number);
    if (id === "" || !isWholeNumber(part, 0, MOST_PARTS)) throw new Error(INVALID_DATA);
    const texts = parts.get(id) ?? new Map<number, string>();
    if (texts.has(part)) throw new Error("Doppelte Zusatzdaten");
    parts.set(id, texts.set(part, text));
  }
  return new Map([...parts].map(([id, texts]) => [id, readStoredMedium(id, texts)]));
}

function readStoredMedium(id: string, texts: ReadonlyMap<number, string>): StoredMedium {
  const ordered = Array.from({ length: texts.size }, (_, part) => texts.get(part));
  if (ordered.includes(undefined)) throw new Error("Unvollständige Zusatzdaten");
  const medium = parseStrictJson(ordered.join(""));
  if (!isPlainRecord(medium) || medium.id !== id) throw new Error(INVALID_DATA);
  const { tracks, ...album } = medium;
  if (tracks === undefined) return { album };
  if (!Array.isArray(tracks) || !tracks.every(isValidTrack)) throw new Error(INVALID_TRACKS);
  return { album, tracks };
}
