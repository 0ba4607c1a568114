/** Reads what the lines of one medium say of it and of its songs. */
import { isCompilation } from "../../../records/display";
import type { MediaRecord, MediaTrack } from "../../../records/record";
import { isValidTrack } from "../../../records/validate";
import { collatorFor } from "../../../shared/collate";
import type { AlbumFields, ImportCandidate } from "../candidate";
import { filledCells } from "../compare/emptied-cells";
import { albumFields, readAlbum } from "../understand/album-cells";
import { songFields } from "../understand/fields";
import { readForeignAlbum } from "../understand/foreign-cells";
import type { RawField } from "../understand/raw-fields";
import { isCutOff, sameTextIn } from "../understand/retyped-cells";
import { LONG_TIME } from "../understand/retyped-times";
import {
  readSong,
  readStoredSong,
  type Song,
  type SongLine,
  separateCopies,
  songCells,
} from "../understand/song-cells";
import { readStored } from "../understand/stored-fields";
import type { TableTexts } from "../understand/table-line";
import { addStatements, type Settled, type Statements, settleFields } from "./edited-fields";
import type { JoinedLines, Line } from "./join-lines";

export interface TableContext {
  sheetName: string;
  texts: TableTexts;
  rawFields: readonly RawField[];
  isForeign: boolean;
  /** The file tells which song each line was. */
  hasStoredSongs: boolean;
}

/** What the other sheets of a workbook know of a medium. */
export interface Elsewhere {
  /** As the program stored it. */
  stored?: AlbumFields;
  tracks?: readonly MediaTrack[];
  /** Absent: they say nothing of its songs. */
  songs?: readonly SongLine[];
  /** What their lines say of the medium, and which of their cells are empty. */
  said?: readonly AlbumFields[];
  emptied?: readonly string[];
  unread?: readonly string[];
  errors?: readonly string[];
}

export function readMedium(
  { lines, namesakes, errors }: JoinedLines,
  table: TableContext,
  elsewhere?: Elsewhere,
): ImportCandidate {
  const { texts, isForeign, rawFields } = table;
  const [first] = lines;
  const archived = lines.find(({ archive }) => archive !== "") ?? first;
  const { stored, ...archive } = readStored(archived.cells, rawFields);
  const read = readCells(lines, isForeign);
  // On a sampler the one column for artists says who plays each song.
  const isSampler = isForeign && (read.statements.get("artist")?.length ?? 0) > 1;
  const songLines =
    elsewhere?.songs ?? lines.filter(({ hasSong }) => hasSong).map((line) => readSongLine(line, isSampler));
  for (const said of elsewhere?.said ?? []) addStatements(read.statements, said);
  const settled = settleFields(
    read.statements,
    { ...stored, ...elsewhere?.stored },
    elsewhere?.tracks ?? songLines.flatMap((line) => line.stored ?? []),
    sameTextIn(texts),
  );
  const { album, edited, uneven } = settled;
  const isWhole = elsewhere?.stored?.title !== undefined;
  // This says nothing about a medium that is there.
  if (first.cells.isOwn && first.cells.isEmpty("discs")) album.discs ??= null;
  // In the order of the columns, as people compare them.
  const fields = new Set([...read.statements.keys(), ...Object.keys(album)]);
  const present = [...fields].filter((field) => Object.hasOwn(album, field));

  const artist = isForeign || elsewhere?.songs ? undefined : artistOfSongs(settled, songLines);
  if (artist?.isFormer) read.unread.add("trackArtist");
  const songTexts = {
    ...texts,
    // What is on a cassette may as well take hours.
    ...(album.kind === "VC" && { typedTimes: LONG_TIME }),
    artistsOf: artist?.medium,
  };
  const apart = separateCopies(songLines.map((line) => readSong(line, songTexts)));
  const songs = isSorted(lines) ? byNumber(apart) : apart;
  const hasSongs = elsewhere?.songs !== undefined || songs.length > 0;
  const faults = new Set([...errors, ...read.errors, ...archive.errors, ...(elsewhere?.errors ?? [])]);
  if (!songs.every(({ track }) => isValidTrack(track))) faults.add("Ungültige Liedangaben");

  for (const column of elsewhere?.unread ?? []) read.unread.add(column);
  const shown = [...read.emptied, ...(elsewhere?.emptied ?? [])];
  // What the program had left empty nobody has emptied.
  const emptied = isWhole ? filledCells(settled.written, shown) : shown;
  const isOfEditedFile =
    texts.isRetyped ||
    !(first.cells.isOwn || elsewhere?.stored) ||
    namesakes !== undefined ||
    edited.size > 0 ||
    Object.keys(uneven).length > 0 ||
    songs.some(({ origin }) => !origin || origin.edited.length > 0) ||
    (isWhole && emptied.length > 0);
  const isCut = archive.isCutOff || lines.some(({ rawSong }) => isCutOff(rawSong));
  return {
    key: `${table.sheetName}:${first.row}`,
    album: album as AlbumFields,
    present,
    ...(hasSongs && { tracks: songs.map(({ track }) => track) }),
    errors: [...faults],
    sourceRows: lines.map(({ row }) => row),
    identifiersComplete: archive.isWhole && rawFields.includes("identifiers") && !archive.isCutOff,
    ...(!isForeign && { edited: [...edited], isOfEditedFile }),
    ...(!(isForeign || isWhole) && { isUnsure: true }),
    ...(hasSongs && table.hasStoredSongs && { origins: songs.map(({ origin }) => origin) }),
    ...(errors.length === 0 && Object.keys(uneven).length > 0 && { uneven }),
    ...(namesakes && { namesakes }),
    ...(isForeign && { isForeign }),
    ...(texts.isRetyped && { isRetyped: true }),
    ...((isCut || (!archive.isWhole && lines.some(({ home }) => home !== ""))) && { isCutOff: true }),
    ...(emptied.length > 0 && { emptied }),
    ...(read.unread.size > 0 && { unread: [...read.unread] }),
  };
}

