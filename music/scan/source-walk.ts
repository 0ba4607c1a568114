/** The way of a scan through all music folders. */
import { lstat } from "node:fs/promises";
import { availableParallelism } from "node:os";
import { createSerialQueue, workAhead } from "../../shared/async";
import type { MusicLocation1500, MusicProgress } from "../../shared/music";
import { isRootRole } from "../catalogue/records";
import type { Library, ScanJob } from "../library";
import { pathKey } from "../paths";
import type { SongReading } from "../reading/songs";
import { isRootUnavailable } from "../sources/safe-file";
import { sleepTurn, visitInTurns } from "../values";
import { placeOfIndex } from "./known-files";
import { readFiles } from "./read-file";
import {
  createUnreadFolders,
  type FolderSource,
  type FoundFile,
  type UnreadFolders,
  walkMusicFolder,
} from "./walk";

/** What a walk through a whole music folder can tell. */
export interface SeenFiles {
  readonly keys: ReadonlySet<string>;
  readonly unread: UnreadFolders;
}

interface SourceVisitor {
  /** Whether `isWanted` needs the files' statuses. */
  readonly withStatus: boolean;
  /** Whether a music file must be read. */
  isWanted(file: FoundFile): boolean;
  /** Takes what the reading gives. What it throws counts as an error, and the walk goes on. */
  takeFile(file: FoundFile, reading: Promise<SongReading>): Promise<void>;
  /** Takes a file that must be read but whose content is away, so that a scan doesn't download a whole library. */
  takeAway(file: FoundFile): void;
  /** Comes again and again. What it throws ends the walk. */
  meanwhile(): Promise<void>;
  /** Comes after each music folder that was walked to its end. */
  endSource(source: FolderSource, seen: SeenFiles): Promise<void>;
}

const PUBLISH_MS = 180;
/** How many requests for files run at once, and how many short files each of them takes. */
const MOST_REQUESTS = { local: 3, remote: 2 };
const FILES_OF_REQUEST = 32;
const LONG_FILE_BYTES = 1024 * 1024;
/** Faster than any disk that spins. */
const QUICK_BYTES_PER_MS = 200_000;

export function folderSources({ sources }: Library): FolderSource[] {
  return sources.roots().filter((root): root is FolderSource => isRootRole(root.id));
}

/** No folder is read a second time in the place of a prepared index. */
function sourcesToWalk(library: Library): FolderSource[] {
  const isIndexPlace = placeOfIndex(library) === "indexed1990";
  return folderSources(library).filter(({ id }) => id !== "indexed1990" || isIndexPlace);
}

/** Whether the folder itself can be read; fails when it doesn't answer. */
export async function isOrdinaryFolder(library: Library, { path }: FolderSource): Promise<boolean> {
  return (await library.deadline(path, () => lstat(path))).isDirectory();
}

/** Notes that a folder could not be read completely. */
function noteOffline(progress: MusicProgress, { id }: FolderSource): void {
  progress.offlineRoots = [...new Set([...(progress.offlineRoots ?? []), id])];
}

/** Notes whether a source is away as a whole; tells whether that is new. */
export function markAway(progress: MusicProgress, id: string, isAway: boolean): boolean {
  const before = progress.awayRoots ?? [];
  if (before.includes(id) === isAway) return false;
  progress.awayRoots = isAway ? [...before, id] : before.filter((other) => other !== id);
  return true;
}

/**
 * Notes a source that is away with all its songs: another disk has its letter, or the folder is empty. That proves
 * nothing about the songs, so they stay.
 */
function noteAway({ catalogue, progress }: Library, source: FolderSource): void {
  for (const { location } of catalogue.locations.values()) {
    if (location.rootId !== source.id || location.superseded) continue;
    noteOffline(progress, source);
    markAway(progress, source.id, true);
    return;
  }
}

function countUnread(progress: MusicProgress, source: FolderSource): void {
  progress.errors++;
  progress.folderErrors = (progress.folderErrors ?? 0) + 1;
  noteOffline(progress, source);
}

