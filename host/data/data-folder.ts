/**
 * Everything that one installation stores lies in the folder "Daten" beside the program, so that the program folder
 * can be moved as a whole. The running program only opens it; the installer makes it.
 */
import { lstatSync, readFileSync } from "node:fs";
import path, { join } from "node:path";
import { checkUpdateGuard } from "../../install/update-guard";
import { plainPath1501 } from "../files/plain-path";

export const DATA_FORMAT = "DIZ-PORTABLE-DATA-1";
export const DATA_MARKER_FILE = "Datenstand.json";
export const DATA_LAYOUT = 2;

const DATA_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

export interface DataFolders {
  /** The host's own data. */
  readonly dataPath: string;
  /** Host settings, caches and the shell's own data. */
  readonly userDataPath: string;
  /** The interface's page storage. */
  readonly sessionDataPath: string;
}

export interface DataMarker {
  readonly format: string;
  readonly dataId: string;
  readonly profile: string;
  readonly layout?: unknown;
}

export function dataPaths(programFolder: string): DataFolders {
  const dataPath = join(programFolder, "Daten");
  return {
    dataPath,
    userDataPath: join(dataPath, "Einstellungen"),
    sessionDataPath: join(dataPath, "Profil"),
  };
}

/** Parses a JSON file of the data folder; nothing when there is no such file. */
export function readDataJson(file: string, limit = 64 * 1024): unknown {
  const status = lstatSync(file, { throwIfNoEntry: false });
  if (!status) return undefined;
  if (!status.isFile() || status.size > limit) throw new Error(`Ungültige Klangfach-Datendatei: ${file}`);
  return JSON.parse(readFileSync(file, "utf8"));
}

export function requireDataFolder(folder: string): string {
  plainPath1501(folder);
  if (!lstatSync(folder).isDirectory()) throw new Error(`Ungültiger Klangfach-Datenordner: ${folder}`);
  return folder;
}

export function readDataMarker(dataPath: string): DataMarker {
  const marker = readDataJson(join(dataPath, DATA_MARKER_FILE)) as Partial<DataMarker> | null | undefined;
  const valid =
    marker?.format === DATA_FORMAT &&
    marker.profile === "Profil" &&
    typeof marker.dataId === "string" &&
    DATA_ID.test(marker.dataId);
  if (!valid) throw new Error(`Der Klangfach-Datenstand ist nicht eindeutig: ${dataPath}`);
  return marker as DataMarker;
}

/**
 * The test that comes before everything else at start. It changes nothing, except that it removes the guard of an
 * installer that has ended.
 */
export function openLocalData(
  programFolder: string,
  { checkGuard = true }: { checkGuard?: boolean } = {},
): DataFolders & { readonly dataId: string } {
  const folders = dataPaths(programFolder);
  requireDataFolder(folders.dataPath);
  const marker = readDataMarker(folders.dataPath);
  if (marker.layout !== DATA_LAYOUT) {
    throw new Error("Bitte das Klangfach-Setup zur Datenübernahme ausführen.");
  }
  requireDataFolder(folders.userDataPath);
  requireDataFolder(folders.sessionDataPath);
  if (checkGuard) checkUpdateGuard(folders.userDataPath);
  return { ...folders, dataId: marker.dataId };
}

export function samePath(a: string, b: string, platform: NodeJS.Platform = process.platform): boolean {
  if (platform !== "win32") return path.resolve(a) === path.resolve(b);
  return path.win32.resolve(a).toLowerCase() === path.win32.resolve(b).toLowerCase();
}
