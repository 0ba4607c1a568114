/**
 * Makes the replacement of program files undoable after a power cut. Everything that will be replaced is copied and
 * listed before the first file moves; a pointer that is still there later says that the work was interrupted.
 */
import { randomUUID } from "node:crypto";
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
import { dirname, join } from "node:path";
import { renameOver, writeNewFile } from "../../host/files/atomic-write";
import { flushFiles } from "../../host/files/flush";
import { plainPath1501 } from "../../host/files/plain-path";
import { sha256Hex } from "../../host/files/sha256";
import { isSha256Hex, isWholeNumber } from "../../shared/checks";
import { CodedError, errorCode } from "../../shared/errors";
import { type ContentProof, fileRow1501 } from "../file-proof";
import { PRIVATE_FILES } from "../private-startup";
import { allowed, EXECUTABLE, HISTORY_FOLDER, sameContent } from "./program-files";
import { HISTORY_INDEX } from "./program-history3000";
import { IDENTITY_FILES, type ProgramRelease, verifyIdentity } from "./program-identity";
import { holds, isProof, savedPrograms } from "./saved-state";
import { placeStandIn, prepareStandIn, type StandIn } from "./stand-in";

const FORMAT = "DIZ-PROGRAM-TRANSACTION-3000";
export const POINTER = `${HISTORY_FOLDER}/DIZ-PENDING-PROGRAM-3000.json`;
const TRANSACTION_FOLDER = "DIZ-Transaktion-";
/** Of a transaction: what it replaces, and by which the installed build is told. */
export const BEFORE = "before";
const IDENTITY = "identity";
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
  /** Only where the desktop shell changes: what lies in its program's place meanwhile. */
  readonly standIn?: StandIn;
}

export interface PendingTransaction {
  readonly base: string;
  readonly manifest: TransactionManifest;
}

interface Transaction {
  readonly base: string;
  readonly directory: string;
  /** To be called before the first file moves: from then on the program is another one until the last has moved. */
  openShell(): Promise<void>;
  complete(): void;
  cancel(): void;
}

/** The code of all that no later attempt can mend. */
export const LOST = "program_recovery";

export function recoveryError(message: string): CodedError {
  return new CodedError(LOST, message);
}

function mayJournal(path: string): boolean {
  return path === HISTORY_INDEX || PRIVATE_FILES.includes(path) || allowed(path);
}

export function pending(target: string): boolean {
  return lstatSync(join(target, POINTER), { throwIfNoEntry: false }) !== undefined;
}

