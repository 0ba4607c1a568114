/** What the music library gives to the host, and what the host gives to it. */
import type { EmitEvent, RequestService } from "../shared/bridge";
import type { OwnedCloud } from "./share/contract";

/** Where the owner's own music index lies, and what it describes. */
export interface OwnerIndex {
  file?: string;
  root?: string;
  sha256?: string;
}

export interface MusicLibrary extends RequestService {
  handleAudio(request: Request): Promise<Response | undefined>;
  /** The file behind an owner artwork's name, if there is one. */
  artworkFile6800(name: string): Promise<string | undefined>;
  /** Writes at once what would be written at a later time; nobody needs to wait for it. */
  save(): Promise<void>;
  /** Settles when the last write is done; further calls return the same close. */
  close(): Promise<void>;
}

export interface MusicLibraryOptions {
  dataPath: string;
  userDataPath: string;
  programDirectory: string;
  /** Opens once the first language is known; no source is read before. */
  startupReady3000: Promise<void>;
  ownedCloud1990?: OwnedCloud;
  ownerIndex1990?: OwnerIndex;
  personalHome6800: boolean;
  pickIndex1990: () => Promise<{ file: string; root?: string } | undefined>;
  pickFolder: (role: string) => Promise<string | undefined>;
  recycleOneDriveFile?: (file: string) => Promise<void>;
  privateOneDriveRoots?: string[];
  windowsMusicPath1980: string;
  preparedRoutesPath: string;
  seedPath?: string;
  languageRulesPath?: string;
  emit: EmitEvent;
}
