/** Looks through saved program states, which means reading hundreds of megabytes, beside the program's own work. */
import { parentPort, workerData } from "node:worker_threads";
import { errorCode, errorMessage } from "../../shared/errors";
import type { HistoryTask } from "./history-tasks";
import { verifyLaunchPlan1501 } from "./launch-plan";
import { prepareSwitch } from "./prepare-switch";
import { status } from "./program-history3000";

// The desktop shell would take a program's archive for a folder.
Object.assign(process, { noAsar: true });

async function work(task: HistoryTask): Promise<unknown> {
  switch (task.op) {
    case "status":
      return status(task.target);
    case "verify_launch":
      await verifyLaunchPlan1501(task.plan);
      return true;
    case "prepare":
      return prepareSwitch(task);
    default:
      throw new Error("Unbekannte Programmstandsprüfung.");
  }
}

work(workerData).then(
  (value) => parentPort?.postMessage({ value }),
  (error) =>
    parentPort?.postMessage({
      message: errorMessage(error),
      code: errorCode(error) ?? "history_failed",
    }),
);
