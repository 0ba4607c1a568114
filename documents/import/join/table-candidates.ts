/** Turns the lines of a table into media. */
import type { MediaTrack } from "../../../records/record";
import { isValidTrack } from "../../../records/validate";
import { CSV_MARKER, RAW_TRACK, XLSX_MARKER } from "../../export/columns";
import type { WorkbookTable } from "../../sheets/workbook-table";
import type { AlbumFields, ImportCandidate } from "../candidate";
import { emptyCellReader, writtenPackaging } from "../compare/passed-over";
import { readAlbum } from "../understand/album-cells";
import {
  type ColumnMapping,
  importLimits,
  isImportField,
  isOwnTable,
  songFields,
} from "../understand/fields";
import { readForeignAlbum } from "../understand/foreign-cells";
import { findRawColumns, noArchive, readArchive } from "../understand/line-archive";
import { readTrack } from "../understand/line-track";
import { isCutOff } from "../understand/retyped-cells";
import { lineReader } from "../understand/table-line";
import { separateCopies } from "./copies";
import { createDrafts } from "./drafts";
import type { Draft } from "./join-lines";
import { findMovedSongs, splitMovedSong } from "./moved-songs";

export const TOO_MANY_TRACKS = "Import hat zu viele Titel";

/** `isText`: the table comes from a text file, whose cells programs may have retyped. */
export function tableCandidates(
  table: WorkbookTable,
  mapping: ColumnMapping,
  sheetName: string,
  isText: boolean,
): ImportCandidate[] {
  return separateCopies(readLines(table, mapping, sheetName, { isText }));
}

export interface TableOrigin {
  isText?: boolean;
  /** The program wrote the table, though no cell of it says so. */
  isOwn?: boolean;
  /** Tells of lines with songs whether a copy of their medium, which has its id, stands in the list of all media. */
  isOfCopy?: (album: AlbumFields) => boolean;
}

/** The media of a table. Copies that somebody made of one still have its id. */
export function readLines(
  table: WorkbookTable,
  mapping: ColumnMapping,
  sheetName: string,
  origin: TableOrigin,
): ImportCandidate[] {
  checkMapping(table, mapping);
  const readLine = lineReader(table, mapping, origin);
  const rawColumns = findRawColumns(table.headers);
  const isForeign = !(origin.isOwn || isOwnTable(table.headers));
  const isMarked = table.headers.includes(CSV_MARKER);
  const knowsOrigins = isMarked && table.headers.includes(RAW_TRACK);
  const isOfProgram = isMarked || table.headers.includes(XLSX_MARKER) || origin.isOwn === true;
  const drafts = createDrafts(isOfProgram, origin.isOfCopy);
  const moved = findMovedSongs(table, mapping, (row) => readLine(row).isMoved);
  const emptyCells = emptyCellReader();
  /** Those of which nobody has counted the discs. */
  const uncounted: Draft[] = [];
  /** Many lists have one column for artists: on a sampler it says who plays each song. */
  const artists = new Map<MediaTrack, string>();
  let tracks = 0;
  function* readRows() {
    for (const [index, row] of table.rows.entries()) {
      const former = moved.get(row);
      const lines = former === undefined ? [readLine(row)] : splitMovedSong(readLine(row), former);
      for (const line of lines) yield { line, index, isMovedSong: former !== undefined };
    }
  }
  for (const { line, index, isMovedSong } of readRows()) {
    const id = (line.value("id") ?? "").trim();
    const { album, errors, unread } = isForeign ? readForeignAlbum(line.value) : readAlbum(line.value);
    const archive = line.isOwn ? readArchive(line, rawColumns, album, errors) : noArchive;
    const read = readTrack(line, { ...drafts.find(id)?.album, ...album });
    // Who writes how long an album takes writes it into the column for its songs.
    if (!read && !isForeign) unread.push(...[...songFields].filter((field) => line.value(field)));
    if (read && !isValidTrack(read.track)) errors.push("Ungültige Liedangaben");
    if (read) tracks += 1;
    if (read && isForeign && album.artist) artists.set(read.track as MediaTrack, String(album.artist));
    if (tracks > importLimits.tracks) throw new Error(TOO_MANY_TRACKS);

    const packaging = line.isOwn ? (line.value("packaging") ?? "") : "";
    const draft: Draft = {
      key: `${sheetName}:${index + 2}`,
      album,
      present: Object.keys(album),
      ...(read && { tracks: [read.track as MediaTrack] }),
      ...(read && knowsOrigins && { origins: [isMovedSong ? undefined : read.origin] }),
      errors: [...new Set(errors)],
      sourceRows: [index + 2],
      identifiersComplete: archive.hasIdentifiers,
      ...(isForeign && { isForeign }),
      ...(unread.length > 0 && { unread }),
      ...(line.isOwn && { emptied: emptyCells(line) }),
      ...(packaging !== "" && packaging !== album.packaging && { packagingWords: [packaging] }),
      ...(line.isMoved && { isMoved: true }),
      ...(line.isRetyped && { isRetyped: true }),
      ...((archive.isCutOff || isCutOff(line.cell(RAW_TRACK) ?? "")) && { isCutOff: true }),
    };
    if (line.isOwn && line.value("discs") === "") uncounted.push(draft);
    drafts.add(draft, id, { song: isMovedSong ? undefined : read?.stored, hasArchive: archive.isThere });
  }
  const candidates = drafts.end();
  for (const medium of candidates) {
    const words = writtenPackaging(medium);
    if (words.length > 0) medium.packagingWords = words;
    else delete medium.packagingWords;
    if (!isForeign || !medium.others?.some(({ artist }) => artist)) continue;
    medium.tracks = medium.tracks?.map((track) => {
      const artist = track.artist || artists.get(track);
      return artist ? { ...track, artist } : track;
    });
  }
  // This says nothing about a medium that is there.
  for (const { album } of uncounted) album.discs ??= null;
  return candidates;
}

function checkMapping({ headers }: WorkbookTable, mapping: ColumnMapping): void {
  const isValid = Object.entries(mapping).every(
    ([field, column]) =>
      isImportField(field) && Number.isInteger(column) && column >= 0 && column < headers.length,
  );
  if (!isValid) throw new Error("Ungültige Spaltenzuordnung");
}
