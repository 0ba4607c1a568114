/** Reads what the lines of one medium say of it and of its songs. */
import { isCompilation } from "../../../records/display";
import type { MediaRecord, MediaTrack } from "../../../records/record";
import { isValidTrack } from "../../../records/validate";
import { collatorFor } from "../../../shared/collate";
import type { AlbumFields, ImportCandidate } from "../candidate";
import { filledCells } from "../compare/emptied-cells";
import { editedWords } from "../compare/packaging-words";
import { albumFields, readAlbum } from "../understand/album-cells";
import { importRecordDefaults, songFields } from "../understand/fields";
import { foreignText, readForeignAlbum } from "../understand/foreign-cells";
import type { RawField } from "../understand/raw-fields";
import { isCutOff, sameTextIn } from "../understand/retyped-cells";
import { LONG_TIME } from "../understand/retyped-times";
import { readSong, readStoredSong, type Song, separateCopies, songCells } from "../understand/song-cells";
import { readStored } from "../understand/stored-fields";
import type { TableTexts } from "../understand/table-line";
import { addStatements, isWhole, type Settled, type Statements, settleFields } from "./edited-fields";
import type { JoinedLines, Line } from "./join-lines";

/** What other sheets of a workbook know of a medium. */
export interface Elsewhere {
  /** As the program stored it. */
  stored: Readonly<Record<string, unknown>>;
  tracks: readonly MediaTrack[];
  /** What their lines say, and which of their cells are empty. */
  said: readonly AlbumFields[];
  emptied: readonly string[];
  unread: readonly string[];
}

export interface TableContext {
  sheetName: string;
  texts: TableTexts;
  rawFields: readonly RawField[];
  isForeign: boolean;
  /** Each line tells which song it was. */
  hasStoredSongs: boolean;
  elsewhere?: ((line: Line) => Elsewhere | undefined) | undefined;
}

