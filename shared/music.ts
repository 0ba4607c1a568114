/**
 * The music library as the page and the host speak of it: recordings, the files that hold them, and every request
 * with its answer.
 */
import type { LongText } from "./long-text";

export type AudioFormat = "mp3" | "wav" | "flac" | "m4a" | "ogg" | "opus" | "aac" | "aiff";

/** The places of music folders, in the order in which they are used. */
export const MUSIC_ROOT_ROLES = ["primary", "fallback", "additional", "indexed1990"] as const;
export type MusicRootRole = (typeof MUSIC_ROOT_ROLES)[number];

/** A music folder by its place, or the shared folder that is reached through the internet. */
export type MusicSourceId = MusicRootRole | "share1990";

/** What identifies a recording: its path, equal files, equal audio, or how it sounds. */
export type IdentityKind = "path" | "bytes" | "audio" | "acoustic";

interface LanguageAssignment {
  source: string;
  /** The folder rules that matched, with their folders. */
  ruleIds?: string[];
  relativeFolders?: string[];
}

interface AcousticEvidence {
  locationA: string;
  locationB: string;
  algorithm: string;
  score: number;
  reason: string;
}

/** What a prepared index knew about a recording. */
export interface IndexEvidence {
  status: string | null;
  issue: string | null;
  tagTitle3000: string | null;
  tagArtist3000: string | null;
  sourceId: string;
  languageSource: string | null;
  provenance?: unknown;
  release?: unknown;
}

/** The tags of one file as they were last read. */
export interface FileTags {
  title: string | null;
  artist: string | null;
  album: string | null;
  year: number | null;
  genres: string[];
  languages: string[];
}

/** One file of a recording. Where its root lies is known to the host alone. */
export interface MusicLocation1500 {
  id: string;
  rootId: MusicSourceId;
  /** The same as `rootId`. */
  role: MusicSourceId;
  relativePath: string;
  /** The path before a prepared route moved the file. */
  previousRelativePath1970?: string;
  format: AudioFormat;
  codec?: string;
  bitrateMode?: "cbr" | "vbr" | "average";
  size: number | null;
  mtimeMs: number | null;
  bitrate: number | null;
  durationSec: number | null;
  sampleRate?: number | null;
  bitDepth?: number | null;
  channels?: number | null;
  /** Digest of the whole file. */
  sha256?: string;
  /** Digest of the encoded audio alone. */
  audioHash?: string;
  /** Knows the sound again under other tags; null where nobody can, missing while the file wasn't read for it. */
  soundHash?: string | null;
  acoustic?: { cacheKey: string; algorithm: string };
  acousticError?: string;
  /** Whether the last look found the file; nothing before the first one. */
  available?: boolean | null;
  /** Whether the tags were read from the file as it is now. */
  scanned?: boolean;
  /** Key of the folder under which the file was last found. It never leaves the host. */
  checkedRoot?: string;
  /** Whether it came since all folders were last looked at. It may be one that is gone from elsewhere. */
  isNew?: boolean | undefined;
  /** Another recording took the file's place; this entry is kept as history. */
  superseded?: boolean;
  lastError?: string;
  errors?: string[];
  metadata?: FileTags;
  source?: "prepared-index1990" | "private-index6800";
  cloudSource1990?: string;
  cloudItemId3100?: string;
  referenceAt3000?: number;
  pendingReferenceAt3000?: number;
  /** The shared file that this local one is a copy of. */
  mirrorCloud3000?: { id: string; size: number; mtimeMs: number | null };
}

