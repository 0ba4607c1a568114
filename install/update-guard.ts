/**
 * The guard file says that an installer works on an installation. It keeps other installers out and, in the
 * settings folder of the data, keeps the program from starting.
 */
import { spawnSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { existsSync, lstatSync, mkdirSync, readFileSync, rmSync } from "node:fs";
import { uptime } from "node:os";
import { basename, isAbsolute, join } from "node:path";
import { type FileIdentity, fileIdentity, sameIdentity, writeNewFile } from "../host/files/atomic-write";
import { fileRow } from "../host/files/proven-copy";
import { isWholeNumber } from "../shared/checks";
import { CodedError, errorCode } from "../shared/errors";

export const UPDATE_GUARD_FILE = "kf-update-in-progress.json";
const FORMAT = "DIZ-UPDATE-GUARD-1";
const MOST_BYTES = 4096;

/** Only a definite "no such process" counts as gone; a refused answer means that somebody is there. */
function processLives(pid: number): boolean {
  try {
    process.kill(pid, 0);
  } catch (error) {
    if (errorCode(error) === "ESRCH") return false;
  }
  return !isOtherProgram(pid);
}

/**
 * Windows soon gives a number to another process, and goes on counting the time through most of its shutdowns. Who
 * leaves a mark is always the program itself, in whatever folder.
 */
function isOtherProgram(pid: number): boolean {
  if (process.platform !== "win32") return false;
  // Where it is missing, nobody knows better.
  const processGuard = join(import.meta.dirname, "windows-tools/DIZ-ProcessGuard.exe");
  const words = ["--process", basename(process.execPath), String(pid)];
  return spawnSync(processGuard, words, { windowsHide: true, timeout: 5000 }).status === 0;
}

function isFromBeforeStart(time: number): boolean {
  return time < Date.now() - uptime() * 1000;
}

/**
 * Whether the process that left a mark at a time still works. After a power cut another process may have its number,
 * so a mark from before the system's start has no owner any more.
 */
export function ownerLives(pid: number, time: number): boolean {
  return !isFromBeforeStart(time) && processLives(pid);
}

/** What a power cut leaves of a guard that was just being written: anything, or a file with nothing in it. */
function wasCutOff(content: Buffer, time: number): boolean {
  if (!isFromBeforeStart(time)) return false;
  try {
    JSON.parse(content.toString("utf8"));
    return false;
  } catch {
    return true;
  }
}

/** What a start says that finds an installer at work. */
export const BEING_UPDATED = "Klangfach wird gerade aktualisiert. Bitte warte, bis das Update beendet ist.";

/** The test at every start: lets a start pass without a guard, removes a stale one and refuses any other. */
export function checkUpdateGuard(settingsFolder: string): void {
  const file = join(settingsFolder, UPDATE_GUARD_FILE);
  if (!existsSync(file)) return;
  const status = lstatSync(file);
  if (fileRow(file).bytes > MOST_BYTES) {
    throw new CodedError("data_invalid", "Die Dateneinstellung ist zu groß.");
  }
  const content = readFileSync(file);
  if (wasCutOff(content, status.mtimeMs)) {
    rmSync(file, { force: true });
    return;
  }
  const guard: { format?: unknown; pid?: unknown } | null = JSON.parse(content.toString("utf8"));
  if (guard?.format !== FORMAT || !isWholeNumber(guard.pid, 1)) {
    throw new CodedError("update_busy", "Ein Update muss zuerst abgeschlossen oder geprüft werden.");
  }
  if (ownerLives(guard.pid, status.mtimeMs)) {
    throw new CodedError("update_busy", BEING_UPDATED);
  }
  if (!readFileSync(file).equals(content)) {
    throw new CodedError("update_busy", "Der Updatestatus hat sich geändert.");
  }
  rmSync(file, { force: true });
}

export interface UpdateGuard {
  readonly file: string;
  /** Removes the guard while it is still this owner's; answers whether it did, and never fails. */
  release(): boolean;
}

function parseGuard(content: Buffer): { pid: number; token: string } | undefined {
  try {
    const guard = JSON.parse(content.toString("utf8"));
    const valid =
      guard?.format === FORMAT &&
      isWholeNumber(guard.pid, 1) &&
      typeof guard.token === "string" &&
      guard.token !== "" &&
      guard.token.length <= 128;
    return valid ? guard : undefined;
  } catch {
    return undefined;
  }
}

function holds(file: string, identity: FileIdentity, content: Buffer): boolean {
  return sameIdentity(fileIdentity(file), identity) && readFileSync(file).equals(content);
}

/** Removes the guard of an installer that has ended; fails when one is at work or the file can't be judged. */
function clearStaleGuard(file: string): void {
  const status = lstatSync(file, { throwIfNoEntry: false });
  if (!status) return;
  const identity = fileIdentity(file);
  if (!identity || status.size > MOST_BYTES) {
    throw new Error("Die vorhandene Updatesperre muss zuerst geprüft werden.");
  }
  const content = readFileSync(file);
  const guard = parseGuard(content);
  if (!guard && !wasCutOff(content, status.mtimeMs)) {
    throw new Error("Die vorhandene Updatesperre ist ungültig.");
  }
  if (guard && ownerLives(guard.pid, status.mtimeMs)) {
    throw new Error("Ein anderes Klangfach-Update läuft bereits.");
  }
  if (!holds(file, identity, content)) {
    throw new Error("Die Updatesperre hat sich während der Prüfung geändert.");
  }
  rmSync(file);
}

function prepareFolder(folder: string): void {
  if (!isAbsolute(folder)) {
    throw new Error("Der Klangfach-Einstellungsordner konnte nicht bestimmt werden.");
  }
  if (!lstatSync(folder, { throwIfNoEntry: false })) mkdirSync(folder, { recursive: true });
  if (!lstatSync(folder).isDirectory()) {
    throw new Error(`Verknüpfter oder ungültiger Updateordner: ${folder}`);
  }
}

export function acquireGuard(settingsFolder: string, token?: string): UpdateGuard {
  prepareFolder(settingsFolder);
  const file = join(settingsFolder, UPDATE_GUARD_FILE);
  const guard = { format: FORMAT, pid: process.pid, token: token || randomUUID() };
  const content = Buffer.from(`${JSON.stringify(guard)}\n`);
  for (let attempt = 1; attempt <= 2; attempt++) {
    clearStaleGuard(file);
    let identity: FileIdentity;
    try {
      identity = writeNewFile(file, content);
    } catch (error) {
      if (errorCode(error) === "EEXIST") continue;
      throw error;
    }
    const release = () => {
      try {
        if (!holds(file, identity, content)) return false;
        rmSync(file);
        return true;
      } catch {
        return false;
      }
    };
    return { file, release };
  }
  throw new Error("Ein anderes Klangfach-Update hat die Updatesperre übernommen.");
}
