/** The file in which several computers share their lists: its rows in memory, and what a sound file holds. */
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import { isPortablePath } from "../paths";
import { isStage } from "./ratings";
import type { DeletedPlaylist, SharedFavourite, SharedPlaylist, SharedRows } from "./shared-lists";
import { trackPathKey, validPlaylistId } from "./shared-paths";

export const LIST_FILE_NAME = "Klangfach-Listen.json";
export const LIST_FILE_LIMIT = 32 * 1024 * 1024;

const FORMAT = "Klangfach-Listen";
const MOST_FAVOURITES = 200_000;
const MOST_PLAYLISTS = 10_000;
const MOST_TRACKS = 200_000;
const LONGEST_NAME = 200;

export type PlaylistRow = SharedPlaylist | DeletedPlaylist;

/** Favourites by the key of their path, playlists by their id. */
export interface ListRows {
  readonly favorites: ReadonlyMap<string, SharedFavourite>;
  readonly playlists: ReadonlyMap<string, PlaylistRow>;
}

export interface ListFile extends ListRows {
  readonly libraryId: string;
  readonly revision: number;
}

export const noRows: ListRows = { favorites: new Map(), playlists: new Map() };

export function formatError(): CodedError {
  return new CodedError("list_format", "The lists are damaged or of an unknown format");
}

/** The first rows with the others laid over them. */
export function combineRows(below: ListRows, above: ListRows): ListRows {
  return {
    favorites: new Map([...below.favorites, ...above.favorites]),
    playlists: new Map([...below.playlists, ...above.playlists]),
  };
}

function sortedValues<Row>(rows: ReadonlyMap<string, Row>): Row[] {
  return [...rows].sort(([a], [b]) => (a < b ? -1 : 1)).map(([, row]) => row);
}

export function rowsDocument({ favorites, playlists }: ListRows): SharedRows {
  return { favorites: sortedValues(favorites), playlists: sortedValues(playlists) };
}

export function fileDocument({ libraryId, revision, ...rows }: ListFile): object {
  return { format: FORMAT, version: 1, libraryId, revision, ...rowsDocument(rows) };
}

export function readFileDocument(value: unknown): ListFile {
  if (!isPlainRecord(value) || value.format !== FORMAT || value.version !== 1) throw formatError();
  const { libraryId, revision } = value;
  const isId = typeof libraryId === "string" && /^[0-9a-f-]{36}$/i.test(libraryId);
  if (!isId || !Number.isSafeInteger(revision) || Number(revision) < 1) throw formatError();
  return { libraryId, revision: Number(revision), ...readRowsDocument(value) };
}

export function readRowsDocument(value: unknown): ListRows {
  if (!isPlainRecord(value)) throw formatError();
  return {
    favorites: readRows(value.favorites, MOST_FAVOURITES, readFavourite, ({ path }) => trackPathKey(path)),
    playlists: readRows(value.playlists, MOST_PLAYLISTS, readPlaylist, ({ id }) => id),
  };
}

/** The rows by their keys; one bad row, or two of one key, make all of them doubtful. */
function readRows<Row>(
  value: unknown,
  most: number,
  read: (row: Readonly<Record<string, unknown>>) => Row | undefined,
  keyOf: (row: Row) => string,
): Map<string, Row> {
  if (!Array.isArray(value) || value.length > most) throw formatError();
  const rows = new Map<string, Row>();
  for (const item of value) {
    const row = isPlainRecord(item) ? read(item) : undefined;
    if (!row || rows.has(keyOf(row))) throw formatError();
    rows.set(keyOf(row), row);
  }
  return rows;
}

function readFavourite({ path, stage }: Readonly<Record<string, unknown>>): SharedFavourite | undefined {
  return isPortablePath(path) && isStage(stage) ? { path, stage } : undefined;
}

export function readPlaylist({
  albumMode,
  deleted,
  id,
  name,
  tracks,
}: Readonly<Record<string, unknown>>): PlaylistRow | undefined {
  if (!validPlaylistId(id)) return undefined;
  if (deleted === true) return { id, deleted };
  const isNamed = typeof name === "string" && name.trim() !== "" && name.length <= LONGEST_NAME;
  if (!isNamed || typeof albumMode !== "boolean") return undefined;
  if (!Array.isArray(tracks) || tracks.length > MOST_TRACKS || !tracks.every(isPortablePath))
    return undefined;
  return { id, name, albumMode, tracks: [...tracks] };
}

/** Unites two versions of a playlist that were changed apart, so that no title that either side added is lost. */
export function mergePlaylists(
  ours: PlaylistRow,
  theirs: PlaylistRow,
  before: PlaylistRow | undefined,
): PlaylistRow {
  if ("deleted" in theirs) return ours;
  // What somebody still works on outlasts its deletion.
  if ("deleted" in ours) return theirs;
  const old = before && !("deleted" in before) ? before : undefined;
  const known = new Set([...ours.tracks, ...(old?.tracks ?? [])].map(trackPathKey));
  const added = theirs.tracks.filter((path) => !known.has(trackPathKey(path)));
  return {
    id: ours.id,
    name: ours.name === old?.name ? theirs.name : ours.name,
    albumMode: ours.albumMode === old?.albumMode ? theirs.albumMode : ours.albumMode,
    tracks: [...ours.tracks, ...added].slice(0, MOST_TRACKS),
  };
}