function readSongLine({ cells, rawSong }: Line, isSampler: boolean): SongLine {
  const song = songCells(cells);
  if (isSampler) song.artist ||= cells.value("artist") ?? "";
  return { cells: song, ...(rawSong && { stored: readStoredSong(rawSong) }) };
}

/** Who sorts a table means its lines, and not how the songs of an album follow each other. */
function isSorted(lines: readonly Line[]): boolean {
  return lines.some(
    ({ row, archive }, index) => index > 0 && (archive !== "" || row !== (lines[index - 1]?.row ?? 0) + 1),
  );
}

function byNumber(songs: Song[]): Song[] {
  const numbers = new Set(songs.map(({ track }) => track.position));
  if (numbers.has("") || numbers.size < songs.length) return songs;
  const { compare } = collatorFor("de");
  return songs.sort((one, other) => compare(one.track.position, other.track.position));
}

/** Whoever takes the id from a line has written another medium. */
const clearable = [...albumFields, "barcode" as const].filter((field) => field !== "id");

function readCells(lines: readonly Line[], isForeign: boolean) {
  const statements: Statements = new Map();
  const errors = new Set<string>();
  const unread = new Set<string>();
  const empty = new Map<string, number>();
  for (const { cells, hasSong } of lines) {
    const read = isForeign ? readForeignAlbum(cells.value) : readAlbum(cells.value);
    addStatements(statements, read.album);
    for (const error of read.errors) errors.add(error);
    for (const field of read.unread) unread.add(field);
    // Who writes how long an album takes writes it into the column for its songs.
    if (!hasSong && !isForeign) for (const field of songFields) if (cells.value(field)) unread.add(field);
    if (!cells.isOwn) continue;
    for (const field of clearable) {
      if (cells.isEmpty(field)) empty.set(field, (empty.get(field) ?? 0) + 1);
    }
  }
  // Where most lines are empty somebody has filled the others.
  const own = lines.filter(({ cells }) => cells.isOwn).length;
  const isEmptied = (count: number) => count === own || count * 2 <= own;
  const emptied = [...empty].flatMap(([field, count]) => (isEmptied(count) ? field : []));
  return { statements, errors, unread, emptied };
}

/**
 * Tables show a medium's artist where a song has none of its own. Who gives the medium another one doesn't mean that its
 * songs keep the old one, for nobody writes the same artist beside each song.
 */
function artistOfSongs({ written, album, uneven }: Settled, lines: readonly SongLine[]) {
  const medium: MediaRecord = { ...written, ...album };
  const shown = lines.flatMap(({ cells, stored }) =>
    stored && !stored.artist && stored.video_kind !== "film" ? (cells.artist ?? []) : [],
  );
  const [common, ...more] = new Set(shown);
  const isKnown = !common || common === (medium.book?.author ?? medium.artist);
  if (isKnown || more.length > 0 || isCompilation(medium)) return { medium, isFormer: false };
  const isFormer = Boolean(album.artist) && !uneven.artist?.some(({ value }) => value === common);
  return { medium: { ...medium, artist: common }, isFormer };
}