/** One recording with all files that hold it. */
export interface MusicRecord1500 {
  id: string;
  title: string;
  artist: string;
  album: string;
  year?: number | null;
  /** A number, or a tag's own text such as "3/12". */
  trackNumber?: number | string | null;
  discNumber?: number | string | null;
  format: AudioFormat;
  codec?: string;
  durationSec: number | null;
  bitrate: number | null;
  /** Ids of genres; never empty. */
  genres: string[];
  /** Canonical languages; never empty. */
  languages: string[];
  originalGenres: string[];
  originalLanguages: string[];
  /** The user chose the genres; tags no longer change them. */
  userGenres?: boolean;
  userLanguages?: boolean;
  languageAssignment?: LanguageAssignment;
  /** Media of the collection that the user linked. */
  albumIds: string[];
  identityKind: IdentityKind | (string & {});
  verification?: string;
  acousticEvidence?: AcousticEvidence[];
  favourite: boolean;
  topFavourite110: boolean;
  disliked: boolean;
  index1990?: IndexEvidence;
  languageHint6800?: unknown;
  artwork6800?: { url: string; album: string; suggested: boolean };
  locations: MusicLocation1500[];
}

export interface MusicGenre1500 {
  id: string;
  name: string;
  enabled: boolean;
  /** What tags write for this genre, among it all its earlier names. */
  tagAliases: string[];
}

/** The playlist that holds the current queue. Each computer has its own, and it is never listed. */
export const CURRENT_QUEUE_ID = "kf-current-queue1500";

export interface MusicPlaylist1500 {
  id: string;
  name: string;
  /** A physical album's order, in which a recording may stand twice. */
  albumMode: boolean;
  recordIds: string[];
}

export interface MusicLanguageRule1501 {
  id: string;
  relativeFolder: string;
  language: string;
  confirmed: true;
  source: "user-confirmed";
}

export type FavouriteStage = 0 | 1 | 2;

export type SourceMode = "home" | "travel";
export type MusicSourceKind = "local" | "smb" | "onedrive";

export interface DetectedSource1980 {
  id: string;
  kind: "onedrive" | "smb";
  path: string;
}

export interface MusicRoot3000 {
  id: MusicSourceId;
  profileId: string;
  role: MusicRootRole | "onedrive";
  path: string;
  kind: MusicSourceKind;
  enabled: boolean;
  approved: boolean;
  /** No folder of this computer. */
  virtual3000?: true;
}

/** The least bitrates that can be chosen for MP3 files, in bits per second. */
export const MINIMUM_BITRATES: readonly number[] = [
  96_000, 120_000, 128_000, 192_000, 256_000, 320_000, 384_000, 512_000,
];
/** In minutes. */
export const LONGEST_SCAN_INTERVAL = 1440;
/** Until which year music counts as old can't be set earlier. */
export const EARLIEST_OLDIES_YEAR = 1900;

/** The settings as they are stored. */
export interface MusicSettingsRecord {
  primaryRoot: string | null;
  fallbackRoot: string | null;
  additionalRoot: string | null;
  indexed1990Root?: string | null;
  scanIntervalMinutes: number;
  autoScan: boolean;
  minimumBitrate: number;
  oldiesCutoffYear: number | null;
  sourceMode6800?: SourceMode;
}

export interface MusicSettings1500 extends MusicSettingsRecord {
  nas6800?: { primary: boolean; fallback: boolean } | null;
  sourceEnabled3000: Record<string, boolean>;
  sourceRevision3000: number;
  windowsMusicPath1980?: string;
  discoveredHandled1980: boolean;
  detectedSources1980: DetectedSource1980[];
  roots: MusicRoot3000[];
}

export interface MusicStats1500 {
  records: number;
  locations: number;
  belowMinimum: number;
  unknownBitrate: number;
  missing: number;
  duplicates: number;
  seeded: number;
  scanned: number;
  totalRecords: number;
  languageUnknown: number;
  languageClassified: number;
  genreUnknown: number;
}

type MusicPhase =
  | "seed"
  | "idle"
  | "failed"
  | "scan"
  | "deep-scan"
  | "acoustic"
  | "complete"
  | "cancelled"
  | "review"
  | "interrupted"
  | "accepted"
  | "discarded";

/** How far the library's running task is. */
export interface MusicProgress {
  running: boolean;
  phase: MusicPhase;
  done: number;
  total: number;
  errors: number;
  /** Those of the errors that are folders, not files. */
  folderErrors?: number;
  jobId?: string;
  scanId?: string;
  /** Sources that could not be read completely. */
  offlineRoots?: string[];
  /** Sources that are away as a whole, although the library knows songs from there. */
  awayRoots?: string[];
  acousticWarning?: string;
  acousticMatches?: number;
  error?: string;
}

