/**
 * The services that the program is made of. Each is created once at start by its factory in `service-factories.ts`. Any
 * may be absent: tests start the host with the few that they need, and two may fail without keeping the program closed.
 * A request to an absent one is answered as unavailable.
 */
import type { DiscogsClient, DiscogsOptions } from "../catalogue/host/discogs";
import type { Desktop, DesktopWindow } from "../desktop/desktop";
import type { CloudFolder, CloudOptions } from "../exchange/host/cloud-folder";
import type { LanExchange, LanExchangeOptions } from "../exchange/host/lan-exchange";
import type { RadioRelay, RadioRelayOptions } from "../extras/host/radio-relay";
import type { UpdaterOptions } from "../install/updates/updater";
import type { MusicLibrary, MusicLibraryOptions, OwnerIndex } from "../music/contract";
import type { OwnedCloud } from "../music/share/contract";
import type { LinkSeed } from "../music/share/link";
import type { OwnerOneDriveOptions } from "../music/share/owner-onedrive";
import type { PreparedSources } from "../music/share/prepared-sources";
import type { EmitEvent, RequestService } from "../shared/bridge";
import type { Language } from "../shared/languages";
import type { WindowLayout, WindowLayoutOptions } from "./windows/layout";
import type { PlayerWindows, PlayerWindowsOptions } from "./windows/player-windows";
import type { WindowRecovery, WindowRecoveryOptions } from "./windows/recovery";
import type { ScreenAwake, ScreenAwakeOptions } from "./windows/screen-awake";
import type { WindowsIntegration } from "./windows/shell-integration";

export interface DataPaths extends RequestService {
  /** The folder that a file of this name is offered to be saved in. */
  outputFolder(name?: string): string;
}

interface OwnerSeed extends LinkSeed {
  readonly index?: OwnerIndex;
}

export interface Printing {
  printDocument(request: unknown): Promise<void>;
  cancelPrintDocument(requestId: unknown): void;
  /** Ends the running job without a word. */
  drop(): void;
}

export type VoiceKind = "listen" | "speak";

export interface Speech {
  /** Whether this system can speak and listen. */
  isAvailable(): boolean;
  voice(kind: VoiceKind, language: unknown, requestId: unknown, text: unknown): Promise<void>;
  stopVoice(kind: VoiceKind): void;
}

/** Host state that several parts of the host read and set. */
export interface HostState {
  mainWindow?: DesktopWindow;
  mainRecovery100?: WindowRecovery;
  /** The program may end; a close is no longer turned into a question. */
  allowQuit: boolean;
  musicClosing1500: boolean;
  musicClosed1500: boolean;
  languageChosen3000: boolean;
  /** Language of the host's own dialogs. */
  uiLanguage: Language;
  readonly launchId: string;
}

/** What every part of the host works with. */
export interface Host {
  readonly desktop: Desktop;
  readonly platform: NodeJS.Platform;
  /** The folder of the host's own files. */
  readonly hostDirectory: string;
  readonly programDirectory: string;
  readonly state: HostState;
  readonly emit: EmitEvent;
  /** What runs by now; one that is absent stays undefined. */
  readonly services: Services;
}

interface Services {
  screenAwake?: ScreenAwake;
  paths?: DataPaths;
  music?: MusicLibrary;
  cloud?: CloudFolder;
  discogs?: DiscogsClient;
  radio?: RadioRelay;
  cover?: RequestService;
  lan?: LanExchange;
  update?: RequestService;
  windowLayout?: WindowLayout;
  playerWindows?: PlayerWindows;
  printing?: Printing;
  speech?: Speech;
}

export interface ServiceFactories {
  screenAwake?(options: ScreenAwakeOptions): ScreenAwake;
  /** Copies the data folder in a process of its own. */
  dataBackup?(options: {
    programDirectory: string;
    destination: string;
    scriptCommand: Desktop["scriptCommand"];
    /** Ends it, and takes away what is there of the copy. */
    signal?: AbortSignal;
    onProgress?(percent: number): void;
  }): Promise<{ path: string; time: string }>;
  /** An owner's music sources, prepared in the data folder. */
  privateSources?(programDirectory: string): Promise<PreparedSources | undefined>;
  /** The seed that a build for one owner carries. */
  ownerSeed?: OwnerSeed;
  ownerOneDrive?(options: OwnerOneDriveOptions): OwnedCloud;
  music?(options: MusicLibraryOptions): MusicLibrary;
  cloud?(options: CloudOptions): CloudFolder;
  discogs?(options: DiscogsOptions): DiscogsClient;
  radio?(options: RadioRelayOptions): RadioRelay;
  cover?(): RequestService;
  lan?(options: LanExchangeOptions): LanExchange;
  update?(options: UpdaterOptions): RequestService;
  windowLayout?(options: WindowLayoutOptions): WindowLayout;
  windowRecovery?(options: WindowRecoveryOptions): WindowRecovery;
  playerWindows?(options: PlayerWindowsOptions): PlayerWindows;
  printing?(host: Host): Printing;
  speech?(host: Host): Speech;
  /** Lets the user save a manual and opens the copy. */
  bundledPdf?(options: {
    file: string;
    parent: DesktopWindow;
    documentsPath: string;
    dialog: Desktop["dialog"];
    shell: Desktop["shell"];
    title: string;
  }): Promise<unknown>;
  windowsIntegration?: WindowsIntegration;
}
