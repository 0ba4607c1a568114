/** How recordings and playlists are named in lists that several computers share. */
import { pathInside } from "../../../host/files/plain-path";
import { CURRENT_QUEUE_ID } from "../../../shared/music";
import { isPortablePath, joinPath, pathRules } from "../../paths";

export const LIST_FILE_NAME = "Klangfach-Listen.json";
/** Marks the playlists of this generation of the program. */
export const NEW_PLAYLIST_PREFIX = "diz60-";

export function validPlaylistId(id: unknown): id is string {
  return typeof id === "string" && /^[a-z0-9_-]{1,200}$/i.test(id) && id !== CURRENT_QUEUE_ID;
}

/** A file's path below the shared folder, the same on every computer; nothing when it lies elsewhere. */
export function portableTrackPath(folder: string, file: string): string | undefined {
  const rules = pathRules(folder);
  const path = pathInside(folder, file, rules)?.replaceAll(rules.sep, "/");
  return isPortablePath(path) ? path : undefined;
}

/** The same for all files of a music folder: most of them lie in the shared one, and need no look at the whole path. */
export function portablePathsOf(folder: string, root: string): (relativePath: string) => string | undefined {
  const prefix = root === folder ? "" : portableTrackPath(folder, root);
  if (prefix === undefined) return (relativePath) => portableTrackPath(folder, joinPath(root, relativePath));
  return (relativePath) => {
    const path = `${prefix && `${prefix}/`}${relativePath.replaceAll("\\", "/")}`;
    return isPortablePath(path) ? path : undefined;
  };
}

/** The key by which two track paths are the same, whatever computer wrote them. */
export function trackPathKey(path: string): string {
  return path.normalize("NFC").toLowerCase();
}
