/** Folders in which something is built before it gets its final name. */
import { createHash } from "node:crypto";
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import { ownerLives } from "./update-guard";

/** The folder may lie on a drive that other computers use as well. */
const COMPUTER = createHash("sha256").update(hostname()).digest("hex").slice(0, 8);
const KEPT = "kept-";
/** Stands in the names of such folders, and of the notes that others leave in them. */
const OWNER = /^\.?[a-z-]+-([\da-f]{8})-(\d+)-(\d+)-/;
const owner = () => `${COMPUTER}-${process.pid}-${Date.now()}-`;

function isLeft(name: string): boolean {
  const [, computer, pid, time] = OWNER.exec(name) ?? [];
  return computer === COMPUTER && !ownerLives(Number(pid), Number(time));
}

/** Makes a new folder, and takes away all that processes left which were ended before they could. */
export function createWorkFolder(parent: string, prefix: string): string {
  for (const name of readdirSync(parent)) {
    if (!isLeft(name)) continue;
    const folder = join(parent, name);
    try {
      const notes = readdirSync(folder).filter((entry) => entry.startsWith(KEPT));
      if (notes.every(isLeft)) removeFolder(folder);
    } catch {
      // A virus scanner may hold a file. The next one tries again.
    }
  }
  return mkdtempSync(join(parent, prefix + owner()));
}

/** Lets a folder outlive the process that made it, for as long as this one works in it. */
export function keepWorkFolder(folder: string): void {
  writeFileSync(join(folder, KEPT + owner()), "");
}

export function removeFolder(folder: string): void {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
