import { errorCode } from "../../shared/errors";
import type { MusicLocation1500 } from "../../shared/music";
import { RECORDS_PER_TURN } from "../catalogue/catalogue";
import type { CataloguedLocation, Library, ScanJob } from "../library";
import { keyPath, pathKey } from "../paths";
import { positive, sleepTurn } from "../values";
import { readFile } from "./read-file";
import type { FileStatus } from "./scan";
import { type FolderSource, type FoundFile, isRootUnavailable, walkSources } from "./source-walk";

interface ScanWork {
  readonly deep: boolean;
  readonly signal: AbortSignal;
  /** The known files by source and path. */
  readonly files: Map<string, CataloguedLocation>;
}

const SAVE_MS = 20_000;
/** Failures after which a file counts as gone. */
const MISSING_CODES: readonly unknown[] = ["ENOENT", "EACCES", "EPERM", "io_timeout"];

/** Gives the function that does the work of a scan. */
export function createRunScan(library: Library): (job: ScanJob, deep: boolean) => Promise<void> {
  const { catalogue, extensions } = library;
  let lastSave = Number.NEGATIVE_INFINITY;

  /** Changes a location; the same values again are no change. */
  function mark(location: MusicLocation1500, fields: Partial<MusicLocation1500>): void {
    const isSame = Object.entries(fields).every(
      ([name, value]) => location[name as keyof MusicLocation1500] === value,
    );
    if (isSame) return;
    Object.assign(location, fields);
    catalogue.touch();
  }

  async function takeFile({ deep, files, signal }: ScanWork, found: FoundFile): Promise<void> {
    const { key, relativePath, source } = found;
    let entry = files.get(key);
    try {
      const file = await library.files.safeFile(source, relativePath);
      entry ??= library.scan.addFile(source.id, relativePath);
      files.set(key, entry);
      if (!deep && isUnchanged(entry.location, file.stat)) {
        mark(entry.location, { available: true, checkedRoot: keyPath(source.path) });
        return;
      }
      const { metadata, status } = await readFile(library, source, file, signal);
      const owner = library.scan.recordForMetadata(entry.record, entry.location, metadata);
      library.scan.applyMetadata(owner.record, owner.location, metadata, status);
      files.set(key, owner);
    } catch (error) {
      if (entry && !signal.aborted && !isRootUnavailable(error)) {
        const lastError = errorCode(error) ?? "metadata_failed";
        const isMissing = MISSING_CODES.includes(lastError);
        mark(entry.location, { lastError, ...(isMissing && { available: false }) });
      }
      throw error;
    }
  }

  async function saveAtTimes(): Promise<void> {
    if (performance.now() - lastSave <= SAVE_MS) return;
    lastSave = performance.now();
    await catalogue.save();
  }

  async function markMissing(source: FolderSource, seen: ReadonlySet<string>): Promise<void> {
    let count = 0;
    for (const { location } of catalogue.locations.values()) {
      const { relativePath, rootId, superseded } = location;
      if (rootId === source.id && !superseded && !seen.has(pathKey(rootId, relativePath))) {
        mark(location, { available: false });
      }
      count++;
      if (count % RECORDS_PER_TURN === 0) await sleepTurn();
    }
  }

  async function run(job: ScanJob, deep: boolean): Promise<void> {
    const { signal } = job.controller;
    await library.sources.refreshVolumes(true);
    const work = { deep, signal, files: catalogue.bySource() };
    await walkSources(library, job, {
      takeFile: (found) => takeFile(work, found),
      afterFile: saveAtTimes,
      endSource: async (source, seen, isComplete) => {
        if (isComplete && library.sources.isPermitted(source.id)) await markMissing(source, seen);
      },
    });
    await library.merging.mergeVerified();
    await extensions.mergeCloudMirrors3000(signal);
    if (deep && !signal.aborted) await extensions.acousticPass(job);
    library.progress.phase = signal.aborted ? "cancelled" : "complete";
    await catalogue.save();
    if (library.closed || !extensions.listSync.folder) return;
    await library.listTasks.run(() => extensions.listSync.reapply());
  }

  return async (job, deep) => {
    try {
      await run(job, deep);
    } catch (error) {
      library.progress.phase = "failed";
      library.progress.error = errorCode(error) ?? "scan_failed";
      library.progress.errors++;
    }
    library.progress.running = false;
    library.job = undefined;
    library.publish();
  };
}

function isUnchanged({ mtimeMs, scanned, size }: MusicLocation1500, status: FileStatus): boolean {
  return scanned === true && size === positive(status.size) && mtimeMs === positive(status.mtimeMs);
}
