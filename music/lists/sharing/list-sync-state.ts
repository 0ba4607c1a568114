/** What the list sync remembers on this computer. */
import { isPlainRecord, textOf } from "../../../shared/json";
import type { Steps } from "../../../shared/steps";
import { jsonTexts, pieces } from "../../catalogue/json-texts";
import { absolute, isPortablePath } from "../../paths";
import { takeInTurns } from "../../values";
import {
  combineRows,
  fileDocument,
  formatError,
  type ListFile,
  type ListRows,
  noRows,
  readFileDocument,
  readRowsDocument,
  rowsDocument,
} from "./list-file";
import type { WrittenRows } from "./list-writes";
import type { SharedListChange } from "./shared-lists";
import { trackPathKey, validPlaylistId } from "./shared-paths";
import type { SongPlaces } from "./song-names";

const MOST_LOCAL_PLAYLISTS = 10_000;

export interface ListSyncState {
  readonly folder: string;
  readonly enabled: boolean;
  /** Whether the library's own lists were offered to the shared file. */
  readonly seeded: boolean;
  /** The shared file as it was last seen or written. */
  readonly mirror?: ListFile | undefined;
  /** That of the shared file, as long as the mirror is all of it. */
  readonly fingerprint?: string | undefined;
  /** Changed here and not yet in the shared file. */
  readonly pending: ListRows;
  /** Playlists with titles that others can't know. */
  readonly localOnlyPlaylists: ReadonlySet<string>;
  /** Who made the changes and the writes. */
  readonly writer: string;
  /** From the oldest write to the newest. */
  readonly written: readonly WrittenRows[];
  /** Where songs went, as far as the shared file doesn't know it. */
  readonly moved: SongPlaces;
  /** Songs that this computer hasn't seen yet where others saw them. */
  readonly unmet: ReadonlySet<string>;
}

export function freshState(folder: string, writer: string): ListSyncState {
  return {
    folder,
    enabled: true,
    seeded: false,
    pending: noRows,
    localOnlyPlaylists: new Set(),
    writer,
    written: [],
    moved: new Map(),
    unmet: new Set(),
  };
}

export function countRows({ favorites, playlists }: ListRows): number {
  return favorites.size + playlists.size;
}

/** Whether others should hear of something. */
export function hasNews({ moved, pending }: ListSyncState): boolean {
  return moved.size > 0 || countRows(pending) > 0;
}

/** The lists as they should be: the shared ones with the changes of this computer. */
export function combined({ mirror, pending }: ListSyncState): ListRows {
  return combineRows(mirror ?? noRows, pending);
}

/** Notes what the user changed. */
export function withChange(state: ListSyncState, change: SharedListChange): ListSyncState {
  const { localOnlyPlaylists, mirror, pending } = state;
  const localOnly = new Set(localOnlyPlaylists);
  if ("favoritePaths" in change) {
    const { favoritePaths, stage } = change;
    const isKnown = (key: string) => pending.favorites.has(key) || mirror?.favorites.has(key);
    const paths = favoritePaths.filter((path, index) => index === 0 || isKnown(trackPathKey(path)));
    if (paths.length === 0) return state;
    const changed = paths.map((path) => [trackPathKey(path), { path, stage }] as const);
    return { ...state, pending: { ...pending, favorites: new Map([...pending.favorites, ...changed]) } };
  }
  const playlists = new Map(pending.playlists);
  if ("playlist" in change) {
    playlists.set(change.playlist.id, change.playlist);
    localOnly.delete(change.playlist.id);
  } else {
    playlists.delete(change.localOnlyId);
    localOnly.add(change.localOnlyId);
  }
  return { ...state, pending: { ...pending, playlists }, localOnlyPlaylists: localOnly };
}

/** The text of what never changes in place. Most of the lists stay the same from one change to the next. */
const texts = new WeakMap<object, readonly Buffer[]>();