export function readMedium(joined: JoinedLines, table: TableContext): ImportCandidate {
  const { texts, isForeign, hasStoredSongs } = table;
  const [first, ...others] = joined.lines as [Line, ...Line[]];
  const archived = joined.lines.find(({ archive }) => archive !== "") ?? first;
  const { stored, ...archive } = readStored(archived.cells, table.rawFields);
  const elsewhere = table.elsewhere?.(first);
  const read = readCells(joined.lines, isForeign);
  for (const said of elsewhere?.said ?? []) addStatements(read.statements, said);

  const songLines = joined.lines.filter(({ hasSong }) => hasSong);
  const storedSongs = songLines.map(({ cells, rawSong }) =>
    cells.isOwn && rawSong ? readStoredSong(rawSong) : undefined,
  );
  const written = elsewhere?.tracks ?? storedSongs.flatMap((song) => song ?? []);
  const whole = { ...stored, ...elsewhere?.stored };
  const knowsAll = isWhole(whole);
  const settled = settleFields(read.statements, whole, written, sameTextIn(texts));
  const { album, uneven } = settled;
  // In the order of the columns, as people compare them.
  const said = [...read.statements.keys()].filter((field) => Object.hasOwn(album, field));
  const present = [...new Set([...said, ...Object.keys(album)])];
  // This says nothing about a medium that is there.
  if (first.cells.isOwn && first.cells.isEmpty("discs")) album.discs ??= null;

  const artists = hasStoredSongs ? findArtist(settled, songLines, storedSongs) : undefined;
  if (artists?.isFormer) read.unread.add("trackArtist");
  // What is on a cassette may as well take hours.
  const newSong = album.kind === "VC" ? { ...texts, typedTimes: LONG_TIME } : texts;
  const apart = separateCopies(
    songLines.map((line, index): Song => {
      const known = storedSongs[index];
      const song = readSong(
        songCells(line.cells),
        known,
        known ? { ...texts, artistsOf: artists?.medium } : newSong,
      );
      // On a sampler the one column for artists says who plays each song.
      const artist =
        isForeign && uneven.artist && !song.track.artist && foreignText(line.cells.value("artist"));
      if (artist) song.track.artist = artist;
      return line.isGuest ? { track: song.track } : song;
    }),
    ({ origin }) => origin?.id,
  );
  const songs = hasStoredSongs && isSorted(joined.lines) ? byNumber(apart) : apart;
  const errors = new Set([...joined.errors, ...read.errors, ...archive.errors]);
  if (!songs.every(({ track }) => isValidTrack(track))) errors.add("Ungültige Liedangaben");
  const candidate: ImportCandidate = {
    key: `${table.sheetName}:${first.row}`,
    album: album as AlbumFields,
    present,
    ...(songs.length > 0 && { tracks: songs.map(({ track }) => track) }),
    errors: [...errors],
    sourceRows: [first, ...others].map(({ row }) => row),
    identifiersComplete: archive.isWhole && table.rawFields.includes("identifiers") && !archive.isCutOff,
    ...(!isForeign && { edited: [...settled.edited] }),
    ...(!(isForeign || knowsAll) && { unsure: present.filter((field) => shownFields.has(field)) }),
    ...(songs.length > 0 && hasStoredSongs && { origins: songs.map(({ origin }) => origin) }),
    ...(joined.errors.length === 0 && Object.keys(uneven).length > 0 && { uneven }),
    ...(joined.namesakes && { namesakes: joined.namesakes }),
    ...(isForeign && { isForeign }),
    ...(texts.isRetyped && { isRetyped: true }),
    ...((archive.isCutOff ||
      songLines.some(({ rawSong }) => isCutOff(rawSong) || (rawSong && !archive.isWhole))) && {
      isCutOff: true,
    }),
  };
  for (const column of elsewhere?.unread ?? []) read.unread.add(column);
  const shown = [...read.emptied, ...(elsewhere?.emptied ?? [])];
  // What the program had left empty nobody has emptied.
  const emptied = knowsAll
    ? filledCells({ ...importRecordDefaults(""), ...whole, tracks: [...written] }, shown)
    : shown;
  const medium = { ...importRecordDefaults(""), ...candidate.album, tracks: [...written] };
  const packagingWords = candidate.identifiersComplete ? editedWords(medium, read.packagingWords) : [];
  const isTyped = table.elsewhere ? !elsewhere : !first.cells.isOwn;
  const isOfEditedFile =
    texts.isRetyped ||
    isTyped ||
    joined.namesakes !== undefined ||
    present.some((field) => settled.edited.has(field) || uneven[field]) ||
    songs.some(isEditedSong) ||
    (knowsAll && emptied.length > 0);
  return {
    ...candidate,
    ...(isOfEditedFile && { isOfEditedFile }),
    ...(emptied.length > 0 && { emptied }),
    ...(read.unread.size > 0 && { unread: [...read.unread] }),
    ...(packagingWords.length > 0 && { packagingWords }),
  };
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

/** Who replaces a text in a whole text table also replaces it in what the program has stored there. */
const shownFields: ReadonlySet<string> = new Set([
  ...albumFields.filter((field) => field !== "packaging"),
  "identifiers",
  "book",
  "video",
]);

/** Whoever takes the id from a line has written another medium. */
const clearable = [...albumFields, "barcode" as const].filter((field) => field !== "id");

export const isEditedSong = ({ origin }: Song) => !origin || origin.edited.length > 0;

function readCells(lines: readonly Line[], isForeign: boolean) {
  const statements: Statements = new Map();
  const errors = new Set<string>();
  const unread = new Set<string>();
  const empty = new Map<string, number>();
  const packagingWords = new Set<string>();
  for (const { cells, hasSong, isGuest } of lines) {
    if (isGuest) continue;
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
    const packaging = cells.value("packaging");
    if (packaging && packaging !== read.album.packaging) packagingWords.add(packaging);
  }
  // Where most lines are empty somebody has filled the others.
  const own = lines.filter(({ cells, isGuest }) => cells.isOwn && !isGuest).length;
  const isEmptied = (count: number) => count === own || count * 2 <= own;
  const emptied = [...empty].flatMap(([field, count]) => (isEmptied(count) ? field : []));
  return { statements, errors, unread, emptied, packagingWords };
}

/**
 * Tables show a medium's artist where a song has none of its own. Who gives the medium another one doesn't mean that its
 * songs keep the old one, for nobody writes the same artist beside each song.
 */
function findArtist(
  { album, uneven }: Pick<Settled, "album" | "uneven">,
  lines: readonly Line[],
  stored: readonly (MediaTrack | undefined)[],
) {
  const medium = { kind: "CD", artist: "", ...album } as MediaRecord;
  const shown = lines.flatMap(({ cells }, index) => {
    const song = stored[index];
    return song && !song.artist && song.video_kind !== "film" ? (cells.value("trackArtist") ?? []) : [];
  });
  const [common, ...more] = new Set(shown);
  if (
    !common ||
    more.length > 0 ||
    isCompilation(medium) ||
    common === (medium.book?.author ?? medium.artist)
  ) {
    return { medium, isFormer: false };
  }
  const isFormer = Boolean(album.artist) && !uneven.artist?.some(({ value }) => value === common);
  return { medium: { ...medium, artist: common }, isFormer };
}
