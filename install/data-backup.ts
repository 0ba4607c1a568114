/** Copies a data folder into a new dated folder. */
import { createHash, randomUUID } from "node:crypto";
import { mkdirSync, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import { renameOver } from "../host/files/atomic-write";
import { copyWhileInUse } from "../host/files/live-copy";
import { plainPath1501 } from "../host/files/plain-path";
import { ownerLives, UPDATE_GUARD_FILE } from "./update-guard";

/** Where the last complete backup lies, in the settings folder. */
export const BACKUP_STATUS_FILE = "diz-backup-status.json";

/**
 * What lies directly in the settings or in the profile and holds nothing of the user: caches, and what the desktop
 * shell notes for itself at any time (network, windows, statistics, crashes).
 */
const LEFT_OUT = new Set([
  UPDATE_GUARD_FILE,
  BACKUP_STATUS_FILE,
  "Complete-Audio-1970",
  "Cache",
  "Code Cache",
  "Crashpad",
  "DIPS",
  "DawnGraphiteCache",
  "DawnWebGPUCache",
  "GPUCache",
  "Network",
  "Session Storage",
  "Shared Dictionary",
  "SharedStorage",
  "VideoDecodeStats",
  "blob_storage",
  "lockfile",
  "logs",
]);
/** Copies of recordings that sound at the moment. */
const SOUNDING_COPIES = "diz-audio1601-";
/** What the shell's databases keep beside their data. A lock can't be read while its database is open. */
const DATABASE_NOTES = new Set(["LOCK", "LOG", "LOG.old"]);

export function isLeftOut(path: string): boolean {
  const [folder = "", name = "", ...names] = path.split("/");
  if (folder !== "Einstellungen" && folder !== "Profil") return false;
  return (
    LEFT_OUT.has(name.replace(/-(?:journal|wal)$/, "")) ||
    name.startsWith(SOUNDING_COPIES) ||
    DATABASE_NOTES.has(names.at(-1) ?? "")
  );
}

/** Backups may lie on a drive that other computers use as well. */
const COMPUTER = createHash("sha256").update(hostname()).digest("hex").slice(0, 8);
const UNFINISHED = /^\.in-arbeit-([\da-f]{8})-(\d+)-(\d+)-/;

/** Answers the new folder. It has its final name only once it is complete. */
export async function dataBackup(dataFolder: string, backups: string): Promise<string> {
  const time = new Date().toISOString().replace(/[:.]/g, "-");
  const backup = join(backups, `${time}-${randomUUID().slice(0, 8)}`);
  mkdirSync(backups, { recursive: true });
  plainPath1501(backups);
  removeLeftovers(backups);
  // The name tells whose it is, because a process that is killed can't remove it.
  const unfinished = mkdtempSync(join(backups, `.in-arbeit-${COMPUTER}-${process.pid}-${Date.now()}-`));
  try {
    await copyWhileInUse(dataFolder, join(unfinished, "Daten"), isLeftOut);
    await renameOver(unfinished, backup);
  } finally {
    removeFolder(unfinished);
  }
  return backup;
}

function removeLeftovers(backups: string): void {
  for (const name of readdirSync(backups)) {
    const [, computer, pid, time] = UNFINISHED.exec(name) ?? [];
    if (computer !== COMPUTER || ownerLives(Number(pid), Number(time))) continue;
    try {
      removeFolder(join(backups, name));
    } catch {
      // A virus scanner may hold a file. The next backup tries again.
    }
  }
}

function removeFolder(folder: string): void {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