/** Visits the catalogued files of a source that are gone: the walk has not seen them where it could look. */
export async function visitGone(
  { catalogue }: Library,
  source: FolderSource,
  { keys, unread }: SeenFiles,
  visit: (location: MusicLocation1500) => void,
): Promise<void> {
  await visitInTurns(catalogue.locations.values(), sleepTurn, ({ location }) => {
    const { relativePath, rootId, superseded } = location;
    const isUnseen = rootId === source.id && !superseded && !keys.has(pathKey(rootId, relativePath));
    if (isUnseen && !unread.hide(relativePath)) visit(location);
  });
}

/**
 * Reads files of a music folder, several at once. But a disk that spins gives long files much faster one after the other
 * than side by side, so that waits until the first ones came too quickly for such a disk.
 */
function createFileReader(library: Library, source: FolderSource, signal: AbortSignal) {
  const longFiles = createSerialQueue();
  let isQuick = false;

  async function readLongFile(files: readonly FoundFile[]): Promise<SongReading[]> {
    signal.throwIfAborted();
    const start = performance.now();
    const readings = await readFiles(library, source, files, signal);
    const bytes = readings.reduce((sum, { status }) => sum + (status?.size ?? 0), 0);
    isQuick ||= bytes / (performance.now() - start) > QUICK_BYTES_PER_MS;
    return readings;
  }

  return (files: readonly FoundFile[]): Promise<SongReading[]> =>
    isQuick || !files.some(isLong)
      ? readFiles(library, source, files, signal)
      : longFiles.run(() => readLongFile(files));
}

function isLong({ status }: FoundFile): boolean {
  return !status || status.size > LONG_FILE_BYTES;
}

/** Short files are read together, because each request takes as long as one of them. */
async function* inRequests(files: AsyncIterable<FoundFile>): AsyncGenerator<FoundFile[]> {
  let together: FoundFile[] = [];
  for await (const file of files) {
    together.push(file);
    if (together.length < FILES_OF_REQUEST && !isLong(file)) continue;
    yield together;
    together = [];
  }
  if (together.length > 0) yield together;
}

export async function walkSources(library: Library, job: ScanJob, visitor: SourceVisitor): Promise<void> {
  const { signal } = job.controller;
  const { progress } = library;
  let published = performance.now();

  async function giveTurn(): Promise<void> {
    if (performance.now() - published > PUBLISH_MS) {
      library.publish();
      published = performance.now();
      await sleepTurn();
    }
    await visitor.meanwhile();
  }

  async function walkSource(source: FolderSource): Promise<void> {
    const keys = new Set<string>();
    const unread = createUnreadFolders();

    async function* findWanted(): AsyncGenerator<FoundFile> {
      const folders = walkMusicFolder(library, source, {
        withStatus: visitor.withStatus,
        signal,
        onLinks: (count) => {
          progress.errors += count;
        },
        onUnread(folder) {
          countUnread(progress, source);
          unread.add(folder);
        },
      });
      for await (const files of folders) {
        progress.total += files.length;
        for (const file of files) {
          keys.add(file.key);
          const isWanted = visitor.isWanted(file);
          if (isWanted && !file.isAway) {
            yield file;
            continue;
          }
          if (isWanted) visitor.takeAway(file);
          progress.done++;
        }
        await giveTurn();
      }
    }

    const mostRequests = source.kind === "local" ? MOST_REQUESTS.local : MOST_REQUESTS.remote;
    const read = createFileReader(library, source, signal);
    const readings = workAhead(
      inRequests(findWanted()),
      Math.min(mostRequests, availableParallelism()),
      read,
    );
    for await (const { item: files, result } of readings) {
      for (const [index, file] of files.entries()) {
        try {
          await visitor.takeFile(
            file,
            result.then((songs) => songs[index] as SongReading),
          );
        } catch (error) {
          if (signal.aborted) return;
          if (isRootUnavailable(error)) return countUnread(progress, source);
          progress.errors++;
        }
        progress.done++;
        await giveTurn();
      }
    }
    if (signal.aborted) return;
    if (keys.size === 0) noteAway(library, source);
    await visitor.endSource(source, { keys, unread });
  }

  for (const source of sourcesToWalk(library)) {
    if (signal.aborted) return;
    if (!source.enabled) continue;
    if (source.approved && (await isOrdinaryFolder(library, source).catch(() => false))) {
      await walkSource(source);
    } else {
      if (source.approved) countUnread(progress, source);
      noteAway(library, source);
    }
  }
}
