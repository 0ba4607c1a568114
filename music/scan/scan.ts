/** Keeps the catalogue in line with the files in the music folders. */
import { randomUUID } from "node:crypto";
import type { MusicMetadata1500 } from "../../audio/record";
import type { MusicLocation1500, MusicRecord1500, MusicRootRole, ScanStart } from "../../shared/music";
import { createTagGenres, type TagGenres } from "../genres";
import { libraryClosed } from "../lanes";
import type { CataloguedLocation, Library } from "../library";
import { createFileRecords } from "./file-records";
import { libraryBusy, pendingReviewAnswer, startJob } from "./jobs";
import { createRunScan } from "./run-scan";

export interface FileStatus {
  readonly size: number;
  readonly mtimeMs: number;
}

export interface Scan extends TagGenres {
  /** Starts a scan unless one runs or found files still wait for the user's word; a deep one reads every file anew. */
  startScan(deep: boolean): Promise<ScanStart>;
  /** Adds a record for a file that the catalogue doesn't know; its location's id derives from the text. */
  addFile(rootId: MusicRootRole, relativePath: string, locationText?: string): CataloguedLocation;
  /** Writes what was read from a file into its location and record, and notes the change if there is one. */
  applyMetadata(
    record: MusicRecord1500,
    location: MusicLocation1500,
    metadata: MusicMetadata1500,
    status: FileStatus,
  ): void;
  /** The record that a read belongs to: a new one when the file now holds another recording. */
  recordForMetadata(
    record: MusicRecord1500,
    location: MusicLocation1500,
    metadata: MusicMetadata1500,
  ): CataloguedLocation;
  /** Takes format, bitrate, duration and tags of the best file into the record. */
  refreshRepresentative(record: MusicRecord1500): void;
  /** Applies the owner's package of tags to a file's record. */
  enrich6800(record: MusicRecord1500, location: MusicLocation1500): void;
  /** Gives records without a language that of their folder; tells whether it did. */
  applyLanguageRules(record: MusicRecord1500): boolean;
}

export function createScan(library: Library): Scan {
  const tagGenres = createTagGenres(library.catalogue);
  const runScan = createRunScan(library);
  return {
    ...tagGenres,
    ...createFileRecords(library, tagGenres),

    async startScan(deep) {
      await library.ready;
      if (library.closed) throw libraryClosed();
      if (library.extensions.isTrashing3100) throw libraryBusy();
      const review = pendingReviewAnswer(library);
      if (review) return review;
      if (library.job) return { jobId: library.job.id, alreadyRunning: true };
      const jobId = randomUUID();
      startJob(library, jobId, { phase: deep ? "deep-scan" : "scan" }, (job) => runScan(job, deep));
      return { jobId };
    },
  };
}
