/** An installation without its program, as virus scanners leave it, would be taken for somebody else's folder. */
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { openLocalData } from "../../host/data/data-folder";
import { atomicWrite } from "../../host/files/atomic-write";
import { acquireGuard, type UpdateGuard } from "../update-guard";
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

/** Brings back the files by which an installation is known, so that the rest can be repaired or updated. */
export async function restoreIdentity(target: string, heldGuard?: UpdateGuard): Promise<void> {
  if (!existsSync(join(target, HISTORY_INDEX)) || isKnown(target)) return;
  const history = await readHistory(target);
  const state = history?.entries.find(({ id }) => id === history.current);
  if (!state) return;
  const { userDataPath } = openLocalData(target, { checkGuard: false });
  const guard = heldGuard ?? acquireGuard(userDataPath);
  try {
    const edition = remainingEdition(target);
    for (const path of IDENTITY_FILES) {
      const saved = readFileSync(join(state.payload, path));
      mkdirSync(dirname(join(target, path)), { recursive: true });
      await atomicWrite(join(target, path), withOwnEdition(path, saved, edition));
    }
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
