/** Music folders inside the program folder follow it when it moves, so they are also stored relative to it. */
import path, { type PlatformPath } from "node:path";
import { pathInside } from "../files/plain-path";

const ROOT_KEYS = ["primaryRoot", "fallbackRoot", "additionalRoot", "indexed1990Root"] as const;
type MusicRoots = Partial<Record<(typeof ROOT_KEYS)[number], string>>;

const LONGEST_PATH = 32760;

export function relativeMusicRoots(
  settings: Readonly<Record<string, unknown>>,
  programFolder: string,
  rules: PlatformPath = path,
): MusicRoots {
  const roots: MusicRoots = {};
  for (const key of ROOT_KEYS) {
    const root = settings[key];
    if (typeof root !== "string" || !rules.isAbsolute(root)) continue;
    const way = pathInside(programFolder, root, rules);
    if (way !== undefined) roots[key] = way === "" ? "." : way.replaceAll(rules.sep, "/");
  }
  return roots;
}

export function resolveMusicRoots(
  settings: Readonly<Record<string, unknown>>,
  programFolder: string,
  rules: PlatformPath = path,
): MusicRoots {
  const stored = (settings.portableRoots ?? {}) as Readonly<Record<string, unknown>>;
  const roots: MusicRoots = {};
  for (const key of ROOT_KEYS) {
    const way = stored[key];
    if (typeof way !== "string" || way.length > LONGEST_PATH || /[:\\\u0000-\u001f]/.test(way)) continue;
    const parts = way.split("/");
    if (way === ".") roots[key] = programFolder;
    else if (!parts.some((part) => part === "" || part === "." || part === "..")) {
      roots[key] = rules.join(programFolder, ...parts);
    }
  }
  return roots;
}
