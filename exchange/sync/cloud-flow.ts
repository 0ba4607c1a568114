/** The way of the page for two computers: its folder, what a sync or a restore would do, and the user's word on it. */

import { UnsoundMediumError } from "../../documents/medium-line";
import type { MediaKind } from "../../records/kinds";
import type { AppPreferences } from "../../records/settings/preferences";
import { type CloudFolderStatus, DEFAULT_CLOUD_SCOPE } from "../../shared/cloud-folder";
import { CodedError, DISK_FULL, errorCode, errorMessage, FILE_NOT_READ } from "../../shared/errors";
import type { ExchangeFailure } from "../../shared/exchange-failures";
import { isPlainRecord } from "../../shared/json";
import type { Language } from "../../shared/languages";
import { withoutMark } from "../../shared/long-text";
import { cloudTextsFor } from "../../texts/cloud-panel";
import { exchangeHints } from "../../texts/exchange-hints";
import { keyedText } from "../../texts/read";
import { withColon } from "../../texts/with-colon";
import {
  cloudBridgeAvailable,
  cloudStatus,
  configureCloud,
  runCloudOperation,
} from "../../ui/shell/base/cloud-requests";
import { createStore, type Store } from "../../ui/shell/base/store";
import type { Root } from "../../ui/shell/root/types";
import { changeCollection } from "../change-collection";
import { choicesThatHold, chooseSide, createPanelTasks, type PanelTasks } from "../panel-tasks";
import { settingsFailure } from "../settings-failure";
import {
  type AppliedSync,
  type CloudSync,
  hasNews,
  type RestoreSource,
  SharedFileError,
  type SyncPreview,
} from "./contract";

export interface CloudFlowOptions {
  lang: Language;
  prefs: AppPreferences;
  sync: CloudSync;
  root: Pick<Root, "store" | "pickFileContent" | "locale" | "openChoices">;
  blocked?: boolean;
  canApply?(): boolean;
  onApplied(applied: AppliedSync): Promise<void>;
  onBusyChange(busy: boolean): void;
}

interface CloudFlowState {
  /** Absent until the host has told it. */
  status: CloudFolderStatus | undefined;
  /** The name of the shared collection, as far as it is typed. */
  scope: string;
  preview: SyncPreview | undefined;
  /** The user asked for the preview, and no look in the background. */
  isAsked: boolean;
  /** To choose from. */
  backups: readonly RestoreSource[];
  /** What the next backup covers; all when absent. */
  kinds: readonly MediaKind[] | undefined;
  /** A change was stored, and the program ended before it could confirm it. */
  isInterrupted: boolean;
}

type Configuration = Parameters<typeof configureCloud>[0];

export interface CloudFlow {
  readonly state: Store<CloudFlowState>;
  readonly tasks: PanelTasks;
  /** Looks for news every minute until the returned function is called. */
  open(): () => void;
  configure(changes: Configuration): void;
  /** Takes over the typed name, if it is a new one. */
  leaveScope(): void;
  selectFolder(): void;
  previewSync(): void;
  mergeFile(): void;
  backUp(): Promise<void>;
  listCloudBackups(): void;
  listSafetyCopies(): void;
  previewRestore(source: RestoreSource): Promise<void>;
  choose(key: string, side: "local" | "remote"): Promise<void>;
  apply(): Promise<void>;
  cancel(): void;
}

const LOOK_MS = 60_000;
/** The code for a picked file that is something else. */
const NO_BACKUP = "no-backup";

