/** The selection as a table in a text file, for spreadsheets and for the import. */

import type { MediaRecord } from "../../records/record";
import type { ListRow } from "../../records/rows";
import { csvLine as cells } from "../../shared/csv";
import type { LongText } from "../../shared/long-text";
import { archiveCells, archiveColumns, exportRecordCells, exportTrackCells, padLocation } from "./cells";
import {
  CSV_MARKER,
  exportHeaderRows,
  RAW_POSITION,
  RAW_PREFIX,
  RAW_SHELF,
  RAW_TRACK,
  RAW_TRACK_ARTIST,
} from "./columns";
import { joinFileText } from "./file-text";
import { drawSelection, type Selection, type SelectionExportOptions } from "./selection";

export async function exportCsv(
  records: readonly MediaRecord[],
  options: SelectionExportOptions,
): Promise<LongText> {
  return joinFileText(csvLines(await drawSelection(records, options)));
}

const NO_ARCHIVE = cells(archiveColumns.map(() => ""));

function* csvLines({ rows, language, withTracks }: Selection): Iterable<string> {
  const headers = exportHeaderRows(language);
  yield `\ufeff${cells([
    ...headers.album,
    ...(withTracks ? headers.track : []),
    RAW_SHELF,
    RAW_POSITION,
    "KF-year",
    "KF-packaging",
    "KF-discogs_match",
    RAW_TRACK_ARTIST,
    RAW_TRACK,
    ...archiveColumns.map((field) => RAW_PREFIX + field),
    CSV_MARKER,
  ])}\r\n`;

  const written = new Set<MediaRecord>();
  let record: MediaRecord | undefined;
  let own: ReturnType<typeof recordCells> | undefined;
  for (const row of rows) {
    // The songs of a medium mostly follow each other.
    if (row.album !== record || !own) own = recordCells(row.album, language);
    record = row.album;
    const archive = written.has(record) ? NO_ARCHIVE : cells(archiveCells(record, false));
    written.add(record);
    const parts = [own.album, ...(withTracks ? [trackCells(row)] : []), own.raw, rawTrackCells(row), archive];
    yield `${parts.join(";")};"1"\r\n`;
  }
}

function recordCells(record: MediaRecord, language: string) {
  const { shelf, position, year, packaging, discogs_match } = record;
  const album = {
    ...exportRecordCells(record, language),
    shelf: padLocation(shelf),
    position: padLocation(position),
  };
  return {
    album: cells(Object.values(album)),
    raw: cells([shelf, position, year, packaging || "auto", discogs_match]),
  };
}

const NO_TRACK = cells(exportHeaderRows("de").track.map(() => ""));

function trackCells({ album, track }: ListRow): string {
  return track ? cells(Object.values(exportTrackCells(album, track))) : NO_TRACK;
}

function rawTrackCells({ track }: ListRow): string {
  return cells(track ? [track.artist, JSON.stringify(track)] : ["", ""]);
}
