/** The plain sheets of an exported workbook: readable tables, and beside them what brings the media back whole. */

import { discNumberOfTrack, fourDigitYear } from "../../records/display";
import { bookShelfLabel, locationNumber } from "../../records/location";
import type { MediaRecord, MediaTrack } from "../../records/record";
import { textParts } from "../../shared/long-text";
import { xlsxExportTexts } from "../../texts/export-words";
import { keyedText } from "../../texts/read";
import { collectRows } from "../sheets/collect-rows";
import { PROGRAM_LABEL, type SheetRow, sheetName, type WorkbookSheet } from "../sheets/workbook-sheet";
import { archiveCells, archiveColumns, exportRecordCells, LONGEST_CELL, padLocation, rawText } from "./cells";
import {
  albumFieldIds,
  DATA_HEADERS,
  exportHeaderRows,
  RAW_POSITION,
  RAW_PREFIX,
  RAW_SHELF,
  XLSX_MARKER,
} from "./columns";
import { bookRows, cassetteRows } from "./detail-sheets";
import type { Selection } from "./selection";

type Translate = (german: string) => string;

/** Of a text that is spread over several cells. */
const PART_CHARACTERS = 30_000;

/** In the order of their tabs. */
export async function buildTables(selection: Selection, translateText: Translate): Promise<WorkbookSheet[]> {
  const { records, language } = selection;
  const text = (key: string) => keyedText(xlsxExportTexts, language, key);
  const headers = mediaHeaders(selection, translateText);
  const tracks = await collectRows(trackRows(selection, headers));
  const sheets: WorkbookSheet[] = [
    {
      name: "KF-Daten",
      hidden: true,
      filter: false,
      widths: [42, 10, 80],
      rows: await collectRows(dataRows(selection)),
    },
    {
      name: sheetName(text("overview")),
      filter: false,
      landscape: false,
      widths: [30, 85],
      rows: [
        [text("selection"), PROGRAM_LABEL],
        [text("mediaCount"), records.length],
        [text("trackRows"), tracks.length - 1],
        [text("trackLists"), selection.withTracks ? "1" : "0"],
        [text("locationNote")],
        [text("mergeNote")],
      ],
    },
    {
      name: sheetName(text("media")),
      printColumns: [0, 6],
      widths: [
        12, 12, 10, 30, 45, 12, 12, 42, 12, 14, 16, 24, 24, 30, 18, 30, 16, 18, 18, 45, 24, 22, 16, 18, 16,
        16,
      ],
      rows: await collectRows(mediaRows(selection, headers)),
    },
    {
      name: sheetName(text("tracks")),
      printColumns: [1, 11],
      widths: [42, 12, 12, 16, 14, 45, 30, 14, 30, 14, 20, 12, 42],
      rows: tracks,
    },
  ];
  const books = records.filter(({ kind }) => kind === "Buch");
  const cassettes = records.filter(({ kind }) => kind === "VC");
  if (cassettes.length > 0) {
    sheets.unshift({
      name: sheetName(translateText("Videokassetten")),
      widths: [42, 12, 12, 35, 18, 18, 12, 42, 30, 30, 12, 24, 24, 16],
      rows: await collectRows(cassetteRows(cassettes, selection.withTracks, translateText)),
    });
  }
  if (books.length > 0) {
    sheets.unshift({
      name: sheetName(translateText("Bücher / Comics")),
      widths: [42, 18, 28, 30, 45, 30, 12, 12, 12, 24, 24, 22, 22, 24, 28, 20],
      rows: await collectRows(bookRows(books, translateText)),
    });
  }
  return sheets;
}

/** What the numbers of a place are called, which depends on what stands there. */
export function placeNames(records: readonly MediaRecord[]): { shelf?: string; position?: string } {
  const only = (...kinds: string[]) =>
    records.length > 0 && records.every(({ kind }) => kinds.includes(kind));
  if (only("Buch")) return { shelf: bookShelfLabel, position: "Nummer" };
  return only("CD", "Buch") ? { position: "Nummer" } : {};
}

function mediaHeaders({ records, language }: Selection, translateText: Translate) {
  const { album, track } = exportHeaderRows(language);
  const { shelf, position } = placeNames(records);
  if (shelf) album[0] = translateText(shelf);
  if (position) album[1] = translateText(position);
  return { album, track };
}

function* mediaRows({ records, language }: Selection, headers: { album: string[] }): Iterable<SheetRow> {
  yield [
    ...headers.album,
    RAW_SHELF,
    RAW_POSITION,
    ...archiveColumns.map((field) => RAW_PREFIX + field),
    XLSX_MARKER,
  ];
  for (const record of records) {
    const cells = exportRecordCells(record, language);
    yield [
      ...Object.values({
        ...cells,
        shelf: padLocation(record.shelf),
        position: padLocation(locationNumber(record)),
        year: Number(fourDigitYear(record.year)) || record.year,
        music_year: Number(cells.music_year) || "",
        discogs_year: Number(cells.discogs_year) || "",
        discogs_match: record.discogs_match ?? "",
        availability: record.availability,
        packaging: record.packaging || "auto",
      }),
      record.shelf,
      record.position,
      ...archiveCells(record, true),
      "1",
    ];
  }
}

function* trackRows(
  { rows, withTracks }: Selection,
  headers: ReturnType<typeof mediaHeaders>,
): Iterable<SheetRow> {
  const [shelf, position] = headers.album;
  yield [headers.album[albumFieldIds.indexOf("id")], shelf, position, ...headers.track];
  if (!withTracks) return;
  for (const { album, track } of rows) {
    if (!track) continue;
    yield [
      album.id,
      padLocation(album.shelf),
      padLocation(album.position),
      track.position,
      discNumberOfTrack(album, track),
      track.title,
      track.artist,
      track.duration,
      track.group,
      track.side,
      track.counter,
      track.year,
      track.id,
    ];
  }
}

/** These fill much room, and no cell for people shows them. */
const isOfRelease = (field: string) => field === "formats" || field === "credits";
const isTooLong = (value: unknown) => rawText(value).length > LONGEST_CELL;

function* dataRows({ records, rows, withTracks }: Selection): Iterable<SheetRow> {
  yield DATA_HEADERS;
  const chosen = new Map<MediaRecord, MediaTrack[]>(records.map((record) => [record, []]));
  if (withTracks) for (const { album, track } of rows) if (track) chosen.get(album)?.push(track);
  for (const record of records) {
    const { id, cover_back, cover_back_source, record_format, book, video, cover, cover_source } = record;
    const { archive_source, location_pending, tracks: _, ...others } = record;
    // What the cells for people show, too: so the import knows which of them somebody has edited.
    const shown = Object.entries(others).filter(([field, value]) => !isOfRelease(field) || isTooLong(value));
    const text = JSON.stringify({
      id,
      cover_back,
      cover_back_source,
      record_format,
      book,
      video,
      cover,
      cover_source,
      archive_source,
      location_pending,
      ...Object.fromEntries(shown),
      ...(withTracks && { tracks: chosen.get(record) }),
    });
    let part = 0;
    for (const piece of textParts(text, PART_CHARACTERS)) {
      yield [id, part, piece];
      part += 1;
    }
  }
}
