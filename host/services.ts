/**
 * What the host's core asks of the services that the program is made of. Each is created once at start; one that
 * is absent leaves its requests answered as unavailable.
 */
import type { Language } from "../shared/languages";

export interface RequestService {
  request(fields: unknown): Promise<unknown>;
}

export interface MusicLibrary extends RequestService {
  handleAudio(request: Request): Promise<Response | undefined>;
  /** The file behind an owner artwork's name, if there is one. */
  artworkFile6800(name: string): Promise<string | undefined>;
  /** Settles when the last write is done; further calls return the same close. */
  close(): Promise<void>;
}

export interface CloudFolder extends RequestService {
  close(): void;
}

export interface DiscogsClient extends RequestService {
  cover(key: string): Promise<{ bytes: Uint8Array<ArrayBuffer>; mime: string } | undefined>;
  close(): void;
}

export interface RadioRelay {
  request(fields: unknown): unknown;
  handle(request: Request): Promise<Response>;
  stop(): void;
}

export interface LanExchange extends RequestService {
  close(): void;
}

export interface DataPaths extends RequestService {
  /** The folder that a file of this name is offered to be saved in. */
  outputFolder(name?: string): string;
}

/** Host state that several parts of the host read and set. */
export interface HostState {
  /** The program may end; a close is no longer turned into a question. */
  allowQuit: boolean;
  musicClosing: boolean;
  musicClosed: boolean;
  languageChosen: boolean;
  /** Language of the host's own dialogs. */
  uiLanguage: Language;
  readonly launchId: string;
}
