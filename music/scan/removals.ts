/** Takes files out of the catalogue that are gone. */
import type { MusicPlaylist1500, MusicRecord1500, MusicSourceId } from "../../shared/music";
import { libraryClosed } from "../lanes";
import type { CataloguedLocation, Library } from "../library";
import { keyPath, pathKey } from "../paths";
import { archived } from "../sources/archived";
import { sleepTurn, visitInTurns } from "../values";
import type { RemovalSource } from "./journal";
import { followRenamed } from "./renamed-files";
import { folderSources, isOrdinaryFolder } from "./source-walk";
import { createUnreadFolders, type FolderSource, type UnreadFolders, walkMusicFolder } from "./walk";

export interface RemovedLocation {
  locationId: string;
  rootId: MusicSourceId;
  /** The folder in which the file was missing; empty for the shared folder. */
  rootPath: string;
  relativePath: string;
}

/** All music files that are in a folder now, by their lower-case paths. */
export interface ListedFolder {
  readonly source: FolderSource;
  readonly files: ReadonlySet<string>;
  readonly unread: UnreadFolders;
}

/** What a new listing says of planned removals. */
export interface VerifiedRemovals {
  readonly gone: readonly RemovedLocation[];
  /** The files of which it can't tell anything. */
  readonly unclear: RemovalSource["paths"];
}

const ENTRIES_PER_TURN = 1000;

export interface Removal {
  /** How many files left the catalogue. */
  readonly count: number;
  /** Puts everything back. */
  readonly undo: () => void;
}

/** Whether a folder is still in its place, and may be used. */
export function sameReviewSource100(
  { sources }: Library,
  { rootId, rootPath }: Pick<RemovalSource, "rootId" | "rootPath">,
): boolean {
  const folder = sources.rootOf(rootId);
  if (folder === undefined || keyPath(folder) !== keyPath(rootPath)) return false;
  return sources.isPermitted(rootId) && sources.isApproved(rootId);
}

/** Lists the music folders anew. One that is out of reach or holds no music at all tells nothing and is left out. */
export async function listFolders(library: Library): Promise<ListedFolder[]> {
  const folders: ListedFolder[] = [];
  await library.sources.refreshVolumes(true);
  for (const source of folderSources(library)) {
    if (!source.enabled || !source.approved) continue;
    try {
      if (!(await isOrdinaryFolder(library, source))) continue;
    } catch {
      continue;
    }
    const unread = createUnreadFolders();
    const files = new Set<string>();
    for await (const found of walkMusicFolder(library, source, { onUnread: unread.add })) {
      for (const { relativePath } of found) files.add(relativePath.toLowerCase());
    }
    if (library.closed) throw libraryClosed();
    if (files.size > 0) folders.push({ source, files, unread });
  }
  return folders;
}

/** Compares planned removals with the new listing of their folder; gives nothing when the folder can't tell. */
export async function verifyRemovals100(
  { paths, rootId, rootPath }: RemovalSource,
  folders: readonly ListedFolder[],
): Promise<VerifiedRemovals | undefined> {
  const folder = folders.find(
    ({ source }) => source.id === rootId && keyPath(source.path) === keyPath(rootPath),
  );
  if (!folder) return undefined;
  const gone: RemovedLocation[] = [];
  const unclear: RemovalSource["paths"] = [];
  await visitInTurns(paths, sleepTurn, (path) => {
    if (folder.files.has(path.relativePath.replaceAll("\\", "/").toLowerCase())) return;
    if (folder.unread.hide(path.relativePath)) unclear.push(path);
    else gone.push({ ...path, rootId, rootPath });
  });
  return { gone, unclear };
}

function isMeant({ location }: CataloguedLocation, entry: RemovedLocation): boolean {
  const { checkedRoot, relativePath, rootId, superseded } = location;
  return (
    !superseded &&
    pathKey(rootId, relativePath) === pathKey(entry.rootId, entry.relativePath) &&
    (!checkedRoot || checkedRoot === keyPath(entry.rootPath))
  );
}

/** Whether a record has a file that keeps it in the catalogue, beside those with the given ids. */
function hasOtherFile({ locations }: MusicRecord1500, ids: ReadonlySet<string>): boolean {
  return locations.some(
    ({ id, relativePath, superseded }) => !superseded && !ids.has(id) && !archived(relativePath),
  );
}

