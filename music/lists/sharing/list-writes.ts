/**
 * Finds out whether other computers know what this one wrote. When two write the list file at the same time, the synced
 * folder keeps only one of the two files. So each computer leaves a mark in the file with the number of its last write:
 * a file with an older mark was made without the later writes. The mark has the form of a deleted playlist, which every
 * program carries along.
 */
import { randomBytes } from "node:crypto";
import { hostname } from "node:os";
import { sha256Hex } from "../../../host/files/sha256";
import { sameValue } from "../../../shared/json";
import { takeInTurns } from "../../values";
import { combineRows, haveSameRows, type ListFile, type ListRows, mergePlaylists } from "./list-file";
import type { SharedFavourite } from "./shared-lists";
import { NEW_PLAYLIST_PREFIX } from "./shared-paths";

const MARK = new RegExp(`^${NEW_PLAYLIST_PREFIX}writer-([0-9a-f]{16})-(\\d{1,12})$`);

/** Who writes with notes that lie in this folder. Notes that were copied from elsewhere are another writer's. */
export function writerAt(settingsFolder: string, known = ""): string {
  const place = sha256Hex(`${hostname()}|${settingsFolder}`).slice(0, 8);
  return known.startsWith(place) ? known : `${place}${randomBytes(4).toString("hex")}`;
}

/** The number of the last write that the rows know of, for each computer. */
function lastWrites({ playlists }: ListRows): Map<string, number> {
  const writes = new Map<string, number>();
  for (const id of playlists.keys()) {
    const [, writer, write] = MARK.exec(id) ?? [];
    if (writer) writes.set(writer, Math.max(Number(write), writes.get(writer) ?? 0));
  }
  return writes;
}

export function lastWriteOf(rows: ListRows, writer: string): number {
  return lastWrites(rows).get(writer) ?? 0;
}

/** Whether some computer wrote rows that the others were made without. */
function knowsMore(rows: ListRows, others: ListRows): boolean {
  const known = lastWrites(others);
  return [...lastWrites(rows)].some(([writer, write]) => write > (known.get(writer) ?? 0));
}

/**
 * How the shared file stands to the one that was last seen here. A rival was written without knowing that one; an older
 * one brings nothing new and may only be late, like a file that isn't there.
 */
export async function compareFiles(
  mirror: ListFile | undefined,
  shared: ListFile | undefined,
): Promise<"same" | "newer" | "rival" | "older"> {
  if (!mirror) return shared ? "newer" : "same";
  if (!shared) return "older";
  if (shared === mirror) return "same";
  if (shared.libraryId !== mirror.libraryId) return "rival";
  if (shared.revision > mirror.revision) return "newer";
  if (shared.revision < mirror.revision) return knowsMore(shared, mirror) ? "rival" : "older";
  return (await takeInTurns(haveSameRows(shared, mirror))) ? "same" : "rival";
}

export function markWrite(rows: ListRows, writer: string, write: number): ListRows {
  const playlists = new Map([...rows.playlists].filter(([id]) => MARK.exec(id)?.[1] !== writer));
  const id = `${NEW_PLAYLIST_PREFIX}writer-${writer}-${write}`;
  return { favorites: rows.favorites, playlists: playlists.set(id, { id, deleted: true }) };
}

/** Rows that this computer wrote and that no other one is known to have seen. */
export interface WrittenRows {
  readonly write: number;
  readonly rows: ListRows;
  /** What they took the place of. */
  readonly before: ListRows;
}

const MOST_WRITES = 20;

/** Keeps the list short where no other computer ever answers: the two oldest writes then count as one. */
export function keepWritten(written: readonly WrittenRows[]): readonly WrittenRows[] {
  const [first, second, ...rest] = written;
  if (!first || !second || written.length <= MOST_WRITES) return written;
  const rows = combineRows(first.rows, second.rows);
  const before = {
    favorites: without(second.before.favorites, first.rows.favorites),
    playlists: without(second.before.playlists, first.rows.playlists),
  };
  return [{ write: second.write, rows, before: combineRows(before, first.before) }, ...rest];
}

/** The changes without those that others followed with newer ones. */
export function withoutOvertaken(changes: ListRows, mirror: ListRows, theirs: ListRows): ListRows {
  const isSame =
    (kind: keyof ListRows) =>
    ([key]: readonly [string, unknown]) =>
      sameValue(mirror[kind].get(key), theirs[kind].get(key));
  return {
    favorites: new Map([...changes.favorites].filter(isSame("favorites"))),
    playlists: new Map([...changes.playlists].filter(isSame("playlists"))),
  };
}

/** The rows that have the keys of the others. */
export function rowsAt(rows: ListRows, others: ListRows): ListRows {
  return {
    favorites: new Map([...rows.favorites].filter(([key]) => others.favorites.has(key))),
    playlists: new Map([...rows.playlists].filter(([id]) => others.playlists.has(id))),
  };
}

/** The rows that the others don't hold like this. */
export function newRows(rows: ListRows, others: ListRows): ListRows {
  return {
    favorites: new Map([...rows.favorites].filter(([key, row]) => others.favorites.get(key) !== row)),
    playlists: new Map([...rows.playlists].filter(([id, row]) => others.playlists.get(id) !== row)),
  };
}

function without<Row>(
  rows: ReadonlyMap<string, Row>,
  others: ReadonlyMap<string, unknown>,
): Map<string, Row> {
  return new Map([...rows].filter(([key]) => !others.has(key)));
}

/** What this computer changed, as it has to be written over a file that others made meanwhile. */
export function changesOver(
  theirs: ListRows,
  mirror: ListRows,
  written: readonly WrittenRows[],
  pending: ListRows,
): ListRows {
  const ours = [...written.map(({ rows }) => rows), pending].reduce(combineRows);
  const changes = { favorites: new Map(ours.favorites), playlists: new Map(ours.playlists) };
  const favoriteBefore = findBefore(written, mirror, "favorites");
  const playlistBefore = findBefore(written, mirror, "playlists");
  for (const [key, row] of ours.favorites) {
    const other = theirs.favorites.get(key);
    if (!other) continue;
    const united = favoriteBefore(key) ? row : higherStage(row, other);
    if (united.stage === other.stage) changes.favorites.delete(key);
    else changes.favorites.set(key, united);
  }
  for (const [id, row] of ours.playlists) {
    const other = theirs.playlists.get(id);
    if (!other) continue;
    const before = playlistBefore(id);
    const united = sameValue(other, before) ? row : mergePlaylists(row, other, before);
    if (sameValue(united, other)) changes.playlists.delete(id);
    else changes.playlists.set(id, united);
  }
  return changes;
}

/** Both sides chose a favourite before they knew of each other. */
function higherStage(one: SharedFavourite, other: SharedFavourite): SharedFavourite {
  return one.stage > other.stage ? one : other;
}

/** The row that a change began with: before the first write that others don't know, or as it was last seen. */
function findBefore<Kind extends keyof ListRows>(
  written: readonly WrittenRows[],
  mirror: ListRows,
  kind: Kind,
): (key: string) => ReturnType<ListRows[Kind]["get"]> {
  return (key) => {
    const first = written.find(({ rows }) => rows[kind].has(key));
    return (first?.before ?? mirror)[kind].get(key) as ReturnType<ListRows[Kind]["get"]>;
  };
}
