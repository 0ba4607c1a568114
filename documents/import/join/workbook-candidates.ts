/** Puts the media of a workbook together: their table, their songs on other sheets, and what no cell could hold. */
import { displayTitle } from "../../../records/display";
import { isValidTrack } from "../../../records/validate";
import { padLocation } from "../../export/cells";
import { XLSX_MARKER } from "../../export/columns";
import type { WorkbookTable } from "../../sheets/workbook-table";
import type { ImportCandidate, ImportSource1010 } from "../candidate";
import { defaultColumnMapping, importLimits, importRecordDefaults, isOwnTable } from "../understand/fields";
import { listsMedia } from "../understand/foreign-tables";
import { SHORT_TIME } from "../understand/retyped-times";
import { songCells } from "../understand/song-cells";
import { placeFields, type TableTexts } from "../understand/table-line";
import { readDataSheet, type StoredMedium } from "./data-sheet";
import { type DetailLine, isOfMedium, readDetailLines, readDetails, titlesOf } from "./detail-sheets";
import { type Line, placeOf } from "./join-lines";
import { type Elsewhere, isEditedSong } from "./read-medium";
import { adviceForSongs } from "./songs-apart";
import { readLines, TOO_MANY_TRACKS, tableCandidates, withEdits } from "./table-candidates";
import {
  adviceForIds,
  findSheetsWithoutIds,
  nameSheetsWithoutIds,
  nameUnreadColumns,
} from "./unread-columns";
import { adviceForPrintList, nameLostMedia, nameLostSongs } from "./unread-lines";
import { readSongs } from "./workbook-songs";

export function workbookCandidates(
  sheets: readonly WorkbookTable[],
): Pick<ImportSource1010, "candidates" | "warnings"> {
  const withoutMedia = findSheetsWithoutIds(sheets);
  const tables = sheets.filter((sheet) => !withoutMedia.has(sheet));
  const isForeign = !tables.some(({ headers }) => isOwnTable(headers));
  const albumTables = tables.filter(isForeign ? listsMedia : isAlbumTable);
  const isOwn = albumTables.some(({ headers }) => headers.includes(XLSX_MARKER));
  const data = readDataSheet(tables);
  const details = readDetailLines(tables);
  const lostMedia = [...details].flatMap(([id, lines]) => (data.has(id) ? [] : titlesOf(lines)));
  const contents = new Map<string, readonly DetailLine[]>();

  function lookElsewhere(line: Line): Elsewhere | undefined {
    const stored = data.get(line.id);
    if (!stored) return undefined;
    const { album, tracks = [] } = stored;
    const isWhole = album.title !== undefined;
    const title = isWhole
      ? displayTitle({ ...importRecordDefaults(line.id), ...album, tracks: [...tracks] })
      : line.title;
    const medium = isWhole ? { title, place: placeOf(album) } : line;
    const all = details.get(line.id) ?? [];
    const own = all.filter((detail) => isOfMedium(detail, medium));
    contents.set(line.id, own);
    if (own.length < all.length) lostMedia.push(...titlesOf(all.filter((detail) => !own.includes(detail))));
    return { stored: album, tracks, ...readDetails(own, isWhole ? { ...album, title } : album) };
  }

  const bare = albumTables.flatMap((table) =>
    tableCandidates(table, defaultColumnMapping(table), table.name, lookElsewhere),
  );
  if (bare.length > importLimits.media) throw new Error("Import hat zu viele Tonträger");
  const songTables = tables.filter((table) => isSongTable(table, isOwn));
  const { linesOf, texts, lostSongs } = joinSongs(bare, songTables, isOwn, data);
  const originals = new Map(bare.map(({ album }, index) => [album.id, index] as const).reverse());
  const hasOrigins = isOwn && data.size > 0;
  const media = bare.map((medium, index): ImportCandidate => {
    const { id = "" } = medium.album;
    const stored = data.get(id)?.tracks;
    // Who copies a medium in the list means its songs as well.
    const original = isOwn && id !== "" ? originals.get(id) : undefined;
    const lines = linesOf.get(index) ?? linesOf.get(original ?? -1);
    if (!(lines || stored)) return medium;
    const cells = (lines ?? []).map((line) => songCells(line.cells));
    const known = hasOrigins || !isOwn ? (stored ?? []) : undefined;
    const { songs, errors, unread } = readSongs(cells, contents.get(id) ?? [], known, texts);
    if (!songs.every(({ track }) => isValidTrack(track))) errors.add("Ungültige Liedangaben");
    return {
      ...medium,
      tracks: songs.map(({ track }) => track),
      ...(hasOrigins && { origins: songs.map(({ origin }) => origin) }),
      ...(isOwn && songs.some(isEditedSong) && { isOfEditedFile: true }),
      ...(unread.size > 0 && { unread: [...(medium.unread ?? []), ...unread] }),
      errors: [...new Set([...medium.errors, ...errors])],
    };
  });
  const withoutIds = albumTables
    .map((table) => adviceForIds(table, defaultColumnMapping(table)))
    .find((advice) => advice.length > 0);
  const warnings = [
    ...(withoutIds ?? adviceForSongs(media)),
    ...nameSheetsWithoutIds(withoutMedia),
    ...(isOwn ? adviceForPrintList(tables) : []),
    ...nameLostSongs(lostSongs),
    ...nameLostMedia(lostMedia),
    ...(isOwn
      ? nameUnreadColumns(tables.filter((table) => isOwnTable(table.headers) || isSongTable(table, isOwn)))
      : []),
  ];
  return { candidates: withEdits(media), warnings };
}

