import { errorCode } from "../../shared/errors";
import type { MusicLocation1500, MusicRecord1500 } from "../../shared/music";
import type { CataloguedLocation, Library, ScanJob } from "../library";
import { keyPath } from "../paths";
import { isRootUnavailable } from "../sources/file-access";
import { isUnchanged, readFile, readIntoRecord, readStatus } from "./read-file";
import { type FoundFile, visitGone, walkSources } from "./source-walk";
import { findTreasured } from "./treasured";

interface ScanWork {
  readonly deep: boolean;
  readonly signal: AbortSignal;
  /** The known files by source and path. */
  readonly files: Map<string, CataloguedLocation>;
  /** The records that the user made something of, once they were asked for. */
  treasured?: Promise<ReadonlySet<MusicRecord1500>>;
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

  /**
   * Files that were read when nobody kept what makes their sound known again. They are read once more, but only where
   * new tags would cost the user a rating.
   */
  async function addSoundHash(work: ScanWork, { location, record }: CataloguedLocation, found: FoundFile) {
    work.treasured ??= findTreasured(library, catalogue.records.values());
    if (!(await work.treasured).has(record)) return;
    const file = await library.files.safeFile(found.source, found.relativePath);
    const { metadata } = await readFile(library, found.source, file, work.signal);
    mark(location, { soundHash: metadata.soundHash });
  }

  async function takeFile(work: ScanWork, found: FoundFile): Promise<void> {
    const { deep, files, signal } = work;
    const { key, relativePath, source } = found;
    let entry = files.get(key);
    if (!deep && entry && (await isAsKnown(entry, found))) {
      mark(entry.location, { available: true, checkedRoot: keyPath(source.path) });
      if (entry.location.soundHash === undefined) await addSoundHash(work, entry, found);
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
    const work: ScanWork = { deep, signal, files: await catalogue.bySource() };
    await walkSources(library, job, {
      takeFile: (found) => takeFile(work, found),
      afterFile: saveAtTimes,
      endSource: async (source, seen) => {
        if (!library.sources.isPermitted(source.id)) return;
        await visitGone(library, source, seen, (location) => mark(location, { available: false }));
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
