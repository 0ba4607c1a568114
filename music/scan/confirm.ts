/** Takes what a review found into the catalogue, and what is gone out of it. */
import type { Stats } from "node:fs";
import { sameStatus } from "../../audio/file-status";
import { workAhead } from "../../shared/async";
import { CodedError, errorCode } from "../../shared/errors";
import type { MusicAnswer } from "../../shared/music";
import { libraryClosed } from "../lanes";
import type { CataloguedLocation, Library } from "../library";
import { keyPath, pathKey } from "../paths";
import {
  countPending,
  countRemovals,
  type RemovalSource,
  type ScanFinding100,
  type ScanJournal,
  type StoredReview,
} from "./journal";
import { findMoved } from "./moved-recordings";
import { showReview } from "./preview";
import { takeUnread } from "./read-file";
import {
  listFolders,
  noteGone,
  type Removal,
  removeLocations100,
  sameReviewSource100,
  type VerifiedRemovals,
  verifyRemovals100,
} from "./removals";
import { endArrivals } from "./renamed-files";
import { folderSources } from "./source-walk";
import type { FolderSource } from "./walk";

/** How many files are looked at side by side: each takes several questions to its drive. */
const CHECKS_AT_ONCE = 16;

/** Which findings the user confirmed; all of them go with the planned removals. */
export type Selection = "all" | ReadonlySet<unknown>;

function sourceChanged(message: string): CodedError {
  return new CodedError("source_changed", message);
}

interface CheckedFile {
  readonly source: FolderSource;
  readonly stat: Stats;
}

/** Finds the file of a finding, which must be what the review saw. */
async function checkFile(
  library: Library,
  { relativePath, rootId, rootPath, stat }: ScanFinding100,
): Promise<CheckedFile> {
  const source = folderSources(library).find(({ id }) => id === rootId);
  if (!source || keyPath(source.path) !== keyPath(rootPath)) {
    throw sourceChanged("Musikquelle wurde geändert.");
  }
  const file = await library.files.safeFile(source, relativePath);
  if (!sameStatus(file.stat, stat)) throw sourceChanged("Datei wurde seit der Suche geändert.");
  return { source, stat: file.stat };
}

/** Adds the record of a finding. */
function takeFinding(
  library: Library,
  { scanId }: StoredReview,
  { metadata, relativePath, rootId, rootPath, stat }: ScanFinding100,
  file: CheckedFile,
): CataloguedLocation {
  const { records, sources } = library;
  if (library.closed) throw libraryClosed();
  sources.requireEnabled3000(rootId);
  if (keyPath(sources.rootOf(rootId) ?? "") !== keyPath(rootPath)) {
    throw sourceChanged("Musikquelle wurde geändert.");
  }
  const locationText = `review100-location|${scanId}|${pathKey(rootId, relativePath)}`;
  const entry = records.addFile(rootId, relativePath, locationText);
  if (metadata) records.applyMetadata(entry.record, entry.location, metadata, file.stat);
  else takeUnread(library, entry, file.source, stat);
  return entry;
}

async function takeFindings(library: Library, review: StoredReview, selection: Selection) {
  const files = await library.catalogue.bySource();
  const resolved: ScanFinding100[] = [];
  let accepted = 0;
  let skipped = 0;
  const { progress } = library;
  const chosen = review.findings.filter(({ id }) => selection === "all" || selection.has(id));
  const checks = workAhead(chosen, CHECKS_AT_ONCE, (finding) => checkFile(library, finding));
  let taken = 0;
  for await (const { item: finding, result } of checks) {
    if (library.closed) break;
    if (progress.scanId === review.scanId) Object.assign(progress, { done: ++taken, total: chosen.length });
    const key = pathKey(finding.rootId, finding.relativePath);
    if (finding.state !== "pending") {
      skipped++;
    } else if (files.has(key)) {
      // An earlier confirmation took it, but its end was never written down.
      resolved.push(finding);
      skipped++;
    } else {
      try {
        files.set(key, takeFinding(library, review, finding, await result));
        resolved.push(finding);
        accepted++;
      } catch (error) {
        finding.lastError = errorCode(error) ?? "confirmation_failed";
        skipped++;
      }
    }
  }
  return { resolved, accepted, skipped };
}

export async function confirmReview(
  library: Library,
  journal: ScanJournal,
  review: StoredReview,
  selection: Selection,
  signal: AbortSignal | undefined,
): Promise<MusicAnswer<"confirmScanFindings">> {
  const planned = selection === "all" ? (review.removals ?? []) : [];
  const folders = planned.length > 0 ? await listFolders(library) : [];
  const verified = new Map<RemovalSource, VerifiedRemovals>();
  for (const removals of planned) {
    const result = await verifyRemovals100(removals, folders);
    if (result) verified.set(removals, result);
  }
  const listGone = () => [...verified.values()].flatMap(({ gone }) => gone);
  const { accepted, resolved, skipped } = await takeFindings(library, review, selection);
  if (library.closed) throw libraryClosed();
  const gone = listGone();
  if (resolved.length > 0 || gone.length > 0) await noteGone(library, gone);
  if (resolved.length > 0) await library.extensions.mergeCloudMirrors3000(signal);
  const moved = await findMoved(library, review, folders, gone);
  if (selection === "all") await endArrivals(library, review.offlineRoots);
  if (library.closed) throw libraryClosed();

  /** While this runs, nobody can rate a title or change a list. So all that waits for drives comes before. */
  async function finish(): Promise<MusicAnswer<"confirmScanFindings">> {
    for (const removals of planned) if (!sameReviewSource100(library, removals)) verified.delete(removals);
    const missing = listGone();
    const leaving = missing.filter(({ locationId }) => !moved.has(locationId));
    const removal = await removeLocations100(library, leaving);
    const isChanged = resolved.length > 0 || gone.length > 0;
    if (isChanged) await saveOrUndo(library, removal);

    for (const finding of resolved) Object.assign(finding, { state: "accepted", lastError: undefined });
    if (selection === "all" && review.removals) {
      review.removals = planned
        .map((removals) => ({ ...removals, paths: verified.get(removals)?.unclear ?? removals.paths }))
        .filter(({ paths }) => paths.length > 0);
      const deferred = review.removals.map(({ rootId }) => rootId);
      review.offlineRoots = [...new Set([...review.offlineRoots, ...deferred])];
    }
    const remaining = countPending(review);
    const remainingRemovals = countRemovals(review);
    if (remaining === 0 && remainingRemovals === 0) review.phase = "accepted";
    // Nobody asks for the findings of a finished review after a restart.
    await journal.write(review.phase === "accepted" ? { ...review, findings: [] } : review);
    const { listSync } = library.extensions;
    if (isChanged && listSync.folder) await listSync.reapply();
    showReview(library, review);
    const hasRemovals = removal.count > 0 || remainingRemovals > 0;
    return {
      accepted,
      skipped,
      remaining,
      scanId: review.scanId,
      ...(hasRemovals && { removed: removal.count, remainingRemovals }),
      ...(missing.length > leaving.length && { kept: missing.length - leaving.length }),
    };
  }
  return library.listTasks.run(finish);
}

/** Files leave the catalogue only together with their entries in its file. */
async function saveOrUndo({ catalogue }: Library, removal: Removal): Promise<void> {
  catalogue.touchTogether();
  try {
    await catalogue.save();
  } catch (error) {
    removal.undo();
    catalogue.touchTogether();
    throw error;
  }
}
