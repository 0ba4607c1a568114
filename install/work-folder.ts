/** Folders in which something is built before it gets its final name. */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { hostname } from "node:os";
import { join } from "node:path";
import { sha256Hex } from "../host/files/sha256";
import { ownerLives } from "./update-guard";

/** The folder may lie on a drive that other computers use as well. */
const COMPUTER = sha256Hex(hostname()).slice(0, 8);
const KEPT = "kept-";
/** Stands in the names of such folders, and of the notes that others leave in them. */
const OWNER = /^\.?[a-z-]+-([\da-f]{8})-(\d+)-(\d+)-/;
const owner = () => `${COMPUTER}-${process.pid}-${Date.now()}-`;

function isLeft(name: string): boolean {
  const [, computer, pid, time] = OWNER.exec(name) ?? [];
  return computer === COMPUTER && !ownerLives(Number(pid), Number(time));
}

/** What processes left that were ended before they could take it away. */
function leftFolders(parent: string): string[] {
  return readdirSync(parent)
    .filter(isLeft)
    .map((name) => join(parent, name))
    .filter((folder) => {
      try {
        return readdirSync(folder).every((name) => !name.startsWith(KEPT) || isLeft(name));
      } catch {
        return false;
      }
    });
}

/** Makes a new folder, and takes away all that was left. */
export function createWorkFolder(parent: string, prefix: string): string {
  for (const folder of leftFolders(parent)) {
    try {
      removeFolder(folder);
    } catch {
      // A virus scanner may hold a file. The next one tries again.
    }
  }
  return mkdtempSync(join(parent, prefix + owner()));
}

/** The same where no new folder is needed: what an update leaves is as large as the program. Holds nothing up. */
export async function clearWorkFolders(parent: string): Promise<void> {
  for (const folder of leftFolders(parent)) {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch(() => undefined);
  }
}

/** Lets a folder outlive the process that made it, for as long as this one works in it. */
export function keepWorkFolder(folder: string): void {
  writeFileSync(join(folder, KEPT + owner()), "");
}

export function removeFolder(folder: string): void {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