export async function proofOf(folder: string, path: string): Promise<ContentProof | null> {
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

export function removeTransaction(folder: string): void {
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
  const isInterrupted = pending(target);
  if (isInterrupted && !(await isLost(target))) {
    throw recoveryError("Eine unterbrochene Programmaktualisierung muss zuerst wiederhergestellt werden.");
  }
  const transactions = plainPath1501(join(target, HISTORY_FOLDER), target);
  for (const name of readdirSync(transactions)) {
    // Of a process that was ended before anything moved, or after everything had.
    if (name.startsWith(TRANSACTION_FOLDER) && !isInterrupted) removeTransaction(join(transactions, name));
  }
  const directory = TRANSACTION_FOLDER + randomUUID();
  const base = join(transactions, directory);
  const pointer = join(target, POINTER);
  const end = () => {
    rmSync(pointer, { force: true, maxRetries: 5 });
    removeTransaction(base);
  };
  try {
    mkdirSync(base);
    const records: TransactionRecord[] = [];
    for (const path of new Set(paths)) {
      if (!mayJournal(path)) {
        throw recoveryError("Eine Programmtransaktion darf keine persönlichen Daten ersetzen.");
      }
      const before = await proofOf(target, path);
      if (before) await copyProven(join(target, path), join(base, BEFORE, path), before);
      records.push({ path, before, after: await proofOf(stage, path) });
    }
    // What nobody could undo is nothing to go back to.
    const standIn = isInterrupted ? undefined : await prepareStandIn(base, records);
    const from = verifyIdentity(target);
    for (const path of IDENTITY_FILES) {
      await copyProven(join(target, path), join(base, IDENTITY, path), await fileRow1501(join(target, path)));
    }
    const manifest: TransactionManifest = {
      format: FORMAT,
      from,
      records,
      ...(earlierData && { earlierData }),
      ...(standIn && { standIn }),
    };
    const text = `${JSON.stringify(manifest)}\n`;
    writeNewFile(join(base, "manifest.json"), text);
    // Whole or not at all: half a pointer would stop every later installation.
    const prepared = join(base, "pointer.json");
    writeNewFile(prepared, `${JSON.stringify({ directory, manifestSHA256: sha256Hex(text) })}\n`);
    await renameOver(prepared, pointer);
    const openShell = async () => {
      if (standIn) await placeStandIn(target, base);
    };
    return { base, directory, openShell, complete: end, cancel: end };
  } catch (error) {
    if (!existsSync(pointer)) removeTransaction(base);
    throw error;
  }
}

/** What an interrupted replacement was about, as it was listed before anything moved. */
export async function readPending(target: string): Promise<PendingTransaction> {
  const { directory, manifestSHA256 } = readPointer(target);
  const path = join(HISTORY_FOLDER, directory, "manifest.json");
  const proof = await proofOf(target, path).catch(() => null);
  if (!proof || proof.bytes > MOST_MANIFEST_BYTES || proof.sha256 !== manifestSHA256) {
    throw recoveryError("Die Transaktionssicherung wurde verändert.");
  }
  const base = join(target, HISTORY_FOLDER, directory);
  const manifest: TransactionManifest | null = JSON.parse(readFileSync(join(base, "manifest.json"), "utf8"));
  const least = manifest?.earlierData === undefined ? 1 : 0;
  const valid =
    manifest?.format === FORMAT &&
    Array.isArray(manifest.records) &&
    isWholeNumber(manifest.records.length, least, MOST_RECORDS);
  if (!valid) throw recoveryError("Ungültige Programmtransaktion.");
  return { base, manifest };
}

/** A file that isn't as it was, and where its original lies; nothing for one that wasn't there. */
export interface WayBack {
  readonly path: string;
  readonly original: string | undefined;
}

/** Proves that an interrupted replacement can be undone, and says how. Changes nothing. */
export async function inspect(target: string): Promise<PendingTransaction & { readonly wayBack: WayBack[] }> {
  const transaction = await readPending(target);
  const { base, manifest } = transaction;
  const seen = new Set<string>();
  const wayBack: WayBack[] = [];
  for (const { path, before, after } of manifest.records) {
    const key = path.toLowerCase();
    if (!mayJournal(path) || seen.has(key)) throw recoveryError("Unzulässiger Wiederanlaufpfad.");
    seen.add(key);
    if (![before, after].every((proof) => proof === null || isProof(proof))) {
      throw recoveryError("Ungültige Wiederanlaufprüfung.");
    }
    const now = await proofOf(target, path);
    if (sameContent(now, before)) continue;
    const isStandIn = path === EXECUTABLE && manifest.standIn && sameContent(now, manifest.standIn.program);
    if (now && !isStandIn && !sameContent(now, after)) {
      throw recoveryError(
        `Eine Programmdatei wurde außerhalb der unterbrochenen Aktualisierung verändert: ${path}`,
      );
    }
    wayBack.push({ path, original: before ? await findOriginal(target, base, path, before) : undefined });
  }
  return { ...transaction, wayBack };
}

/** Whether the way back is gone for good: then only another whole program can take this one's place. */
async function isLost(target: string): Promise<boolean> {
  try {
    await inspect(target);
    return false;
  } catch (error) {
    return errorCode(error) === LOST;
  }
}

/** Virus scanners like to take old programs away, but seldom each copy of one. */
async function findOriginal(
  target: string,
  base: string,
  path: string,
  proof: ContentProof,
): Promise<string> {
  for (const folder of [join(base, BEFORE), join(base, IDENTITY), ...savedPrograms(target)]) {
    if (await holds(folder, path, proof)) return join(folder, path);
  }
  throw recoveryError("Die Originaldateien der unterbrochenen Aktualisierung sind beschädigt.");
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
