/** The folder that is shared by a link, as far as the library works with it. */
import type { AudioSource } from "../audio/complete-cache";
import type { MusicLocation1500, OwnedCloudStatus1990 } from "../shared/music";

export interface SharedFile {
  id: string;
  itemId: string;
  cloudSource1990: string;
  relative: string;
  bytes: number;
  mtime: number;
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
  source(location: MusicLocation1500): Promise<AudioSource>;
  ensureVerified3000(options: { allowSaved: boolean; signal?: AbortSignal | undefined }): Promise<unknown>;
  close(): void;
}
