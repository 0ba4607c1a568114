/** Keeps the catalogue in line with the files in the music folders. */
import { randomUUID } from "node:crypto";
import type { ScanStart } from "../../shared/music";
import { libraryClosed } from "../lanes";
import type { Library } from "../library";
import { libraryBusy, pendingReviewAnswer, startJob, stoppedJobEnded } from "./jobs";
import { createRunScan } from "./run-scan";

export interface Scan {
  /** Starts a scan unless one runs or found files still wait for the user's word; a deep one reads every file anew. */
  startScan(deep: boolean): Promise<ScanStart>;
}

export function createScan(library: Library): Scan {
  const runScan = createRunScan(library);
  return {
    async startScan(deep) {
      await library.ready;
      await stoppedJobEnded(library);
      if (library.closed) throw libraryClosed();
      if (library.extensions.isTrashing) throw libraryBusy();
      const review = pendingReviewAnswer(library);
      if (review) return review;
      if (library.job) return { jobId: library.job.id, alreadyRunning: true };
      const jobId = randomUUID();
      startJob(library, jobId, { phase: deep ? "deep-scan" : "scan" }, (job) => runScan(job, deep));
      return { jobId };
    },
  };
}
