/** Puts the media of a workbook together: their table, their songs on other sheets, and what no cell could hold. */

import type { BookDetails, MediaRecord, MediaTrack, ReleaseIdentifier } from "../../../records/record";
import { isValidTrack } from "../../../records/validate";
import { isWholeNumber } from "../../../shared/checks";
import { isPlainRecord, sameValue } from "../../../shared/json";
import { releaseLists } from "../../export/cells";
import { DATA_HEADERS, XLSX_MARKER } from "../../export/columns";
import type { WorkbookTable } from "../../sheets/workbook-table";
import type { AlbumFields, ImportCandidate, ImportSource1010 } from "../candidate";
import { parseStrictJson } from "../read/strict-json";
import { withShownAuthor, withShownBarcodes } from "../understand/edited-cells";
import { defaultColumnMapping, importLimits, isOwnTable } from "../understand/fields";
import { listsMedia } from "../understand/foreign-tables";
import { INVALID_TRACKS } from "../understand/line-track";
import { sameTextIn } from "../understand/retyped-cells";
import { completeTracks, leaveOutCopies } from "./complete-tracks";
import { isAtPlaceOf, placeOf, separateCopies } from "./copies";
import {
  type DetailLine,
  editContents,
  readDetailLines,
  separateLines,
  titlesOf,
  withDetails,
} from "./detail-edits";
import { adviceForSongs } from "./songs-apart";
import { readLines, type TableOrigin } from "./table-candidates";
import { nameOf, type SongField, songColumns, songFields } from "./track-origins";
import {
  adviceForIds,
  findSheetsWithoutIds,
  nameSheetsWithoutIds,
  nameUnreadColumns,
} from "./unread-columns";
import { adviceForPrintList, nameLostMedia, nameLostSongs } from "./unread-lines";

const extraFields = [
  "cover_back",
  "cover_back_source",
  "record_format",
  "book",
  "video",
  "cover",
  "cover_source",
  "archive_source",
  "location_pending",
  ...releaseLists,
] as const satisfies readonly (keyof MediaRecord)[];

const MOST_PARTS = 1000;
const INVALID_DATA = "Ungültige Zusatzdaten";

export function workbookCandidates(
  sheets: readonly WorkbookTable[],
): Pick<ImportSource1010, "candidates" | "warnings"> {
  const withoutMedia = findSheetsWithoutIds(sheets);
  const tables = sheets.filter((sheet) => !withoutMedia.has(sheet));
  const isForeign = !tables.some(({ headers }) => isOwnTable(headers));
  const albumTables = tables.filter(isForeign ? listsMedia : isAlbumTable);
  const isOwn = albumTables.some(({ headers }) => headers.includes(XLSX_MARKER));
  const read = (table: WorkbookTable, origin: TableOrigin) =>
    readLines(table, defaultColumnMapping(table), table.name, origin);
  const media = albumTables.flatMap((table) => read(table, {}));
  if (media.length > importLimits.media) throw new Error("Import hat zu viele Tonträger");

  const byId = Map.groupBy(media.keys(), (index) => media[index]?.album.id ?? "");
  byId.delete("");
  const data = tables.find(({ headers }) => sameValue(headers, DATA_HEADERS));
  const extras = data ? readExtras(data) : new Map<string, Record<string, unknown>>();

  const details = readDetailLines(tables);

  const byPlace = Map.groupBy(media.keys(), (index) => placeOf(media[index]?.album ?? {}));
  const lostSongs: MediaTrack[] = [];
  const songTables = tables.filter((table) => isSongTable(table, isOwn));
  const isOfCopy = ({ id = "", ...place }: AlbumFields) => {
    const isThere = byPlace.get(placeOf(place))?.some((index) => media[index]?.album.id === id);
    return isThere === true && (byId.get(id)?.length ?? 0) > 1;
  };
  for (const songs of songTables.flatMap((table) => read(table, { isOwn, isOfCopy }))) {
    const { tracks = [], errors } = songs;
    const id = songs.album.id ?? "";
    // Who adds a song sees where its medium stands, and may leave out the id.
    const known = (id === "" ? byPlace.get(placeOf(songs.album)) : byId.get(id)) ?? [];
    // Other people's sheets may each count from 1: there the album has to be the same as well.
    const isMeant = (place: number) => {
      const medium = media[place] as ImportCandidate;
      if (isOwn) return isAtPlaceOf(medium, songs);
      return !songs.album.title || songs.album.title === medium.album.title;
    };
    const there = id === "" ? known : known.filter(isMeant);
    const meant = there.length > 0 || !isOwn ? there : known;
    const [index] = meant;
    // An id that several have is that of the first, with its copies behind it.
    if (index === undefined || ((id === "" || !isOwn) && meant.length > 1)) {
      // Who takes a medium out of the list can't see that other sheets still have it.
      if (!extras.has(id)) lostSongs.push(...tracks);
      continue;
    }
    const medium = media[index] as ImportCandidate;
    const places = isOwn && !medium.isMoved ? otherPlaces(medium, songs) : [];
    media[index] = {
      ...medium,
      ...(places.length > 0 && { elsewhere: [...(medium.elsewhere ?? []), ...places] }),
      ...(tracks.length > 0 && { tracks: [...(medium.tracks ?? []), ...tracks] }),
      errors: [...new Set([...medium.errors, ...errors])],
    };
  }
  const columns = songTables.map(defaultColumnMapping);
  const filled = new Set(
    songFields.filter((field) => columns.every((mapping) => mapping[songColumns[field]] !== undefined)),
  );
  const newTitles = [...details].flatMap(([id, lines]) =>
    byId.has(id) || extras.has(id) ? [] : titlesOf(lines),
  );
  for (const [id, indexes] of byId) {
    // Who copies a medium in the list means its songs as well.
    const tracks = isOwn
      ? indexes.map((index) => media[index]?.tracks).find((songs) => songs !== undefined)
      : undefined;
    const extra = extras.get(id);
    const first = media[indexes[0] ?? -1];
    const { own: lines = [], others = [] } = first ? separateLines(details.get(id) ?? [], first) : {};
    newTitles.push(...others);
    for (const index of indexes) {
      const medium = media[index] as ImportCandidate;
      const whole = tracks && !medium.tracks ? { ...medium, tracks } : medium;
      media[index] = extra ? addExtra(whole, extra, lines, filled) : whole;
    }
  }
  const withoutIds = albumTables
    .map((table) => adviceForIds(table, defaultColumnMapping(table)))
    .find((advice) => advice.length > 0);
  const warnings = [
    ...(withoutIds ?? adviceForSongs(media)),
    ...nameSheetsWithoutIds(withoutMedia),
    ...(isOwn ? adviceForPrintList(tables) : []),
    ...nameLostSongs(lostSongs),
    ...nameLostMedia(newTitles),
    ...(isOwn
      ? nameUnreadColumns(tables.filter((table) => isOwnTable(table.headers) || isSongTable(table, isOwn)))
      : []),
  ];
  return { candidates: separateCopies(media), warnings };
}