/** The detail of the event `kf-music1500-progress`. */
export interface MusicProgress1500 extends MusicProgress {
  sourceEnabled3000: Record<string, boolean>;
  sourceRevision3000: number;
}

export type ScanReviewPhase =
  "scanning" | "review" | "cancelled" | "failed" | "interrupted" | "accepted" | "discarded";

export interface ScanReviewSummary100 {
  scanId: string;
  phase: ScanReviewPhase;
  /** New files that wait for the user's word. */
  total: number;
  running: boolean;
  /** Files that would leave the catalogue. */
  removalCount?: number;
}

export interface ScanFindingRow {
  id: string;
  title: string;
  artist: string;
  relativePath: string;
  path: string;
  rootId: MusicRootRole;
  format: string;
  bitrate: number | null;
  lastError?: string;
}

export interface ScanFindingsPage extends ScanReviewSummary100 {
  records: ScanFindingRow[];
  errors: number;
  /** Those of the errors that are folders, not files. */
  folderErrors?: number;
  offlineRoots: string[];
  error?: string;
}

/** The answer to a wish for a scan: the new one, the running one, or the review that holds scans back. */
export interface ScanStart {
  jobId: string;
  scanId?: string;
  alreadyRunning?: true;
  reviewPending?: true;
}

/** The last failed copy of a file. */
export interface CompleteAudioFailure1970 {
  readonly recordId: string;
  readonly locationId: string;
  readonly title: string;
  readonly artist: string;
  readonly code: string;
  readonly attempts: number;
  readonly at: number;
  /** No new copy is tried before; 0 after the user asked for one. */
  readonly retryAt: number;
}

/** The complete local copies from which everything is played. */
export interface CompleteAudioStatus1970 {
  readonly ready: number;
  readonly bytes: number;
  readonly copying: number;
  readonly maxBytes: number;
  readonly failures: readonly CompleteAudioFailure1970[];
}

export interface MusicStartFailure {
  phase: "seed";
  exceptionType: string;
  code: string;
}

export interface MusicStatus1500 {
  ready: boolean;
  settings: MusicSettings1500;
  stats: MusicStats1500;
  progress: MusicProgress;
  reviewPending100: ScanReviewSummary100 | null;
  cache1970: CompleteAudioStatus1970;
  initializationError?: string;
  initializationFailure?: MusicStartFailure;
}

export const MEDIA_FORMATS_1503 = [
  "LP",
  "Single",
  "Maxi",
  "EP",
  "CD",
  "MC",
  "TB",
  "MD",
  "Vinyl",
  "unassigned",
] as const;
export type MediaFormat = (typeof MEDIA_FORMATS_1503)[number];

/** A medium of the collection, as far as it tells which recordings belong to it. */
export interface FilterMedium1503 {
  id: string;
  format: MediaFormat;
  artist: string;
  album: string;
  tracks: { artist: string; title: string }[];
}

/** Media of the collection whose recordings a query keeps. */
export interface MediaFilter1503 {
  formats: MediaFormat[];
  /** Without it, the collection that `mediaCollection1503` told last. */
  collection?: FilterMedium1503[];
}

export type MusicSortKey = "artist" | "title" | "year" | "genre" | "album";

export interface MusicQuery1500 {
  queryId?: string;
  dislikedOnly1900?: boolean;
  idsOnly?: boolean;
  recordIds?: string[];
  q?: string;
  matchMode?: "start" | "text";
  playerSearch1970?: boolean;
  genres?: string[];
  languages?: string[];
  mediaFilter?: MediaFilter1503;
  view?: "tracks" | "albums" | "az";
  sortBy?: MusicSortKey;
  sortDirection?: "asc" | "desc";
  favourite?: boolean;
  topFavourite110?: boolean;
  excludeDisliked?: boolean;
  yearFrom110?: number;
  yearTo110?: number;
  source110?: MusicSourceId;
  playlistId?: string;
  albumId?: string;
  album?: string;
  letter?: string;
  oldies?: boolean;
  offset?: number;
  limit?: number;
}

