/** Packages have hundreds of megabytes: a thread of its own looks through them while music plays. */
import { once } from "node:events";
import { Worker } from "node:worker_threads";
import { workerFile } from "../../host/processes/worker-file";
import { CodedError } from "../../shared/errors";
import type { StagedPackage, StageRequest } from "./stage-package";

export type StageTask = { readonly stage: StageRequest } | { readonly verify: StagedPackage };
export type StageAnswer =
  { readonly staged: StagedPackage } | { readonly message: string; readonly code: string | undefined };

async function run(task: StageTask): Promise<StagedPackage> {
  const worker = new Worker(workerFile("program-update-worker1501"), {
    workerData: task,
    // Handed over, not copied.
    transferList: "stage" in task ? [task.stage.bytes.buffer] : [],
  });
  const [answer] = (await once(worker, "message")) as [StageAnswer];
  if ("staged" in answer) return answer.staged;
  throw answer.code ? new CodedError(answer.code, answer.message) : new Error(answer.message);
}

export const stageInThread = (stage: StageRequest) => run({ stage });
export const verifyInThread = (verify: StagedPackage) => run({ verify });