/** The records that would leave the catalogue with these files. */
export async function findLeaving(
  { catalogue }: Library,
  entries: readonly RemovedLocation[],
): Promise<Set<MusicRecord1500>> {
  const ids = new Set(entries.map(({ locationId }) => locationId));
  const leaving = new Set<MusicRecord1500>();
  await visitInTurns(entries, sleepTurn, (entry) => {
    const known = catalogue.locations.get(entry.locationId);
    if (known && isMeant(known, entry) && !hasOtherFile(known.record, ids)) leaving.add(known.record);
  });
  return leaving;
}

/**
 * Notes that files are gone. Other files of their recordings may have been there all along, or have just been found:
 * what the user made of the songs goes to them.
 */
export async function noteGone(library: Library, entries: readonly RemovedLocation[]): Promise<void> {
  const { catalogue, merging } = library;
  let isNew = false;
  await visitInTurns(entries, sleepTurn, (entry) => {
    const known = catalogue.locations.get(entry.locationId);
    if (!known || !isMeant(known, entry) || known.location.available === false) return;
    known.location.available = false;
    isNew = true;
  });
  if (isNew) catalogue.touch();
  if (!catalogue.caches.isMerged) await merging.mergeVerified();
  await followRenamed(library);
}

/** Removes files and notes the records that go with them, to which lists still lead. */
function takeOut(library: Library, entries: readonly RemovedLocation[], goneIds: Set<string>): Removal {
  const { catalogue } = library;
  const { locations, records } = catalogue;
  const before = new Map<MusicRecord1500, MusicRecord1500>();
  const removed = new Set<string>();
  for (const entry of entries) {
    const known = locations.get(entry.locationId);
    if (!known || !isMeant(known, entry)) continue;
    before.set(known.record, { ...known.record });
    removed.add(entry.locationId);
    locations.delete(entry.locationId);
  }

  for (const record of before.keys()) {
    record.locations = record.locations.filter(({ id }) => !removed.has(id));
    if (hasOtherFile(record, removed)) {
      library.records.refreshRepresentative(record);
      continue;
    }
    for (const { id } of record.locations) locations.delete(id);
    records.delete(record.id);
    goneIds.add(record.id);
  }
  return {
    count: removed.size,
    undo() {
      for (const [record, fields] of before) {
        Object.assign(record, fields);
        records.set(record.id, record);
        for (const location of record.locations) locations.set(location.id, { record, location });
      }
    },
  };
}

/**
 * Removes files that are gone, and the recordings of which nothing is left. Files leave the catalogue in no other way, so
 * that none takes a song's ratings with it while the song is still there.
 */
export async function removeLocations100(
  library: Library,
  entries: readonly RemovedLocation[],
): Promise<Removal> {
  await noteGone(library, entries);
  const parts: Removal[] = [];
  const goneIds = new Set<string>();
  for (let at = 0; at < entries.length; at += ENTRIES_PER_TURN) {
    const part = takeOut(library, entries.slice(at, at + ENTRIES_PER_TURN), goneIds);
    if (part.count > 0) library.catalogue.touchTogether();
    parts.push(part);
    await sleepTurn();
  }
  return endRemoval(library, parts, goneIds);
}

/** Brings the lists in line, once for all parts: a queue may hold the whole library. */
function endRemoval(library: Library, parts: readonly Removal[], goneIds: ReadonlySet<string>): Removal {
  const undoLists = goneIds.size > 0 ? forgetRecords(library, goneIds) : () => {};
  return {
    count: parts.reduce((sum, { count }) => sum + count, 0),
    undo() {
      for (const part of parts.toReversed()) part.undo();
      undoLists();
    },
  };
}

/** Drops records that are gone from all lists; gives the function that takes it back. */
function forgetRecords({ catalogue }: Library, goneIds: ReadonlySet<string>): () => void {
  // Album choices and wishes may still name them, so no other recording ever gets their ids.
  for (const id of goneIds) catalogue.aliases.set(id, id);
  const lists = new Map<MusicPlaylist1500, string[]>();
  for (const playlist of catalogue.playlists) lists.set(playlist, playlist.recordIds);
  catalogue.canonicalPlaylists();
  return () => {
    for (const id of goneIds) catalogue.aliases.delete(id);
    for (const [playlist, recordIds] of lists) playlist.recordIds = recordIds;
  };
}
