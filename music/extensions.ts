/** What the start-up, the scans and the requests call without needing to know who does it. */
import type { ListSyncStatus } from "../shared/music";
import type { MusicFields, ScanJob } from "./library";
import type { SharedListChange } from "./lists/sharing/shared-lists";

/** One row of a prepared music index: what an earlier reading found in a file. */
export interface PreparedIndexRecord1990 {
  sourceFileId: string;
  source: { relativePath: string; bytes: number };
  metadataStatus: string;
  metadataIssue?: string | null;
  audio: { bitrateBps?: number | null; durationSeconds?: number | null };
  artist?: string | null;
  title?: string | null;
  album?: string | null;
  genre?: string | null;
  year?: number | null;
  language?: { code?: string | null; source?: string | null } | null;
  languageHint?: string;
  track?: number | null;
  disc?: number | null;
  release?: unknown;
  provenance?: unknown;
}

export interface IndexCounts {
  records: number;
  issues: number;
}

export interface PreparedIndexReader {
  /** Visits every row of an index file in its order. */
  walk(
    file: string,
    visit: (row: PreparedIndexRecord1990) => unknown,
    signal?: AbortSignal,
  ): Promise<IndexCounts>;
  /** Puts a checked copy of an index file into the data folder. */
  stage(folder: string, file: string, signal?: AbortSignal): Promise<IndexCounts>;
}

export interface PathRoutesResult {
  digest: string;
  changed: number;
  matched: number;
}

/** Lists that are shared through a synced folder. */
export interface ListSync {
  /** The folder while the sync is on. */
  readonly folder: string | undefined;
  status(): ListSyncStatus;
  initialize(): Promise<void>;
  enable(folder: string): Promise<void>;
  disable(): Promise<void>;
  /** Notes a local change for the shared file. */
  remember(change: SharedListChange): Promise<void>;
  /** Brings the library in line with what is shared. */
  reapply(): Promise<void>;
  readonly needsFlush: boolean;
  flush(): Promise<void>;
}

export interface Extensions {
  readonly preparedIndex?: PreparedIndexReader;
  /** Turns an index that the user picked into a prepared one in the given folder. */
  stageImport6800?(folder: string, file: string, signal?: AbortSignal): Promise<IndexCounts>;
  /** Moves locations to the new paths of the first readable route file. */
  applyPreparedRoutes1970(files: readonly string[], previousDigest: string): Promise<PathRoutesResult>;
  /** Takes the listing of the shared folder into the catalogue. */
  refreshCloud1990(force?: boolean): Promise<void>;
  /** Ends a listing that runs. */
  cancelCloud(): void;
  /** Settles when no listing runs; fails as the listing did. */
  cloudListed(): Promise<void>;
  readonly isListingCloud: boolean;
  /** Joins shared files with their local copies; gives how many. */
  mergeCloudMirrors3000(signal?: AbortSignal): Promise<number>;
  /** Finds equal recordings by their sound at the end of a deep scan. */
  acousticPass(job: ScanJob): Promise<void>;
  /** A file is on its way to a recycle bin, so no scan may start. */
  readonly isTrashing: boolean;
  readonly listSync: ListSync;
  /** Answers requests that no module of the library knows, by action. */
  readonly actions: Readonly<Record<string, (fields: MusicFields) => Promise<unknown>>>;
}
