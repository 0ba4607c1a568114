/** Finds the music files below a folder. */
import type { Dirent } from "node:fs";
import { lstat, readdir } from "node:fs/promises";
import { extname, join } from "node:path";
import { joinPath, keyPath } from "../paths";
import { archived } from "../sources/archived";
import { sleepTurn } from "../values";

/** A name in a folder, and what it stands for. */
export type FolderEntry = Pick<Dirent, "isDirectory" | "isFile" | "isSymbolicLink" | "name">;

export interface WalkOptions {
  /** The extensions that count, in lower case with their point. */
  readonly extensions: ReadonlySet<string>;
  /** Gives the entries of a folder by its path below the music folder, which itself is the empty text. */
  readonly list: (relativeFolder: string) => Promise<readonly FolderEntry[]>;
  /** Hears of links, which are never followed. */
  readonly onLink?: () => void;
}

const ENTRIES_PER_TURN = 1024;

/**
 * What systems and network drives keep for themselves: bins with what the user deleted, previews, and the notes that a
 * Mac leaves beside each file on foreign drives.
 */
const SYSTEM_NAME =
  /^(?:\$recycle\.bin|recycler|system volume information|#recycle|@recycle|@eadir|lost\+found|\.trash(?:es|-\d+)?|\._.*)$/i;

/**
 * Gives each file's path below the music folder, with "/" between its parts. Archives of duplicates and what belongs to
 * the system are left out.
 */
export async function* walkMusicFolder({ extensions, list, onLink }: WalkOptions): AsyncGenerator<string> {
  const folders = [""];
  let count = 0;
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    for (const entry of await list(folder)) {
      if (SYSTEM_NAME.test(entry.name)) continue;
      const relativePath = folder === "" ? entry.name : `${folder}/${entry.name}`;
      count++;
      if (count % ENTRIES_PER_TURN === 0) await sleepTurn();
      if (entry.isSymbolicLink()) onLink?.();
      else if (archived(relativePath)) continue;
      else if (entry.isDirectory()) folders.push(relativePath);
      else if (entry.isFile() && extensions.has(extname(entry.name).toLowerCase())) yield relativePath;
    }
  }
}

export async function readMusicFolder(root: string, relativeFolder: string): Promise<FolderEntry[]> {
  const folder = relativeFolder === "" ? root : joinPath(root, relativeFolder);
  const entries = await readdir(folder, { withFileTypes: true });
  return Promise.all(entries.map((entry) => (entry.isSymbolicLink() ? proveLink(folder, entry) : entry)));
}

/** Windows lists files as links, too, that a server has packed or fetches on demand. A closer look tells them apart. */
export async function proveLink(folder: string, entry: FolderEntry): Promise<FolderEntry> {
  const { name } = entry;
  return lstat(join(folder, name)).then(
    (status) => Object.assign(status, { name }),
    () => entry,
  );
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

/** The music files below a folder, by the lower-case form of their paths. */
export async function listReferenceMusic(
  root: string,
  extensions: ReadonlySet<string>,
  limited: <Value>(operation: () => Promise<Value>) => Promise<Value>,
): Promise<{ files: Map<string, string>; unread: UnreadFolders }> {
  const files = new Map<string, string>();
  const unread = createUnreadFolders();
  const found = walkMusicFolder({
    extensions,
    list: (relativeFolder) =>
      limited(() => readMusicFolder(root, relativeFolder)).catch(() => {
        unread.add(relativeFolder);
        return [];
      }),
  });
  for await (const relativePath of found) files.set(relativePath.toLowerCase(), relativePath);
  return { files, unread };
}
