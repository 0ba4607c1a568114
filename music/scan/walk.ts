/** Finds the music files below a folder. */
import type { Dirent } from "node:fs";
import { extname } from "node:path";
import { archived } from "../sources/archived";

export interface WalkOptions {
  /** The extensions that count, in lower case with their point. */
  readonly extensions: ReadonlySet<string>;
  /** Gives the entries of a folder below the music folder, which itself is the empty text. */
  readonly list: (relativeFolder: string) => Promise<readonly Dirent[]>;
  /** Hears of links, which are never followed. */
  readonly onLink?: () => void;
}

/** Gives each file's path below the music folder, with "/" between its parts. Archives of duplicates are left out. */
export async function* walkMusicFolder({ extensions, list, onLink }: WalkOptions): AsyncGenerator<string> {
  const folders = [""];
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    for (const entry of await list(folder)) {
      const relativePath = folder === "" ? entry.name : `${folder}/${entry.name}`;
      if (entry.isSymbolicLink()) onLink?.();
      else if (archived(relativePath)) continue;
      else if (entry.isDirectory()) folders.push(relativePath);
      else if (entry.isFile() && extensions.has(extname(entry.name).toLowerCase())) yield relativePath;
    }
  }
}
