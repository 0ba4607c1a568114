/** Makes the library's context: the shared state, and each module in its place. */
import { join } from "node:path";
import { createCompleteAudioCache1970 } from "../audio/complete-cache";
import { createAlacCache1601, removeAbandonedDecodes } from "../audio/decoded-cache";
import { readMusicMetadata1500 } from "../audio/metadata";
import { workerFile } from "../host/processes/worker-file";
import { createSerialQueue } from "../shared/async";
import { settingsNames } from "../shared/data-names";
import { CodedError } from "../shared/errors";
import type { MusicLocation1500, MusicRecord1500 } from "../shared/music";
import { createCatalogue } from "./catalogue/catalogue";
import { CATALOGUE_LIMIT } from "./catalogue/documents";
import { createDeadline } from "./deadline";
import { defaultDevice, saveDevice } from "./device";
import type { Library, LibraryOptions, MusicLibraryOptions, SourceContext } from "./library";
import { createReaders } from "./reading/readers";
import { createSchedule } from "./schedule";
import { createMusicWishes120 } from "./wishes";

const SMALLEST_CATALOGUE_LIMIT = 512;

/** The modules that the context is given from outside, each by the function that makes it. */
export type Modules = {
  readonly [Name in
    | "sources"
    | "files"
    | "records"
    | "scan"
    | "review"
    | "merging"
    | "statistics"
    | "query"
    | "lists"
    | "albums"
    | "overview"
    | "playback"
    | "extensions"]: (library: Library) => Library[Name];
};

function withDefaults(options: MusicLibraryOptions): LibraryOptions {
  const { dataPath, userDataPath, catalogLimitBytes = CATALOGUE_LIMIT } = options;
  if (!dataPath || !userDataPath) throw new Error("Music catalog paths required");
  const isLimit = Number.isInteger(catalogLimitBytes) && catalogLimitBytes <= CATALOGUE_LIMIT;
  if (!isLimit || catalogLimitBytes < SMALLEST_CATALOGUE_LIMIT) throw new Error("Invalid catalog limit");
  return {
    ...options,
    catalogLimitBytes,
    metadataReader: options.metadataReader ?? readMusicMetadata1500,
    ioTimeoutMs: options.ioTimeoutMs ?? 12_000,
    playbackBudgetMs: options.playbackBudgetMs ?? 26_000,
    personalHome6800: options.personalHome6800 ?? false,
    emit: options.emit ?? (() => {}),
  };
}

export function createContext(given: MusicLibraryOptions, modules: Modules): Library {
  const options = withDefaults(given);
  const { userDataPath } = options;
  // What is deleted is settled at once, so the new caches' folders are safe.
  removeAbandonedDecodes(userDataPath).catch(() => undefined);
  const deviceWrites = createSerialQueue();
  const library = {
    options,
    isOwnerLibrary: options.privateOneDriveRoots !== undefined,
    collator: new Intl.Collator(undefined, { numeric: true, sensitivity: "base" }),
    device: defaultDevice(options),
    saveDevice: () => deviceWrites.run(() => saveDevice(library)),
    ratings: { changes: new Map(), revision: 0, fileUnreadable: false },
    progress: { running: true, phase: "seed", done: 0, total: 0, errors: 0 },
    ready: Promise.resolve(),
    initialized: false,
    closed: false,
    publish: () => publish(library),
    listTasks: createSerialQueue(),
    reviewTasks: createSerialQueue(),
    deadline: createDeadline(options.ioTimeoutMs),
    sourceMs: (context) => sourceMs(options.ioTimeoutMs, context),
    isAllowed: (record, location) => isAllowed(library, record, location),
    isMirrorAllowed: (location) => isMirrorAllowed(library, location),
    readers: createReaders(),
    completeAudio: createCompleteAudioCache1970({
      directory: join(userDataPath, settingsNames.completeAudio),
    }),
    alac: createAlacCache1601(userDataPath),
    aiff: createAlacCache1601(userDataPath, { workerFile: workerFile("aiff-worker1604") }),
  } as Library;
  const catalogue = createCatalogue(library);
  const wishes = createMusicWishes120({
    dataPath: options.dataPath,
    findRecord: catalogue.findRecord,
    canonical: catalogue.canonical,
  });
  Object.assign(library, { catalogue, wishes, schedule: createSchedule(library) });
  for (const [name, create] of Object.entries(modules)) Object.assign(library, { [name]: create(library) });
  return library;
}

function publish({ device, options, progress, sources }: Library): void {
  try {
    options.emit("kf-music1500-progress", {
      ...progress,
      sourceEnabled3000: sources.sourceEnabled3000(),
      sourceRevision3000: device.sourceRevision3000,
    });
  } catch {
    // A page that can't be told must not disturb the library.
  }
}

function sourceMs(ioTimeoutMs: number, context?: SourceContext): number {
  if (!context) return ioTimeoutMs;
  const left = context.deadlineAt - Date.now();
  if (context.signal?.aborted || left <= 0) {
    throw new CodedError("source_timeout", "Music source resolution timed out");
  }
  return Math.max(1, Math.min(left, ioTimeoutMs));
}

function isAllowed(library: Library, record: MusicRecord1500, location?: MusicLocation1500): boolean {
  if (location) {
    if (location.superseded || !library.sources.isPermitted(location.rootId)) return false;
    if (!library.isMirrorAllowed(location)) return false;
  }
  const format = location?.format ?? record.format;
  const { bitrate } = location ?? record;
  return format !== "mp3" || !bitrate || bitrate >= library.device.settings.minimumBitrate;
}

/** Without a confirmed listing of the share nothing speaks against a local copy. */
function isMirrorAllowed({ catalogue, options, sources }: Library, location: MusicLocation1500): boolean {
  const { mirrorCloud3000: mirrored } = location;
  if (!mirrored) return true;
  const { ownedCloud1990: share } = options;
  const isConfirmed =
    share?.enabled &&
    sources.isPermitted("share1990") &&
    catalogue.cloudReference3000?.identity === share.rootIdentity;
  if (!isConfirmed) return true;
  const shared = catalogue.locations.get(mirrored.id)?.location;
  // What is no longer there speaks against nothing.
  if (!shared?.available || shared.superseded) return true;
  return shared.size === mirrored.size && shared.mtimeMs === mirrored.mtimeMs;
}
