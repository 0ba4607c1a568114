/**
 * Makes the replacement of program files undoable after a power cut. Everything that will be replaced is copied and
 * listed before the first file moves; a pointer that is still there later says that the work was interrupted.
 */
import { randomBytes, randomUUID } from "node:crypto";
import {
  constants,
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
} from "node:fs";
import { rename } from "node:fs/promises";
import { dirname, join } from "node:path";
import { DATA_LAYOUT, dataPaths, readDataMarker } from "../../host/data/data-folder";
import { renameOver, writeNewFile } from "../../host/files/atomic-write";
import { flushFiles } from "../../host/files/flush";
import { plainPath1501 } from "../../host/files/plain-path";
import { isSha256Hex, isWholeNumber } from "../../shared/checks";
import { CodedError, errorCode } from "../../shared/errors";
import { type ContentProof, fileRow1501 } from "../file-proof";
import { PRIVATE_FILES } from "../private-startup";
import { allowed, HISTORY_FOLDER, sameContent } from "./program-files";
import { HISTORY_INDEX } from "./program-history3000";
import { IDENTITY_FILES, type ProgramRelease, verifyIdentity } from "./program-identity";
import { digest, isProof } from "./saved-state";

const FORMAT = "DIZ-PROGRAM-TRANSACTION-3000";
const POINTER = `${HISTORY_FOLDER}/DIZ-PENDING-PROGRAM-3000.json`;
const TRANSACTION_FOLDER = "DIZ-Transaktion-";
const MOST_POINTER_BYTES = 4096;
const MOST_MANIFEST_BYTES = 8 * 1024 * 1024;
const MOST_RECORDS = 10_000;

interface TransactionRecord {
  readonly path: string;
  /** Nothing where there was no file, or where it is removed. */
  readonly before: ContentProof | null;
  readonly after: ContentProof | null;
}

interface TransactionManifest {
  readonly format: string;
  readonly from: ProgramRelease;
  readonly records: readonly TransactionRecord[];
  /** Only where data of an earlier layout give way to new ones: the path that they move to. */
  readonly earlierData?: string;
}

export interface PendingTransaction {
  readonly base: string;
  readonly manifest: TransactionManifest;
}

export interface Transaction {
  readonly base: string;
  readonly directory: string;
  complete(): void;
  cancel(): void;
}

function recoveryError(message: string): CodedError {
  return new CodedError("program_recovery", message);
}

function mayJournal(path: string): boolean {
  return path === HISTORY_INDEX || PRIVATE_FILES.includes(path) || allowed(path);
}

export function pending(target: string): boolean {
  return lstatSync(join(target, POINTER), { throwIfNoEntry: false }) !== undefined;
}

async function proofOf(folder: string, path: string): Promise<ContentProof | null> {
  const file = join(folder, path);
  return lstatSync(file, { throwIfNoEntry: false }) ? fileRow1501(plainPath1501(file, folder)) : null;
}

async function copyProven(source: string, copy: string, expected: ContentProof): Promise<void> {
  mkdirSync(dirname(copy), { recursive: true });
  copyFileSync(source, copy, constants.COPYFILE_EXCL);
  await flushFiles([copy]);
  if (!sameContent(await fileRow1501(copy), expected)) {
    throw recoveryError("Die Programm-Transaktionssicherung konnte nicht geprüft werden.");
  }
}

function removeFolder(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  } catch {
    // Without its pointer it means nothing any more.
  }
}

export async function begin(
  target: string,
  stage: string,
  paths: readonly string[],
  earlierData?: string,
): Promise<Transaction | undefined> {
  if (paths.length === 0 && earlierData === undefined) return undefined;
  if (pending(target)) {
    throw recoveryError("Eine unterbrochene Programmaktualisierung muss zuerst wiederhergestellt werden.");
  }
  const transactions = plainPath1501(join(target, HISTORY_FOLDER), target);
  for (const name of readdirSync(transactions)) {
    // Of a process that was ended before anything moved, or after everything had.
    if (name.startsWith(TRANSACTION_FOLDER)) removeFolder(join(transactions, name));
  }
  const directory = TRANSACTION_FOLDER + randomUUID();
  const base = join(transactions, directory);
  const pointer = join(target, POINTER);
  const end = () => {
    rmSync(pointer, { force: true, maxRetries: 5 });
    removeFolder(base);
  };
  try {
    mkdirSync(base);
    const records: TransactionRecord[] = [];
    for (const path of new Set(paths)) {
      if (!mayJournal(path)) {
        throw recoveryError("Eine Programmtransaktion darf keine persönlichen Daten ersetzen.");
      }
      const before = await proofOf(target, path);
      if (before) await copyProven(join(target, path), join(base, "before", path), before);
      records.push({ path, before, after: await proofOf(stage, path) });
    }
    const from = verifyIdentity(target);
    for (const path of IDENTITY_FILES) {
      await copyProven(
        join(target, path),
        join(base, "identity", path),
        await fileRow1501(join(target, path)),
      );
    }
    const manifest: TransactionManifest = {
      format: FORMAT,
      from,
      records,
      ...(earlierData && { earlierData }),
    };
    const text = `${JSON.stringify(manifest)}\n`;
    writeNewFile(join(base, "manifest.json"), text);
    // Whole or not at all: half a pointer would stop every later installation.
    const prepared = join(base, "pointer.json");
    writeNewFile(prepared, `${JSON.stringify({ directory, manifestSHA256: digest(text) })}\n`);
    await renameOver(prepared, pointer);
  } catch (error) {
    if (!existsSync(pointer)) removeFolder(base);
    throw error;
  }
  return { base, directory, complete: end, cancel: end };
}

