/** The running program's way to its saved states: one worker thread for each task. */
import { Worker } from "node:worker_threads";
import { workerFile } from "../../host/processes/worker-file";
import { CodedError } from "../../shared/errors";
import type { LaunchPlan } from "./launch-plan";
import type { PreparedSwitch, SwitchOptions } from "./prepare-switch";
import type { ProgramStates } from "./program-history3000";

interface Tasks {
  status: { given: { readonly target: string }; answer: ProgramStates };
  verify_launch: { given: { readonly plan: LaunchPlan }; answer: true };
  prepare: { given: SwitchOptions; answer: PreparedSwitch };
}

export type HistoryTask = { [Op in keyof Tasks]: { readonly op: Op } & Tasks[Op]["given"] }[keyof Tasks];

export function runHistoryWorker3000<Op extends keyof Tasks>(
  task: { readonly op: Op } & Tasks[Op]["given"],
): Promise<Tasks[Op]["answer"]> {
  return new Promise((answer, fail) => {
    const worker = new Worker(workerFile("program-history-worker3000"), { workerData: task });
    worker.once("message", ({ value, message, code }) => {
      if (message === undefined) answer(value);
      else fail(new CodedError(code, message));
    });
    worker.once("error", fail);
    worker.once("exit", (code) => {
      fail(new CodedError("history_failed", `Die Programmstandsprüfung wurde vorzeitig beendet (${code}).`));
    });
  });
}
