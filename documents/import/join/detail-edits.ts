/** What somebody has written into an exported workbook's sheets for books and for video cassettes. */

import { seriesName } from "../../../records/display";
import { volumeTypes } from "../../../records/media-labels";
import type { BookDetails, MediaTrack, VideoKind } from "../../../records/record";
import { LANGUAGES } from "../../../shared/languages";
import { translateChain } from "../../../texts/translate";
import {
  BOOK_ID,
  bookColumns,
  CASSETTE_ID,
  cassetteColumns,
  contentColumns,
  contentKinds,
} from "../../export/detail-sheets";
import type { WorkbookTable } from "../../sheets/workbook-table";
import type { AlbumFields, ImportCandidate } from "../candidate";
import { importRecordDefaults, normalizeHeaderText } from "../understand/fields";
import { plainText } from "../understand/retyped-cells";
import { isCellTime, LONG_TIME, SHORT_TIME, typedTime } from "../understand/retyped-times";
import { completeTracks } from "./complete-tracks";
import { isAtPlaceOf } from "./copies";
import { namedColumns, type SongField } from "./track-origins";

type Cells = Readonly<Record<string, string>>;

export interface DetailLine {
  /** The columns that the sheet still has. */
  own: Cells;
  /** On the sheet for cassettes: one of what is on them. */
  content?: Cells;
}

/** By the id of their medium. */
type DetailLines = ReadonlyMap<string, readonly DetailLine[]>;

export function readDetailLines(tables: readonly WorkbookTable[]): DetailLines {
  const lines = new Map<string, DetailLine[]>();
  for (const { headers, rows } of tables) {
    const id = headers.find((header) => header === BOOK_ID || header === CASSETTE_ID);
    if (!id) continue;
    const idColumn = headers.indexOf(id);
    const own: Cells = id === BOOK_ID ? bookColumns : cassetteColumns;
    const content: Cells = id === CASSETTE_ID ? contentColumns : {};
    const columns = findColumns(headers, [...Object.values(own), ...Object.values(content)]);
    const ownCount = Object.keys(own).length;
    for (const row of rows) {
      const read = (fields: Cells, from: number): Cells =>
        Object.fromEntries(
          Object.keys(fields).flatMap((field, index) => {
            const column = columns[from + index] ?? -1;
            return column === -1 ? [] : [[field, row[column] ?? ""]];
          }),
        );
      const line = { own: read(own, 0), ...(id === CASSETTE_ID && { content: read(content, ownCount) }) };
      const medium = row[idColumn] ?? "";
      const known = lines.get(medium);
      if (known) known.push(line);
      else lines.set(medium, [line]);
    }
  }
  return lines;
}

/**
 * The lines that speak of a medium, and the titles of the others: whoever copies a line and gives it another title means
 * another medium.
 */
export function separateLines(lines: readonly DetailLine[], { album }: ImportCandidate) {
  const isTitled = ({ own }: DetailLine) => own.title === undefined || isSame(album.title, own.title);
  const isThere = ({ own }: DetailLine) => isAtPlaceOf({ album }, { album: own });
  // A book has one line, a cassette one for each of its contents.
  const [only = lines[0]] = lines.filter(isTitled);
  const isOfMedium = (line: DetailLine) => (line.content ? isThere(line) || isTitled(line) : line === only);
  const own = lines.some((line) => isThere(line) && isTitled(line)) ? lines.filter(isOfMedium) : lines;
  return { own, others: titlesOf(lines.filter((line) => !own.includes(line) && !isTitled(line))) };
}

export const titlesOf = (lines: readonly DetailLine[]): string[] =>
  lines.flatMap(({ own, content }) => own.title || content?.title || []);

/** Where each of the German titles stands, in whatever language the file is. */
function findColumns(headers: readonly string[], titles: readonly string[]): number[] {
  const written = headers.map(normalizeHeaderText);
  const found = LANGUAGES.map((language) => {
    const taken = new Set<number>();
    return titles.map((title) => {
      const text = normalizeHeaderText(translateChain(language, title));
      const column = written.findIndex((header, index) => header === text && !taken.has(index));
      taken.add(column);
      return column;
    });
  });
  const missing = (columns: readonly number[]) => columns.filter((column) => column === -1).length;
  return found.reduce((best, columns) => (missing(columns) < missing(best) ? columns : best));
}

/** The key whose German word the text says in some language. */
function keyOf<Key extends string>(words: Readonly<Record<Key, string>>, text: string): Key | undefined {
  const word = normalizeHeaderText(text);
  return (Object.keys(words) as Key[]).find((key) =>
    LANGUAGES.some((language) => normalizeHeaderText(translateChain(language, words[key])) === word),
  );
}

const isSame = (before: unknown, text: string) => plainText(String(before ?? "")) === plainText(text);

