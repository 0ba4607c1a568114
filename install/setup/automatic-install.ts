/**
 * An update, or the way to a saved state, that the user started in the running program: waits until the program has
 * ended, does its work and opens the program again. The program hears of it through files only.
 */
import { randomBytes } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { atomicWrite } from "../../host/files/atomic-write";
import { plainPath1501 } from "../../host/files/plain-path";
import { isWholeNumber } from "../../shared/checks";
import { errorCode, errorMessage } from "../../shared/errors";
import { fileRow1501 } from "../file-proof";
import { PACKAGE_FOLDER } from "../package-paths";
import { acquireGuard, type UpdateGuard } from "../update-guard";
import { keepWorkFolder } from "../work-folder";
import { CLOSING_MS } from "./direct-install";
import { install, ownRelease, runningPaths, undoIfPossible, validateTarget } from "./installation";
import { type InstallOrder, type InstallStatus, ORDER_FORMAT } from "./launch-plan";
import { validatePackage } from "./package-check";
import { programFiles2100, sameContent } from "./program-files";
import { restoreInput } from "./program-history3000";
import { inspect, pending } from "./program-transaction3000";
import { restoreHistory3000 } from "./restore-state";
import { openProgram, showNotice } from "./start-program";

const PROGRAM_END_MS = 120_000;
const LOOK_MS = 100;

export async function automaticInstall(orderFile: string, sha256: string): Promise<void> {
  plainPath1501(orderFile);
  if ((await fileRow1501(orderFile)).sha256 !== sha256) {
    throw new Error("Die Updatekonfiguration hat sich verändert.");
  }
  const order: InstallOrder = JSON.parse(readFileSync(orderFile, "utf8"));
  const attempt = dirname(orderFile);
  const report = async (state: InstallStatus["state"], more: { version?: string; error?: string } = {}) => {
    const status: InstallStatus = { token: order.guardToken, pid: process.pid, state, ...more };
    const file = join(attempt, "status.json");
    await atomicWrite(file, JSON.stringify(status), {
      temporary: `${file}.${randomBytes(4).toString("hex")}`,
    });
  };
  /** Once the program has ended nobody reads the status, and it must not make a finished installation a failed one. */
  const reportLate: typeof report = (...status) =>
    report(...status).catch((error) => console.error(`DIZ status: ${errorMessage(error)}`));

  let guard: UpdateGuard | undefined;
  let before: Awaited<ReturnType<typeof programFiles2100>> | undefined;
  let isClosed = false;
  try {
    if (order.format !== ORDER_FORMAT || !isWholeNumber(order.pid, 1) || !order.guardToken) {
      throw new Error("Ungültiger Updateauftrag.");
    }
    const { target, base } = order;
    keepWorkFolder(order.stage);
    const isInterrupted = pending(target);
    await proveInAdvance(order, isInterrupted);
    guard = acquireGuard(order.userData, order.guardToken);
    await report("ready");
    if (!(await programEnds(order.pid, join(attempt, "cancel")))) return await reportLate("cancelled");
    isClosed = true;

    await lastProcessesEnd(target, base);
    await undoIfPossible(target, base, guard);
    before = await programFiles2100(target);
    await reportLate("installing");
    const { version } =
      order.action === "history"
        ? await restoreHistory3000(target, base, order.historyId ?? "", order.manifestSHA256, guard)
        : await install(base, target, order.manifestSHA256, { heldGuard: guard });
    guard.release();
    await reportLate("complete", { version });
    openProgram(target);
  } catch (error) {
    const message = errorMessage(error);
    await reportLate("failed", { error: message.slice(0, 3000) });
    if (isClosed) {
      const isUnchanged = await sameFiles(order.target, before);
      guard?.release();
      const outcome = isUnchanged
        ? "Die bisherigen Programmdateien wurden geprüft. Klangfach wird wieder gestartet."
        : "Alle verbliebenen Daten und Programmsicherungen bleiben erhalten.";
      showNotice(order.base, message.slice(0, 2200), outcome);
      if (isUnchanged) openProgram(order.target);
    }
    throw error;
  } finally {
    guard?.release();
  }
}

/** All that can be refused is refused while the program still runs. */
async function proveInAdvance(order: InstallOrder, isInterrupted: boolean): Promise<void> {
  const { action, base, historyId = "", manifestSHA256, target } = order;
  if (action === "history") {
    if (isInterrupted) await inspect(target);
    else await restoreInput(target, historyId, manifestSHA256);
    return;
  }
  const own = ownRelease();
  await validatePackage(base, manifestSHA256, own);
  if (!isInterrupted) await validateTarget(target, join(base, PACKAGE_FOLDER), own);
}

/** Answers false when the program thought better of it. */
async function programEnds(pid: number, cancelFile: string): Promise<boolean> {
  const deadline = performance.now() + PROGRAM_END_MS;
  while (performance.now() < deadline) {
    if (existsSync(cancelFile)) return false;
    try {
      process.kill(pid, 0);
    } catch (error) {
      if (errorCode(error) !== "ESRCH") throw error;
      return !existsSync(cancelFile);
    }
    await pause(LOOK_MS);
  }
  throw new Error("Klangfach hat sich für das Update nicht beendet.");
}

/** The shell's other processes run the same program, and end a little after the one that was waited for. */
async function lastProcessesEnd(target: string, base: string): Promise<void> {
  const deadline = performance.now() + CLOSING_MS;
  while ((await runningPaths(target, base)).length > 0 && performance.now() < deadline) await pause(LOOK_MS);
}

async function sameFiles(
  target: string,
  before: Awaited<ReturnType<typeof programFiles2100>> | undefined,
): Promise<boolean> {
  if (!before || before.size === 0) return false;
  try {
    const now = await programFiles2100(target);
    return (
      now.size === before.size &&
      [...before].every(([path, proof]) => sameContent(now.get(path) ?? null, proof))
    );
  } catch {
    return false;
  }
}
