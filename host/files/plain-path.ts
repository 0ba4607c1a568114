import { lstatSync } from "node:fs";
import path, { type PlatformPath } from "node:path";
import { CodedError } from "../../shared/errors";

/** The way from a folder down to a path ("" for the folder itself), or nothing when the path lies elsewhere. */
export function pathInside(folder: string, target: string, rules: PlatformPath = path): string | undefined {
  const way = rules.relative(folder, target);
  const leavesFolder = way === ".." || way.startsWith(`..${rules.sep}`) || rules.isAbsolute(way);
  return leavesFolder ? undefined : way;
}

/**
 * Accepts a path only when it lies inside its base and nothing on the way is a link, so that what is checked here
 * is also what is opened later. Without a base every folder up to the drive's root is looked at.
 */
export function plainPath1501(target: string, base?: string): string {
  const absolute = path.resolve(target);
  const bound = base === undefined ? path.parse(absolute).root : path.resolve(base);
  if (pathInside(bound, absolute) === undefined) {
    throw new CodedError("update_local_path", "Lokaler Updatepfad liegt außerhalb des Programms");
  }
  for (let current = absolute; ; current = path.dirname(current)) {
    if (lstatSync(current).isSymbolicLink()) {
      throw new CodedError("update_local_path", "Verknüpfungen sind keine Updateeingaben");
    }
    if (pathInside(current, bound) === "") return absolute;
  }
}