/** The options are those of the moment. */
export function createCloudFlow(options: () => CloudFlowOptions): CloudFlow {
  const { sync, root } = options();
  const state = createStore<CloudFlowState>({
    status: undefined,
    scope: DEFAULT_CLOUD_SCOPE,
    preview: undefined,
    isAsked: true,
    backups: [],
    kinds: undefined,
    isInterrupted: false,
  });
  const tasks = createPanelTasks({
    isBlocked: () => options().blocked === true,
    onBusyChange: (busy) => options().onBusyChange(busy),
    failureText: (error) => failureText(error, options().lang),
  });
  const texts = () => cloudTextsFor(options().lang);

  const run = (task: () => Promise<void>) =>
    tasks.run(async () => {
      try {
        await task();
      } catch (error) {
        // The folder has gone since the page asked for it.
        if (errorCode(error) === "disconnected") await loadStatus().catch(() => undefined);
        throw error;
      }
    });

  async function loadStatus(): Promise<void> {
    const status = await cloudStatus();
    state.set({ status, scope: status.scope || DEFAULT_CLOUD_SCOPE });
  }

  async function readInterrupted(): Promise<void> {
    const stored = await root.store.readSyncState().catch(() => undefined);
    if (!stored) return;
    const { journal } = stored;
    state.set({ isInterrupted: isPlainRecord(journal) && journal.phase === "local-applied" });
  }

  function show(preview?: SyncPreview, backups: readonly RestoreSource[] = [], isAsked = true): void {
    state.set({ preview, backups, isAsked });
  }

  async function look(): Promise<void> {
    try {
      const found = await sync.previewCloudSync();
      if (tasks.isIdle() && hasNews(found)) show(found, [], false);
    } catch (error) {
      if (errorCode(error) !== "busy" && tasks.isIdle()) tasks.fail(error);
    }
  }

  /** The minute starts anew with each task and each preview. */
  function lookEachMinute(): () => void {
    let timer: ReturnType<typeof setInterval> | undefined;
    function follow(): void {
      const { status, preview } = state.get();
      const mayLook = status?.syncEnabled === true && status.connected && !tasks.state.get().busy && !preview;
      if (mayLook === (timer !== undefined)) return;
      clearInterval(timer);
      timer = mayLook ? setInterval(look, LOOK_MS) : undefined;
    }
    const ends = [state.subscribe(follow), tasks.state.subscribe(follow), () => clearInterval(timer)];
    return () => {
      for (const end of ends) end();
    };
  }

  /** A task that ends the preview, and so the choices in it. */
  const runAnew = (task: () => Promise<void>, stay?: () => void) =>
    root.openChoices.leave(() => void run(task), stay);

  const configure = (changes: Configuration, stay?: () => void) =>
    runAnew(async () => {
      show();
      const status = await configureCloud(changes);
      state.set({ status });
      if (changes.syncEnabled && status.connected) show(await sync.previewCloudSync());
    }, stay);

  /** The same questions aren't asked again. */
  async function lookAgain(): Promise<void> {
    const { preview } = state.get();
    const found = await sync.previewCloudSync();
    const choices = preview?.kind === "sync" ? choicesThatHold(preview, found.conflicts) : {};
    show(Object.keys(choices).length > 0 ? await sync.buildSyncPreview(found, choices) : found);
  }

  const list = (read: () => Promise<RestoreSource[]>) =>
    runAnew(async () => {
      show();
      const found = await read();
      show(undefined, found);
      if (found.length === 0) tasks.say(texts().empty, "plain");
    });

  return {
    state,
    tasks,
    open() {
      const ends = [tasks.open(), lookEachMinute()];
      loadStatus().catch(() => undefined);
      void readInterrupted();
      return () => {
        for (const end of ends) end();
      };
    },

    configure,
    leaveScope() {
      const { status, scope } = state.get();
      const name = scope.trim();
      if (!status || name === "" || name === status.scope) return;
      configure({ scope: name }, () => state.set({ scope: status.scope }));
    },
    selectFolder: () =>
      runAnew(async () => {
        show();
        state.set({ status: await runCloudOperation("selectFolder") });
      }),

    previewSync: () => (state.get().preview?.kind === "merge" ? runAnew(lookAgain) : void run(lookAgain)),
    mergeFile: () =>
      runAnew(async () => {
        show(state.get().preview);
        const { content } = await root.pickFileContent().catch((error) => {
          throw errorMessage(error) === FILE_NOT_READ ? new CodedError(NO_BACKUP, FILE_NOT_READ) : error;
        });
        show(await sync.previewBackupMerge(withoutMark(content)).catch(refuseBackup));
      }),
    backUp: () =>
      run(async () => {
        const name = await sync.writeCloudBackup(options().prefs, state.get().kinds);
        tasks.say(`${withColon(texts().backupSaved)} ${name}`);
      }),

    listCloudBackups: () => list(async () => (await sync.listCloudBackups()).map(({ name }) => ({ name }))),
    listSafetyCopies: () =>
      list(async () => {
        const copies = await root.store.listSafetyCopies();
        return copies.map(({ id, createdAt }) => ({
          name: new Date(createdAt).toLocaleString(root.locale()),
          localBackupId: id,
        }));
      }),
    previewRestore: (source) =>
      run(async () => show(await sync.previewCloudRestore(source).catch(refuseBackup))),

    choose: (key, side) => chooseSide({ state, rebuild: sync.buildSyncPreview, fail: tasks.fail }, key, side),
    apply: () =>
      run(async () => {
        const { preview } = state.get();
        if (!preview) return;
        const { prefs, canApply, onApplied } = options();
        const change = async () => onApplied(await sync.applySyncPreview(preview, prefs, canApply));
        await changeCollection(root.store, change, (items) => onApplied({ items })).finally(readInterrupted);
        show();
        tasks.say(texts().applied);
        if (cloudBridgeAvailable()) await loadStatus();
      }),
    cancel() {
      root.openChoices.leave(() => {
        show();
        tasks.say("");
      });
    },
  };
}

/** What has no code comes from looking at the file's content. */
function refuseBackup(error: unknown): never {
  throw errorCode(error) ? error : new CodedError(NO_BACKUP, errorMessage(error));
}

/** By the code of a failure. */
const HINTS: Readonly<Record<string, string>> = {
  disabled: "disabled",
  disconnected: "disconnected",
  eacces: "refused",
  enospc: "space",
  eperm: "refused",
  erofs: "refused",
  // Each sync adds a file, and the program never removes one.
  limit: "full",
  [NO_BACKUP]: "backup",
  readback: "refused",
  ...({
    "too-large": "large",
    "unsound-medium": "unsound",
    worn: "worn",
  } satisfies Partial<Record<ExchangeFailure, string>>),
};

function failureText(error: unknown, lang: Language): string {
  // The database of this computer names no code.
  const code = errorCode(error) ?? (errorMessage(error) === DISK_FULL ? "enospc" : "");
  const settings = settingsFailure(error, lang);
  if (settings) return settings;
  const texts: Readonly<Record<string, unknown>> = cloudTextsFor(lang);
  const ofCode = Object.hasOwn(texts, code) ? texts[code] : undefined;
  const text = typeof ofCode === "string" ? ofCode : String(texts.failed);
  const file = error instanceof SharedFileError ? error.file : undefined;
  const medium = error instanceof UnsoundMediumError ? error.medium : undefined;
  const hint = file ? "unreadable" : HINTS[code];
  return hint ? `${text}\n${keyedText(exchangeHints, lang, hint, { file, medium })}` : text;
}
