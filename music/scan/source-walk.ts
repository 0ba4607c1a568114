/** The way of a scan through all music folders. */
import { lstat } from "node:fs/promises";
import type { MusicLocation1500, MusicProgress, MusicRoot3000, MusicRootRole } from "../../shared/music";
import { isRootRole } from "../catalogue/records";
import { AUDIO_EXTENSIONS } from "../formats";
import type { Library, ScanJob } from "../library";
import { pathKey } from "../paths";
import { isRootUnavailable } from "../sources/file-access";
import { sleepTurn, visitInTurns } from "../values";
import { createUnreadFolders, readMusicFolder, type UnreadFolders, walkMusicFolder } from "./walk";

export interface FolderSource extends MusicRoot3000 {
  id: MusicRootRole;
}

export interface FoundFile {
  readonly source: FolderSource;
  readonly relativePath: string;
  readonly key: string;
}

/** What a walk through a whole music folder can tell. */
export interface SeenFiles {
  readonly keys: ReadonlySet<string>;
  readonly unread: UnreadFolders;
}

export interface SourceVisitor {
  /** Takes a music file. What it throws counts as an error, and the walk goes on. */
  takeFile(file: FoundFile): Promise<void>;
  /** Comes after each file. What it throws ends the walk. */
  afterFile(): Promise<void>;
  /** Comes after each music folder that was walked to its end. */
  endSource(source: FolderSource, seen: SeenFiles): Promise<void>;
}

const PUBLISH_MS = 180;

export function folderSources({ sources }: Library): FolderSource[] {
  return sources.roots().filter((root): root is FolderSource => isRootRole(root.id));
}

/** Whether the folder itself can be read; fails when it doesn't answer. */
export async function isOrdinaryFolder(library: Library, { path }: FolderSource): Promise<boolean> {
  return (await library.deadline(path, () => lstat(path))).isDirectory();
}

/** Notes that a folder could not be read completely. */
export function noteOffline(progress: MusicProgress, { id }: FolderSource): void {
  progress.offlineRoots = [...new Set([...(progress.offlineRoots ?? []), id])];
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

export async function walkSources(library: Library, job: ScanJob, visitor: SourceVisitor): Promise<void> {
  const { signal } = job.controller;
  let published = performance.now();

  async function publish(): Promise<void> {
    if (performance.now() - published <= PUBLISH_MS) return;
    library.publish();
    published = performance.now();
    await sleepTurn();
  }

  async function walkSource(source: FolderSource): Promise<void> {
    const { progress } = library;
    const keys = new Set<string>();
    const unread = createUnreadFolders();

    const files = walkMusicFolder({
      extensions: AUDIO_EXTENSIONS,
      async list(relativeFolder) {
        if (signal.aborted) return [];
        try {
          return await library.deadline(source.path, () => readMusicFolder(source.path, relativeFolder));
        } catch {
          progress.errors++;
          noteOffline(progress, source);
          unread.add(relativeFolder);
          return [];
        }
      },
      onLink: () => progress.errors++,
    });
    for await (const relativePath of files) {
      if (signal.aborted) break;
      const key = pathKey(source.id, relativePath);
      progress.total++;
      keys.add(key);
      try {
        await visitor.takeFile({ source, relativePath, key });
      } catch (error) {
        if (signal.aborted) break;
        if (isRootUnavailable(error)) {
          progress.errors++;
          noteOffline(progress, source);
          return;
        }
        progress.errors++;
      }
      progress.done++;
      await publish();
      await visitor.afterFile();
    }
    if (!signal.aborted) await visitor.endSource(source, { keys, unread });
  }

  for (const source of folderSources(library)) {
    if (signal.aborted) return;
    if (!source.enabled || !source.approved) continue;
    if (await isOrdinaryFolder(library, source).catch(() => false)) {
      await walkSource(source);
    } else {
      library.progress.errors++;
      noteOffline(library.progress, source);
    }
  }
}
