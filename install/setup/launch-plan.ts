/**
 * The running program never replaces its own files. It writes an order into a folder of its own and starts the
 * installer of a proven program with it; the two then speak through files in that folder.
 */
import { mkdtempSync } from "node:fs";
import { join } from "node:path";
import { writeNewFile } from "../../host/files/atomic-write";
import { plainPath1501 } from "../../host/files/plain-path";
import { CodedError } from "../../shared/errors";
import { fileRow1501 } from "../file-proof";
import { INSTALLER } from "../package-contract";
import { PACKAGE_FOLDER } from "../package-paths";

export const ORDER_FORMAT = "DIZ-AUTO-INSTALL-2100";

export interface InstallOrder {
  readonly format: typeof ORDER_FORMAT;
  /** Only where a saved program state is put back; nothing stands for an update. */
  readonly action?: "history";
  readonly historyId?: string;
  /** The running program, whose end the installer waits for. */
  readonly pid: number;
  /** The program folder. */
  readonly target: string;
  /** The folder of the proven package, or of the copy of this program that puts a state back. */
  readonly base: string;
  readonly stage: string;
  /** The settings folder, where the installer takes the update guard. */
  readonly userData: string;
  readonly guardToken: string;
  /** Of the package's manifest, or of the saved state's. */
  readonly manifestSHA256: string;
}

/** What the installer says in `status.json`. */
export interface InstallStatus {
  readonly token: string;
  readonly pid: number;
  readonly state: "ready" | "cancelled" | "installing" | "complete" | "failed";
  readonly version?: string;
  readonly error?: string;
}

interface ProvenFile {
  readonly file: string;
  readonly sha256: string;
}

export interface LaunchPlan {
  readonly order: InstallOrder;
  /** The folder of this attempt, in which all its files lie. */
  readonly attempt: string;
  readonly config: ProvenFile;
  readonly installer: ProvenFile;
  readonly executable: ProvenFile;
  /** For the executable in script mode. */
  readonly arguments: readonly string[];
  readonly status: string;
  readonly cancel: string;
  readonly log: string;
}

export async function launchPlan1501(order: InstallOrder): Promise<LaunchPlan> {
  const attempt = mkdtempSync(join(order.stage, "attempt-"));
  const installer = plainPath1501(join(order.base, INSTALLER), order.base);
  const executable = plainPath1501(join(order.base, PACKAGE_FOLDER, "Klangfach.exe"), order.base);
  const config = join(attempt, "config.json");
  writeNewFile(config, `${JSON.stringify(order)}\n`);
  const prove = async (file: string) => ({ file, sha256: (await fileRow1501(file)).sha256 });
  const proven = await prove(config);
  return {
    order,
    attempt,
    config: proven,
    installer: await prove(installer),
    executable: await prove(executable),
    arguments: [installer, "--auto", config, proven.sha256],
    status: join(attempt, "status.json"),
    cancel: join(attempt, "cancel"),
    log: join(attempt, "installer.log"),
  };
}

/** To be asked directly before the start: nothing of the plan may have changed since it was made. */
export async function verifyLaunchPlan1501(plan: LaunchPlan): Promise<void> {
  for (const { file, sha256 } of [plan.installer, plan.config, plan.executable]) {
    const actual = await Promise.resolve()
      .then(() => fileRow1501(plainPath1501(file, plan.order.stage)))
      .catch(() => undefined);
    if (actual?.sha256 !== sha256) {
      throw new CodedError("update_local_changed", "Geprüfte Updatesteuerung wurde verändert");
    }
  }
}
