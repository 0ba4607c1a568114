/**
 * An installation without its program, as virus scanners leave it, would be taken for somebody else's folder, and one
 * that is left between two versions for a third.
 */
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { openLocalData } from "../../host/data/data-folder";
import { atomicWrite } from "../../host/files/atomic-write";
import { acquireGuard, type UpdateGuard } from "../update-guard";
import { EXECUTABLE } from "./program-files";
import { HISTORY_INDEX, readHistory } from "./program-history3000";
import {
  declaredEdition,
  declareEdition,
  type Edition,
  IDENTITY_FILES,
  isOwnRelease,
  MAIN_MODULE,
  METADATA_FILE,
  verifyIdentity,
  withEdition,
} from "./program-identity";
import { pending } from "./program-transaction3000";

/**
 * Brings back the files by which an installation is known, so that the rest can be repaired or updated. The program
 * itself may also come from the one that is about to be installed.
 */
export async function restoreIdentity(
  target: string,
  incoming: string,
  heldGuard?: UpdateGuard,
): Promise<void> {
  if (!existsSync(join(target, HISTORY_INDEX)) || (isKnown(target) && !pending(target))) return;
  const history = await readHistory(target);
  const state = history?.entries.find(({ id }) => id === history.current);
  const { userDataPath } = openLocalData(target, { checkGuard: false });
  const guard = heldGuard ?? acquireGuard(userDataPath);
  try {
    const edition = remainingEdition(target);
    const restore = async (path: string, source: string) => {
      const content = withOwnEdition(path, readFileSync(join(source, path)), edition);
      mkdirSync(dirname(join(target, path)), { recursive: true });
      await atomicWrite(join(target, path), content);
    };
    if (state) for (const path of IDENTITY_FILES) await restore(path, state.payload);
    // Whoever takes a program away takes its copies as well.
    else if (!existsSync(join(target, EXECUTABLE))) await restore(EXECUTABLE, incoming);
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