interface MusicClassification {
  languageUnknown: number;
  languageClassified: number;
  genreUnknown: number;
  scanned: number;
  total: number;
}

/** The list of disliked recordings and a list of ids alone come without the fields after `total`. */
export interface MusicQueryResult1500 {
  records: MusicRecord1500[];
  recordIds?: string[];
  total: number;
  genres?: MusicGenre1500[];
  languages?: string[];
  stats?: MusicStats1500;
  suggestions?: string[];
  classification?: MusicClassification;
}

/** So long the host serves the address of a recording; a pause or the computer's sleep may last longer. */
export const AUDIO_ADDRESS_LIFE_MS = 24 * 60 * 60 * 1000;

/** How the page measures loudness. The keys of the measurements say it, so that another way measures anew. */
export const LOUDNESS_ALGORITHM = "k48-g400-r10-tp4-v1";

export interface PlaybackDescriptor1970 {
  analysisKey1950: string;
  url: string;
  sourceId: MusicSourceId;
  sourceRole: MusicRootRole | "onedrive";
  sourceKind: MusicSourceKind;
  locationId: string;
  recordId: string;
  sourcePath: string;
  format: AudioFormat;
  bitrateMode: string | null;
  bitrate: number | null;
  durationSec: number | null;
  usingFallback: boolean;
  cacheReady1970: true;
}

export interface AlbumTrack {
  id?: string;
  title: string;
  artist?: string;
  position: string;
  type_?: string;
  type?: string;
}

/** A physical album with its track list. */
export interface AlbumDescriptor1600 {
  id: string;
  artist: string;
  title: string;
  tracks: AlbumTrack[];
}

/** The recording that the user confirmed for a track, as long as the track is still what it was. */
export interface AlbumChoice {
  signature: string;
  recordId: string;
}

export interface AlbumSlot1600 {
  index: number;
  title: string;
  artist: string;
  position: string;
  slotKey: string;
  status: "matched" | "ambiguous" | "missing";
  reason: "confirmed" | "linked" | "album-tags" | "artist-title" | "ambiguous" | "missing";
  recordId?: string;
  record: MusicRecord1500 | null;
  candidates: MusicRecord1500[];
  availability: "available" | "unchecked" | "offline";
}

export interface AlbumResolution1600 {
  albumId: string;
  albumTitle: string;
  artist: string;
  total: number;
  found: number;
  missing: number;
  ambiguous: number;
  recordIds: string[];
  slots: AlbumSlot1600[];
  source?: { id: string; title: string; artist: string };
}

/** The recordings of one album that lie in one folder. */
export interface MediaOverviewRow1500 {
  id: string;
  artist: string;
  /** Empty when only links to media hold the row together. */
  album: string;
  albumIds: string[];
  association: "album-tags" | "explicit-links";
  rootId: MusicSourceId;
  sourceRole: MusicSourceId;
  /** Empty for the music folder itself. */
  relativeFolder: string;
  /** The whole path, where the source is a folder. */
  path?: string;
  /** Whether the folder holds this album and nothing else. */
  folderKind: "album-folder" | "track-folder";
  recordCount: number;
  locationCount: number;
  verifiedCount: number;
  offlineCount: number;
  uncheckedCount: number;
  bitrateMin: number | null;
  bitrateMax: number | null;
  knownBitrate: number;
  unknownBitrate: number;
  belowMinimum: number;
  wavCount: number;
  formats: AudioFormat[];
  recordIds: string[];
}

export interface MediaOverviewLocation1500 {
  id: string;
  rootId: MusicSourceId;
  role: MusicSourceId;
  relativePath: string;
  available?: boolean | null;
  bitrate: number | null;
  format: AudioFormat;
}

export interface MediaOverviewTrack1500 {
  id: string;
  title: string;
  artist: string;
  format: AudioFormat;
  bitrate: number | null;
  locations: MediaOverviewLocation1500[];
  /** The rest stands only in the tracks of a row, each of which is one file. */
  available?: boolean | null;
  locationId?: string;
  rootId?: MusicSourceId;
  sourceRole?: MusicSourceId;
  relativePath?: string;
}

