/** Copies a data folder into a new dated folder. */
import { randomUUID } from "node:crypto";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { renameOver } from "../host/files/atomic-write";
import { flushFolder } from "../host/files/flush";
import { copyWhileInUse } from "../host/files/live-copy";
import { plainPath1501 } from "../host/files/plain-path";
import { settingsNames } from "../shared/data-names";
import { UPDATE_GUARD_FILE } from "./update-guard";
import { createWorkFolder, removeFolder } from "./work-folder";

/** Where the last complete backup lies, in the settings folder. */
export const BACKUP_STATUS_FILE = "diz-backup-status.json";

/**
 * What lies directly in the settings or in the profile and holds nothing of the user: caches, and what the desktop
 * shell notes for itself at any time (network, windows, statistics, crashes).
 */
const LEFT_OUT = new Set([
  UPDATE_GUARD_FILE,
  BACKUP_STATUS_FILE,
  settingsNames.completeAudio,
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

/** Answers the new folder. It has its final name only once it is complete. */
export async function dataBackup(
  dataFolder: string,
  backups: string,
  onProgress?: (share: number) => void,
): Promise<string> {
  const time = new Date().toISOString().replace(/[:.]/g, "-");
  const backup = join(backups, `${time}-${randomUUID().slice(0, 8)}`);
  mkdirSync(backups, { recursive: true });
  plainPath1501(backups);
  const unfinished = createWorkFolder(backups, ".in-arbeit-");
  try {
    await copyWhileInUse(dataFolder, join(unfinished, "Daten"), isLeftOut, onProgress);
    await flushFolder(unfinished);
    await renameOver(unfinished, backup);
  } finally {
    removeFolder(unfinished);
  }
  return backup;
}