/** The text of a part in pieces, so that lists of any length leave the host time for other work. */
export async function* piecesOf<Part extends object>(
  part: Part,
  documentOf: (part: Part) => Steps<object>,
): AsyncIterable<Buffer> {
  const known = texts.get(part);
  if (known) return yield* known;
  const made: Buffer[] = [];
  for await (const piece of pieces(jsonTexts(await takeInTurns(documentOf(part))))) {
    made.push(piece);
    yield piece;
  }
  texts.set(part, made);
}

export async function* stateText(state: ListSyncState): AsyncIterable<Buffer> {
  const { enabled, fingerprint, folder, mirror, seeded, writer } = state;
  yield Buffer.from(`${JSON.stringify({ version: 1, folder, enabled, seeded }).slice(0, -1)},"mirror":`);
  if (mirror) yield* piecesOf(mirror, fileDocument);
  else yield Buffer.from("null");
  yield Buffer.from(',"pending":');
  yield* piecesOf(state.pending, rowsDocument);
  const rest = JSON.stringify({ localOnlyPlaylists: [...state.localOnlyPlaylists], fingerprint, writer });
  yield Buffer.from(`,${rest.slice(1, -1)},"written":[`);
  for (const [index, rows] of state.written.entries()) {
    if (index > 0) yield Buffer.from(",");
    yield* piecesOf(rows, writtenDocument);
  }
  yield Buffer.from(`],"moved":`);
  yield* piecesOf(state.moved, listDocument);
  yield Buffer.from(`,"unmet":`);
  yield* piecesOf(state.unmet, listDocument);
  yield Buffer.from("}");
}

function* listDocument(items: Iterable<unknown>): Steps<object> {
  yield;
  return [...items];
}

function* writtenDocument({ before, rows, write }: WrittenRows): Steps<object> {
  return { write, rows: yield* rowsDocument(rows), before: yield* rowsDocument(before) };
}

/** Earlier releases knew songs by their paths alone. */
export function hasSongNames(document: unknown): boolean {
  return isPlainRecord(document) && "moved" in document;
}

export function* readStateDocument(value: unknown): Steps<ListSyncState> {
  if (!isPlainRecord(value) || value.version !== 1) throw formatError();
  const { enabled, localOnlyPlaylists, moved, seeded, unmet, written } = value;
  const isLocalList =
    Array.isArray(localOnlyPlaylists) &&
    localOnlyPlaylists.length <= MOST_LOCAL_PLAYLISTS &&
    localOnlyPlaylists.every(validPlaylistId);
  if (typeof enabled !== "boolean" || typeof seeded !== "boolean" || !isLocalList) throw formatError();
  const ownWrites: WrittenRows[] = [];
  for (const rows of Array.isArray(written) ? written : []) {
    ownWrites.push(yield* readWritten(rows));
  }
  return {
    folder: readFolder(value.folder),
    enabled,
    seeded,
    mirror: value.mirror === null ? undefined : yield* readFileDocument(value.mirror),
    fingerprint: textOf(value.fingerprint),
    pending: yield* readRowsDocument(value.pending),
    localOnlyPlaylists: new Set(localOnlyPlaylists),
    writer: textOf(value.writer),
    written: ownWrites,
    moved: new Map(Array.isArray(moved) ? moved.filter(isPlace) : []),
    unmet: new Set(Array.isArray(unmet) ? unmet : []),
  };
}

function isPlace(value: unknown): value is [song: string, path: string] {
  return Array.isArray(value) && value.length === 2 && value.every(isPortablePath);
}

function readFolder(folder: unknown): string {
  try {
    return absolute(folder);
  } catch {
    throw formatError();
  }
}

function* readWritten(value: unknown): Steps<WrittenRows> {
  if (!isPlainRecord(value) || !Number.isSafeInteger(value.write)) throw formatError();
  return {
    write: Number(value.write),
    rows: yield* readRowsDocument(value.rows),
    before: yield* readRowsDocument(value.before),
  };
}
