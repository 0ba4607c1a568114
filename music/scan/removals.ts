/** Takes files out of the catalogue that are gone. */
import type { MusicPlaylist1500, MusicRecord1500, MusicSourceId } from "../../shared/music";
import { AUDIO_EXTENSIONS } from "../formats";
import { libraryClosed } from "../lanes";
import type { CataloguedLocation, Library } from "../library";
import { keyPath, pathKey } from "../paths";
import { archived } from "../sources/archived";
import { sleepTurn, visitInTurns } from "../values";
import type { RemovalSource100 } from "./journal";
import { folderSources, isOrdinaryFolder } from "./source-walk";
import { listReferenceMusic } from "./walk";

export interface RemovedLocation {
  locationId: string;
  rootId: MusicSourceId;
  /** The folder in which the file was missing; empty for the shared folder. */
  rootPath: string;
  relativePath: string;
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
  { rootId, rootPath }: Pick<RemovalSource100, "rootId" | "rootPath">,
): boolean {
  const folder = sources.rootOf(rootId);
  if (folder === undefined || keyPath(folder) !== keyPath(rootPath)) return false;
  return sources.isPermitted(rootId) && sources.isApproved(rootId);
}

/** The planned files that a new listing of their folder lacks; nothing when the folder can't tell. */
export async function verifyRemovals100(
  library: Library,
  planned: RemovalSource100,
): Promise<RemovedLocation[] | undefined> {
  const { paths, rootId, rootPath } = planned;
  const source = folderSources(library).find(({ id }) => id === rootId);
  if (!source || !sameReviewSource100(library, planned)) return undefined;
  try {
    if (!(await isOrdinaryFolder(library, source))) return undefined;
    const present = await listReferenceMusic(source.path, AUDIO_EXTENSIONS, (operation) => {
      // The end of the program waits for this, and a whole network folder takes its time.
      if (library.closed) throw libraryClosed();
      return library.deadline(source.path, operation);
    });
    const gone: RemovedLocation[] = [];
    await visitInTurns(paths, sleepTurn, (path) => {
      const isPresent = present.has(path.relativePath.replaceAll("\\", "/").toLowerCase());
      if (!isPresent) gone.push({ ...path, rootId, rootPath });
    });
    return sameReviewSource100(library, planned) ? gone : undefined;
  } catch {
    return undefined;
  }
}

function isMeant({ location }: CataloguedLocation, entry: RemovedLocation): boolean {
  const { checkedRoot, relativePath, rootId, superseded } = location;
  return (
    !superseded &&
    pathKey(rootId, relativePath) === pathKey(entry.rootId, entry.relativePath) &&
    (!checkedRoot || checkedRoot === keyPath(entry.rootPath))
  );
}

/** Removes files, and the records that have no other. Raises no revision. */
export function removeLocations100(library: Library, entries: readonly RemovedLocation[]): Removal {
  const goneIds = new Set<string>();
  return endRemoval(library, [takeOut(library, entries, goneIds)], goneIds);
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
    if (record.locations.some((location) => !location.superseded && !archived(location.relativePath))) {
      library.scan.refreshRepresentative(record);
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

/** The same for any number of files, with turns for other work. */
export async function removeManyLocations(
  library: Library,
  entries: readonly RemovedLocation[],
): Promise<Removal> {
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

/** Drops what leads to records that are gone; gives the function that takes it back. */
function forgetRecords({ catalogue }: Library, goneIds: ReadonlySet<string>): () => void {
  const aliases = [...catalogue.aliases].filter(([id]) => goneIds.has(catalogue.canonical(id)));
  for (const [id] of aliases) catalogue.aliases.delete(id);
  const lists = new Map<MusicPlaylist1500, string[]>();
  for (const playlist of catalogue.playlists) lists.set(playlist, playlist.recordIds);
  catalogue.canonicalPlaylists();
  return () => {
    for (const [id, target] of aliases) catalogue.aliases.set(id, target);
    for (const [playlist, recordIds] of lists) playlist.recordIds = recordIds;
  };
}
