/**
 * The process that backs the data up while the program goes on. It takes the program folder and the folder for the
 * backups. On its output it says how far it is, in lines of `PROGRESS_LINE`, and at last why it failed.
 */
import { randomUUID } from "node:crypto";
import { writeSync } from "node:fs";
import { isAbsolute, join } from "node:path";
import { BACKUP_STATUS_FILE, dataBackup } from "../install/data-backup";
import { fileFailure } from "../shared/errors";
import { openLocalData } from "./data/data-folder";
import { atomicWrite } from "./files/atomic-write";
import { pathInside } from "./files/plain-path";

const PROGRESS_MS = 250;
let toldAt = 0;

function tellProgress(share: number): void {
  if (Date.now() - toldAt < PROGRESS_MS) return;
  toldAt = Date.now();
  try {
    // The copy never waits, so nothing else would leave this process before its end.
    writeSync(process.stdout.fd, `${Math.floor(share * 100)} %\n`);
  } catch {
    // Whoever reads it is busy. The next one will do.
  }
}

const [programFolder = "", backups = ""] = process.argv.slice(2);
try {
  const { dataPath, userDataPath } = openLocalData(programFolder);
  if (!isAbsolute(backups) || pathInside(dataPath, backups) !== undefined) {
    throw new Error("Wähle einen Sicherungsordner außerhalb von Daten.");
  }
  const path = await dataBackup(dataPath, backups, tellProgress);
  const status = join(userDataPath, BACKUP_STATUS_FILE);
  const content = `${JSON.stringify({ path, time: new Date().toISOString() })}\n`;
  await atomicWrite(status, content, { temporary: `${status}.${randomUUID()}.tmp` });
} catch (error) {
  process.stdout.write(fileFailure(error));
  process.exitCode = 1;
}
