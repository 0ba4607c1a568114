/** The folder that a cloud client keeps in step with a person's other computers, as host and page speak of it. */

export type CloudPurpose = "sync" | "backup";

export interface CloudFolderStatus {
  readonly syncEnabled: boolean;
  readonly backupEnabled: boolean;
  /** The picked folder is still there, and no link has taken its place. */
  readonly connected: boolean;
  readonly mode: "folder" | "none";
  readonly folderName: string;
  /** Tells one picked folder from another without naming its path; empty without one. */
  readonly binding: string;
  /** The name of the collection that the devices share. */
  readonly scope: string;
  /** Stands for this computer in every clock of a shared collection. */
  readonly deviceId: string;
}

export interface CloudFileEntry {
  readonly name: string;
  readonly bytes: number;
  readonly sha256: string;
}

export interface CloudFileList {
  readonly files: readonly CloudFileEntry[];
  /** Changes with every file that comes, goes or gets another content. */
  readonly fingerprint: string;
}

/** The name of the shared collection where nobody gave it another. */
export const DEFAULT_CLOUD_SCOPE = "Klangfach-KF";
export const LONGEST_CLOUD_SCOPE = 512;
