/** The searches that run, each of which can be cancelled while it gives other work its turn. */
import { randomUUID } from "node:crypto";
import { isRequestId } from "../../shared/bridge";
import { CodedError } from "../../shared/errors";
import { checkRequest1970 } from "../lanes";
import type { Library } from "../library";
import { dropOldest, sleepTurn } from "../values";

export interface QueryJob {
  /** Fails when nobody waits for the search any more. */
  check(): void;
  /** Checks, and lets other work run if the search worked long enough since the last time. */
  turn(force?: boolean): Promise<void>;
}

interface QueryJobs {
  run<Result>(queryId: unknown, work: (job: QueryJob) => Promise<Result>): Promise<Result>;
  cancel(queryId: unknown): { cancelled: boolean };
  cancelAll(): void;
}

const SLICE_MS = 8;
const MOST_JOBS = 128;
const MOST_EARLY_CANCELS = 512;

export function createQueryJobs(library: Library): QueryJobs {
  const jobs = new Map<string, AbortController>();
  const earlyCancels = new Set<string>();

  /** A newer search takes the place of an older one with the same id. */
  function register(id: string): AbortController {
    jobs.get(id)?.abort();
    const controller = new AbortController();
    jobs.set(id, controller);
    if (earlyCancels.delete(id)) controller.abort();
    const [oldest] = jobs.values();
    if (jobs.size > MOST_JOBS && oldest !== controller) oldest?.abort();
    return controller;
  }

  function createJob(signal: AbortSignal): QueryJob {
    let lastTurn = performance.now();

    function check(): void {
      checkRequest1970();
      if (library.closed || signal.aborted) throw new CodedError("query_cancelled", "Music query cancelled");
    }

    return {
      check,
      async turn(force = false) {
        check();
        if (!force && performance.now() - lastTurn < SLICE_MS) return;
        await sleepTurn();
        lastTurn = performance.now();
        check();
      },
    };
  }

  return {
    async run(queryId, work) {
      const id = isRequestId(queryId) ? queryId : `internal-${randomUUID()}`;
      const controller = register(id);
      try {
        return await work(createJob(controller.signal));
      } finally {
        if (jobs.get(id) === controller) jobs.delete(id);
      }
    },

    cancel(queryId) {
      if (!isRequestId(queryId)) return { cancelled: false };
      const job = jobs.get(queryId);
      if (job) {
        job.abort();
        return { cancelled: true };
      }
      earlyCancels.add(queryId);
      dropOldest(earlyCancels, MOST_EARLY_CANCELS);
      return { cancelled: false };
    },

    cancelAll() {
      for (const job of jobs.values()) job.abort();
    },
  };
}
