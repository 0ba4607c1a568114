/**
 * Builds the data folder of a new installation inside the installer's staging folder, from nothing or from earlier
 * data. Sources are only read; the installer moves the finished folder into place as a whole.
 */
import { randomUUID } from "node:crypto";
import { existsSync, lstatSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { dataNames, settingsNames } from "../../shared/data-names";
import { isPlainRecord } from "../../shared/json";
import { plainPath1501 } from "../files/plain-path";
import { copyChecked, copyFileExclusively, fileRow, probeWritable, sameProof } from "../files/proven-copy";
import { coverIndex } from "./cover-index";
import {
  DATA_FORMAT,
  DATA_LAYOUT,
  DATA_MARKER_FILE,
  type DataFolders,
  dataPaths,
  openLocalData,
  readDataJson,
  readDataMarker,
} from "./data-folder";
import { relativeMusicRoots } from "./music-roots";

/** What is taken over from an earlier settings folder; the first two are the shell's own. */
const SETTINGS_ENTRIES = ["Local State", "Preferences", ...Object.values(settingsNames)];

/** Where the shell keeps the page's object database and its key-value storage. */
const PAGE_STORAGE = ["IndexedDB", "Local Storage"];

/** What versions without a data folder kept in the user's profile. */
const LEGACY_DATA = [
  dataNames.musicCatalogue,
  dataNames.covers,
  dataNames.musicRoutes,
  dataNames.musicWishes,
  dataNames.shareInventory,
  dataNames.updatePreference,
  dataNames.preparedIndex,
  dataNames.fingerprints,
];

const MEBIBYTE = 1024 * 1024;

function writeJson(file: string, value: unknown): void {
  writeFileSync(file, `${JSON.stringify(value)}\n`);
}

/** Copies a file or a folder with proof; answers false when there is none. */
export function copyEntry(source: string, destination: string): boolean {
  const status = lstatSync(source, { throwIfNoEntry: false });
  if (!status) return false;
  plainPath1501(source);
  if (status.isDirectory()) {
    copyChecked(source, destination);
    return true;
  }
  const proof = fileRow(source);
  const copied = copyFileExclusively(source, destination, proof.mode);
  if (!sameProof(proof, copied) || !sameProof(proof, fileRow(source))) {
    throw new Error(`Die Klangfach-Datenkopie konnte nicht geprüft werden: ${source}`);
  }
  return true;
}

function copySettings(userDataPath: string, source?: string, legacyProfile?: string): void {
  const earlierSettings = source && join(source, "Einstellungen");
  for (const name of SETTINGS_ENTRIES) {
    const destination = join(userDataPath, name);
    if (earlierSettings && copyEntry(join(earlierSettings, name), destination)) continue;
    if (legacyProfile) copyEntry(join(legacyProfile, name), destination);
  }
}

function copyLegacyProfile(folders: DataFolders, legacyProfile: string): void {
  const copyMissing = (folder: string, names: readonly string[]) => {
    for (const name of names) {
      const destination = join(folder, name);
      if (!existsSync(destination)) copyEntry(join(legacyProfile, name), destination);
    }
  };
  copyMissing(folders.sessionDataPath, PAGE_STORAGE);
  copyMissing(folders.dataPath, LEGACY_DATA);

  const discogs = readDataJson(join(folders.userDataPath, settingsNames.discogs), 4 * MEBIBYTE);
  const coverFile = join(folders.dataPath, dataNames.coverIndex);
  if (discogs !== undefined && !existsSync(coverFile))
    writeJson(coverFile, coverIndex(discogs as Record<string, unknown>));
}

/** Playlists start anew in the new data folder; the music roots become relative to where it will stand. */
function adaptMusicData(folders: DataFolders, target: string): void {
  const catalogueFile = join(folders.dataPath, dataNames.musicCatalogue);
  const catalogue = readDataJson(catalogueFile, 512 * MEBIBYTE);
  if (isPlainRecord(catalogue) && Object.hasOwn(catalogue, "playlists")) {
    writeJson(catalogueFile, { ...catalogue, playlists: [] });
  }

  const listFile = join(folders.userDataPath, settingsNames.listSync);
  const lists = readDataJson(listFile, 96 * MEBIBYTE);
  if (isPlainRecord(lists) && isPlainRecord(lists.pending)) {
    lists.pending.playlists = [];
    if (isPlainRecord(lists.mirror)) lists.mirror.playlists = [];
    lists.localOnlyPlaylists = [];
    writeJson(listFile, lists);
  }

  const deviceFile = join(folders.userDataPath, settingsNames.musicDevice);
  const device = readDataJson(deviceFile, MEBIBYTE);
  if (isPlainRecord(device)) {
    writeJson(deviceFile, { ...device, portableRoots: relativeMusicRoots(device, target) });
  }
}

interface DirectDataOptions {
  /** An earlier data folder. */
  readonly source?: string;
  /** The user's profile folder of versions that had no data folder. */
  readonly legacyProfile?: string;
  /** The program folder that the data will belong to. */
  readonly target: string;
  /** The folder in which "Daten" is built. */
  readonly stage: string;
}

export function prepareDirectData({ source, legacyProfile, target, stage }: DirectDataOptions): DataFolders {
  const folders = dataPaths(stage);
  mkdirSync(folders.dataPath);
  if (source) {
    copyChecked(source, folders.dataPath, [
      "music-history-1601.json",
      DATA_MARKER_FILE,
      dataNames.musicCatalogue,
      "Einstellungen",
    ]);
    copyEntry(join(source, dataNames.musicCatalogue), join(folders.dataPath, dataNames.musicCatalogue));
  }
  mkdirSync(folders.sessionDataPath, { recursive: true });
  mkdirSync(folders.userDataPath);
  copySettings(folders.userDataPath, source, legacyProfile);
  if (legacyProfile) copyLegacyProfile(folders, legacyProfile);
  adaptMusicData(folders, target);

  writeJson(join(folders.dataPath, DATA_MARKER_FILE), {
    format: DATA_FORMAT,
    dataId: source ? readDataMarker(source).dataId : randomUUID(),
    profile: "Profil",
    layout: DATA_LAYOUT,
  });
  probeWritable(folders.userDataPath);
  openLocalData(stage);
  return folders;
}
