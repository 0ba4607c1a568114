/**
 * Keeps the collection in step with other computers through a folder. Nothing is applied that a person didn't see in a
 * preview, and everything that a preview was made from is looked at again before.
 */

import type { KlangfachBackup } from "../../documents/backup-document";
import { sha256Hex } from "../../documents/sync-file";
import type { SyncChoices } from "../../documents/sync-merge";
import { derived } from "../../records/derived";
import type { AppPreferences } from "../../records/settings/preferences";
import type { CloudFileList, CloudFolderStatus } from "../../shared/cloud-folder";
import { errorCode } from "../../shared/errors";
import { joinText, type LongText, withoutMark } from "../../shared/long-text";
import { CloudSyncError } from "../../ui/shell/base/cloud-requests";
import { createJsonParser, type ParseJson } from "../../ui/shell/base/large-json";
import { createStore } from "../../ui/shell/base/store";
import { readBackup } from "../../ui/shell/store/build-backup";
import type { CollectionTransactionResult } from "../../ui/shell/store/collection-transactions";
import { type ImportContext, readImportContext } from "../../ui/shell/store/import";
import type { PageStore } from "../../ui/shell/store/page-store";
import { createCloudBackups } from "./cloud-backups";
import { type CloudFolder, createCloudFolder, sharedPlaces, syncBaseKey, syncScope } from "./cloud-folder";
import {
  type AppliedSync,
  type CloudSync,
  type PreviewBasis,
  SharedFileError,
  type SyncPreview,
} from "./contract";
import { changeItems, type MergeClient, mergeClientOf } from "./merge-client";
import type { MergeRequest, MergeSource } from "./merge-engine";

interface CloudSyncOptions {
  store: PageStore;
  parseJson?: ParseJson;
  folder?: CloudFolder;
  merge?: MergeClient;
}

const WATCH_MS = 60_000;
/** The host's code for bytes that are no text. */
const NO_TEXT = "err_encoding_invalid_encoded_data";

