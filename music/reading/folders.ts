import { type Dirent, lstatSync, readdirSync } from "node:fs";
import { extname, join } from "node:path";
import { AUDIO_EXTENSIONS } from "../formats";
import { joinPath } from "../paths";
import { archived } from "../sources/archived";

/** What is below some folders, as far as they were listed. */
export interface FolderContents {
  /** The music files, by their paths below the music folder with "/" between their parts. */
  readonly files: string[];
  /** Size, time and blocks of each file, one after the other, where they were asked for; no numbers where none came. */
  readonly statuses?: Float64Array;
  /** How many links there are. They are never followed. */
  readonly links: number;
  /** The folders that could not be listed. */
  readonly unread: string[];
  /** Those that are still to be listed. */
  readonly rest: string[];
}

/** A name in a folder, and what it stands for. */
export type FolderEntry = Pick<Dirent, "isDirectory" | "isFile" | "isSymbolicLink" | "name">;

/** As many files are enough for one answer. */
const FILES_AT_ONCE = 1000;
/**
 * What systems and network drives keep for themselves: bins with what the user deleted, previews, and the notes that a
 * Mac leaves beside each file on foreign drives.
 */
const SYSTEM_NAME =
  /^(?:\$recycle\.bin|recycler|system volume information|#recycle|@recycle|@eadir|lost\+found|\.trash(?:es|-\d+)?|\._.*)$/i;

/**
 * Lists folders and what is below them, the last one first. The music folder itself is the empty path. Archives of
 * duplicates are left out.
 */
export function listFolders(
  root: string,
  folders: readonly string[],
  withStatus: boolean,
  onRead: () => void,
): FolderContents {
  const rest = [...folders];
  const files: string[] = [];
  const unread: string[] = [];
  const statuses: number[] = [];
  let links = 0;

  function list(relativeFolder: string): void {
    const folder = relativeFolder === "" ? root : joinPath(root, relativeFolder);
    const below = relativeFolder === "" ? "" : `${relativeFolder}/`;
    for (const listed of readdirSync(folder, { withFileTypes: true })) {
      const { name } = listed;
      if (SYSTEM_NAME.test(name)) continue;
      const entry = listed.isSymbolicLink() ? proveLink(folder, listed) : listed;
      if (entry.isSymbolicLink()) {
        links++;
      } else if (entry.isDirectory()) {
        if (!archived(below + name)) rest.push(below + name);
      } else if (entry.isFile() && AUDIO_EXTENSIONS.has(extname(name).toLowerCase())) {
        files.push(below + name);
        if (withStatus) statuses.push(...readStatus(join(folder, name)));
        onRead();
      }
    }
    onRead();
  }

  while (files.length < FILES_AT_ONCE) {
    const folder = rest.pop();
    if (folder === undefined) break;
    try {
      list(folder);
    } catch {
      unread.push(folder);
    }
  }
  return { files, links, unread, rest, ...(withStatus && { statuses: Float64Array.from(statuses) }) };
}

function readStatus(file: string): [size: number, mtimeMs: number, blocks: number] {
  try {
    const { blocks, mtimeMs, size } = lstatSync(file);
    return [size, mtimeMs, blocks];
  } catch {
    // Whoever opens the file hears why.
    return [Number.NaN, Number.NaN, Number.NaN];
  }
}

/** Windows lists files as links, too, that a server has packed or fetches on demand. A closer look tells them apart. */
export function proveLink(folder: string, entry: FolderEntry): FolderEntry {
  try {
    return Object.assign(lstatSync(join(folder, entry.name)), { name: entry.name });
  } catch {
    return entry;
  }
}