/** Finds the medium of each line about a song, and names the songs that have none. */
function joinSongs(
  media: ImportCandidate[],
  tables: readonly WorkbookTable[],
  isOwn: boolean,
  data: ReadonlyMap<string, StoredMedium>,
) {
  const byId = Map.groupBy(media.keys(), (index) => media[index]?.album.id ?? "");
  const byPlace = Map.groupBy(media.keys(), (index) => placeOf(media[index]?.album ?? {}));
  const linesOf = new Map<number, Line[]>();
  const lostSongs: string[] = [];
  let texts: TableTexts = { isRetyped: false, hasRetypedTimes: false, typedTimes: SHORT_TIME };
  for (const table of tables) {
    const read = readLines(table, defaultColumnMapping(table), isOwn);
    texts = read.texts;
    for (const line of read.lines.filter(({ hasSong }) => hasSong)) {
      // Who adds a song sees where its medium stands, and may leave out the id.
      const known = (line.id === "" ? byPlace.get(line.place) : byId.get(line.id)) ?? [];
      const isMeant = (index: number) => {
        const { album = {} } = media[index] ?? {};
        // Other people's sheets may each count from 1: there the album has to be the same as well.
        return isOwn ? placeOf(album) === line.place : !line.title || line.title === album.title;
      };
      const there = known.filter(isMeant);
      const [index] = isOwn && there.length === 0 ? known : there;
      if (index === undefined || (there.length > 1 && (line.id === "" || !isOwn))) {
        // Who takes a medium out of the list can't see that other sheets still have it.
        if (!data.has(line.id)) lostSongs.push(line.cells.value("trackTitle") ?? "");
        continue;
      }
      const lines = linesOf.get(index);
      if (lines) lines.push(line);
      else linesOf.set(index, [line]);
      const isMoved =
        there.length === 0 && line.place !== "" && line.place !== placeOf(data.get(line.id)?.album ?? {});
      if (isOwn && isMoved) media[index] = withPlace(media[index] as ImportCandidate, line);
    }
  }
  if ([...linesOf.values()].flat().length > importLimits.tracks) throw new Error(TOO_MANY_TRACKS);
  return { linesOf, texts, lostSongs };
}

/** Somebody has written another place for a medium beside one of its songs. */
function withPlace(medium: ImportCandidate, { cells }: Line): ImportCandidate {
  const uneven = { ...medium.uneven };
  for (const field of placeFields) {
    const [before, now] = [medium.album[field], cells.value(field)];
    if (now && padLocation(now) !== padLocation(before ?? "")) {
      uneven[field] = [before, now].map((value) => ({ value, lines: 1 }));
    }
  }
  return { ...medium, uneven };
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
