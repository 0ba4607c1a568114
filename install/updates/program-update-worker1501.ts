/** A thread that does one task with a program package, and then ends. */
import { parentPort, workerData } from "node:worker_threads";
import { errorCode, errorMessage } from "../../shared/errors";
import { type StagedPackage, stagePackage, verifyStaged1501 } from "./stage-package";
import type { StageAnswer, StageTask } from "./stage-tasks";

// The desktop shell would take a program's archive for a folder.
Object.assign(process, { noAsar: true });

async function work(task: StageTask): Promise<StagedPackage> {
  if ("stage" in task) return stagePackage(task.stage);
  await verifyStaged1501(task.verify);
  return task.verify;
}

const answer: StageAnswer = await work(workerData).then(
  (staged) => ({ staged }),
  (error) => ({ message: errorMessage(error), code: errorCode(error) }),
);
parentPort?.postMessage(answer);
