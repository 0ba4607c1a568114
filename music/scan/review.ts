/** Scans that only look, and take in what they found when the user says so. */
import { randomUUID } from "node:crypto";
import { CodedError } from "../../shared/errors";
import type { ScanFindingRow, ScanReviewSummary100, ScanStart } from "../../shared/music";
import { formatOf } from "../formats";
import { libraryClosed, requestSignal1970 } from "../lanes";
import type { Library, MusicFields, MusicHandlers } from "../library";
import { joinPath } from "../paths";
import { positive } from "../values";
import { confirmReview, type Selection } from "./confirm";
import { fileTitle } from "./file-records";
import { libraryBusy, pendingReviewAnswer, startJob, stoppedJobEnded } from "./jobs";
import {
  countPending,
  countRemovals,
  createScanJournal,
  type ScanFinding100,
  type StoredReview,
} from "./journal";
import { failReview, runPreview100, showReview } from "./preview";
import { type Removal, type RemovedLocation, removeLocations100 } from "./removals";

export interface ScanReview {
  readonly actions: MusicHandlers<"scanFindings" | "confirmScanFindings" | "discardScanFindings">;
  startPreview100(): Promise<ScanStart>;
  restoreScanReview100(): Promise<void>;
  /** The review while it waits for the user's word. */
  pendingReview(): ScanReviewSummary100 | undefined;
  /** Takes files out of the catalogue that are gone; call `touchTogether` after it. */
  removeLocations100(entries: readonly RemovedLocation[]): Promise<Removal>;
}

const LONGEST_PAGE = 300;
const USUAL_PAGE = 100;

/**
 * The other phases, also failed, cancelled and interrupted, count as waiting and hold back new
 * scans until the user decides.
 */
function isFinished({ phase }: StoredReview): boolean {
  return phase === "accepted" || phase === "discarded";
}

/**
 * Cuts towards zero, so 12.7 becomes 12 and -3.5 becomes -3. Text, NaN and infinity give the
 * fallback.
 */
function wholeNumber(value: unknown, fallback: number): number {
  return typeof value === "number" && Number.isFinite(value) ? Math.trunc(value) : fallback;
}

/**
 * An empty title is replaced by one made from the file name, while a missing artist stays empty.
 */
function findingRow(finding: ScanFinding100): ScanFindingRow {
  const { id, lastError, metadata, relativePath, rootId, rootPath } = finding;
  return {
    id,
    title: metadata?.title || fileTitle(relativePath),
    artist: metadata?.artist ?? "",
    relativePath,
    path: joinPath(rootPath, relativePath),
    rootId,
    format: metadata?.format ?? formatOf(relativePath) ?? "",
    bitrate: positive(metadata?.bitrate),
    ...(lastError && { lastError }),
  };
}

