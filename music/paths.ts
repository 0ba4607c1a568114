/** What may stand as a music folder, and as a file's path below it. */
import path, { type PlatformPath, win32 } from "node:path";
import { pathInside } from "../host/files/plain-path";
import { CodedError } from "../shared/errors";

const LONGEST_PATH = 32760;
/** A part of a path that is empty, "." or "..". */
const NAMELESS_PART = /(?:^|[\\/])\.{0,2}(?:[\\/]|$)/;

function isPlainText(value: unknown): value is string {
  return typeof value === "string" && value !== "" && value.length <= LONGEST_PATH && !/[\0\r\n]/.test(value);
}

/** Windows' rules for a path with a drive letter or of a network share, else those of this computer. */
export function pathRules(text: string): PlatformPath {
  return /^(?:[a-z]:[\\/]|\\\\)/i.test(text) ? win32 : path;
}

/** The form in which paths are compared: on Windows letter case doesn't count. */
export function keyPath(text: string): string {
  return path === win32 ? text.toLowerCase() : text;
}

/** The key of a file by its source and its path below it. */
export function pathKey(rootId: string, relativePath: string): string {
  return `${rootId}|${keyPath(relativePath.replaceAll("\\", "/"))}`;
}

/** Checks and normalises the path of a music folder. */
export function absolute(value: unknown): string {
  if (!isPlainText(value) || value.split(/[\\/]/).includes("..")) {
    throw new CodedError("invalid_root", "Invalid music folder");
  }
  const rules = pathRules(value);
  if (!rules.isAbsolute(value) || /^[\\/]{2}[?.][\\/]/.test(value)) {
    throw new CodedError("invalid_root", "An absolute ordinary folder is required");
  }
  const folder = rules.normalize(value);
  return folder.endsWith(rules.sep) && folder !== rules.parse(folder).root ? folder.slice(0, -1) : folder;
}

/** Checks the path of a file below a music folder. */
export function relative(value: unknown): string {
  if (!isPlainText(value) || /^[a-z]:/i.test(value) || NAMELESS_PART.test(value)) {
    throw new CodedError("invalid_path", "Invalid relative music path");
  }
  return value;
}

export function isRelative(value: unknown): value is string {
  try {
    relative(value);
    return true;
  } catch {
    return false;
  }
}

/** The file's path; fails when the part below the folder isn't a plain one. */
export function joinPath(root: string, relativePath: string): string {
  return pathRules(root).join(root, ...relative(relativePath).split(/[\\/]/));
}

/** Whether a path lies below a folder, and isn't the folder itself. */
export function isInside(folder: string, target: string): boolean {
  return Boolean(pathInside(folder, target, pathRules(folder)));
}

/** Whether a path below a folder, with "/" between its parts, can mean a file in that folder on every computer. */
export function isPortablePath(path: unknown): path is string {
  return (
    typeof path === "string" &&
    path.length <= LONGEST_PATH &&
    !/[\\:\u0000-\u001f]/.test(path) &&
    path.split("/").every((part) => part !== "" && part !== "." && part !== "..")
  );
}
