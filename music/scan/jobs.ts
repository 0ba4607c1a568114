/** The one scan that may run at a time. */
import { CodedError } from "../../shared/errors";
import type { MusicProgress, ScanStart } from "../../shared/music";
import type { Library, ScanJob } from "../library";

/** The answer while a file is on its way to the recycle bin, or may not go there. */
export function libraryBusy(): CodedError {
  return new CodedError("onedrive_file_busy", "Die Bibliothek wird gerade bearbeitet.");
}

/** Makes a scan the running one and lets it work by itself; `work` never fails. */
export function startJob(
  library: Library,
  id: string,
  progress: Pick<MusicProgress, "phase" | "scanId">,
  work: (job: ScanJob) => Promise<void>,
): void {
  let end = () => {};
  const ended = new Promise<void>((resolve) => {
    end = resolve;
  });
  const job = { id, controller: new AbortController(), preview100: progress.scanId !== undefined, ended };
  library.job = job;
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
  const pending = review.pendingReview100();
  if (!pending) return undefined;
  const { scanId } = pending;
  return { jobId: scanId, scanId, reviewPending: true, ...(job && { alreadyRunning: true }) };
}
