/**
 * Prepares the way to a saved state. This program's own installer goes it, from a copy outside of the folder that it
 * replaces.
 */
import { randomUUID } from "node:crypto";
import { constants, copyFileSync, mkdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileRow1501 } from "../file-proof";
import { PACKAGE_FOLDER } from "../package-paths";
import { createWorkFolder, removeFolder } from "../work-folder";
import { type LaunchPlan, launchPlan1501, ORDER_FORMAT, verifyLaunchPlan1501 } from "./launch-plan";
import { sameContent, sourceFiles } from "./program-files";
import { restoreInput } from "./program-history3000";
import { historyError } from "./program-identity";

export interface SwitchOptions {
  readonly target: string;
  readonly id: string;
  readonly manifestSHA256: string;
  /** Where the copy goes. */
  readonly stageParent: string;
  readonly userData: string;
  /** The running program. */
  readonly pid: number;
}

export interface PreparedSwitch {
  readonly plan: LaunchPlan;
  readonly version: string;
}

export async function prepareSwitch(options: SwitchOptions): Promise<PreparedSwitch> {
  const { target, id, manifestSHA256, stageParent, userData, pid } = options;
  const { meta } = await restoreInput(target, id, manifestSHA256);
  const stage = createWorkFolder(stageParent, "diz-history-");
  try {
    const base = join(stage, "bootstrap");
    for (const path of sourceFiles(target)) {
      const [source, copy] = [join(target, path), join(base, PACKAGE_FOLDER, path)];
      const before = await fileRow1501(source);
      mkdirSync(dirname(copy), { recursive: true });
      copyFileSync(source, copy, constants.COPYFILE_EXCL);
      const proofs = [await fileRow1501(copy), await fileRow1501(source)];
      if (!proofs.every((proof) => sameContent(proof, before))) {
        throw historyError("Der Programmstandwechsel konnte nicht sicher vorbereitet werden.");
      }
    }
    const plan = await launchPlan1501({
      format: ORDER_FORMAT,
      action: "history",
      historyId: id,
      pid,
      target,
      base,
      stage,
      userData,
      guardToken: randomUUID(),
      manifestSHA256,
    });
    await verifyLaunchPlan1501(plan);
    return { plan, version: meta.version };
  } catch (error) {
    removeFolder(stage);
    throw error;
  }
}
