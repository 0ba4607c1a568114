/** The file in which several computers share their lists: its rows in memory, and what a sound file holds. */
import { CodedError } from "../../../shared/errors";
import { isPlainRecord, sameValue } from "../../../shared/json";
import type { Steps } from "../../../shared/steps";
import { isPortablePath } from "../../paths";
import { isStage } from "../ratings";
import type { DeletedPlaylist, SharedFavourite, SharedPlaylist, SharedRows } from "./shared-lists";
import { trackPathKey, validPlaylistId } from "./shared-paths";
import { nameSongs, placeSongs, type SongPlaces } from "./song-names";

export const LIST_FILE_LIMIT = 32 * 1024 * 1024;

const FORMAT = "Klangfach-Listen";
const MOST_FAVOURITES = 200_000;
const MOST_PLAYLISTS = 10_000;
const MOST_TRACKS = 200_000;
const LONGEST_NAME = 200;
const ROWS_PER_STEP = 4000;

type PlaylistRow = SharedPlaylist | DeletedPlaylist;

/** Favourites by the key of their song, playlists by their id. */
export interface ListRows {
  readonly favorites: ReadonlyMap<string, SharedFavourite>;
  readonly playlists: ReadonlyMap<string, PlaylistRow>;
}

export interface ListFile extends ListRows {
  readonly libraryId: string;
  readonly revision: number;
  readonly places: SongPlaces;
}

export const noRows: ListRows = { favorites: new Map(), playlists: new Map() };

export function formatError(): CodedError {
  return new CodedError("list_format", "The lists are damaged or of an unknown format");
}

/** The first rows with the others laid over them. */
export function combineRows(below: ListRows, above: ListRows): ListRows {
  return {
    favorites: layOver(below.favorites, above.favorites),
    playlists: layOver(below.playlists, above.playlists),
  };
}

function layOver<Row>(
  below: ReadonlyMap<string, Row>,
  above: ReadonlyMap<string, Row>,
): ReadonlyMap<string, Row> {
  if (above.size === 0) return below;
  const rows = new Map(below);
  for (const [key, row] of above) rows.set(key, row);
  return rows;
}

/** Whether both hold the same, in whatever order. */
export function* haveSameRows(one: ListRows, other: ListRows): Steps<boolean> {
  let count = 0;
  for (const kind of ["favorites", "playlists"] as const) {
    if (one[kind].size !== other[kind].size) return false;
    for (const [key, row] of one[kind]) {
      if (++count % ROWS_PER_STEP === 0) yield;
      if (!sameValue(row, other[kind].get(key))) return false;
    }
  }
  return true;
}

/** In the order of their keys. Sorted parts leave little to do for the last sort, which knows of them. */
function* sortedValues<Row>(rows: ReadonlyMap<string, Row>): Steps<Row[]> {
  const keys = [...rows.keys()];
  const parts: string[][] = [];
  for (let start = 0; start < keys.length; start += ROWS_PER_STEP) {
    parts.push(keys.slice(start, start + ROWS_PER_STEP).sort());
    yield;
  }
  const sorted = parts.flat().sort();
  yield;
  return sorted.map((key) => rows.get(key) as Row);
}

export function* rowsDocument({ favorites, playlists }: ListRows): Steps<SharedRows> {
  return { favorites: yield* sortedValues(favorites), playlists: yield* sortedValues(playlists) };
}

export function* fileDocument({ libraryId, places, revision, ...rows }: ListFile): Steps<object> {
  const placed = yield* placeSongs(rows, places);
  return { format: FORMAT, version: 1, libraryId, revision, ...(yield* rowsDocument(placed)) };
}

export function* readFileDocument(value: unknown): Steps<ListFile> {
  if (!isPlainRecord(value) || value.format !== FORMAT || value.version !== 1) throw formatError();
  const { libraryId, revision } = value;
  const isId = typeof libraryId === "string" && /^[0-9a-f-]{36}$/i.test(libraryId);
  if (!isId || !Number.isSafeInteger(revision) || Number(revision) < 1) throw formatError();
  return { libraryId, revision: Number(revision), ...(yield* nameSongs(yield* readRowsDocument(value))) };
}

export function* readRowsDocument(value: unknown): Steps<ListRows> {
  if (!isPlainRecord(value)) throw formatError();
  const favorites = yield* readRows(value.favorites, MOST_FAVOURITES, readFavourite, ({ path }) =>
    trackPathKey(path),
  );
  const playlists = yield* readRows(value.playlists, MOST_PLAYLISTS, readPlaylist, ({ id }) => id);
  for (const row of playlists.values()) if ("tracks" in row) yield* checkTracks(row);
  return { favorites, playlists };
}

/** The rows by their keys; one bad row, or two of one key, make all of them doubtful. */
function* readRows<Row>(
  value: unknown,
  most: number,
  read: (row: Readonly<Record<string, unknown>>) => Row | undefined,
  keyOf: (row: Row) => string,
): Steps<Map<string, Row>> {
  if (!Array.isArray(value) || value.length > most) throw formatError();
  const rows = new Map<string, Row>();
  for (const [index, item] of value.entries()) {
    if (index % ROWS_PER_STEP === 0) yield;
    const row = isPlainRecord(item) ? read(item) : undefined;
    const key = row && keyOf(row);
    if (!row || key === undefined || rows.has(key)) throw formatError();
    rows.set(key, row);
  }
  return rows;
}

function readFavourite({ path, stage }: Readonly<Record<string, unknown>>): SharedFavourite | undefined {
  return isPortablePath(path) && isStage(stage) ? { path, stage } : undefined;
}

/** A playlist whose tracks may still be anything. */
function readPlaylist({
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
  if (!Array.isArray(tracks) || tracks.length > MOST_TRACKS) return undefined;
  return { id, name, albumMode, tracks };
}

function* checkTracks({ tracks }: SharedPlaylist): Steps<void> {
  for (let start = 0; start < tracks.length; start += ROWS_PER_STEP) {
    if (!tracks.slice(start, start + ROWS_PER_STEP).every(isPortablePath)) throw formatError();
    yield;
  }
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
