/** What the program does before anything else when an update of it was interrupted, as by a power cut. */
import { join } from "node:path";
import { dataPaths } from "../../host/data/data-folder";
import { acquireGuard, type UpdateGuard } from "../update-guard";
import { HISTORY_FOLDER } from "./program-files";
import { readPending } from "./program-transaction3000";
import { recover } from "./recover";

/**
 * Puts the program's files back as they were before. Fails while an installer is at work. The caller runs from files
 * of two versions and should make way for a new start.
 */
export async function undoInterruptedUpdate(programFolder: string, heldGuard?: UpdateGuard): Promise<void> {
  const { manifest } = await readPending(programFolder);
  // Data of an earlier layout may be on their way just now.
  const guarded =
    manifest.earlierData === undefined
      ? dataPaths(programFolder).userDataPath
      : join(programFolder, HISTORY_FOLDER);
  const guard = heldGuard ?? acquireGuard(guarded);
  try {
    await recover(programFolder);
  } finally {
    if (!heldGuard) guard.release();
  }
}
