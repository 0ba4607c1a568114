/** Finds files below music folders only where nothing leads out of them. */
import type { Stats } from "node:fs";
import { CodedError } from "../../shared/errors";
import { isInside, joinPath, pathRules } from "../paths";

export interface SafeFile {
  /** The resolved path. */
  readonly path: string;
  readonly stat: Stats;
  /** The music folder's own resolved path. */
  readonly resolvedFolder: string;
}

/** How the file system is asked: with waiting where others have work meanwhile, at once in a thread of its own. */
export interface FileQuestions {
  lstat(path: string): Stats | Promise<Stats>;
  stat(path: string): Stats | Promise<Stats>;
  realPath(path: string): Promise<string>;
}

/** When the music folder itself can't be reached, the failure carries `rootUnavailable1970`. */
export async function findSafeFile(
  folder: string,
  relativePath: string,
  ask: FileQuestions,
): Promise<SafeFile> {
  const file = joinPath(folder, relativePath);
  if (!isInside(folder, file)) throw new CodedError("outside_root", "Music path is outside its source");
  let root: Stats;
  try {
    root = await ask.lstat(folder);
  } catch (error) {
    throw Object.assign(error as Error, { rootUnavailable1970: true });
  }
  if (!root.isDirectory()) throw new CodedError("unsafe_source", "Unsafe music source");

  let way = folder;
  for (const part of relativePath.split(/[\\/]/)) {
    way = pathRules(folder).join(way, part);
    if ((await ask.lstat(way)).isSymbolicLink()) {
      throw new CodedError("unsafe_source", "Symbolic music paths are not followed");
    }
  }

  const [resolvedFolder, path] = await Promise.all([ask.realPath(folder), ask.realPath(file)]);
  if (!isInside(resolvedFolder, path)) {
    throw new CodedError("outside_root", "Music source escaped its approved folder");
  }
  const stat = await ask.stat(path);
  if (!stat.isFile()) throw new CodedError("not_file", "Not an audio file");
  return { path, stat, resolvedFolder };
}

/** Whether a file failed only because its whole music folder can't be reached, which says nothing about the file. */
export function isRootUnavailable(error: unknown): boolean {
  return (error as { rootUnavailable1970?: boolean }).rootUnavailable1970 === true;
}
