/** The one scan that may run at a time. */
import { randomUUID } from "node:crypto";
import { CodedError } from "../../shared/errors";
import type { MusicProgress, ScanStart } from "../../shared/music";
import { libraryClosed } from "../lanes";
import type { Library, ScanJob } from "../library";

/** The answer while a file is on its way to the recycle bin, or may not go there. */
export function libraryBusy(): CodedError {
  return new CodedError("onedrive_file_busy", "Die Bibliothek wird gerade bearbeitet.");
}

/** Makes a task the running one, which ends with whatever ends a scan. */
function takeJob(library: Library, id: string, preview100: boolean) {
  let end = () => {};
  const ended = new Promise<void>((resolve) => {
    end = () => {
      resolve();
      library.schedule.noteRest();
    };
  });
  const job: ScanJob = { id, controller: new AbortController(), preview100, ended };
  library.job = job;
  return { job, end };
}

/** Does work beside which no scan may run. */
export async function runJob<Value>(
  library: Library,
  work: (signal: AbortSignal) => Promise<Value>,
): Promise<Value> {
  if (library.closed) throw libraryClosed();
  const { end, job } = takeJob(library, randomUUID(), false);
  try {
    return await work(job.controller.signal);
  } finally {
    library.job = undefined;
    end();
  }
}

/** A scan that was told to stop, perhaps because the folders changed, is nothing that the next one need fear. */
export async function stoppedJobEnded({ job }: Library): Promise<void> {
  if (job?.controller.signal.aborted) await job.ended;
}

/** Makes a scan the running one and lets it work by itself; `work` never fails. */
export function startJob(
  library: Library,
  id: string,
  progress: Pick<MusicProgress, "phase" | "scanId">,
  work: (job: ScanJob) => Promise<void>,
): void {
  const { end, job } = takeJob(library, id, progress.scanId !== undefined);
  library.progress = {
    running: true,
    done: 0,
    total: 0,
    errors: 0,
    offlineRoots: [],
    jobId: id,
    ...progress,
  };
  library.publish();
  work(job).finally(end);
}

/** The answer while found files wait for the user's word; nothing when none do. */
export function pendingReviewAnswer({ job, review }: Library): ScanStart | undefined {
  const pending = review.pendingReview();
  if (!pending) return undefined;
  const { scanId } = pending;
  return { jobId: scanId, scanId, reviewPending: true, ...(job && { alreadyRunning: true }) };
}