export interface MediaOverviewRows {
  rows: MediaOverviewRow1500[];
  total: number;
  /** How many recordings belong to no album. */
  unassignedTracks: number;
  stats: MusicStats1500;
  revision: number;
}

export interface MediaOverviewTracks {
  tracks: MediaOverviewTrack1500[];
  total: number;
  revision: number;
}

export interface RecordWish120 {
  id: string;
  count: number;
  title: string;
  artist: string;
  updatedAt: number;
}

/** What the library tells about one file of a recording. */
export interface TrackFileInspection3100 {
  /** Bits per second. */
  bitrate: number | null;
  fileId: string;
  /** Allows one move of this very file to the recycle bin; empty when the file can't be moved. */
  tag: string;
  canTrash: boolean;
}

export interface ListSyncStatus {
  enabled: boolean;
  folder: string | null;
  pending: number;
  unresolved: number;
  localOnlyPlaylists: number;
  error: string | null;
}

/** How the folder that is shared by a link is set up. */
export interface OwnedCloudStatus1990 {
  editable: boolean;
  configured: boolean;
  restartRequired: boolean;
  errorCode?: string;
  storageAvailable?: boolean;
  verified?: boolean;
  folder?: string;
  empty?: boolean | null;
  checkedAt?: number | null;
  /** How many titles a running listing has found so far. */
  listed?: number;
}

export interface MusicSettingsAnswer {
  settings: MusicSettings1500;
}

interface Cancelled {
  cancelled: true;
}

export interface MusicSettingsChanges extends Partial<MusicSettingsRecord> {
  /** Switches by a source's `id` or `profileId`. */
  sourceEnabled3000?: Record<string, boolean>;
}

/** What many titles get at once; at least one of the lists. */
export interface ManyUpdates {
  languages?: string[];
  genres?: string[];
  /** The genres come to those that a title has; otherwise they take their place. */
  keepGenres?: boolean;
  /** Media that come to those with which a title is linked. */
  addedAlbumIds?: string[];
}

/** A text that the page saves as a file. */
export interface ExportedFile {
  name: string;
  mime: string;
  content: string;
}

/** Recordings that exist in several files, as a table to look through by hand. */
export interface MusicDuplicateReport1500 extends ExportedFile {
  summary: {
    /** How many recordings have copies that may go. */
    groups: number;
    candidateCopies: number;
    logicalBytes: number;
    backupLocations: number;
    /** The report never deletes anything. */
    deleted: 0;
    proof: string;
  };
}

