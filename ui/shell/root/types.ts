/**
 * The root of the main window: the state that more than one screen shares, and the services with which pages and
 * dialogs change it. Screens reach both through `useRoot` and `useRootState` and in no other way.
 */
import type { KlangfachBackup } from "../../../documents/backup-document";
import type { PickedFile } from "../../../documents/picked-file";
import type { KlangfachExcelRestore, RepairChoice } from "../../../documents/repair-file";
import type { PersonalRepairPreview } from "../../../documents/repair-plan";
import type { MediaKind } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import type { AppPreferences } from "../../../records/settings/preferences";
import type { Language } from "../../../shared/languages";
import type { LongText } from "../../../shared/long-text";
import type { PrintHtmlDocument } from "../base/print-transport";
import type { Store } from "../base/store";
import type { Voice } from "../base/voice";
import type { PageStore } from "../store/page-store";
import type { RestorePreview } from "../store/restore";
import type { CollectionRevision } from "../store/stored-collection";
import type { Announcements } from "./announcements";
import type { Editor } from "./editor";
import type { Imports } from "./imports";
import type { AppPageId } from "./navigation";
import type { OpenChoices } from "./open-choices";
import type { RecordTexts } from "./record-texts";
import type { Releases } from "./releases";
import type { Search } from "./search";

export type StatisticsTab = "overview" | "genres" | "years" | "shelves" | "artists" | "duplicates" | "both";

/** Short, standard or detailed. */
export type HelpLevel = 0 | 1 | 2;

/** Something that waits for a second tap before it removes or replaces records. */
export type Confirmation = { stage: 1 | 2 } & Change;

type Change =
  | { type: "one"; album: MediaRecord }
  | { type: "demo" | "all" }
  | { type: "restore"; raw: KlangfachBackup; restore: RestorePreview }
  /** What is left of a damaged collection becomes the collection. */
  | { type: "salvage"; restore: RestorePreview };

/** A repair file, and what it would do to the collection. */
interface RepairReview {
  data: KlangfachExcelRestore;
  preview: PersonalRepairPreview;
}

export interface MusicPageRequest1500 {
  /** The medium of the collection. */
  albumId: string;
  /** New for each request. */
  nonce: number;
  /** What to search for. */
  query?: string;
  albumPlayback?: boolean;
  /** The page with the medium's details; who plays nothing goes back there. */
  from?: AppPageId;
}

export interface RootState {
  page: AppPageId;
  musicMode: "player" | "management";
  /** What a medium's details asked the music page for. */
  musicRequest: MusicPageRequest1500 | undefined;
  items: readonly MediaRecord[];
  loaded: boolean;
  /** Why the collection could not be read at the start; while it stands, nothing replaces the stored collection. */
  startFailure: string;
  backupStatus: CollectionRevision | undefined;
  coverMap: Readonly<Record<string, string>>;
  panelBusy: boolean;
  demoOfferShown: boolean;
  demoOfferAnswered: boolean;
  voiceEnabled: boolean;
  preferences: AppPreferences;
  busy: boolean;
  /** German, lines separated by line feeds. */
  errorText: string;
  /** In the interface language. */
  noticeText: string;
  closing: boolean;
  listening: boolean;
  /** What the guided entry is asking, in the interface language. */
  spokenQuestion: string;
  details: MediaRecord | undefined;
  exitDialog: boolean;
  confirmation: Confirmation | undefined;
  repairReview: RepairReview | undefined;
  /** The kinds that the next backup holds; all when none are chosen. */
  backupScope: readonly MediaKind[] | undefined;
  /** Exports and printed lists hold the songs of the media as well. */
  exportWithTracks: boolean;
  genreDialog: boolean;
  sortDialog: boolean;
  crestDialog: boolean;
  statisticsTab: StatisticsTab;
  helpLevel: HelpLevel;
}

/** An operation runs: most controls that start something wait. */
export function isOccupied({ busy, panelBusy }: RootState): boolean {
  return busy || panelBusy;
}

