/** Replaces the collection as a whole. Everything here first saves what is there to a file of the user's. */
import type { KlangfachBackup } from "../../../documents/backup-document";
import type { PickedFile } from "../../../documents/picked-file";
import { isRepairFile, type RepairChoice, validatePersonalRepairFile } from "../../../documents/repair-file";
import type { MediaKind } from "../../../records/kinds";
import { markLocationConflicts } from "../../../records/location";
import type { MediaRecord } from "../../../records/record";
import { type AppPreferences, normalizePreferences } from "../../../records/settings/preferences";
import { errorMessage, FILE_NOT_READ, FILE_TOO_LARGE, TEXT_TOO_LARGE } from "../../../shared/errors";
import { isPlainRecord, sameValue } from "../../../shared/json";
import { type LongText, withoutMark } from "../../../shared/long-text";
import type { ParseJson } from "../base/large-json";
import { readStored, writeStored } from "../base/storage";
import { readPreferences } from "../preferences/stored-preferences";
import { writeBackupText } from "../store/build-backup";
import { RESTORED_PREFERENCES, type RestoredPreferences } from "../store/collection-transactions";
import type { PageStore } from "../store/page-store";
import { applyRestore, previewRestore, type RestorePreview } from "../store/restore";
import { isEditRunning } from "./edits";
import type { Root } from "./types";

export interface BackupServices {
  store: PageStore;
  pickFileContent(): Promise<PickedFile>;
  parseJson: ParseJson;
}

const NOT_TAKEN = "Wähle eine andere Sicherung. Deine Sammlung ist unverändert.";
const notTaken = (error: unknown) => new Error(`${errorMessage(error)}\n${NOT_TAKEN}`);
/** Names the restore whose preferences the local storage holds. */
const PREFERENCES_FROM = "kf-restored-preferences";

