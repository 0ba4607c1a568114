/** Finds the music files below a folder. */
import type { Dirent } from "node:fs";
import { lstat, readdir } from "node:fs/promises";
import { extname, join } from "node:path";
import { joinPath } from "../paths";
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

/** Gives each file's path below the music folder, with "/" between its parts. Archives of duplicates are left out. */
export async function* walkMusicFolder({ extensions, list, onLink }: WalkOptions): AsyncGenerator<string> {
  const folders = [""];
  let count = 0;
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    for (const entry of await list(folder)) {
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

/**
 * The music files below a folder: their paths by their lower-case form. Fails when any part of the folder can't be
 * listed, so that a file that is not in the answer really isn't there.
 */
export async function listReferenceMusic(
  root: string,
  extensions: ReadonlySet<string>,
  limited: <Value>(operation: () => Promise<Value>) => Promise<Value>,
  signal?: AbortSignal,
): Promise<Map<string, string>> {
  const found = new Map<string, string>();
  const files = walkMusicFolder({
    extensions,
    async list(relativeFolder) {
      signal?.throwIfAborted();
      return limited(() => readMusicFolder(root, relativeFolder));
    },
  });
  for await (const relativePath of files) found.set(relativePath.toLowerCase(), relativePath);
  return found;
}
