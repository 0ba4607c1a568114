/** Puts the media of a workbook together: their table, their songs on other sheets, and what no cell could hold. */
import { displayTitle } from "../../../records/display";
import { XLSX_MARKER } from "../../export/columns";
import type { WorkbookTable } from "../../sheets/workbook-table";
import type { AlbumFields, ImportSource1010 } from "../candidate";
import { defaultColumnMapping, importLimits, importRecordDefaults, isOwnTable } from "../understand/fields";
import { listsMedia } from "../understand/foreign-tables";
import { songCells } from "../understand/song-cells";
import type { TableTexts } from "../understand/table-line";
import { readDataSheet } from "./data-sheet";
import { isOfMedium, readDetailLines, readDetails, titlesOf } from "./detail-sheets";
import { type JoinedLines, type Line, placeOf } from "./join-lines";
import { type Elsewhere, readMedium } from "./read-medium";
import { adviceForSongs } from "./songs-apart";
import { joinTable, readLines, TOO_MANY_TRACKS, withEdits } from "./table-candidates";
import {
  adviceForIds,
  findSheetsWithoutIds,
  nameSheetsWithoutIds,
  nameUnreadColumns,
} from "./unread-columns";
import { adviceForPrintList, nameLostMedia, nameLostSongs } from "./unread-lines";
import { readSongLines } from "./workbook-songs";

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

  const joined = albumTables.map((table) => joinTable(table, defaultColumnMapping(table), table.name));
  const media = joined.flatMap((table) => table.media);
  if (media.length > importLimits.media) throw new Error("Import hat zu viele Tonträger");
  const songTables = tables.filter((table) => isSongTable(table, isOwn));
  const { linesOf, lostSongs, texts } = joinSongs(media, songTables, isOwn);
  const originals = new Map(media.toReversed().map((medium) => [medium.lines[0].id, medium]));

  function lookElsewhere(medium: JoinedLines): Elsewhere | undefined {
    const [first] = medium.lines;
    const original = isOwn && first.id !== "" ? originals.get(first.id) : undefined;
    // Who copies a medium in the list means its songs as well.
    const lines = linesOf.get(medium) ?? linesOf.get(original ?? medium);
    const cells = lines?.map((line) => songCells(line.cells));
    const stored = data.get(first.id);
    if (!stored) return cells && { songs: cells.map((cells) => ({ cells })) };

    const { album, tracks = [] } = stored;
    const written = { ...importRecordDefaults(first.id), ...album, tracks: [...tracks] };
    const isWhole = album.title !== undefined;
    const shown = isWhole ? { title: displayTitle(written), place: placeOf(album) } : first;
    const [own = [], others = []] = [true, false].map((isOwn) =>
      details.get(first.id)?.filter((detail) => isOfMedium(detail, shown) === isOwn),
    );
    lostMedia.push(...titlesOf(others));
    const read = readDetails(own, isWhole ? { ...album, title: shown.title } : album);
    const songs = cells || stored.tracks ? readSongLines(cells ?? [], own, tracks) : undefined;
    return {
      stored: album,
      tracks,
      ...songs,
      said: [...read.said, ...(lines ?? []).flatMap((line) => placeBeside(line, first))],
      emptied: read.emptied,
      unread: [...read.unread, ...(songs?.unread ?? [])],
    };
  }
  const candidates = joined.flatMap(({ media, context }) => {
    const whole = { ...context, texts: texts ?? context.texts, hasStoredSongs: isOwn && data.size > 0 };
    return media.map((medium) => readMedium(medium, whole, lookElsewhere(medium)));
  });

  const withoutIds = albumTables
    .map((table) => adviceForIds(table, defaultColumnMapping(table)))
    .find((advice) => advice.length > 0);
  const warnings = [
    ...(withoutIds ?? adviceForSongs(candidates)),
    ...nameSheetsWithoutIds(withoutMedia),
    ...(isOwn ? adviceForPrintList(tables) : []),
    // Who takes a medium out of the list can't see that other sheets still have it.
    ...nameLostSongs(lostSongs.filter(({ id }) => !data.has(id)).map(titleOfSong)),
    ...nameLostMedia(lostMedia),
    ...(isOwn
      ? nameUnreadColumns(tables.filter((table) => isOwnTable(table.headers) || isSongTable(table, isOwn)))
      : []),
  ];
  return { candidates: withEdits(candidates), warnings };
}

const titleOfSong = ({ cells }: Line) => cells.value("trackTitle") ?? "";

/** Finds the medium of each line about a song. */
function joinSongs(media: readonly JoinedLines[], tables: readonly WorkbookTable[], isOwn: boolean) {
  const byId = Map.groupBy(media, ({ lines: [{ id }] }) => id);
  const byPlace = Map.groupBy(media, ({ lines: [{ place }] }) => place);
  const linesOf = new Map<JoinedLines, Line[]>();
  const lostSongs: Line[] = [];
  let texts: TableTexts | undefined;
  for (const table of tables) {
    const read = readLines(table, defaultColumnMapping(table), isOwn);
    texts = read.texts;
    for (const line of read.lines.filter(({ hasSong }) => hasSong)) {
      // Who adds a song sees where its medium stands, and may leave out the id.
      const known = (line.id === "" ? byPlace.get(line.place) : byId.get(line.id)) ?? [];
      // Other people's sheets may each count from 1: there the album has to be the same as well.
      const there = known.filter(({ lines: [{ place, title }] }) =>
        isOwn ? place === line.place : !line.title || line.title === title,
      );
      const [medium] = isOwn && there.length === 0 ? known : there;
      const lines = medium && linesOf.get(medium);
      if (!medium || (there.length > 1 && (line.id === "" || !isOwn))) lostSongs.push(line);
      else if (lines) lines.push(line);
      else linesOf.set(medium, [line]);
    }
  }
  if ([...linesOf.values()].flat().length > importLimits.tracks) throw new Error(TOO_MANY_TRACKS);
  return { linesOf, lostSongs, texts };
}

/** Somebody may write another place for a medium beside one of its songs. */
function placeBeside({ place, cells }: Line, medium: Line): AlbumFields[] {
  if (["", medium.place, medium.home].includes(place)) return [];
  return [{ shelf: cells.value("shelf"), position: cells.value("position") }];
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
