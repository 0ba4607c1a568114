/** Looks for new and vanished files without changing the catalogue. */
import { errorCode } from "../../shared/errors";
import type { Library, ScanJob } from "../library";
import { keyPath } from "../paths";
import type { ReadSong } from "../reading/songs";
import { idFor } from "../values";
import type { RemovalSource, ScanJournal, StoredReview } from "./journal";
import { findKnownFiles } from "./known-files";
import { requireRead } from "./read-file";
import { type SeenFiles, visitGone, walkSources } from "./source-walk";
import type { FolderSource, FoundFile } from "./walk";

const WRITE_MS = 20_000;

/** Notes a failure of the review itself, which then still waits for the user's word. */
export function failReview(review: StoredReview, error: unknown, fallback: string): void {
  review.phase = "failed";
  review.error = errorCode(error) ?? fallback;
  review.errors++;
}

/** Tells the page how far the review is, unless a later task shows its own progress. */
export function showReview(library: Library, { errors, phase, scanId }: StoredReview): void {
  const { progress } = library;
  if (progress.scanId !== scanId || phase === "scanning") return;
  Object.assign(progress, { phase, errors });
  library.publish();
}

/**
 * The files of a folder that are gone and would leave the catalogue. A folder without any music proves nothing: all of
 * it may have moved to another disk, which the library doesn't know yet, or wait on a drive that isn't plugged in.
 */
async function planRemovals100(
  library: Library,
  review: StoredReview,
  source: FolderSource,
  seen: SeenFiles,
): Promise<void> {
  if (seen.keys.size === 0) return;
  const { id: rootId, path: rootPath } = source;
  const paths: RemovalSource["paths"] = [];
  await visitGone(library, source, seen, ({ checkedRoot, id, relativePath }) => {
    if (!checkedRoot || checkedRoot === keyPath(rootPath)) paths.push({ locationId: id, relativePath });
  });
  if (paths.length > 0) review.removals?.push({ rootId, rootPath, paths });
}

export async function runPreview100(
  library: Library,
  journal: ScanJournal,
  review: StoredReview,
  job: ScanJob,
): Promise<void> {
  const { signal } = job.controller;
  const { progress } = library;
  let lastWrite = performance.now();

  function fail(error: unknown, fallback: string): void {
    review.errors = progress.errors;
    failReview(review, error, fallback);
    progress.errors = review.errors;
  }

  async function write(): Promise<void> {
    review.errors = progress.errors;
    review.folderErrors = progress.folderErrors;
    review.offlineRoots = progress.offlineRoots ?? [];
    await journal.write(review);
    lastWrite = performance.now();
  }

  function addFinding(
    { key, relativePath, source }: FoundFile,
    { metadata, status }: Omit<ReadSong, "metadata"> & Partial<ReadSong>,
  ): void {
    review.findings.push({
      id: idFor(`review100|${review.scanId}|${key}`),
      rootId: source.id,
      rootPath: source.path,
      relativePath,
      ...(metadata && { metadata }),
      stat: status,
      state: "pending",
    });
  }

  async function run(): Promise<void> {
    await library.sources.refreshVolumes(true);
    const known = await findKnownFiles(library);
    const found = new Set<string>();
    await walkSources(library, job, {
      withStatus: false,
      isWanted({ key }) {
        if (known.has(key) || found.has(key)) return false;
        found.add(key);
        return true;
      },
      takeFile: async (file, reading) => addFinding(file, requireRead(await reading)),
      takeAway: (file) => file.status && addFinding(file, { status: file.status }),
      async meanwhile() {
        if (performance.now() - lastWrite > WRITE_MS) await write();
      },
      endSource: (source, seen) => planRemovals100(library, review, source, seen),
    });
    review.phase = signal.aborted ? "cancelled" : "review";
  }

  await run().catch((error) => fail(error, "scan_failed"));
  await write().catch((error) => fail(error, "review_save_failed"));
  progress.running = false;
  library.job = undefined;
  showReview(library, review);
}
