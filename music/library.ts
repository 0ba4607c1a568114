/**
 * The music library's context: the state that its modules share, and each module's operations. It is made once in
 * `create-library.ts` and handed to every module's factory, which may read the other modules' fields only when one of
 * its operations runs: during the making they aren't there yet.
 */
import type { compareAcoustic1500 } from "../audio/compare-fingerprints";
import type { CompleteAudioCache } from "../audio/complete-cache";
import type { DecodedAudioCache } from "../audio/decoded-cache";
import type { readAcousticFingerprint1500 } from "../audio/fingerprint";
import type { readMusicMetadata1500 } from "../audio/metadata";
import type { SerialQueue } from "../shared/async";
import type {
  FavouriteStage,
  MusicAction,
  MusicAnswer,
  MusicLocation1500,
  MusicProgress,
  MusicRecord1500,
  MusicRootRole,
  MusicSettingsRecord,
  MusicStartFailure,
} from "../shared/music";
import type { Albums } from "./albums/albums";
import type { Catalogue } from "./catalogue/catalogue";
import type { MusicLibraryOptions as HostOptions } from "./contract";
import type { Extensions } from "./extensions";
import type { Lists } from "./lists/lists";
import type { Overview } from "./overview/overview";
import type { Playback } from "./playback/playback";
import type { PrivateMusic } from "./private-music/load-package";
import type { QueryEngine } from "./query/query";
import type { Statistics } from "./query/statistics";
import type { Readers } from "./reading/readers";
import type { FileRecords } from "./scan/file-records";
import type { Merging } from "./scan/merging";
import type { ScanReview } from "./scan/review";
import type { Scan } from "./scan/scan";
import type { Schedule } from "./schedule";
import type { OwnedCloud } from "./share/contract";
import type { SourceDiscovery } from "./sources/discovery";
import type { FileAccess } from "./sources/file-access";
import type { Sources } from "./sources/sources";
import type { VolumeIdentity, WindowsVolume } from "./sources/volumes";
import type { MusicWishes } from "./wishes";

/** What the library can be given. The host gives no more than its own options; the rest is for tests. */
export interface MusicLibraryOptions
  extends Pick<HostOptions, "dataPath" | "userDataPath">,
    Partial<Omit<HostOptions, "dataPath" | "userDataPath" | "ownedCloud1990">> {
  ownedCloud1990?: OwnedCloud | undefined;
  sourceDiscovery1980?: SourceDiscovery;
  /** The volumes of this computer's drives; only Windows can tell them. */
  volumeReader?: () => Promise<WindowsVolume[]>;
  volumeSerial?: (folder: string) => Promise<number | undefined>;
  metadataReader?: typeof readMusicMetadata1500;
  /** Reads what a recording sounds like; without one, the tool that comes with the program does. */
  acousticReader?: typeof readAcousticFingerprint1500;
  acousticCompare?: typeof compareAcoustic1500;
  /** The program that makes the fingerprints. */
  acousticToolPath?: string;
  /** Deadline of one file operation on a music source. */
  ioTimeoutMs?: number;
  playbackBudgetMs?: number;
  catalogLimitBytes?: number;
}

type Defaulted =
  "metadataReader" | "ioTimeoutMs" | "playbackBudgetMs" | "catalogLimitBytes" | "personalHome6800" | "emit";

/** The options with every default in place. */
export type LibraryOptions = Omit<MusicLibraryOptions, Defaulted> &
  Required<Pick<MusicLibraryOptions, Defaulted>>;

/** The fields of a request as they arrive: whoever takes them checks them. */
export type MusicFields = Readonly<Record<string, unknown>>;

/** The requests that a module answers, by action. */
export type MusicHandlers<Action extends MusicAction> = {
  readonly [Name in Action]: (fields: MusicFields) => Promise<MusicAnswer<Name>>;
};

