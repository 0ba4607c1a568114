/**
 * Keeps the files of a shared collection in a folder that a cloud client carries to a person's other computers. The
 * folder comes from the host's own dialog alone: no request names a path. What the files hold is the page's business.
 */
import { stat } from "node:fs/promises";
import { hostname } from "node:os";
import { basename, join } from "node:path";
import { realPath } from "../../host/files/real-path";
import { sha256Hex } from "../../host/files/sha256";
import { encodeText } from "../../host/files/text-bytes";
import { createSerialQueue } from "../../shared/async";
import type { RequestService } from "../../shared/bridge";
import { isSha256Hex } from "../../shared/checks";
import { type CloudFolderStatus, type CloudPurpose, LONGEST_CLOUD_SCOPE } from "../../shared/cloud-folder";
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import {
  isCloudFileName,
  type KnownFiles,
  LARGEST_CLOUD_FILE,
  listCloudFiles,
  publishCloudFile,
  readCloudFile,
  tryFolder,
} from "./cloud-files";
import { type CloudFolderSettings, openCloudSettings } from "./cloud-settings";

export interface CloudOptions {
  /** The folder of the host's settings. */
  userDataPath: string;
  pickFolder(): Promise<string | undefined>;
  computerName?: string;
}

export interface CloudFolder extends RequestService {
  /** Final: whatever still runs fails at its next step. */
  close(): void;
}

const MOST_REQUESTS = 8;

export function createCloud({
  userDataPath,
  pickFolder,
  computerName = hostname(),
}: CloudOptions): CloudFolder {
  const settings = openCloudSettings(userDataPath, computerName);
  const known: KnownFiles = new Map();
  let closed = false;
  const queue = createSerialQueue({
    mostTasks: MOST_REQUESTS,
    error: () => new CodedError("busy", "Bitte laufenden Abgleich abwarten."),
  });

  function checkOpen(): void {
    if (closed) throw new CodedError("closed", "Die Ordnerverbindung ist geschlossen.");
  }

  async function status(): Promise<CloudFolderStatus> {
    const { folder, scope, syncEnabled, backupEnabled, deviceId } = settings.get();
    return {
      syncEnabled,
      backupEnabled,
      connected: await isConnected(folder),
      mode: folder ? "folder" : "none",
      folderName: basename(folder),
      binding: folder && sha256Hex(`windows-folder\n${folder}`),
      scope,
      deviceId,
    };
  }

  async function configure(fields: Record<string, unknown>): Promise<CloudFolderStatus> {
    await settings.save(changesOf(fields));
    return status();
  }

  async function selectFolder(): Promise<CloudFolderStatus> {
    const picked = await pickFolder();
    checkOpen();
    if (!picked) throw new CodedError("cancelled", "Ordnerauswahl abgebrochen.");
    const folder = await realPath(picked);
    if (!(await stat(folder)).isDirectory()) throw new CodedError("path", "Kein Datenordner.");
    await tryFolder(folder);
    checkOpen();
    await settings.save({ folder });
    return status();
  }

  /** The folder, when files of this purpose may be read and written there now. */
  async function folderFor(purpose: unknown): Promise<string> {
    checkOpen();
    if (!isPurpose(purpose)) throw new CodedError("bad_request", "Unbekannter Sicherungszweck.");
    const { folder, syncEnabled, backupEnabled } = settings.get();
    const enabled = purpose === "sync" ? syncEnabled : backupEnabled;
    if (!enabled) throw new CodedError("disabled", "Diese Funktion ist ausgeschaltet.");
    if (!(await isConnected(folder))) {
      throw new CodedError("disconnected", "Bitte den Datenordner erneut auswählen.");
    }
    return folder;
  }

  async function list(purpose: unknown) {
    const folder = await folderFor(purpose);
    return listCloudFiles(folder, purpose as CloudPurpose, known, checkOpen);
  }

  async function write(folder: string, name: string, fields: Record<string, unknown>) {
    const { purpose, expectedFingerprint: expected } = fields;
    const content = await encodeText(fields.content, LARGEST_CLOUD_FILE);
    const { fingerprint } = await list(purpose);
    if (purpose === "sync" && !isSha256Hex(expected)) {
      throw new CodedError("stale", "Der bestätigte Abgleich fehlt.");
    }
    if (expected !== undefined && expected !== fingerprint) {
      throw new CodedError("stale", "Der Ordner hat sich geändert. Bitte die Vorschau neu laden.");
    }
    const confirm = async () => {
      const isSame =
        (await folderFor(purpose)) === folder && (await list(purpose)).fingerprint === fingerprint;
      if (!isSame) throw new CodedError("stale", "Der Ordner hat sich während des Speicherns geändert.");
    };
    await publishCloudFile({ folder, name, content, checkOpen, confirm });
    return { name, verified: true };
  }

  async function answer(fields: unknown): Promise<unknown> {
    checkOpen();
    if (!isPlainRecord(fields)) throw new CodedError("bad_request", "Ungültige Anfrage.");
    const { op, purpose, name } = fields;
    if (op === "status") {
      if (!settings.isSaved()) await settings.save();
      return status();
    }
    if (op === "configure") return configure(fields);
    if (op === "selectFolder") return selectFolder();
    if (op === "directTest") {
      const message = "Bitte OneDrive in Windows anmelden und seinen synchronisierten Ordner auswählen.";
      throw new CodedError("unavailable", message);
    }
    if (op === "list") return list(purpose);
    if (!isCloudFileName(name, purpose)) throw new CodedError("path", "Ungültiger Cloud-Dateiname.");
    const folder = await folderFor(purpose);
    if (op === "read") return { content: await readCloudFile(join(folder, name), checkOpen) };
    if (op === "write") return write(folder, name, fields);
    throw new CodedError("bad_request", "Unbekannte Cloud-Funktion.");
  }

  return {
    request: (fields) => queue.run(() => answer(fields)),
    close() {
      closed = true;
    },
  };
}

function isPurpose(value: unknown): value is CloudPurpose {
  return value === "sync" || value === "backup";
}

async function isConnected(folder: string): Promise<boolean> {
  if (!folder) return false;
  try {
    return (await realPath(folder)) === folder && (await stat(folder)).isDirectory();
  } catch {
    return false;
  }
}

function changesOf(fields: Record<string, unknown>): Partial<CloudFolderSettings> {
  const changes: { syncEnabled?: boolean; backupEnabled?: boolean; scope?: string } = {};
  for (const name of ["syncEnabled", "backupEnabled"] as const) {
    if (!Object.hasOwn(fields, name)) continue;
    const value = fields[name];
    if (typeof value !== "boolean") throw new CodedError("bad_request", "Ungültiger Schalter.");
    changes[name] = value;
  }
  if (Object.hasOwn(fields, "scope")) {
    const { scope } = fields;
    const isName = typeof scope === "string" && scope.trim() !== "" && scope.length <= LONGEST_CLOUD_SCOPE;
    if (!isName || /[\u0000-\u001f]/.test(scope)) {
      throw new CodedError("scope", "Ungültiger Sammlungsname.");
    }
    changes.scope = scope.trim();
  }
  return changes;
}
