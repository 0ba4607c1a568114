/** The folder that is shared by a link, as far as the library works with it. */
import type { AudioSource } from "../../audio/complete-cache";
import type { MusicLocation1500, OwnedCloudStatus1990 } from "../../shared/music";

export interface SharedFile {
  id: string;
  itemId: string;
  cloudSource1990: string;
  relative: string;
  bytes: number;
  mtime: number;
}

/** One state of a file, as the service tells it. */
export interface FileRevision {
  /** The file's address, still without its parameters. */
  readonly endpoint: string;
  readonly p: string;
  readonly web: string;
  readonly id: string;
  readonly size: number;
  /** Empty where the service names the state by none. */
  readonly tag: string;
  /** The link's own revision at that time. */
  readonly revision: number;
}

export interface SharedFileInfo {
  readonly file: FileRevision;
  /** Nothing where the service doesn't tell. */
  readonly canTrash: boolean | undefined;
}

export interface OwnedCloud {
  /** Settles once the settings are read; tells whether the share is switched on. */
  readonly ready: Promise<unknown>;
  readonly enabled: boolean;
  readonly configured: boolean;
  readonly verified: boolean;
  readonly rootIdentity: string | undefined;
  settingsStatus?(): Promise<OwnedCloudStatus1990>;
  checkSettings?(link: unknown): Promise<OwnedCloudStatus1990>;
  saveSettings?(link: unknown): Promise<OwnedCloudStatus1990>;
  list(force: boolean, signal?: AbortSignal): Promise<SharedFile[]>;
  source(location: MusicLocation1500): AudioSource | Promise<AudioSource>;
  trackFileInfo?(location: MusicLocation1500, signal?: AbortSignal): Promise<SharedFileInfo>;
  /** In bits per second. */
  trackBitrate?(file: FileRevision, name: string, signal?: AbortSignal): Promise<number | null>;
  /** Moves exactly this state of the file to the folder's recycle bin; `confirm` is the last look before. */
  trashTrackFile?(
    location: MusicLocation1500,
    seen: FileRevision,
    signal: AbortSignal | undefined,
    confirm: () => void,
  ): Promise<void>;
  ensureVerified3000(options: { allowSaved: boolean; signal?: AbortSignal | undefined }): Promise<unknown>;
  close(): void;
}