/** Where somebody has written another place for a medium beside its songs. */
function otherPlaces(medium: ImportCandidate, { album, others = [] }: ImportCandidate): AlbumFields[] {
  return [album, ...others].flatMap(({ shelf, position }) => {
    const place = { ...(shelf && { shelf }), ...(position && { position }) };
    return isAtPlaceOf(medium, { album: place }) ? [] : place;
  });
}

function isAlbumTable(table: WorkbookTable): boolean {
  const { kind, artist, title } = defaultColumnMapping(table);
  return kind !== undefined && artist !== undefined && title !== undefined;
}

/** Whoever takes the ids out of one of the program's own sheets still leaves where each song's medium stands. */
function isSongTable(table: WorkbookTable, isOwn: boolean): boolean {
  const { kind, id, trackTitle, shelf, position } = defaultColumnMapping(table);
  const isPlaced = isOwn && shelf !== undefined && position !== undefined;
  return kind === undefined && trackTitle !== undefined && (id !== undefined || isPlaced);
}

function readExtras({ rows }: WorkbookTable): Map<string, Record<string, unknown>> {
  const parts = new Map<string, Map<number, string>>();
  for (const [id = "", number = "", text = ""] of rows) {
    const part = Number(number);
    if (id === "" || !isWholeNumber(part, 0, MOST_PARTS)) throw new Error(INVALID_DATA);
    const texts = parts.get(id) ?? new Map<number, string>();
    if (texts.has(part)) throw new Error("Doppelte Zusatzdaten");
    parts.set(id, texts.set(part, text));
  }
  return new Map(
    [...parts].map(([id, texts]) => {
      const ordered = Array.from({ length: texts.size }, (_, part) => texts.get(part));
      if (ordered.includes(undefined)) throw new Error("Unvollständige Zusatzdaten");
      const extra = parseStrictJson(ordered.join(""));
      if (!isPlainRecord(extra) || extra.id !== id) throw new Error(INVALID_DATA);
      return [id, extra];
    }),
  );
}

function addExtra(
  candidate: ImportCandidate,
  extra: Record<string, unknown>,
  details: readonly DetailLine[],
  columns: ReadonlySet<SongField>,
): ImportCandidate {
  const given = Object.fromEntries(
    extraFields.filter((field) => Object.hasOwn(extra, field)).map((field) => [field, extra[field]]),
  );
  const album: AlbumFields = { ...candidate.album, ...given };
  const isSame = sameTextIn(candidate);
  if (album.book) album.book = withShownAuthor(album, isSame) as BookDetails;
  if (Object.hasOwn(given, "identifiers")) {
    const shown = candidate.album.identifiers ?? [];
    album.identifiers = withShownBarcodes(given.identifiers, shown, isSame) as ReleaseIdentifier[];
  }
  const { tracks: known = [] } = extra;
  if (!Array.isArray(known) || !known.every(isValidTrack)) throw new Error(INVALID_TRACKS);
  const contents = editContents(known, details);
  const unread = [...(candidate.unread ?? []), ...contents.unread];
  const present = [...new Set([...candidate.present, ...Object.keys(given)])];
  const added = withDetails(
    { ...candidate, album, present, ...(unread.length > 0 && { unread }) },
    extra,
    details,
  );
  if (!Object.hasOwn(extra, "tracks") && contents.added.length === 0) return added;
  const listed = candidate.tracks ? leaveOutCopies(candidate.tracks, known) : known;
  const { tracks, origins } = completeTracks(listed, known, {
    rewritten: contents.edited,
    emptied: contents.emptied,
    columns,
  });
  const names = new Set(tracks.map(nameOf));
  const others = contents.added.filter((track) => !names.has(nameOf(track)));
  return { ...added, tracks: [...tracks, ...others], origins: [...origins, ...others.map(() => undefined)] };
}
