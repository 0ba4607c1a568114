/** Folders in which something is built before it gets its final name. */
import { createHash } from "node:crypto";
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import { ownerLives } from "./update-guard";

/** The folder may lie on a drive that other computers use as well. */
const COMPUTER = createHash("sha256").update(hostname()).digest("hex").slice(0, 8);
const OWNER = /^([\da-f]{8})-(\d+)-(\d+)-/;

/** Makes a new folder, and takes away those that processes left which were ended before they could. */
export function createWorkFolder(parent: string, prefix: string): string {
  for (const name of readdirSync(parent)) {
    if (!name.startsWith(prefix)) continue;
    const [, computer, pid, time] = OWNER.exec(name.slice(prefix.length)) ?? [];
    if (computer !== COMPUTER || ownerLives(Number(pid), Number(time))) continue;
    try {
      removeFolder(join(parent, name));
    } catch {
      // A virus scanner may hold a file. The next one tries again.
    }
  }
  return mkdtempSync(join(parent, `${prefix}${COMPUTER}-${process.pid}-${Date.now()}-`));
}

export function removeFolder(folder: string): void {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
