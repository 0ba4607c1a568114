/**
 * Who gives the line of a song the id of another medium moves the song there. All else in the line is still of the medium
 * that it comes from, which shows in the place that the program wrote.
 */
import { archiveColumns } from "../../export/cells";
import { RAW_POSITION, RAW_PREFIX, RAW_SHELF, RAW_TRACK, RAW_TRACK_ARTIST } from "../../export/columns";
import type { WorkbookTable } from "../../sheets/workbook-table";
import { type ColumnMapping, type ImportField, isImportField, songFields } from "../understand/fields";
import type { TableLine } from "../understand/table-line";

type Row = readonly string[];

/** What only one line of a medium says, and has no column for people. */
const archiveHeaders = archiveColumns
  .filter((field) => !isImportField(field))
  .map((field) => RAW_PREFIX + field);

/** By the line of each moved song the id of the medium that lacks what only this line says; empty if none does. */
export function findMovedSongs(
  { headers, rows }: WorkbookTable,
  { id: idColumn = -1, title = -1, artist = -1 }: ColumnMapping,
  isMoved: (row: Row) => boolean,
): ReadonlyMap<Row, string> {
  const [shelf, position, song] = [RAW_SHELF, RAW_POSITION, RAW_TRACK].map((header) =>
    headers.indexOf(header),
  ) as [number, number, number];
  const archive = archiveHeaders.map((header) => headers.indexOf(header));
  const idOf = (row: Row) => (row[idColumn] ?? "").trim();
  const placeOf = (row: Row) => `${row[shelf]}\0${row[position]}`;
  const written: Row[] = rows.filter((row) => idOf(row) !== "" && (row[shelf] || row[position]));
  const there = Map.groupBy(written, placeOf);
  const media = Map.groupBy(written, idOf);
  const moved = new Map<Row, string>();
  for (const [id, lines] of media) {
    const places = [...Map.groupBy(lines, placeOf)].map(([place, own]) => ({
      own,
      /** A line of the medium that still stands there. */
      other: there.get(place)?.find((row) => idOf(row) !== id),
      isKept: own.some((row) => !isMoved(row)),
    }));
    if (places.length < 2) continue;
    const likeness = ({ own, other, isKept }: (typeof places)[number]) =>
      (other ? 0 : 2) + (isKept ? 1 : 0) + own.length / rows.length;
    places.sort((one, two) => likeness(two) - likeness(one));
    for (const { own, other } of places.slice(1)) {
      const former = other ? idOf(other) : "";
      const isWhole = media.get(former)?.some((row) => archive.some((column) => row[column]));
      // Where the program itself has moved the medium, an older export names it at the place of another one.
      const isOfOther = (row: Row) => row[title] === other?.[title] && row[artist] === other?.[artist];
      for (const row of own) {
        if (row[song] && (isMoved(row) || isOfOther(row))) moved.set(row, isWhole ? "" : former);
      }
    }
  }
  return moved;
}

/** What such a line says of its song, and what it alone has of the medium that it comes from. */
export function splitMovedSong(line: TableLine, former: string): TableLine[] {
  const bare = { ...line, isEmpty: () => false, isMoved: false };
  // Who writes another place means that of the medium where the song is now.
  const isPlace = (field: ImportField) => line.isMoved && (field === "shelf" || field === "position");
  const isOfSong = (field: ImportField) => field === "id" || songFields.has(field) || isPlace(field);
  const song: TableLine = {
    ...bare,
    value: (field) => (isOfSong(field) ? line.value(field) : undefined),
    cell: (header) => (header === RAW_TRACK || header === RAW_TRACK_ARTIST ? line.cell(header) : undefined),
  };
  if (!former || !archiveHeaders.some(line.cell)) return [song];
  const medium: TableLine = {
    ...bare,
    value: (field) => (field === "id" ? former : undefined),
    cell: (header) => (archiveHeaders.includes(header) ? line.cell(header) : undefined),
  };
  return [song, medium];
}