export interface Root {
  readonly state: Store<RootState>;
  readonly editor: Editor;
  readonly search: Search;
  readonly texts: RecordTexts;
  readonly announcements: Announcements;
  readonly imports: Imports;
  readonly releases: Releases;
  readonly openChoices: OpenChoices;
  readonly voice: Voice;
  /** For what joins this collection with another device's; all else goes through the services below. */
  readonly store: PageStore;

  /** The German text in the interface language. */
  translateText(german: string): string;
  language(): Language;
  locale(): string;
  /** Offers a text to be saved; one file at a time for the whole program. */
  exportTextFile(name: string, text: LongText, mime: string): Promise<void>;
  /** Lets the user open one file. */
  pickFileContent(): Promise<PickedFile>;
  exportBinaryFile(name: string, bytes: Uint8Array, mime: string): Promise<void>;
  /** Asks how to print a prepared document. Refused with a message for the person while anything else runs. */
  runPrintJob(...document: Parameters<PrintHtmlDocument>): Promise<void>;
  showError(german: string): void;
  showNotice(text: string): void;
  /** Runs one operation at a time; its failure becomes the error text. Never fails itself. */
  runBusyOperation(task: () => Promise<void>): Promise<void>;
  saveCollectionItems(items: readonly MediaRecord[]): Promise<void>;
  refreshBackupStatus(): Promise<void>;
  writeAutomaticBackup(kinds?: readonly MediaKind[]): Promise<void>;
  /** Saves a full backup before the collection changes as a whole. The window for it says so. */
  saveFormerCollection(): Promise<void>;
  /** Offers the text of a backup to be saved under its name. */
  exportBackup(text: LongText, full: boolean, isFormer?: boolean): Promise<void>;
  /** Shows the collection as another operation left it in the store. */
  takeOverCollection(items: readonly MediaRecord[]): Promise<void>;
  /** After a start: gives a restored collection its preferences when they didn't reach the disk. */
  completeRestore(): Promise<void>;
  /** Opens a file of the user's: a backup to restore, or a repair to review. */
  startRestore(): Promise<void>;
  /** The same with the text of a file that is open already. */
  restoreFrom(content: LongText): Promise<void>;
  /** Offers the collection that this build brought along as a restore. */
  openPreparedCollectionRestore(): Promise<void>;
  /** Makes the preferences of a prepared collection the user's own. */
  takeStartPreferences(preferences: AppPreferences): Promise<void>;
  /** For a person without a backup: keeps what can still be read of a damaged collection. */
  continueWithRest(): Promise<void>;
  /** Plans the open restore anew for other kinds. */
  replanRestore(kinds?: readonly MediaKind[]): Promise<void>;
  restoreBackup(preview: RestorePreview): Promise<void>;
  clearCollection(): Promise<void>;
  applyRepairChoices(choices: readonly RepairChoice[]): Promise<void>;
  savePreference<Name extends keyof AppPreferences>(name: Name, value: AppPreferences[Name]): boolean;
  navigateTo(page: AppPageId): void;
  openDetails(record: MediaRecord): void;
  stopVoiceActivity(): void;
  /**
   * Listens and speaks as one turn, whose failure is shown. Whatever the turn waited for counts only while it is current.
   */
  runVoiceTurn(talk: (isCurrent: () => boolean) => Promise<void>): Promise<void>;
  dictateText(take: (text: string) => void): Promise<void>;
  /** Asks for a medium aloud and writes the answers into the editor. Saving is left to the person. */
  runGuidedVoiceEntry(): Promise<void>;
  requestExit(): void;
  exitNow(): Promise<void>;
  backupAndExit(): Promise<void>;
  /** Answers a host's back action; the event is marked when something was done. */
  handleBackRequest(back: Event): void;
  markDemoOfferAnswered(): void;
  loadDemoData(): Promise<void>;

  /** Whether something may begin that must not meet a running edit; asked when it matters, never kept. */
  noEditRunning(): boolean;
  /** The same for a restore, which runs and has its own dialog open when it asks. */
  restoreMayApply(): boolean;

  /** Loads the collection, once, and listens to the window until the returned function is called. */
  start(): () => void;
}
