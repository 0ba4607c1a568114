/** The way of the page for two computers: its folder, what a sync or a restore would do, and the user's word on it. */
import { type CloudFolderStatus, DEFAULT_CLOUD_SCOPE } from "../../shared/cloud-folder";
import { errorCode } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import type { Language } from "../../shared/languages";
import { withoutMark } from "../../shared/long-text";
import type { MediaKind } from "../../ui/collection/rules/kinds";
import {
  cloudBridgeAvailable,
  cloudStatus,
  configureCloud,
  runCloudOperation,
} from "../../ui/shell/base/cloud-requests";
import { createStore, type Store } from "../../ui/shell/base/store";
import type { AppPreferences } from "../../ui/shell/preferences/preferences";
import type { Root } from "../../ui/shell/root/types";
import { cloudFailureHints, cloudTextsFor } from "../../ui/texts/cloud-panel";
import { damagedSettingsTexts } from "../../ui/texts/damaged-settings";
import { keyedText } from "../../ui/texts/read";
import { changeCollection } from "../change-collection";
import { chooseSide, createPanelTasks, type PanelTasks } from "../panel-tasks";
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
  root: Pick<Root, "store" | "pickFileContent" | "locale">;
  blocked?: boolean;
  canApply?(): boolean;
  onApplied(applied: AppliedSync): Promise<void>;
  onBusyChange(busy: boolean): void;
}

export interface CloudFlowState {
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
  configure(changes: Configuration): Promise<void>;
  /** Takes over the typed name, if it is a new one. */
  leaveScope(): void;
  selectFolder(): Promise<void>;
  previewSync(): Promise<void>;
  mergeFile(): Promise<void>;
  backUp(): Promise<void>;
  listCloudBackups(): Promise<void>;
  listSafetyCopies(): Promise<void>;
  previewRestore(source: RestoreSource): Promise<void>;
  choose(key: string, side: "local" | "remote"): Promise<void>;
  apply(): Promise<void>;
  cancel(): void;
}

const LOOK_MS = 60_000;
const SETTINGS_FILE = "Daten\\Einstellungen\\kf-cloud-v1.json";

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

  const configure = (changes: Configuration) =>
    run(async () => {
      show();
      const status = await configureCloud(changes);
      state.set({ status });
      if (changes.syncEnabled && status.connected) show(await sync.previewCloudSync());
    });

  const list = (read: () => Promise<RestoreSource[]>) =>
    run(async () => {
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
      if (status && name !== "" && name !== status.scope) void configure({ scope: name });
    },
    selectFolder: () =>
      run(async () => {
        show();
        state.set({ status: await runCloudOperation("selectFolder") });
      }),

    previewSync: () => run(async () => show(await sync.previewCloudSync())),
    mergeFile: () =>
      run(async () => {
        show(state.get().preview);
        const { content } = await root.pickFileContent();
        show(await sync.previewBackupMerge(withoutMark(content)));
      }),
    backUp: () =>
      run(async () => {
        const name = await sync.writeCloudBackup(options().prefs, state.get().kinds);
        tasks.say(`${texts().backupSaved}: ${name}`);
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
    previewRestore: (source) => run(async () => show(await sync.previewCloudRestore(source))),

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
      show();
      tasks.say("");
    },
  };
}

function failureText(error: unknown, lang: Language): string {
  const code = errorCode(error);
  // The host is there, so the service could not start.
  if (cloudBridgeAvailable() && code === "unavailable") {
    return keyedText(damagedSettingsTexts, lang, "settings", { file: SETTINGS_FILE });
  }
  const texts: Readonly<Record<string, unknown>> = cloudTextsFor(lang);
  const ofCode = code !== undefined && Object.hasOwn(texts, code) ? texts[code] : undefined;
  const text = typeof ofCode === "string" ? ofCode : String(texts.failed);
  const file = error instanceof SharedFileError ? error.file : undefined;
  if (file) return `${text}\n${keyedText(cloudFailureHints, lang, "unreadable", { file })}`;
  // Each sync adds a file, and the program never removes one.
  return code === "limit" ? `${text}\n${keyedText(cloudFailureHints, lang, "full")}` : text;
}
