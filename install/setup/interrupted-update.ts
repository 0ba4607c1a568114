/** What the program does before anything else when an update of it was interrupted, as by a power cut. */
import { dataPaths } from "../../host/data/data-folder";
import { acquireGuard } from "../update-guard";
import { recover } from "./program-transaction3000";

export { pending } from "./program-transaction3000";

/**
 * Puts the program's files back as they were before. Fails while an installer is at work. The caller runs from files
 * of two versions and should make way for a new start.
 */
export async function undoInterruptedUpdate(programFolder: string): Promise<void> {
  const guard = acquireGuard(dataPaths(programFolder).userDataPath);
  try {
    await recover(programFolder);
  } finally {
    guard.release();
  }
}
