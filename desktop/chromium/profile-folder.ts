import { createHash } from "node:crypto";
import { lstatSync, mkdirSync, readlinkSync, rmSync, symlinkSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

/** Folders of a Chromium profile that hold what pages stored; all others can be made anew. */
const STORED_BY_PAGES = ["IndexedDB", "Local Storage", "WebStorage"];

/** Chromium's own folder of caches and settings for this program folder. */
export function chromiumFolder(programDirectory: string, purpose: string): string {
  const caches = process.env.XDG_CACHE_HOME || join(homedir(), ".cache");
  const program = createHash("sha256").update(programDirectory).digest("hex").slice(0, 16);
  return join(caches, "klangfach", `${program}-${purpose}`);
}

/**
 * Lets what pages store lie in the program's data while Chromium's other files stay outside. The links stand
 * outside too: data with links in it can't be copied with proof.
 */
export function linkPageStorage(folder: string, storageFolder: string): void {
  const profile = join(folder, "Default");
  mkdirSync(profile, { recursive: true });
  for (const name of STORED_BY_PAGES) {
    const link = join(profile, name);
    const target = join(storageFolder, name);
    mkdirSync(target, { recursive: true });
    const known = lstatSync(link, { throwIfNoEntry: false });
    if (known?.isSymbolicLink() && readlinkSync(link) === target) continue;
    rmSync(link, { recursive: true, force: true });
    symlinkSync(target, link);
  }
}
