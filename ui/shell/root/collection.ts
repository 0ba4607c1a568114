/** The collection in memory: read once at the start, stored with each change, and backed up to a file. */
import { backupFileName, isFullScope } from "../../../documents/backup-scope";
import type { MediaKind } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import type { AppPreferences } from "../../../records/settings/preferences";
import { errorMessage, TEXT_TOO_LARGE } from "../../../shared/errors";
import type { LongText } from "../../../shared/long-text";
import { readAppInfo } from "../base/bridge";
import type { PageStore } from "../store/page-store";
import type { Root } from "./types";

export interface CollectionServices {
  store: PageStore;
  /** The backup of the given kinds, or of all, as JSON text. */
  buildBackupText(
    items: MediaRecord[],
    preferences: AppPreferences,
    kinds?: readonly MediaKind[],
  ): Promise<LongText>;
  exportTextFile(name: string, text: LongText, mime: string): Promise<void>;
}

/** The ways that remain to a collection that no single file can hold. */
export const OTHER_BACKUPS =
  "Unter „Sicherung und Rücksicherung“ kannst du einzelne Medienarten sichern, und mit „Klangfach-Daten sichern“ alles zusammen.";

const UNREADABLE = "Deine Sammlung konnte nicht gelesen werden.";

export function createCollection(root: Root, services: CollectionServices) {
  const { store } = services;
  let loading = false;

  async function loadOnce(): Promise<void> {
    if (loading) return;
    loading = true;
    let startPreferences: AppPreferences | undefined;
    try {
      startPreferences = await store.ensurePreparedCollection();
      root.state.set({ items: await store.loadCollection(), loaded: true });
    } catch (error) {
      root.state.set({ loaded: true, startFailure: errorMessage(error) || UNREADABLE });
    }
    // After a failure it tells from when the last backup is.
    await refreshQuietly();
    await root.completeRestore().catch(() => undefined);
    if (startPreferences) await root.takeStartPreferences(startPreferences);
  }

  async function saveCollectionItems(items: readonly MediaRecord[]): Promise<void> {
    const { startFailure, items: replaces } = root.state.get();
    // What is in memory then is not the user's collection, and saving it would erase theirs.
    if (startFailure) throw new Error(startFailure);
    root.state.set({ items: await store.saveCollection(items, { replaces }) });
    await refreshQuietly();
  }

  async function refreshBackupStatus(): Promise<void> {
    root.state.set({ backupStatus: await store.readCollectionRevision() });
  }

  /** After a save or a load that went well, an old status is no reason to report a failure. */
  function refreshQuietly(): Promise<void> {
    return refreshBackupStatus().catch(() => undefined);
  }

  async function writeAutomaticBackup(kinds?: readonly MediaKind[], isFormer = false): Promise<void> {
    const items = await store.loadCollection();
    const { revision } = await store.readCollectionRevision();
    const text = await services
      .buildBackupText(items, root.state.get().preferences, kinds)
      .catch((error: unknown) => {
        const message = errorMessage(error);
        throw message === TEXT_TOO_LARGE ? new Error(`${message}\n${OTHER_BACKUPS}`) : error;
      });
    if ((await store.readCollectionRevision()).revision !== revision) {
      throw new Error("Daten haben sich geändert. Bitte Vorschau neu laden.");
    }
    const full = isFullScope(kinds);
    await exportBackup(text, full, isFormer);
    if (full) await store.markBackedUp(revision);
    await refreshBackupStatus();
  }

  function exportBackup(text: LongText, full: boolean, isFormer = false): Promise<void> {
    const name = backupFileName(`DI-Z-${readAppInfo()?.version ?? ""}`, full, new Date(), isFormer);
    return services.exportTextFile(name, text, "application/json");
  }

  return {
    loadOnce,
    saveCollectionItems,
    refreshBackupStatus,
    writeAutomaticBackup,
    saveFormerCollection: () => writeAutomaticBackup(undefined, true),
    exportBackup,
  };
}