/** The music folders of this computer. `saveDevice` stores all but the last two. */
export interface DeviceState {
  settings: MusicSettingsRecord;
  /** Keys (`keyPath`) of the folders that may be used at all. */
  readonly approved: Set<string>;
  /** The switches by the source's profile id; one without an entry is on. */
  enabledProfiles3000: Map<string, boolean>;
  rootIdentities: Map<MusicRootRole, VolumeIdentity>;
  discoveredHandled1980: boolean;
  privateSourceOrder: number;
  /** The places whose volume the last inventory found. */
  readonly confirmedVolumes: Set<MusicRootRole>;
  /** Rises whenever folders or switches change. */
  sourceRevision3000: number;
}

export interface RatingChange {
  id: string;
  stage: FavouriteStage;
  disliked: boolean;
  revision: number;
}

/** Ratings that the catalogue file doesn't hold yet. */
interface RatingState {
  changes: Map<string, RatingChange>;
  /** The revision of the newest change. */
  revision: number;
  fileUnreadable: boolean;
}

/** The running scan, also one that only previews. */
export interface ScanJob {
  readonly id: string;
  readonly controller: AbortController;
  readonly preview100: boolean;
  /** Settles when the scan has ended; never fails. */
  readonly ended: Promise<void>;
}

/** A budget of time that a playback gives to all that it asks for. */
export interface SourceContext {
  readonly signal?: AbortSignal | undefined;
  /** In milliseconds since 1970. */
  readonly deadlineAt: number;
}

export interface CataloguedLocation {
  record: MusicRecord1500;
  location: MusicLocation1500;
}

export interface Library {
  readonly options: LibraryOptions;
  /** Whether the library belongs to one owner, whose OneDrive folders are known. */
  readonly isOwnerLibrary: boolean;
  /** Compares texts as the user's system sorts them. */
  readonly collator: Intl.Collator;

  readonly device: DeviceState;
  /** Stores the music folders and their switches. */
  saveDevice(): Promise<void>;
  readonly ratings: RatingState;
  progress: MusicProgress;
  job?: ScanJob | undefined;

  /** The owner's package of tags and covers, once the start-up has found one. */
  privateMusic?: PrivateMusic | undefined;

  /** Settles with the start-up: the running one, or the last. */
  ready: Promise<void>;
  initialized: boolean;
  initializationFailure?: MusicStartFailure | undefined;
  closed: boolean;

  /** Tells the page about `progress` and the sources' switches. */
  publish(): void;
  /** What changes ratings, playlists and findings runs here, one after another. */
  readonly listTasks: SerialQueue;
  readonly reviewTasks: SerialQueue;
  /**
   * Waits for a file operation below a music folder, at most `ioTimeoutMs` unless told otherwise, then fails with
   * `io_timeout`. While an operation that was given up still hangs, later ones on the same folder fail at once.
   * Work of many steps calls `restart` after each to get the whole time again; once it was given up, that fails.
   * With the signal only the waiting ends. What comes next on the folder then waits for the answer to what was left.
   */
  deadline<Value>(
    root: string,
    operation: (restart: () => void) => Promise<Value>,
    milliseconds?: number,
    signal?: AbortSignal,
  ): Promise<Value>;
  /** The time that a file operation may take; fails with `source_timeout` when the context's budget is used up. */
  sourceMs(context?: SourceContext): number;
  /** Whether a file may be listed and played; without one, whether the record's own bitrate would do. */
  isAllowed(record: MusicRecord1500, location?: MusicLocation1500): boolean;
  /** Whether a local copy of a shared file still agrees with it. */
  isMirrorAllowed(location: MusicLocation1500): boolean;

  /** The threads that read the music folders. */
  readonly readers: Readers;
  readonly completeAudio: CompleteAudioCache;
  readonly alac: DecodedAudioCache;
  readonly aiff: DecodedAudioCache;

  readonly catalogue: Catalogue;
  readonly wishes: MusicWishes;
  readonly schedule: Schedule;
  readonly sources: Sources;
  readonly files: FileAccess;
  readonly records: FileRecords;
  readonly scan: Scan;
  readonly review: ScanReview;
  readonly merging: Merging;
  readonly statistics: Statistics;
  readonly query: QueryEngine;
  readonly lists: Lists;
  readonly albums: Albums;
  readonly overview: Overview;
  readonly playback: Playback;
  readonly extensions: Extensions;
}
