import { errorCode } from "../../shared/errors";
import type { MusicLocation1500 } from "../../shared/music";
import type { CataloguedLocation, Library, ScanJob } from "../library";
import { keyPath } from "../paths";
import { isRootUnavailable } from "../sources/file-access";
import { isUnchanged, readIntoRecord, readStatus } from "./read-file";
import { type FoundFile, visitUnseen, walkSources } from "./source-walk";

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
  const { catalogue } = library;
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

  async function isAsKnown({ location }: CataloguedLocation, found: FoundFile): Promise<boolean> {
    const status = location.scanned && (await readStatus(library, found).catch(() => undefined));
    return status ? isUnchanged(location, status) : false;
  }

  async function takeFile({ deep, files, signal }: ScanWork, found: FoundFile): Promise<void> {
    const { key, relativePath, source } = found;
    let entry = files.get(key);
    if (!deep && entry && (await isAsKnown(entry, found))) {
      mark(entry.location, { available: true, checkedRoot: keyPath(source.path) });
      return;
    }
    try {
      const file = await library.files.safeFile(source, relativePath);
      entry ??= library.records.addFile(source.id, relativePath);
      files.set(key, entry);
      files.set(key, await readIntoRecord(library, source, file, entry, signal));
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

  async function run(job: ScanJob, deep: boolean): Promise<void> {
    const { extensions } = library;
    const { signal } = job.controller;
    await library.sources.refreshVolumes(true);
    const work = { deep, signal, files: await catalogue.bySource() };
    await walkSources(library, job, {
      takeFile: (found) => takeFile(work, found),
      afterFile: saveAtTimes,
      endSource: async (source, seen, isComplete) => {
        if (!isComplete || !library.sources.isPermitted(source.id)) return;
        await visitUnseen(library, source, seen, (location) => mark(location, { available: false }));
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