/** The candidate with what its lines say otherwise than the program wrote. `extra`: the medium on the data sheet. */
export function withDetails(
  candidate: ImportCandidate,
  extra: Readonly<Record<string, unknown>>,
  lines: readonly DetailLine[],
): ImportCandidate {
  const album: AlbumFields = { ...candidate.album };
  const others: AlbumFields[] = [...(candidate.elsewhere ?? [])];
  const emptied = new Set(candidate.emptied);
  const unread = new Set(candidate.unread);
  const confirmed = new Set<string>();
  /** What lines say of the details otherwise, each way once. */
  const edits = new Map<string, Cells>();
  for (const { own } of lines) {
    const stored = { ...(extra.video as object | undefined), ...(extra.book as object | undefined) };
    const other: Record<string, string> = {};
    const edit: Record<string, string> = {};
    for (const [field, text] of Object.entries(own)) {
      if (isShared(field)) {
        // The list of all media shows it, too.
        if (text === "") {
          if (album[field] && !(field === "series" && isSeriesWorkedOut(album))) emptied.add(field);
          continue;
        }
        if (isSame(candidate.album[field], text)) confirmed.add(field);
        else if (field !== "shelf" && field !== "position") other[field] = text;
        // It also knows where the medium stood before.
        else if (!candidate.isMoved) album[field] = text;
        continue;
      }
      const before = (stored as Record<string, unknown>)[field];
      const value = field === "volume_type" ? keyOf(volumeTypes, text) : text;
      if (text && !value) unread.add(bookColumns.volume_type);
      if (isSame(before, value ?? "") || (text && !value)) continue;
      // The list of all media may have another author as well.
      const isAuthor = field === "author" && Boolean(value);
      const isContrary = isAuthor && ![before, value].some((known) => isSame(known, album.artist ?? ""));
      if (!value) emptied.add(field);
      else if (isContrary) other.artist = value;
      else edit[field] = value;
      if (isAuthor && !isContrary) album.artist = value;
    }
    if (Object.keys(other).length > 0) others.push(other);
    if (Object.keys(edit).length > 0) edits.set(JSON.stringify(edit), edit);
  }
  const joined: Cells = Object.assign({}, ...edits.values());
  const isOne = [...edits.values()].every((edit) =>
    Object.entries(edit).every(([field, text]) => joined[field] === text),
  );
  if (isOne) Object.assign(album, editDetails(album, joined));
  else others.push(...[...edits.values()].map((edit) => editDetails(album, edit)));
  return {
    ...candidate,
    album,
    present: [...new Set([...candidate.present, ...[album, ...others].flatMap(Object.keys)])],
    ...(others.length > 0 && { elsewhere: others, confirmed }),
    ...(emptied.size > 0 && { emptied: [...emptied] }),
    ...(unread.size > 0 && { unread: [...unread] }),
  };
}

const shared = ["title", "series", "year", "shelf", "position"] as const;
const isShared = (field: string): field is (typeof shared)[number] =>
  (shared as readonly string[]).includes(field);

/** The list of all media shows one where none is stored. */
function isSeriesWorkedOut({ series, ...album }: AlbumFields): boolean {
  return seriesName({ ...importRecordDefaults(""), ...album }) === series;
}

/** What becomes of the details of a book or of a cassette. */
function editDetails({ book, video }: AlbumFields, edit: Cells): AlbumFields {
  const { tape_type, volume_label } = edit;
  if (tape_type) return { video: { ...video, tape_type } };
  if (Object.keys(edit).length === 0) return {};
  const number = Number.parseFloat(volume_label ?? "");
  const volume_sort = Number.isFinite(number) ? number : null;
  return { book: { ...book, ...edit, ...(volume_label && { volume_sort }) } as BookDetails };
}

/** What became of a medium's contents: those that it had, with what the sheet says of them now, and new ones. */
export function editContents(known: readonly MediaTrack[], lines: readonly DetailLine[]) {
  // Whoever empties a title still means what it stood for.
  const written = lines.flatMap(({ content }) => (content?.title || content?.position ? [content] : []));
  const columns = new Set(Object.keys(written[0] ?? {}) as SongField[]);
  const { tracks, partners, origins } = completeTracks(written.map(readContent), known, { columns });
  const edited = new Map<MediaTrack, MediaTrack>();
  const emptied = new Map<MediaTrack, readonly SongField[]>();
  const added: MediaTrack[] = [];
  const unnamed = lines.flatMap(({ content }) =>
    content && !content.title && !content.position ? [content] : [],
  );
  for (const [index, track] of tracks.entries()) {
    const before = partners[index];
    const cells: Cells = written[index] ?? {};
    if (!before && !cells.title) {
      unnamed.push(cells);
      continue;
    }
    // Nobody has to say of a clip that it is one.
    const { video_kind, ...clip } = track;
    const isClip = video_kind === "clip" && !before?.video_kind;
    if (!before) added.push(isClip ? clip : track);
    else {
      edited.set(before, isClip ? clip : track);
      // Words that nobody understands leave nothing of their cell either.
      emptied.set(before, origins[index]?.emptied?.filter((field) => !cells[field]) ?? []);
    }
  }
  const filled = unnamed.flatMap((cells) =>
    Object.keys(cells).filter((field) => cells[field]),
  ) as SongField[];
  const unread = filled.map((field) => namedColumns[field]);
  const isUnknown = ({ video_kind }: Cells) => video_kind && !keyOf(contentKinds, video_kind);
  if (written.some(isUnknown)) unread.push(contentColumns.video_kind);
  return { edited, emptied, added, unread };
}

function readContent(cells: Cells): MediaTrack {
  const video_kind: VideoKind | undefined = keyOf(contentKinds, cells.video_kind ?? "");
  const isLong = video_kind !== undefined && video_kind !== "clip";
  const timeOf = (text = "") => (isCellTime(text) ? typedTime(text, isLong ? LONG_TIME : SHORT_TIME) : text);
  const texts = { ...cells, duration: timeOf(cells.duration), counter: timeOf(cells.counter) };
  return {
    title: "",
    position: "",
    ...Object.fromEntries(Object.entries(texts).filter(([, text]) => text !== "")),
    duration: texts.duration,
    video_kind,
  };
}