/** Every request to the library: what it takes, and what it answers. */
export interface MusicActions {
  status: [arguments: { retry?: boolean; light1970?: boolean }, answer: MusicStatus1500];
  cancelRequest1970: [arguments: { cancelId1970: string }, answer: { cancelled: boolean }];
  cancelQuery: [arguments: { queryId: string }, answer: { cancelled: boolean }];
  releasePlayback1970: [arguments: { url: string }, answer: { released: boolean }];
  record: [arguments: { id: string }, answer: { record: MusicRecord1500 | null }];
  recordsForQueue: [arguments: { ids: string[] }, answer: { records: MusicRecord1500[] }];
  cancel: [arguments: object, answer: Cancelled];
  retryCache1970: [arguments: { recordIds?: string[] }, answer: CompleteAudioStatus1970];
  query: [arguments: MusicQuery1500, answer: MusicQueryResult1500];
  /** Tells the whole collection, as a text with a medium in each line. */
  mediaCollection1503: [arguments: { collection: LongText }, answer: object];
  playback: [
    arguments: { id: string; retry1970?: boolean; excludeLocationIds?: string[] },
    answer: PlaybackDescriptor1970,
  ];
  albumPlayback: [
    arguments: {
      operation?: "resolve" | "confirm" | "clear" | "setTracklistSource" | "clearTracklistSource";
      album: AlbumDescriptor1600;
      slotKey?: string;
      recordId?: string;
      source?: AlbumDescriptor1600;
    },
    answer: AlbumResolution1600,
  ];
  overview: [
    arguments: {
      offset?: number;
      limit?: number;
      /** Goes on in the overview that an earlier answer came from. */
      revision?: number;
      /** Asks for the tracks of this row. */
      rowId?: string;
      /** Looks among the recordings without an album. */
      unassignedQuery?: string;
    },
    answer: MediaOverviewRows | MediaOverviewTracks,
  ];
  update: [
    arguments: {
      id: string;
      favourite?: boolean;
      disliked?: boolean;
      favouriteStage110?: FavouriteStage;
      languages?: string[];
      genres?: string[];
      albumIds?: string[];
    },
    answer: { record: MusicRecord1500 },
  ];
  updateMany: [arguments: { ids: string[] } & ManyUpdates, answer: { updated: number }];
  playlist: [
    arguments: { operation?: "list" | "save" | "delete" } & Partial<MusicPlaylist1500>,
    answer: { playlists: MusicPlaylist1500[] },
  ];
  genres: [
    arguments: {
      operation?: "list" | "save";
      genres?: Omit<MusicGenre1500, "tagAliases">[];
      /** The ids of the list that was edited: what it didn't hold yet is kept. */
      seen?: string[];
    },
    answer: { genres: MusicGenre1500[]; enabledGenreIds: string[] },
  ];
  export: [arguments: object, answer: ExportedFile];
  duplicateReport: [arguments: object, answer: MusicDuplicateReport1500];
  oneDriveListSync: [
    arguments: { operation: "status" | "enable" | "sync" | "disable" },
    answer: ListSyncStatus,
  ];
  scan: [arguments: { deep?: boolean; preview?: boolean }, answer: ScanStart];
  scanFindings: [arguments: { scanId: string; offset?: number; limit?: number }, answer: ScanFindingsPage];
  confirmScanFindings: [
    arguments: { scanId: string; all?: true; ids?: string[] },
    answer: {
      accepted: number;
      skipped: number;
      remaining: number;
      scanId: string;
      removed?: number;
      remainingRemovals?: number;
      /** Files that are gone but stay listed, because their recordings may be elsewhere. */
      kept?: number;
    },
  ];
  discardScanFindings: [arguments: { scanId: string }, answer: { scanId: string; discarded: number }];
  configure: [arguments: { settings: MusicSettingsChanges }, answer: MusicSettingsAnswer];
  selectRoot: [
    arguments: { role?: MusicRootRole; defer?: boolean },
    answer: (MusicSettingsAnswer & { selected?: { role: MusicRootRole; path: string } }) | Cancelled,
  ];
  useWindowsMusic1980: [arguments: { role?: MusicRootRole }, answer: MusicSettingsAnswer];
  linkSources1980: [
    arguments: { selections: { id: string; mode: "add" | "primary" | "skip" }[] },
    answer: MusicSettingsAnswer,
  ];
  checkRoots1950: [
    arguments: Partial<Record<`${MusicRootRole}Root`, string>>,
    answer: { availability: Partial<Record<MusicRootRole, boolean>> },
  ];
  importIndex1990: [arguments: object, answer: { records: number; issues: number } | Cancelled];
  privateSourceStatus2001: [arguments: object, answer: OwnedCloudStatus1990];
  privateSourceCheck3000: [arguments: { link: string }, answer: OwnedCloudStatus1990];
  privateSourceSave2001: [arguments: { link: string }, answer: OwnedCloudStatus1990 & MusicSettingsAnswer];
  trackFile3100: [
    arguments: { id: string; locationId: string } & (
      | { operation: "inspect" }
      | { operation: "trash"; fileId: string; tag: string; confirmed: true }
    ),
    answer: TrackFileInspection3100 | { trashed: true },
  ];
  wishes120: [
    arguments: { operation: "list"; offset?: number } | { operation: "add"; id: string; click: string },
    answer: { entries: RecordWish120[]; total: number } | { id: string; count: number },
  ];
}

export type MusicAction = keyof MusicActions;
export type MusicArguments<Action extends MusicAction> = MusicActions[Action][0];
export type MusicAnswer<Action extends MusicAction> = MusicActions[Action][1];
