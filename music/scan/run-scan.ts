import { errorCode } from "../../shared/errors";
import type { MusicLocation1500, MusicRecord1500 } from "../../shared/music";
import type { CataloguedLocation, Library, ScanJob } from "../library";
import { keyPath } from "../paths";
import type { SongReading } from "../reading/songs";
import { isRootUnavailable } from "../sources/safe-file";
import { sleepTurn, visitInTurns } from "../values";
import { createExchangedNames, type ExchangedNames } from "./exchanged-names";
import { findKnownFiles } from "./known-files";
import { isUnchanged, requireRead, takeReading, takeUnread } from "./read-file";
import { endArrivals, followRenamed } from "./renamed-files";
import { visitGone, walkSources } from "./source-walk";
import { findTreasured } from "./treasured";
import type { FoundFile } from "./walk";

interface ScanWork {
  readonly deep: boolean;
  readonly signal: AbortSignal;
  /** The known files by source and path. */
  readonly files: Map<string, CataloguedLocation>;
  /** The records that the user made something of. */
  readonly treasured: ReadonlySet<MusicRecord1500>;
  readonly names: ExchangedNames;
}

const SAVE_MS = 20_000;
/** A large catalogue takes long to write, and a scan may take hours: it writes for no more than this part of them. */
const SAVING_PART = 0.02;
/** Failures after which a file counts as gone. */
const MISSING_CODES: readonly unknown[] = ["ENOENT", "EACCES", "EPERM", "io_timeout"];

/** Whether only a prepared index told of a file until now. */
function isExpected({ available, scanned, source }: MusicLocation1500): boolean {
  return source === "prepared-index1990" && !scanned && typeof available !== "boolean";
}

/** Gives the function that does the work of a scan. */
export function createRunScan(library: Library): (job: ScanJob, deep: boolean) => Promise<void> {
  const { catalogue } = library;
  let nextSave = 0;

  /** Changes a location; the same values again are no change. */
  function mark(location: MusicLocation1500, fields: Partial<MusicLocation1500>): void {
    const isSame = Object.entries(fields).every(
      ([name, value]) => location[name as keyof MusicLocation1500] === value,
    );
    if (isSame) return;
    const isOtherChoice = "available" in fields && fields.available !== location.available;
    Object.assign(location, fields);
    // A recording goes by the tags of the best file that there is.
    const record = isOtherChoice && catalogue.locations.get(location.id)?.record;
    if (record) library.records.refreshRepresentative(record);
    catalogue.touch();
  }

  function isAsKnown({ deep, files }: ScanWork, { key, status }: FoundFile): boolean {
    const location = files.get(key)?.location;
    return !deep && location !== undefined && status !== undefined && isUnchanged(location, status);
  }

  /**
   * Files that were read when nobody kept what makes their sound known again. They are read once more, but only where
   * new tags would cost the user a rating.
   */
  function isSoundMissed({ files, treasured }: ScanWork, { key }: FoundFile): boolean {
    const entry = files.get(key);
    return entry?.location.soundHash === undefined && entry !== undefined && treasured.has(entry.record);
  }

  function isWanted(work: ScanWork, found: FoundFile): boolean {
    const entry = work.files.get(found.key);
    if (!isAsKnown(work, found)) {
      if (entry && work.names.separate(entry, found)) work.files.delete(found.key);
      return true;
    }
    const location = entry?.location;
    if (location) mark(location, { available: true, checkedRoot: keyPath(found.source.path) });
    return isSoundMissed(work, found);
  }

  async function takeFile(work: ScanWork, found: FoundFile, reading: Promise<SongReading>): Promise<void> {
    const { files, signal } = work;
    const { key, relativePath, source } = found;
    let entry = files.get(key);
    try {
      const song = await reading;
      if (entry && isAsKnown(work, found)) {
        mark(entry.location, { soundHash: requireRead(song).metadata.soundHash });
        return;
      }
      // A file that could be opened is listed, whatever is in it.
      if (song.status) entry ??= library.records.addFile(source.id, relativePath);
      if (!entry) return void requireRead(song);
      files.set(key, entry);
      files.set(key, takeReading(library, entry, song));
    } catch (error) {
      if (entry && !signal.aborted && !isRootUnavailable(error)) {
        const lastError = errorCode(error) ?? "metadata_failed";
        const isMissing = MISSING_CODES.includes(lastError);
        mark(entry.location, { lastError, ...(isMissing && { available: false }) });
      }
      throw error;
    }
  }

  function takeAway({ files }: ScanWork, { key, relativePath, source, status }: FoundFile): void {
    if (!status) return;
    const entry = files.get(key) ?? library.records.addFile(source.id, relativePath);
    files.set(key, entry);
    takeUnread(library, entry, source, status);
  }

  /**
   * Files that a prepared index told of can be played once their folder was listed. Reading them all comes after that:
   * it may take days.
   */
  async function findIndexed(job: ScanJob, files: ScanWork["files"]): Promise<void> {
    await walkSources(library, job, {
      withStatus: true,
      isWanted({ key, source, status }) {
        const location = files.get(key)?.location;
        if (location && isExpected(location) && location.size === status?.size) {
          mark(location, { available: true, checkedRoot: keyPath(source.path) });
        }
        return false;
      },
      takeFile: async () => {},
      takeAway: () => {},
      meanwhile: async () => {},
      endSource: async () => {},
    });
    // The scan counts them once more.
    Object.assign(library.progress, { done: 0, total: 0, errors: 0, folderErrors: 0 });
  }

  async function saveAtTimes(): Promise<void> {
    const start = performance.now();
    if (start < nextSave) return;
    await catalogue.save();
    const end = performance.now();
    nextSave = end + Math.max(SAVE_MS, (end - start) / SAVING_PART);
  }

  async function run(job: ScanJob, deep: boolean): Promise<void> {
    const { extensions } = library;
    const { signal } = job.controller;
    await library.sources.refreshVolumes(true);
    const files = await findKnownFiles(library);
    let isSoundKnown = true;
    let isIndexNew = false;
    await visitInTurns(files.values(), sleepTurn, ({ location }) => {
      isSoundKnown &&= location.soundHash !== undefined;
      isIndexNew ||= isExpected(location);
    });
    const treasured = isSoundKnown
      ? new Set<MusicRecord1500>()
      : await findTreasured(library, catalogue.records.values());
    const work: ScanWork = {
      deep,
      signal,
      files,
      treasured,
      names: await createExchangedNames(library, files),
    };
    if (isIndexNew) await findIndexed(job, files);
    await walkSources(library, job, {
      withStatus: true,
      isWanted: (found) => isWanted(work, found),
      takeFile: (found, reading) => takeFile(work, found, reading),
      takeAway: (found) => takeAway(work, found),
      meanwhile: saveAtTimes,
      endSource: async (source, seen) => {
        if (!library.sources.isPermitted(source.id)) return;
        await visitGone(library, source, seen, (location) => mark(location, { available: false }));
      },
    });
    // A title that was played meanwhile is known by its sound, too.
    await work.names.separateLate();
    if (!catalogue.caches.isMerged) await library.merging.mergeVerified();
    if (!signal.aborted) {
      await followRenamed(library);
      await endArrivals(library, library.progress.offlineRoots);
    }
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