export function createCloudSync({
  store,
  parseJson = createJsonParser(),
  folder = createCloudFolder(),
  merge = mergeClientOf(store),
}: CloudSyncOptions): CloudSync {
  const news = createStore({ cloudChanges: false });
  const { applyCloudRestore, ...backups } = createCloudBackups({ store, folder, parseJson });
  let isRunning = false;

  async function runExclusiveDataOperation<Result>(task: () => Promise<Result>): Promise<Result> {
    if (isRunning) throw new CloudSyncError("Another data operation is in progress", "busy");
    isRunning = true;
    try {
      return await task();
    } finally {
      isRunning = false;
    }
  }

  /** The files of the folder, all of which the merge knows afterwards. */
  async function readRemoteSyncFiles(status: CloudFolderStatus, listing?: CloudFileList) {
    const { files, fingerprint } = listing ?? (await folder.list("sync"));
    const read = (name: string) =>
      folder.read("sync", name).catch((error) => {
        throw errorCode(error) === NO_TEXT ? new SharedFileError(name, error) : error;
      });
    await merge.takeFiles(files, syncScope(status), read);
    return { files: files.map(({ name, sha256 }) => ({ name, sha256 })), fingerprint };
  }

  async function requestFor(
    { status, source }: PreviewBasis,
    files: readonly MergeSource[],
    choices: SyncChoices,
  ): Promise<MergeRequest> {
    return {
      files: source === undefined ? files : [{ name: "import", sha256: source }],
      place: "folder",
      places: await sharedPlaces(status),
      deviceId: status.deviceId,
      choices,
    };
  }

  async function previewMerge(
    { kind, sourceBackup, basis }: Pick<SyncPreview, "kind" | "sourceBackup" | "basis">,
    files: readonly MergeSource[],
    choices: SyncChoices,
  ): Promise<SyncPreview> {
    const { revision, cloudChanges, ...seen } = await merge.preview(await requestFor(basis, files, choices));
    return {
      kind,
      basis: { ...basis, revision },
      choices,
      ...seen,
      ...(kind === "sync" && { cloudChanges }),
      ...(sourceBackup && { sourceBackup }),
    };
  }

  async function lookAtFolder(status: CloudFolderStatus, listing?: CloudFileList): Promise<SyncPreview> {
    const { files, fingerprint } = await readRemoteSyncFiles(status, listing);
    return previewMerge({ kind: "sync", basis: { revision: 0, status, fingerprint } }, files, {});
  }

  async function previewBackupMerge(text: LongText): Promise<SyncPreview> {
    const sourceBackup = await readBackup(await parseJson(withoutMark(text)));
    const status = await folder.status();
    const source = await merge.takeBackup(text);
    const basis = { revision: 0, status, fingerprint: "", source };
    return previewMerge({ kind: "merge", sourceBackup, basis }, [], {});
  }

  async function buildSyncPreview(preview: SyncPreview, choices: SyncChoices): Promise<SyncPreview> {
    if (preview.kind === "restore") return { ...preview, choices };
    const { files } =
      preview.kind === "sync" ? await readRemoteSyncFiles(preview.basis.status) : { files: [] };
    const rebuilt = await previewMerge(preview, files, choices);
    // Another state than the one that was looked at shows when it is applied.
    return { ...rebuilt, basis: preview.basis };
  }

  async function applySyncPreview(
    preview: SyncPreview,
    preferences: AppPreferences,
    allowed: () => boolean,
  ): Promise<AppliedSync> {
    const { kind, basis } = preview;
    if (!allowed()) throw new CloudSyncError("Finish or cancel the open draft first", "busy");
    const status = await folder.status();
    const { revision } = await store.readCollectionRevision();
    if (revision !== basis.revision || !isSameFolder(status, basis.status)) {
      throw new CloudSyncError("Data or folder changed. Load a new preview.", "stale");
    }
    if (kind === "restore") return applyCloudRestore(preview, preferences, allowed);

    let files: readonly MergeSource[] = [];
    if (kind === "sync") {
      await folder.requireCloudPurpose("sync");
      const listing = await readRemoteSyncFiles(status);
      if (listing.fingerprint !== basis.fingerprint) {
        throw new CloudSyncError("Cloud data changed. Load a new preview.", "stale");
      }
      files = listing.files;
    }
    const merged = await merge.merge(await requestFor(basis, files, preview.choices));
    const context = await readImportContext(store, preferences);
    if (merged.revision !== basis.revision || context.revision !== basis.revision) {
      throw new CloudSyncError("Data or folder changed. Load a new preview.", "stale");
    }
    const applied = await store.applyCollectionTransaction(changeItems(context.items, merged), {
      expectedRevision: basis.revision,
      priorBackup: context.backup,
      reason: kind,
      ...(kind === "sync" ? { proposedBase: merged.file } : joinCatalogs(context, preview.sourceBackup)),
      canApply: allowed,
    });
    if (kind === "sync") await publish(applied, merged.file, basis);
    else await store.confirmCollectionTransaction(applied.journalId, applied.revision);
    return { items: applied.items };
  }

  /** Takes the change back when others can't learn of it. */
  async function publish(
    { journalId, revision }: CollectionTransactionResult,
    file: LongText,
    { status, fingerprint }: PreviewBasis,
  ): Promise<void> {
    const name = folder.cloudFileName("sync");
    try {
      await folder.write("sync", name, file, fingerprint).catch(async (error) => {
        if (!(await isPublished(name, file))) throw error;
      });
      await store.confirmCollectionTransaction(journalId, revision, file, await syncBaseKey(status));
    } catch (error) {
      await store.rollBackCollectionTransaction(journalId);
      throw error;
    }
  }

  /** Only the answer may have got lost. Taken back then, the change would raise its questions again. */
  async function isPublished(name: string, file: LongText): Promise<boolean> {
    const listing = await folder.list("sync").catch(() => undefined);
    const entry = listing?.files.find((other) => other.name === name);
    return entry !== undefined && entry.sha256 === (await sha256Hex(joinText(file)));
  }

  return {
    news,
    ...backups,
    writeCloudBackup: (...content) => runExclusiveDataOperation(() => backups.writeCloudBackup(...content)),
    previewCloudRestore: (source) => runExclusiveDataOperation(() => backups.previewCloudRestore(source)),
    previewCloudSync: () =>
      runExclusiveDataOperation(async () => lookAtFolder(await folder.requireCloudPurpose("sync"))),
    previewBackupMerge: (text) => runExclusiveDataOperation(() => previewBackupMerge(text)),
    buildSyncPreview,

    applySyncPreview: (preview, preferences, allowed = () => true) =>
      runExclusiveDataOperation(async () => {
        const applied = await applySyncPreview(preview, preferences, allowed);
        news.set({ cloudChanges: false });
        return applied;
      }),

    watchCloudSync(onChange, allowed = () => true, onError) {
      let isStopped = false;
      let isChecking = false;
      /** What the last look was at. The same again can't show anything else. */
      let seen = "";

      async function check(): Promise<void> {
        const status = await folder.status();
        if (!status.syncEnabled || !status.connected) return;
        await runExclusiveDataOperation(async () => {
          const listing = await folder.list("sync");
          const { revision } = await store.readCollectionRevision();
          const now = JSON.stringify([revision, listing.fingerprint, status.binding, syncScope(status)]);
          if (now === seen || isStopped) return;
          const preview = await lookAtFolder(status, listing);
          if (isStopped) return;
          seen = now;
          onChange(preview);
        });
      }

      async function checkOnce(): Promise<void> {
        if (isStopped || isChecking || !allowed()) return;
        isChecking = true;
        await check().catch((error: unknown) => {
          if (!isStopped && errorCode(error) !== "busy") onError?.(error);
        });
        isChecking = false;
      }

      void checkOnce();
      const timer = setInterval(() => void checkOnce(), WATCH_MS);
      return () => {
        isStopped = true;
        clearInterval(timer);
      };
    },
  };
}

/** The one for the whole interface, so that its operations never meet. */
export const cloudSyncOf: (store: PageStore) => CloudSync = derived((store: PageStore) =>
  createCloudSync({ store }),
);

function isSameFolder(now: CloudFolderStatus, before: CloudFolderStatus): boolean {
  const names = ["binding", "scope", "mode", "folderName", "deviceId"] as const;
  return names.every((name) => now[name] === before[name]);
}

/** What is here stays; the backup adds the releases that are missing. */
function joinCatalogs({ backup }: ImportContext, source: KlangfachBackup | undefined) {
  const { catalog = [], releaseDetails = {}, catalogEnabled } = backup;
  const known = new Set(catalog.map(({ release_id }) => String(release_id)));
  const added = source?.catalog?.filter(({ release_id }) => !known.has(String(release_id))) ?? [];
  return {
    catalog: [...catalog, ...added],
    releaseDetails: { ...source?.releaseDetails, ...releaseDetails },
    catalogEnabled: catalogEnabled !== false || source?.catalogEnabled !== false,
  };
}