export function createScanReview(library: Library): ScanReview {
  const journal = createScanJournal(library.options);
  // The one review that this library knows. Whatever starts, confirms or discards it goes through
  // `library.reviewTasks`; the preview job works on the same object.
  let current: StoredReview | undefined;

  const isPreviewRunning = () => library.job?.preview100 === true;

  // The number of removals is left out if the review has no such list; an empty list gives 0.
  function summaryOf(review: StoredReview): ScanReviewSummary100 {
    return {
      scanId: review.scanId,
      phase: review.phase,
      total: countPending(review),
      running: isPreviewRunning(),
      ...(review.removals && { removalCount: countRemovals(review) }),
    };
  }

  // Finished reviews are found as well, until a new one replaces them. Callers have to look at the
  // phase themselves.
  function findReview({ scanId }: MusicFields): StoredReview {
    if (!current || current.scanId !== scanId) {
      throw new CodedError("scan_not_found", "Diese Suche ist nicht mehr verfügbar.");
    }
    return current;
  }

  function requireOpen(): void {
    if (library.closed) throw libraryClosed();
  }

  function requireNoJob(): void {
    if (library.extensions.isTrashing) throw libraryBusy();
    if (library.job) throw new CodedError("scan_busy", "Eine Bibliothekssuche läuft bereits.");
  }

  async function startPreview(): Promise<ScanStart> {
    requireOpen();
    const pending = pendingReviewAnswer(library);
    if (pending) return pending;
    await stoppedJobEnded(library);
    requireNoJob();
    await library.extensions.cloudListed();
    // Both checks are repeated because the library may have closed, or another job begun, during
    // the waits above.
    requireOpen();
    requireNoJob();
    const scanId = randomUUID();
    const review: StoredReview = {
      schema: 100,
      scanId,
      phase: "scanning",
      findings: [],
      removals: [],
      errors: 0,
      offlineRoots: [],
    };
    // Set before the first write, so that a review which can't be stored is still shown as failed
    // instead of vanishing.
    current = review;
    try {
      await journal.write(review);
    } catch (error) {
      failReview(review, error, "review_save_failed");
      throw error;
    }
    // If the library closed during the write, no job starts. The stored phase is still `scanning`,
    // which the next start turns into `interrupted`.
    requireOpen();
    // The search goes on in its job after this function has returned. Its id is that of the review
    // too.
    startJob(library, scanId, { phase: "scan", scanId }, (job) =>
      runPreview100(library, journal, review, job),
    );
    return { jobId: scanId, scanId };
  }

  async function discard(fields: MusicFields) {
    const review = findReview(fields);
    if (library.job && isPreviewRunning()) {
      library.job.controller.abort();
      // The preview works on this same review, so it has to be over before the lists are emptied,
      // or it could still add to them.
      await library.job.ended;
    }
    // Counted before the findings are thrown away; afterwards it would be 0.
    const discarded = countPending(review);
    Object.assign(review, { phase: "discarded", findings: [], removals: [] });
    await journal.write(review);
    showReview(library, review);
    return { scanId: review.scanId, discarded };
  }

  async function confirm(fields: MusicFields, signal: AbortSignal | undefined) {
    const review = findReview(fields);
    if (isPreviewRunning()) throw new CodedError("scan_running", "Bitte das Ende der Suche abwarten.");
    if (review.phase === "discarded") {
      throw new CodedError("scan_discarded", "Diese Suche wurde verworfen.");
    }
    // The selection is checked last, so a running or discarded review is reported before a missing
    // choice.
    return confirmReview(library, journal, review, selectionOf(fields), signal);
  }

  return {
    actions: {
      async scanFindings(fields) {
        const review = findReview(fields);
        const offset = Math.max(0, wholeNumber(fields.offset, 0));
        // A limit of 1000 becomes 300, one of 0 becomes 1, and without a number it is 100.
        const limit = Math.max(1, Math.min(LONGEST_PAGE, wholeNumber(fields.limit, USUAL_PAGE)));
        // The offset counts pending findings only, so pages move up as findings are accepted: with
        // 150 pending, offset 100 gives 50 rows, but none after 100 of them were taken in.
        const pending = review.findings.filter(({ state }) => state === "pending");
        return {
          ...summaryOf(review),
          records: pending.slice(offset, offset + limit).map(findingRow),
          errors: review.errors,
          folderErrors: Number(review.folderErrors) || 0,
          offlineRoots: review.offlineRoots,
          ...(review.error && { error: review.error }),
        };
      },
      async confirmScanFindings(fields) {
        // Fetched while the request is being handled, before the work is passed to `reviewTasks`,
        // and handed on as an argument.
        const signal = requestSignal1970();
        return library.reviewTasks.run(() => confirm(fields, signal));
      },
      discardScanFindings: async (fields) => library.reviewTasks.run(() => discard(fields)),
    },

    async startPreview100() {
      await library.ready;
      return library.reviewTasks.run(startPreview);
    },

    async restoreScanReview100() {
      current = await journal.read();
      // No job outlives the program, so a review stored as `scanning` was cut off. It isn't
      // finished and waits for the user like any other.
      if (current?.phase === "scanning") current.phase = "interrupted";
      // Nobody asks for the findings of a finished review any more.
      if (current && isFinished(current)) current.findings = [];
    },

    pendingReview: () => (current && !isFinished(current) ? summaryOf(current) : undefined),
    removeLocations100: (entries) => removeLocations100(library, entries),
  };
}

/**
 * `all` wins over `ids`. A list with anything but strings is refused, as is a request with
 * neither, so that a forgotten choice never means everything. An empty list is a valid choice of
 * nothing, and repeated ids count once.
 */
function selectionOf({ all, ids }: MusicFields): Selection {
  if (all === true) return "all";
  if (Array.isArray(ids) && ids.every((id) => typeof id === "string")) return new Set(ids);
  throw new CodedError("invalid_selection", "Fundauswahl fehlt.");
}
