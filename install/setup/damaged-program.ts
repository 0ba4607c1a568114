/**
 * An installation without its program, as virus scanners leave it, would be taken for somebody else's folder, and one
 * that is left between two versions for a third.
 */
import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { openLocalData } from "../../host/data/data-folder";
import { atomicWrite, renameOver } from "../../host/files/atomic-write";
import { acquireGuard, type UpdateGuard } from "../update-guard";
import { EXECUTABLE } from "./program-files";
import { HISTORY_INDEX, readHistory, readIndex } from "./program-history3000";
import {
  declaredEdition,
  declareEdition,
  type Edition,
  idFor,
  isOwnRelease,
  MAIN_MODULE,
  METADATA_FILE,
  verifyIdentity,
  withEdition,
} from "./program-identity";
import { pending } from "./program-transaction3000";

/**
 * Brings back the files by which an installation is known, so that the rest can be repaired or updated. Where no copy
 * is left, they come from the program that is about to be installed.
 */
export async function restoreIdentity(
  target: string,
  incoming: string,
  heldGuard?: UpdateGuard,
): Promise<void> {
  const index = join(target, HISTORY_INDEX);
  if (!existsSync(index) || (isKnown(target) && !pending(target) && readIndex(target))) return;
  const { userDataPath } = openLocalData(target, { checkGuard: false });
  const guard = heldGuard ?? acquireGuard(userDataPath);
  try {
    // Without it a new list begins. The states themselves stay where they are.
    const giveListUp = () => renameOver(index, `${index}-${randomUUID()}`);
    if (!readIndex(target)) await giveListUp();
    const history = await readHistory(target);
    const state = history?.entries.find(({ id }) => id === history.current);
    const edition = remainingEdition(target);
    const restore = async (path: string, source: string) => {
      const content = withOwnEdition(path, readFileSync(join(source, path)), edition);
      mkdirSync(dirname(join(target, path)), { recursive: true });
      await atomicWrite(join(target, path), content);
    };
    // Whoever takes a program away takes its copies as well.
    const source = state?.payload ?? incoming;
    if (!existsSync(join(target, EXECUTABLE))) await restore(EXECUTABLE, source);
    for (const path of [MAIN_MODULE, METADATA_FILE]) {
      if (state || !isKnown(target)) await restore(path, source);
    }
    if (history && idFor(verifyIdentity(target)) !== history.current) await giveListUp();
  } finally {
    if (!heldGuard) guard.release();
  }
}

function isKnown(target: string): boolean {
  try {
    verifyIdentity(target);
    return true;
  } catch {
    return false;
  }
}

/** Saved states hold the public form only; whose program it was may still stand in one of the two files. */
function remainingEdition(target: string): Edition {
  const read = (path: string) =>
    existsSync(join(target, path)) ? readFileSync(join(target, path), "utf8") : "";
  try {
    const release: unknown = JSON.parse(read(METADATA_FILE));
    if (isOwnRelease(release)) return release.edition;
  } catch {
    // It is missing or damaged.
  }
  return declaredEdition(read(MAIN_MODULE)) ?? "demo";
}

function withOwnEdition(path: string, saved: Buffer, edition: Edition): string | Buffer {
  if (path === METADATA_FILE) return withEdition(saved.toString("utf8"), edition);
  return path === MAIN_MODULE ? declareEdition(saved.toString("utf8"), "demo", edition) : saved;
}
