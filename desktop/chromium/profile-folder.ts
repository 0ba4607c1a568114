import { createHash } from "node:crypto";
import { existsSync, lstatSync, mkdirSync, readlinkSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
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

/** A browser's offers that a program doesn't make: to translate, to keep passwords and addresses. */
const PREFERENCES = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  browser: { enable_spellchecking: false },
  credentials_enable_service: false,
  translate: { enabled: false },
};

/** Makes Chromium's folder, with its profile on the first start. */
export function prepareChromiumFolder(folder: string): void {
  const profile = join(folder, "Default");
  const preferences = join(profile, "Preferences");
  mkdirSync(profile, { recursive: true });
  if (!existsSync(preferences)) writeFileSync(preferences, JSON.stringify(PREFERENCES));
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
