/** Goes to a saved program state. Neither data nor settings are ever taken from one. */
import { constants, copyFileSync, mkdirSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { openLocalData } from "../../host/data/data-folder";
import { PACKAGE_FOLDER } from "../package-paths";
import type { UpdateGuard } from "../update-guard";
import { createWorkFolder, removeFolder } from "../work-folder";
import { type InstallResult, installDirect } from "./direct-install";
import { legacyPaths, recoverPending3000, runningPaths, validateTarget } from "./installation";
import { restoreInput } from "./program-history3000";
import { verifyIdentity } from "./program-identity";
import { holds } from "./saved-state";

export async function restoreHistory3000(
  folder: string,
  base: string,
  id: string,
  manifestSHA256: string,
  heldGuard?: UpdateGuard,
): Promise<InstallResult> {
  const target = resolve(folder);
  await recoverPending3000(target, base, heldGuard);
  openLocalData(target, { checkGuard: false });
  const input = await restoreInput(target, id, manifestSHA256);
  const work = createWorkFolder(dirname(target), ".diz-history-");
  try {
    const payload = join(work, "Klangfach");
    for (const [name, proof] of Object.entries(input.meta.files)) {
      const path = name.slice(PACKAGE_FOLDER.length);
      const copy = join(payload, path);
      mkdirSync(dirname(copy), { recursive: true });
      copyFileSync(join(input.payload, path), copy, constants.COPYFILE_EXCL);
      if (!(await holds(payload, path, proof))) {
        throw new Error("Die ausgewählte Programmstandsicherung wurde verändert.");
      }
    }
    return await installDirect(
      { ...input, payload },
      target,
      {
        ...legacyPaths({}, target, verifyIdentity(target)),
        historyRestore: true,
        ...(heldGuard && { heldGuard }),
      },
      {
        validateTarget: (path) => validateTarget(path, payload, input.meta),
        runningPaths: (path) => runningPaths(path, base),
      },
    );
  } finally {
    removeFolder(work);
  }
}
