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
import {
  allowed,
  allowReplacing,
  EXECUTABLE,
  HISTORY_FOLDER,
  isShellFile,
  sameContent,
} from "./program-files";
import { HISTORY_INDEX } from "./program-history3000";
import { IDENTITY_FILES, type ProgramRelease, verifyIdentity } from "./program-identity";
import { digest, holds, isProof, savedPrograms } from "./saved-state";

import { placeStandIn, prepareStandIn, startStandIn } from "./stand-in";

const FORMAT = "DIZ-PROGRAM-TRANSACTION-3000";
const POINTER = `${HISTORY_FOLDER}/DIZ-PENDING-PROGRAM-3000.json`;
const TRANSACTION_FOLDER = "DIZ-Transaktion-";
/** Of a transaction: what it replaces, and by which the installed build is told. */
const [BEFORE, IDENTITY] = ["before", "identity"] as const;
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
  readonly standIn?: ContentProof;
}

export interface PendingTransaction {
  readonly base: string;
  readonly manifest: TransactionManifest;
}

export interface Transaction {
  readonly base: string;
  readonly directory: string;
  /** To be called before the first file moves: from then on the program is another one until the last has moved. */
  openShell(): Promise<void>;
  complete(): void;
  cancel(): void;
}

/** The code of all that no later attempt can mend. */
export const LOST = "program_recovery";

function recoveryError(message: string): CodedError {
  return new CodedError(LOST, message);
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
  const isInterrupted = pending(target);
  if (isInterrupted && !(await isLost(target))) {
    throw recoveryError("Eine unterbrochene Programmaktualisierung muss zuerst wiederhergestellt werden.");
  }
  const transactions = plainPath1501(join(target, HISTORY_FOLDER), target);
  for (const name of readdirSync(transactions)) {
    // Of a process that was ended before anything moved, or after everything had.
    if (name.startsWith(TRANSACTION_FOLDER) && !isInterrupted) removeFolder(join(transactions, name));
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
      if (before) await copyProven(join(target, path), join(base, BEFORE, path), before);
      records.push({ path, before, after: await proofOf(stage, path) });
    }
    const standIn = await prepareStandIn(base, records);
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
    writeNewFile(prepared, `${JSON.stringify({ directory, manifestSHA256: digest(text) })}\n`);
    await renameOver(prepared, pointer);
    const openShell = async () => {
      if (standIn) await placeStandIn(target, base);
    };
    return { base, directory, openShell, complete: end, cancel: end };
  } catch (error) {
    if (!existsSync(pointer)) removeFolder(base);
    throw error;
  }
}

/** What an interrupted replacement was about, as it was listed before anything moved. */
export async function readPending(target: string): Promise<PendingTransaction> {
  const { directory, manifestSHA256 } = readPointer(target);
  const base = join(target, HISTORY_FOLDER, directory);
  const file = join(base, "manifest.json");
  const isWhole = await Promise.resolve()
    .then(async () => {
      const { bytes, sha256 } = await fileRow1501(plainPath1501(file, target));
      return bytes <= MOST_MANIFEST_BYTES && sha256 === manifestSHA256;
    })
    .catch(() => false);
  if (!isWhole) throw recoveryError("Die Transaktionssicherung wurde verändert.");
  const manifest: TransactionManifest | null = JSON.parse(readFileSync(file, "utf8"));
  const least = manifest?.earlierData === undefined ? 1 : 0;
  const valid =
    manifest?.format === FORMAT &&
    Array.isArray(manifest.records) &&
    isWholeNumber(manifest.records.length, least, MOST_RECORDS);
  if (!valid) throw recoveryError("Ungültige Programmtransaktion.");
  return { base, manifest };
}

/** A file that isn't as it was, and where its original lies; nothing for one that wasn't there. */
interface WayBack {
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
    const isStandIn = path === EXECUTABLE && manifest.standIn && sameContent(now, manifest.standIn);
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

/** Whether files of the desktop shell are to be put back. */
function hasOldShell(steps: readonly WayBack[]): boolean {
  return steps.some(({ path, original }) => original && isShellFile(path));
}

/**
 * Windows lets no running shell replace its own files. Leaves them to the program that stands in for it, for which the
 * caller must end; answers false where there is nothing to leave.
 */
export async function leaveToStandIn(target: string): Promise<boolean> {
  if (process.platform !== "win32") return false;
  const { base, manifest, wayBack } = await inspect(target);
  const isPossible = wayBack.every(({ path, original }) => {
    return !original || !isShellFile(path) || original.startsWith(join(base, BEFORE));
  });
  if (!manifest.standIn || !hasOldShell(wayBack) || !isPossible) return false;
  await startStandIn(target, base);
  return true;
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

/**
 * Puts the program back as it was before an interrupted replacement; answers whether there was one. The caller holds
 * the update guard. Interrupted again, it goes on the next time.
 */
export async function recover(target: string): Promise<boolean> {
  if (!pending(target)) return false;
  const { base, manifest, wayBack } = await inspect(target);
  if (manifest.earlierData !== undefined) await restoreData(target, manifest.earlierData);
  const executable = wayBack.find(({ path }) => path === EXECUTABLE);
  const steps = wayBack.filter((step) => step !== executable).toReversed();
  let refusal: unknown;
  let isShellWhole = true;
  if (executable) {
    // Until the shell is whole again, somebody else has to stand in for its program.
    const isThere = sameContent(await proofOf(target, EXECUTABLE), manifest.standIn ?? null);
    if (!isThere && hasOldShell(steps)) await placeStandIn(target, base).catch(() => undefined);
    steps.push(executable);
  }
  for (const step of steps) {
    // Half a shell would not even open to be mended, as what stands in for it does.
    if (step === executable && manifest.standIn && !isShellWhole) continue;
    try {
      // What was waited for once in vain is not waited for again with each file.
      await putBack(target, base, step, refusal === undefined);
    } catch (error) {
      // One file that another program holds must not keep the others from their way back.
      refusal ??= error;
      if (isShellFile(step.path)) isShellWhole = false;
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
  { path, original }: WayBack,
  isPatient: boolean,
): Promise<void> {
  const file = join(target, path);
  if (!original) {
    rmSync(file, { force: true, maxRetries: 5 });
    return;
  }
  mkdirSync(dirname(file), { recursive: true });
  allowReplacing(file);
  const replaced = join(base, `replaced-${randomUUID()}`);
  const move = (from: string, to: string) => moveOverOpen(from, to, replaced);
  // The transaction's own copies serve no other purpose, and a full disk has no room for more.
  const isOwn = original.startsWith(join(base, BEFORE));
  const source = isOwn ? original : join(base, `recovery-${randomUUID()}`);
  if (!isOwn) {
    copyFileSync(original, source, constants.COPYFILE_EXCL);
    await flushFiles([source]);
  }
  await (isPatient ? renameOver(source, file, move) : move(source, file));
}

/**
 * A program that puts itself back has some of its files open, such as libraries and texts of the browser engine.
 * Windows lets nobody replace them, but rename them.
 */
async function moveOverOpen(from: string, to: string, aside: string): Promise<void> {
  try {
    await rename(from, to);
  } catch (error) {
    if (process.platform !== "win32" || !existsSync(to)) throw error;
    await rename(to, aside);
    try {
      await rename(from, to);
    } catch (refusal) {
      // A program without its executable could never be opened to mend itself.
      await rename(aside, to);
      throw refusal;
    }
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
