/** Finds the music files below the music folders. */
import type { FileStatus } from "../../audio/file-status";
import type { MusicRoot3000, MusicRootRole } from "../../shared/music";
import type { Library } from "../library";
import { keyPath, pathKey } from "../paths";
import type { FolderContents } from "../reading/folders";
import { isAway } from "../sources/one-drive-folders";
import { sleepTurn } from "../values";

export interface FolderSource extends MusicRoot3000 {
  id: MusicRootRole;
}

export interface FoundFile {
  readonly source: FolderSource;
  /** With "/" between its parts. */
  readonly relativePath: string;
  /** By which the catalogue knows it (`pathKey`). */
  readonly key: string;
  /** Only where it was asked for; without numbers when the file didn't tell them. */
  readonly status?: FileStatus | undefined;
  /** Whether its content would have to be downloaded first. */
  readonly isAway: boolean;
}

interface WalkOptions {
  readonly withStatus?: boolean;
  readonly signal?: AbortSignal;
  /** Hears of folders that could not be listed. */
  readonly onUnread: (relativeFolder: string) => void;
  /** Hears of links, which are never followed. */
  readonly onLinks?: (count: number) => void;
}

/** How many folders go into one request, and how many requests run at once. */
const FOLDERS_OF_REQUEST = 16;
const MOST_REQUESTS = 2;
const FILES_PER_TURN = 1024;

/**
 * Gives the music files below a music folder in parts. It ends early, as if nothing more came, when the signal fires or
 * the library closes.
 */
export async function* walkMusicFolder(
  library: Library,
  source: FolderSource,
  { onLinks, onUnread, signal, withStatus = false }: WalkOptions,
): AsyncGenerator<FoundFile[]> {
  const folders = [""];
  const listings: Promise<FolderContents>[] = [];

  async function list(some: readonly string[]): Promise<FolderContents> {
    const { kind, path } = source;
    const listing = (restart: () => void) =>
      // Nothing else tells there which files are away.
      library.readers.listFolders(path, some, withStatus || kind === "onedrive", {
        onProgress: restart,
        signal,
      });
    try {
      return await library.deadline(path, listing, undefined, signal);
    } catch {
      return { files: [], links: 0, unread: [...some], rest: [] };
    }
  }

  while (!library.closed && !signal?.aborted) {
    while (folders.length > 0 && listings.length < MOST_REQUESTS) {
      listings.push(list(folders.splice(-FOLDERS_OF_REQUEST)));
    }
    const contents = await listings.shift();
    if (!contents || library.closed || signal?.aborted) return;
    folders.push(...contents.rest);
    for (const folder of contents.unread) onUnread(folder);
    if (contents.links > 0) onLinks?.(contents.links);
    for (let start = 0; start < contents.files.length; start += FILES_PER_TURN) {
      if (start > 0) await sleepTurn();
      yield filesOf(source, contents, start);
    }
  }
}

function filesOf(source: FolderSource, { files, statuses }: FolderContents, start: number): FoundFile[] {
  return files.slice(start, start + FILES_PER_TURN).map((relativePath, index) => {
    const at = 3 * (start + index);
    const [size = Number.NaN, mtimeMs = Number.NaN, blocks = Number.NaN] =
      statuses?.subarray(at, at + 3) ?? [];
    return {
      source,
      relativePath,
      key: pathKey(source.id, relativePath),
      status: statuses && { size, mtimeMs },
      isAway: isAway(source.kind, { size, blocks }),
    };
  });
}

/** The folders that a walk could not list, by their paths. Nothing is known about what lies below them. */
export interface UnreadFolders {
  add(folder: string): void;
  /** Whether a file lies below one of them. */
  hide(relativePath: string): boolean;
}

export function createUnreadFolders(): UnreadFolders {
  const folders = new Set<string>();
  return {
    add: (folder) => folders.add(keyPath(folder)),
    hide(relativePath) {
      if (folders.size === 0) return false;
      let path = keyPath(relativePath.replaceAll("\\", "/"));
      while (path !== "") {
        path = path.slice(0, Math.max(0, path.lastIndexOf("/")));
        if (folders.has(path)) return true;
      }
      return false;
    },
  };
}