export function createBackups(root: Root, { store, pickFileContent, parseJson }: BackupServices) {
  const { state } = root;

  async function takeOverCollection(items: readonly MediaRecord[]): Promise<void> {
    // Some may have been left as an older program stored them.
    state.set({ items: markLocationConflicts(items), startFailure: "", details: undefined });
    await root.refreshBackupStatus();
  }

  function takeOverPreferences({ id, preferences }: RestoredPreferences): void {
    state.set({ preferences: normalizePreferences(preferences) });
    writeStored(PREFERENCES_FROM, id);
  }

  /**
   * The local storage reaches the disk later than the database. When the computer fails in between, a restored
   * collection would come back with the old preferences.
   */
  async function completeRestore(): Promise<void> {
    const restored = (await store.readPageStoreKey(RESTORED_PREFERENCES)) as RestoredPreferences | undefined;
    if (restored && restored.id !== readStored(PREFERENCES_FROM)) takeOverPreferences(restored);
  }

  /** At once, for the next change of any preference would write the old ones over them. */
  async function takeStartPreferences(preferences: AppPreferences): Promise<void> {
    state.set({ preferences });
    try {
      if (!sameValue(readPreferences(), preferences)) throw new Error("They weren't stored");
      await store.confirmStartPreferences();
    } catch {
      root.showError(
        "Der Bestand wurde eingerichtet. Seine Starteinstellungen konnten noch nicht gespeichert werden. Bitte erneut versuchen.",
      );
    }
  }

  async function offerRestore(backup: unknown): Promise<void> {
    const restore = await previewRestore(store, backup, undefined, state.get().preferences);
    state.set({ confirmation: { stage: 1, type: "restore", raw: restore.parsed, restore } });
  }

  async function openChosenFile(): Promise<void> {
    const { content } = await pickFileContent().catch((error: unknown) => {
      const isRefused = [FILE_NOT_READ, FILE_TOO_LARGE].includes(errorMessage(error));
      throw isRefused ? notTaken(error) : error;
    });
    await openFile(content);
  }

  async function openFile(content: LongText): Promise<void> {
    try {
      await openText(content);
    } catch (error) {
      throw notTaken(error);
    }
  }

  async function openText(content: LongText): Promise<void> {
    const value = await parseJson(withoutMark(content)).catch(() => {
      throw new Error("Keine gültige Klangfach-Sicherung.");
    });
    if (isRepairFile(value)) {
      const data = validatePersonalRepairFile(value);
      state.set({ repairReview: { data, preview: await store.previewPersonalRepair(data) } });
      return;
    }
    await offerRestore(completePreferences(value, state.get().preferences));
  }

  async function offerRest(): Promise<void> {
    const restore = await previewRestore(store, undefined, undefined, state.get().preferences);
    if (restore.damaged) state.set({ confirmation: { stage: 1, type: "salvage", restore } });
    // It was only busy for a moment.
    else await takeOverCollection(restore.before.albums);
  }

  /** What is left of a damaged collection is no full backup, and is named as such. */
  async function saveRest(rest: KlangfachBackup): Promise<void> {
    let text: LongText;
    try {
      text = await writeBackupText(rest);
    } catch (error) {
      // It stays in the database as well, so the way back is open to large collections too.
      if (errorMessage(error) === TEXT_TOO_LARGE) return;
      throw error;
    }
    await root.exportBackup(text, false, true);
  }

  return {
    takeOverCollection,
    completeRestore,
    takeStartPreferences,
    startRestore: () => root.runBusyOperation(openChosenFile),
    restoreFrom: (content: LongText) => root.runBusyOperation(() => openFile(content)),
    openPreparedCollectionRestore: () =>
      root.runBusyOperation(async () => offerRestore(await store.fetchPreparedCollection())),
    continueWithRest: () => root.runBusyOperation(offerRest),

    replanRestore: (kinds?: readonly MediaKind[]) =>
      root.runBusyOperation(async () => {
        const { confirmation, preferences } = state.get();
        if (confirmation?.type !== "restore" || confirmation.stage !== 1) return;
        const restore = await previewRestore(store, confirmation.raw, kinds, preferences);
        if (state.get().confirmation === confirmation)
          state.set({ confirmation: { ...confirmation, restore } });
      }),

    async restoreBackup(preview: RestorePreview) {
      if (preview.damaged) await saveRest(preview.before);
      else await root.saveFormerCollection();
      const { preferences } = state.get();
      const restored = await applyRestore(store, preview, preferences, root.restoreMayApply);
      const { journalId: id, preferences: brought } = restored;
      if (brought) takeOverPreferences({ id, preferences: brought });
      await takeOverCollection(restored.items);
    },

    async clearCollection() {
      const { startFailure } = state.get();
      if (startFailure) throw new Error(startFailure);
      await root.saveFormerCollection();
      const items = await store.saveCollection([], { clearCatalog: true, replaces: state.get().items });
      root.markDemoOfferAnswered();
      await takeOverCollection(items);
    },

    applyRepairChoices: (choices: readonly RepairChoice[]) =>
      root.runBusyOperation(async () => {
        const { repairReview } = state.get();
        if (!repairReview?.preview.qualified) return;
        await root.saveFormerCollection();
        const { items } = await store.applyPersonalRepair(repairReview.data, choices);
        await takeOverCollection(items);
        state.set({ repairReview: undefined });
        root.showNotice(
          root.translateText(
            "Die Excel-Korrektur wurde gespeichert. Deine eigenen Ergänzungen und Einstellungen bleiben unverändert.",
          ),
        );
      }),

    restoreMayApply() {
      const isImporting = root.imports.state.get().preview !== undefined;
      const isOccupied = state.get().panelBusy || root.voice.pendingVoiceCancel() !== undefined;
      return !isEditRunning(root) && !isImporting && !isOccupied;
    },
  };
}

/** Some backups hold only a few preferences; the others stay as they are. */
function completePreferences(backup: unknown, current: object): unknown {
  if (!isPlainRecord(backup) || !isPlainRecord(backup.preferences)) return backup;
  return { ...backup, preferences: { ...current, ...backup.preferences } };
}
