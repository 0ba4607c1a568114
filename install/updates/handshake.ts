/** Waits until an installer has proven its order and holds the update guard: only then may the program end. */
import { existsSync, lstatSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { writeNewFile } from "../../host/files/atomic-write";
import { plainPath1501 } from "../../host/files/plain-path";
import { isWholeNumber } from "../../shared/checks";
import type { InstallStatus, LaunchPlan } from "../setup/launch-plan";
import type { InstallerProcess } from "../setup/start-program";
import { UPDATE_GUARD_FILE } from "../update-guard";

const MOST_STATUS_BYTES = 16_384;
const LOOK_MS = 100;
const CANCEL_MS = 3000;

export function readStatus2100(plan: LaunchPlan): InstallStatus | undefined {
  if (!existsSync(plan.status)) return undefined;
  const file = plainPath1501(plan.status, plan.attempt);
  if (lstatSync(file).size > MOST_STATUS_BYTES) throw new Error("Status zu groß");
  const status: InstallStatus | null = JSON.parse(readFileSync(file, "utf8"));
  if (status?.token !== plan.order.guardToken || !isWholeNumber(status.pid, 1)) {
    throw new Error("Status gehört nicht zu diesem Update");
  }
  return status;
}

export async function waitInstaller2100(
  plan: LaunchPlan,
  installer: InstallerProcess,
  readyTimeoutMs: number,
): Promise<void> {
  try {
    const deadline = performance.now() + readyTimeoutMs;
    while (performance.now() < deadline) {
      // Asked before the status: what a process wrote last is there once it has ended.
      const end = installer.ended();
      const status = readStatus2100(plan);
      if (status?.state === "failed") {
        throw new Error(status.error || "Der Installationshelfer hat einen Fehler gemeldet.");
      }
      if (status?.state === "cancelled") throw new Error("Die Updatevorbereitung wurde abgebrochen.");
      if (status?.state === "ready") return requireGuard(plan, status, installer);
      if (end) {
        const details = readFileSync(plan.log, "utf8").slice(-2000).trim();
        throw new Error(
          `Der Installationshelfer wurde vorzeitig beendet (Code ${end.code}). ${details}`.trim(),
        );
      }
      await pause(LOOK_MS);
    }
    throw new Error("Der Installationshelfer hat nicht rechtzeitig geantwortet. Klangfach bleibt geöffnet.");
  } catch (error) {
    await cancel(plan, installer);
    throw error;
  }
}

function requireGuard({ order }: LaunchPlan, status: InstallStatus, installer: InstallerProcess): void {
  let guard: { format?: unknown; token?: unknown; pid?: unknown } | null;
  try {
    const file = plainPath1501(join(order.userData, UPDATE_GUARD_FILE), order.userData);
    guard = JSON.parse(readFileSync(file, "utf8"));
  } catch {
    guard = null;
  }
  const agrees =
    guard?.format === "DIZ-UPDATE-GUARD-1" &&
    guard.token === order.guardToken &&
    guard.pid === status.pid &&
    status.pid === installer.pid;
  if (!agrees) {
    throw new Error("Die Bereitschaft des Installationshelfers stimmt nicht mit der Updatesperre überein.");
  }
}

async function cancel(plan: LaunchPlan, installer: InstallerProcess): Promise<void> {
  try {
    writeNewFile(plan.cancel, "cancel\n");
  } catch {
    // The folder is gone, and the installer ends of itself.
  }
  const deadline = performance.now() + CANCEL_MS;
  while (!installer.ended() && performance.now() < deadline) await pause(LOOK_MS / 2);
  if (!installer.ended()) installer.kill();
}
