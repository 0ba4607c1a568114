/** Backups in the shared folder, and what can be restored from there or from the copies kept here. */

import type { KlangfachBackup } from "../../documents/backup-document";
import { isFullBackupFile, isFullScope } from "../../documents/backup-scope";
import { portableMediaRecord, stripPrivateKeys } from "../../documents/sync-fields";
import { restoreDiff } from "../../documents/sync-snapshot";
import type { MediaKind } from "../../records/kinds";
import type { AppPreferences } from "../../records/settings/preferences";
import type { CloudFileEntry } from "../../shared/cloud-folder";
import { isPlainRecord } from "../../shared/json";
import { withoutMark } from "../../shared/long-text";
import { forEachInSlices } from "../../shared/slices";
import { CloudSyncError } from "../../ui/shell/base/cloud-requests";
import type { ParseJson } from "../../ui/shell/base/large-json";
import { buildBackup, readBackup, writeBackupText } from "../../ui/shell/store/build-backup";
import type { PageStore } from "../../ui/shell/store/page-store";
import { applyRestore, previewRestore } from "../../ui/shell/store/restore";
import type { CloudFolder } from "./cloud-folder";
import type { AppliedSync, RestoreSource, SyncPreview } from "./contract";

interface CloudBackupsOptions {
  store: PageStore;
  folder: CloudFolder;
  parseJson: ParseJson;
}

export function createCloudBackups({ store, folder, parseJson }: CloudBackupsOptions) {
  async function readSource({ name, localBackupId }: RestoreSource): Promise<[KlangfachBackup, string?]> {
    if (localBackupId !== undefined) return [await store.readSafetyCopy(localBackupId)];
    // Listed first, so that a file that is written to meanwhile counts as changed.
    const { files } = await folder.list("backup");
    const text = await folder.read("backup", name);
    const digest = files.find((file) => file.name === name)?.sha256 ?? "";
    return [await readBackup(await parseJson(withoutMark(text))), digest];
  }

  return {
    async writeCloudBackup(preferences: AppPreferences, kinds?: readonly MediaKind[]): Promise<string> {
      await folder.requireCloudPurpose("backup");
      const items = await store.loadCollection();
      const backup = await buildBackup(store, items, preferences, kinds);
      const text = await writeBackupText(await portableBackupForm(backup));
      const { revision } = await store.readCollectionRevision();
      if (revision !== backup.collectionRevision) {
        throw new CloudSyncError("Collection changed during backup preparation", "stale");
      }
      const name = folder.cloudFileName("backup");
      await folder.write("backup", name, text);
      if (isFullBackupFile(backup) && isFullScope(kinds)) await store.markBackedUp(revision);
      return name;
    },

    async listCloudBackups(): Promise<readonly CloudFileEntry[]> {
      await folder.requireCloudPurpose("backup");
      return (await folder.list("backup")).files.toReversed();
    },

    async previewCloudRestore(source: RestoreSource): Promise<SyncPreview> {
      const { name, localBackupId, kinds } = source;
      const status = await (localBackupId === undefined
        ? folder.requireCloudPurpose("backup")
        : folder.status());
      const [sourceBackup, digest] = await readSource(source);
      // Its settings aren't this computer's. All that may be taken over is the print template.
      const { preferences: _, ...content } = sourceBackup;
      const restore = await previewRestore(store, content, kinds);
      return {
        kind: "restore",
        basis: {
          revision: restore.revision,
          status,
          fingerprint: "",
          restore,
          ...(digest !== undefined && { source: digest }),
        },
        conflicts: [],
        choices: {},
        counts: restoreDiff(restore.before.albums, restore.plan.items),
        sourceBackup,
        sourceName: name,
        ...(localBackupId !== undefined && { localBackupId }),
        restorePlan: restore.plan,
      };
    },

    async applyCloudRestore(
      { basis, sourceName, sourceBackup }: SyncPreview,
      preferences: AppPreferences,
      allowed: () => boolean,
    ): Promise<AppliedSync> {
      if (!basis.restore) throw new Error("Ungültige Sicherungsdatei");
      if (basis.source !== undefined) {
        await folder.requireCloudPurpose("backup");
        const { files } = await folder.list("backup");
        if (files.find(({ name }) => name === sourceName)?.sha256 !== basis.source) {
          throw new CloudSyncError("Backup changed. Load a new preview.", "stale");
        }
      }
      const { items } = await applyRestore(store, basis.restore, preferences, allowed);
      const printTemplate = sourceBackup?.preferences?.printTemplate;
      const isWhole = basis.restore.plan.fullRestore && printTemplate;
      return { items, ...(isWhole && { portablePreferences: { printTemplate } }) };
    },
  };
}

/** The backup without what belongs to this computer alone. */
export async function portableBackupForm(backup: KlangfachBackup): Promise<KlangfachBackup> {
  const albums: KlangfachBackup["albums"] = [];
  await forEachInSlices(backup.albums, (record) => albums.push(portableMediaRecord(record)));
  const { preferences, ...rest } = backup;
  const printTemplate = isPlainRecord(preferences) ? preferences.printTemplate : undefined;
  return {
    ...rest,
    albums,
    catalog: stripPrivateKeys(backup.catalog),
    releaseDetails: stripPrivateKeys(backup.releaseDetails),
    ...(backup.fullBackup && {
      preferences: (printTemplate
        ? { printTemplate: stripPrivateKeys(printTemplate) }
        : {}) as AppPreferences,
    }),
  };
}
