/** What the pages know of a collection that several computers share through a folder. */

import type { KlangfachBackup } from "../../documents/backup-document";
import type { MediumLine } from "../../documents/medium-line";
import type { RestorePlan } from "../../documents/restore-plan";
import type { SyncChoices, SyncConflict } from "../../documents/sync-merge";
import type { MediaKind } from "../../records/kinds";
import type { MediaRecord } from "../../records/record";
import type { AppPreferences } from "../../records/settings/preferences";
import type { CloudFileEntry, CloudFolderStatus } from "../../shared/cloud-folder";
import { errorMessage } from "../../shared/errors";
import type { LongText } from "../../shared/long-text";
import type { Store } from "../../ui/shell/base/store";
import type { RestorePreview } from "../../ui/shell/store/restore";

export interface Changes {
  added: readonly MediumLine[];
  edited: readonly MediumLine[];
  deleted: readonly MediumLine[];
}

export interface PreviewConflict extends SyncConflict {
  /** Of the medium before the change; empty when the collection doesn't hold it. */
  title: string;
}

/** The state that a preview was made from. Applying refuses another one. */
export interface PreviewBasis {
  /** Of the collection. */
  revision: number;
  status: CloudFolderStatus;
  /** Of the files in the folder; empty where they play no part. */
  fingerprint: string;
  /** The digest of the file that is merged or restored. */
  source?: string;
  restore?: RestorePreview;
}

/** What applying would do. Nothing is stored for it, and applying looks at everything again. */
export interface SyncPreview {
  kind: "sync" | "merge" | "restore";
  basis: PreviewBasis;
  conflicts: readonly PreviewConflict[];
  /** By conflict key. Where a choice is missing, this computer's side stands for the time being. */
  choices: SyncChoices;
  /** To the collection. */
  counts: Changes;
  /** Of this computer since the last sync; not in a restore. */
  localChanges?: Changes;
  /** To what the folder holds; only in a sync. */
  cloudChanges?: Changes;
  /** What is merged or restored. */
  sourceBackup?: KlangfachBackup;
  /** The cloud file, or the name under which a copy kept here was listed. */
  sourceName?: string;
  /** The copy kept here that is restored. */
  localBackupId?: string;
  restorePlan?: RestorePlan;
}

/** Otherwise both sides are the same. */
export function hasNews({ counts, conflicts, localChanges, cloudChanges }: SyncPreview): boolean {
  const isChange = [counts, localChanges, cloudChanges].some(
    (changes) => changes && Object.values(changes).some(({ length }) => length > 0),
  );
  return isChange || conflicts.length > 0;
}

/** A file of the shared folder can't be read. Until somebody takes it away, nothing can be merged. */
export class SharedFileError extends Error {
  readonly file: string;

  constructor(file: string, cause: unknown) {
    super(errorMessage(cause), { cause });
    this.name = "SharedFileError";
    this.file = file;
  }
}

export interface RestoreSource {
  name: string;
  /** Restore this copy kept here, instead of the cloud file of that name. */
  localBackupId?: string;
  /** All that the backup holds when absent. */
  kinds?: readonly MediaKind[];
}

export interface AppliedSync {
  items: readonly MediaRecord[];
  /** To be saved with the other preferences; a full restore may bring one. */
  portablePreferences?: Pick<AppPreferences, "printTemplate">;
}

/** One operation at a time; a second one fails with the code `busy`. Failures carry a code for their text. */
export interface CloudSync {
  /** Whether a look in the background found something to apply. */
  readonly news: Store<{ cloudChanges: boolean }>;
  previewCloudSync(): Promise<SyncPreview>;
  /** Takes the text of a backup's file. Nothing is deleted by it. */
  previewBackupMerge(text: LongText): Promise<SyncPreview>;
  /** The same preview with these choices, which may raise other conflicts. */
  buildSyncPreview(preview: SyncPreview, choices: SyncChoices): Promise<SyncPreview>;
  /** Gives the name of the written file. */
  writeCloudBackup(preferences: AppPreferences, kinds?: readonly MediaKind[]): Promise<string>;
  /** The newest first. */
  listCloudBackups(): Promise<readonly CloudFileEntry[]>;
  previewCloudRestore(source: RestoreSource): Promise<SyncPreview>;
  applySyncPreview(
    preview: SyncPreview,
    preferences: AppPreferences,
    allowed?: () => boolean,
  ): Promise<AppliedSync>;
  /** Looks at once and then every minute, until the returned function is called. */
  watchCloudSync(
    onChange: (preview: SyncPreview) => void,
    allowed?: () => boolean,
    onError?: (error: unknown) => void,
  ): () => void;
}
