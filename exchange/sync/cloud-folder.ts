/** The shared folder as the flows use it: what they need switched on, and the names and digests of its files. */

import type { Place } from "../../documents/sync-bases";
import { sha256Hex } from "../../documents/sync-file";
import {
  type CloudFileList,
  type CloudFolderStatus,
  type CloudPurpose,
  DEFAULT_CLOUD_SCOPE,
} from "../../shared/cloud-folder";
import type { LongText } from "../../shared/long-text";
import { CloudSyncError, cloudStatus, runCloudOperation } from "../../ui/shell/base/cloud-requests";
import { PHONE_BASE } from "../../ui/shell/store/collection-transactions";
import type { SharedPlace } from "./merge-engine";

export interface CloudFolder {
  status(): Promise<CloudFolderStatus>;
  /** Fails unless the purpose is switched on and the folder is there. */
  requireCloudPurpose(purpose: CloudPurpose): Promise<CloudFolderStatus>;
  /** The files in the order of their names, and so of their times. */
  list(purpose: CloudPurpose): Promise<CloudFileList>;
  read(purpose: CloudPurpose, name: string): Promise<LongText>;
  /** Fails unless the file lies there as it was given, and for a sync unless the folder is as it was seen. */
  write(purpose: CloudPurpose, name: string, content: LongText, expectedFingerprint?: string): Promise<void>;
  cloudFileName(purpose: CloudPurpose): string;
}

interface CloudFolderOptions {
  cloudStatus: typeof cloudStatus;
  runCloudOperation: typeof runCloudOperation;
}

export function createCloudFolder(
  { cloudStatus: status, runCloudOperation: run }: CloudFolderOptions = { cloudStatus, runCloudOperation },
): CloudFolder {
  return {
    status,

    async requireCloudPurpose(purpose) {
      const current = await status();
      if (!(purpose === "sync" ? current.syncEnabled : current.backupEnabled)) {
        throw new CloudSyncError(`${purpose} is switched off`, "disabled");
      }
      if (!current.connected) {
        throw new CloudSyncError("Choose and test a data folder first", "disconnected");
      }
      return current;
    },

    async list(purpose) {
      const { files, fingerprint } = await run("list", { purpose });
      if (purpose === "sync" && !files.every(({ name }) => /^kf-sync-[A-Za-z0-9-]+\.json$/.test(name))) {
        throw new CloudSyncError("Unexpected sync filename", "format");
      }
      return { files: files.toSorted((a, b) => (a.name < b.name ? -1 : 1)), fingerprint };
    },

    read: async (purpose, name) => (await run("read", { purpose, name })).content,

    async write(purpose, name, content, expectedFingerprint) {
      const fields = {
        purpose,
        name,
        content,
        ...(expectedFingerprint !== undefined && { expectedFingerprint }),
      };
      const { verified } = await run("write", fields);
      if (!verified) {
        const message =
          purpose === "sync" ? "Remote publication was not verified" : "Backup readback was not confirmed";
        throw new CloudSyncError(message, "readback");
      }
    },

    cloudFileName(purpose) {
      const [date, time] = new Date()
        .toISOString()
        .replace(/[^\dT]/g, "")
        .split("T");
      return `kf-${purpose}-${date}T${time}-${crypto.randomUUID()}.json`;
    },
  };
}

/** The name of the collection that the folder's files belong to. */
export function syncScope({ scope }: CloudFolderStatus): string {
  return scope || DEFAULT_CLOUD_SCOPE;
}

/** Each folder and collection has a state of its own that the next sync starts from. */
export function syncBaseKey(status: CloudFolderStatus): Promise<string> {
  return sha256Hex({ binding: status.binding, scope: syncScope(status) });
}

/** Where this computer shares its collection. */
export async function sharedPlaces(status: CloudFolderStatus): Promise<Record<Place, SharedPlace>> {
  return {
    folder: { baseKey: await syncBaseKey(status), scope: syncScope(status) },
    phone: { baseKey: PHONE_BASE, scope: DEFAULT_CLOUD_SCOPE },
  };
}
