/** Which folders belong to OneDrive, and which of them may hold the music. */
import type { Stats } from "node:fs";
import { lstat } from "node:fs/promises";
import type { MusicSourceKind } from "../../shared/music";
import { pathRules } from "../paths";

const MUSIC_FOLDER = "Klangfach";

/** A drive of this computer. Its kind is Windows' own name, such as "Network". */
export interface DriveRow {
  readonly path: string;
  readonly kind: string;
}

/**
 * Whether only OneDrive has what is in a file: it lists such files like any others, takes no room on the disk for them,
 * and downloads each one that somebody reads.
 */
export function isAway(kind: MusicSourceKind, { blocks, size }: Pick<Stats, "blocks" | "size">): boolean {
  return kind === "onedrive" && size > 0 && blocks === 0;
}

/** The form in which folders of Windows are compared. */
export function folderKey(folder: string): string {
  return folder.replaceAll("/", "\\").replace(/\\+$/, "").toLowerCase();
}

export function classifySource1980(
  path: string,
  { drives, oneDrivePaths }: { drives: readonly DriveRow[]; oneDrivePaths: readonly string[] },
): MusicSourceKind {
  const key = folderKey(path);
  const isOnDrive = ({ kind, path }: DriveRow) =>
    kind === "Network" && key.slice(0, 2) === path.slice(0, 2).toLowerCase();
  if (key.startsWith("\\\\") || drives.some(isOnDrive)) return "smb";
  const isInAccount = oneDrivePaths.map(folderKey).some((root) => `${key}\\`.startsWith(`${root}\\`));
  // An account's folder is named after the service, a company's with the company behind it.
  const hasAccountName = key.split("\\").some((part) => /^onedrive(?: - .+)?$/.test(part));
  return isInAccount || hasAccountName ? "onedrive" : "local";
}

function identityKey(folder: string): string {
  const rules = pathRules(folder);
  const normal = rules.normalize(folder).replace(rules.sep === "\\" ? /\\+$/ : /\/+$/, "");
  return rules.sep === "\\" ? normal.toLowerCase() : normal;
}

function isAbsolute(value: unknown): value is string {
  return typeof value === "string" && pathRules(value).isAbsolute(value);
}

export function musicFolderOf(parent: string): string {
  return pathRules(parent).join(parent, MUSIC_FOLDER);
}

export function uniqueOneDriveParents3000(folders: readonly unknown[]): string[] {
  const parents = new Map<string, string>();
  for (const folder of folders) {
    if (!isAbsolute(folder)) continue;
    const key = identityKey(folder);
    if (!parents.has(key)) parents.set(key, folder);
  }
  return [...parents.values()];
}

/** Whether a path is the one folder that may hold music in OneDrive: directly in an account's own folder. */
export function isOneDriveMusicFolder3000(path: unknown, parents: readonly unknown[]): boolean {
  if (!isAbsolute(path) || path.split(/[\\/]/).some((part) => part === "." || part === "..")) return false;
  const key = identityKey(path);
  return uniqueOneDriveParents3000(parents).some((parent) => identityKey(musicFolderOf(parent)) === key);
}

/**
 * The music folder of the account that was used so far, or of the only one there is: a second account tells nothing
 * about where the collection lies.
 */
export async function oneDriveMusicFolder(
  candidates: readonly unknown[],
  io: <Value>(operation: () => Promise<Value>) => Promise<Value>,
  previous?: string | null,
): Promise<string | null> {
  const parents = uniqueOneDriveParents3000(candidates);
  const known = parents.find((parent) => isOneDriveMusicFolder3000(previous, [parent]));
  const parent = known ?? (parents.length === 1 ? parents[0] : undefined);
  if (parent === undefined) return null;
  const folder = musicFolderOf(parent);
  try {
    return (await io(() => lstat(folder))).isDirectory() ? folder : null;
  } catch {
    return null;
  }
}

export { oneDriveMusicFolder as primaryOneDriveMusicFolder };
