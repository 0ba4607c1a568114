/** The way back from an interrupted replacement of program files. */
import { randomBytes, randomUUID } from "node:crypto";
import { constants, copyFileSync, existsSync, lstatSync, mkdirSync, rmSync } from "node:fs";
import { rename } from "node:fs/promises";
import { dirname, join } from "node:path";
import { DATA_LAYOUT, dataPaths, readDataMarker } from "../../host/data/data-folder";
import { renameOver } from "../../host/files/atomic-write";
import { flushFiles } from "../../host/files/flush";
import { errorCode } from "../../shared/errors";
import { allowReplacing, EXECUTABLE, isShellFile, sameContent } from "./program-files";
import { verifyIdentity } from "./program-identity";
import {
  BEFORE,
  inspect,
  type PendingTransaction,
  POINTER,
  pending,
  proofOf,
  recoveryError,
  removeTransaction,
  type WayBack,
} from "./program-transaction3000";
import { isStandInWhole, placeStandIn, startStandIn } from "./stand-in";

/** Whether a file of the desktop shell has to be put back. */
function isOldShell({ path, original }: WayBack): boolean {
  return original !== undefined && isShellFile(path);
}

/** Whether an original is one that the transaction copied itself. */
function isOwnCopy(base: string, original: string): boolean {
  return original.startsWith(join(base, BEFORE));
}

/**
 * Windows lets no running shell replace its own files. Leaves them to the program that stands in for it, for which the
 * caller must end; answers false where there is nothing to leave.
 */
export async function leaveToStandIn(target: string): Promise<boolean> {
  if (process.platform !== "win32") return false;
  const { base, manifest, wayBack } = await inspect(target);
  const shell = wayBack.filter((step) => isOldShell(step) || step.path === EXECUTABLE);
  // It knows of no other copies.
  const isPossible = shell.every(({ original }) => original && isOwnCopy(base, original));
  if (!shell.some(isOldShell) || !isPossible) return false;
  if (!manifest.standIn || !(await isStandInWhole(base, manifest.standIn))) return false;
  // Where a virus scanner lets nobody start it, this program does what it can.
  return startStandIn(target, base).then(
    () => true,
    () => false,
  );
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
  const others = wayBack.filter((step) => step !== executable).toReversed();
  if (executable && others.some(isOldShell)) await standIn(target, { base, manifest });

  const refusals = new Map<string, unknown>();
  const attempt = async (step: WayBack) => {
    try {
      // What was waited for once in vain is not waited for again with each file.
      await putBack(target, base, step, refusals.size === 0);
    } catch (error) {
      // One file that another program holds must not keep the others from their way back.
      refusals.set(step.path, error);
    }
  };
  for (const step of others) await attempt(step);
  // With half a shell it would not even open to be mended, as what stands in for it does.
  const isHalf = manifest.standIn && [...refusals.keys()].some(isShellFile);
  if (executable && !isHalf) await attempt(executable);
  for (const refusal of refusals.values()) throw refusal;

  for (const { path, before } of manifest.records) {
    if (!sameContent(await proofOf(target, path), before)) {
      throw recoveryError("Die Programm-Wiederherstellung ist unvollständig; Sicherungen bleiben erhalten.");
    }
  }
  verifyIdentity(target, manifest.from);
  rmSync(join(target, POINTER), { maxRetries: 5 });
  removeTransaction(base);
  return true;
}

/** Until the shell is whole again, somebody else has to stand in for its program. */
async function standIn(target: string, { base, manifest }: PendingTransaction): Promise<void> {
  if (!manifest.standIn || !(await isStandInWhole(base, manifest.standIn))) return;
  const isThere = sameContent(await proofOf(target, EXECUTABLE), manifest.standIn.program);
  if (!isThere) await placeStandIn(target, base).catch(() => undefined);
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
  const source = await copyOriginal(original, base);
  await (isPatient ? renameOver(source, file, move) : move(source, file));
}

/** Leaves the original where it is: interrupted once more, an earlier version may go on, which asks for all of them. */
async function copyOriginal(original: string, base: string): Promise<string> {
  const copy = join(base, `recovery-${randomUUID()}`);
  try {
    copyFileSync(original, copy, constants.COPYFILE_EXCL);
    await flushFiles([copy]);
    return copy;
  } catch (error) {
    // A full disk has no room for a copy.
    if (errorCode(error) !== "ENOSPC" || !isOwnCopy(base, original)) throw error;
    return original;
  }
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
