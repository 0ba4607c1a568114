/** Finds the data that an earlier version left on this computer, for the installer to take over. */
import { lstatSync } from "node:fs";
import { basename, isAbsolute, join } from "node:path";
import {
  DATA_FORMAT,
  DATA_LAYOUT,
  DATA_MARKER_FILE,
  type DataMarker,
  dataPaths,
  readDataJson,
  readDataMarker,
  requireDataFolder,
  samePath,
} from "./data-folder";

export interface DataSelection {
  /** The data folder to take over, if there is one. */
  readonly source: string | undefined;
  /** Whether that is the target's own folder in its current layout, which stays as it is. */
  readonly current: boolean;
}

/** The data folder that an old profile points to. */
export function legacyPointer(legacyProfile: string | undefined): string | undefined {
  if (!legacyProfile) return undefined;
  const stored = readDataJson(join(legacyProfile, "kf-portable-data-v1.json"), 16_384);
  if (stored === undefined) return undefined;
  const { format, path, dataId } = (stored ?? {}) as Record<string, unknown>;
  const namesFolder =
    typeof path === "string" && isAbsolute(path) && basename(path).toLowerCase() === "daten";
  if (format !== DATA_FORMAT || !namesFolder) {
    throw new Error("Der bisherige Datenordner konnte nicht eindeutig bestimmt werden.");
  }
  requireDataFolder(path);
  if (readDataMarker(path).dataId !== dataId) {
    throw new Error("Die Kennung des bisherigen Datenordners stimmt nicht.");
  }
  return path;
}

function readVersionFile(file: string, format: string): Record<string, unknown> {
  try {
    const versions = readDataJson(file) as Record<string, unknown> | null | undefined;
    return versions?.format === format ? versions : {};
  } catch {
    return {};
  }
}

/** The program folders that an old launcher knew, newest first. */
export function legacyPrograms(localAppData: string | undefined): string[] {
  if (!localAppData) return [];
  const maker = join(localAppData, "Velquor-Software");
  const newer = readVersionFile(join(maker, "DIZ-Startauswahl-R3", "Versionen.json"), "DIZ-VERSIONEN-2");
  const older = readVersionFile(join(maker, "DIZ-Startauswahl", "Versionen.json"), "DIZ-VERSIONEN-1");
  return [
    newer.dataOwner,
    newer.current,
    newer.previous,
    newer.original,
    older.current,
    older.original,
    join(maker, "Klangfach-1.2.0-R3"),
    join(maker, "Klangfach-1.1.0"),
  ].filter((folder): folder is string => typeof folder === "string" && isAbsolute(folder));
}

/** The marker of a program folder's data; nothing when it has no data folder. */
function findMarker(dataPath: string): DataMarker | undefined {
  if (!lstatSync(join(dataPath, DATA_MARKER_FILE), { throwIfNoEntry: false })) return undefined;
  requireDataFolder(dataPath);
  return readDataMarker(dataPath);
}

export function selectData(
  target: string,
  legacyProfile: string | undefined,
  programFolders: readonly string[],
): DataSelection {
  const { dataPath: local } = dataPaths(target);
  const localMarker = findMarker(local);
  if (localMarker?.layout === DATA_LAYOUT) return { source: local, current: true };

  const active = legacyPointer(legacyProfile);
  const twoFolders = active !== undefined && localMarker !== undefined && !samePath(active, local);
  if (twoFolders && readDataMarker(active).dataId !== localMarker.dataId) {
    throw new Error("Am Ziel liegen andere Klangfach-Daten. Wähle den Ordner des aktiven Datenstands.");
  }
  if (active !== undefined || localMarker) return { source: active ?? local, current: false };

  const found = programFolders.map((folder) => dataPaths(folder).dataPath).find(findMarker);
  return { source: found, current: false };
}