/** Proves that an interrupted replacement can be undone. Changes nothing. */
export async function inspect(target: string): Promise<PendingTransaction> {
  const { directory, manifestSHA256 } = readPointer(target);
  const base = plainPath1501(join(target, HISTORY_FOLDER, directory), target);
  const file = plainPath1501(join(base, "manifest.json"), target);
  const isWhole = lstatSync(file).size <= MOST_MANIFEST_BYTES;
  if (!isWhole || (await fileRow1501(file)).sha256 !== manifestSHA256) {
    throw recoveryError("Die Transaktionssicherung wurde verändert.");
  }
  const manifest: TransactionManifest | null = JSON.parse(readFileSync(file, "utf8"));
  const least = manifest?.earlierData === undefined ? 1 : 0;
  const valid =
    manifest?.format === FORMAT &&
    Array.isArray(manifest.records) &&
    isWholeNumber(manifest.records.length, least, MOST_RECORDS);
  if (!valid) throw recoveryError("Ungültige Programmtransaktion.");
  verifyIdentity(join(base, "identity"), manifest.from);

  const seen = new Set<string>();
  for (const record of manifest.records) {
    const key = record.path.toLowerCase();
    if (!mayJournal(record.path) || seen.has(key)) throw recoveryError("Unzulässiger Wiederanlaufpfad.");
    seen.add(key);
    await inspectRecord(target, base, record);
  }
  return { base, manifest };
}

function readPointer(target: string): { directory: string; manifestSHA256: string } {
  const file = plainPath1501(join(target, POINTER), target);
  try {
    if (lstatSync(file).size > MOST_POINTER_BYTES) throw new Error("It is too large");
    const { directory, manifestSHA256 } = JSON.parse(readFileSync(file, "utf8"));
    if (/^DIZ-Transaktion-[0-9a-f-]{36}$/.test(directory) && isSha256Hex(manifestSHA256)) {
      return { directory, manifestSHA256 };
    }
  } catch {
    // It is none of ours.
  }
  throw recoveryError("Ungültiger Wiederanlaufverweis.");
}

async function inspectRecord(
  target: string,
  base: string,
  { path, before, after }: TransactionRecord,
): Promise<void> {
  if (![before, after].every((proof) => proof === null || isProof(proof))) {
    throw recoveryError("Ungültige Wiederanlaufprüfung.");
  }
  if (before && !sameContent(await proofOf(join(base, "before"), path).catch(() => null), before)) {
    throw recoveryError("Die Originaldateien der unterbrochenen Aktualisierung sind beschädigt.");
  }
  const now = await proofOf(target, path);
  if (now && !sameContent(now, before) && !sameContent(now, after)) {
    throw recoveryError(
      `Eine Programmdatei wurde außerhalb der unterbrochenen Aktualisierung verändert: ${path}`,
    );
  }
}

/**
 * Puts the program back as it was before an interrupted replacement; answers whether there was one. The caller holds
 * the update guard. Interrupted again, it goes on the next time.
 */
export async function recover(target: string): Promise<boolean> {
  if (!pending(target)) return false;
  const { base, manifest } = await inspect(target);
  if (manifest.earlierData !== undefined) await restoreData(target, manifest.earlierData);
  let refusal: unknown;
  for (const record of manifest.records.toReversed()) {
    try {
      // What was waited for once in vain is not waited for again with each file.
      await putBack(target, base, record, refusal ? rename : renameOver);
    } catch (error) {
      // One file that another program holds must not keep the others from their way back.
      refusal ??= error;
    }
  }
  if (refusal) throw refusal;
  for (const { path, before } of manifest.records) {
    if (!sameContent(await proofOf(target, path), before)) {
      throw recoveryError("Die Programm-Wiederherstellung ist unvollständig; Sicherungen bleiben erhalten.");
    }
  }
  verifyIdentity(target, manifest.from);
  rmSync(join(target, POINTER), { maxRetries: 5 });
  removeFolder(base);
  return true;
}

async function putBack(
  target: string,
  base: string,
  { path, before }: TransactionRecord,
  move: (from: string, to: string) => Promise<void>,
): Promise<void> {
  const file = join(target, path);
  if (sameContent(await proofOf(target, path), before)) return;
  if (!before) {
    rmSync(file, { force: true, maxRetries: 5 });
    return;
  }
  // Not beside the program's files: a copy that stays behind would count as one of them.
  const copy = join(base, `recovery-${randomUUID()}`);
  await copyProven(join(base, "before", path), copy, before);
  // A program that puts itself back has these open. Windows lets nobody replace them, but rename them.
  const isRunning = process.platform === "win32" && !path.includes("/") && existsSync(file);
  const replaced = join(base, `replaced-${randomUUID()}`);
  if (isRunning) await move(file, replaced);
  mkdirSync(dirname(file), { recursive: true });
  try {
    await move(copy, file);
  } catch (error) {
    // A program without its executable could never be opened to mend itself.
    if (isRunning) await rename(replaced, file);
    throw error;
  }
}

/** Brings the data of an earlier layout back. The new ones stay beside them, for nothing is ever deleted here. */
async function restoreData(target: string, earlierData: string): Promise<void> {
  const { dataPath } = dataPaths(target);
  const hasData = lstatSync(dataPath, { throwIfNoEntry: false }) !== undefined;
  const hasNewData = hasData && readDataMarker(dataPath).layout === DATA_LAYOUT;
  const aside = `${earlierData}-unterbrochen-${randomBytes(4).toString("hex")}`;
  if (hasNewData) await renameOver(dataPath, aside);
  try {
    await renameOver(earlierData, dataPath);
  } catch (error) {
    // There were none, or they had not been moved yet.
    if (errorCode(error) === "ENOENT") return;
    // Better the new data than a program without any, until the next attempt.
    if (hasNewData) await renameOver(aside, dataPath);
    throw error;
  }
}
