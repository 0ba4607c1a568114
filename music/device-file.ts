/** Reads the music folders of this computer back at a start. */
import { join } from "node:path";
import { resolveMusicRoots } from "../host/data/music-roots";
import { settingsNames } from "../shared/data-names";
import { errorCode } from "../shared/errors";
import { isPlainRecord } from "../shared/json";
import { MINIMUM_BITRATES, MUSIC_ROOT_ROLES, type MusicRootRole } from "../shared/music";
import { readJson, removeUnfinishedWrites } from "./catalogue/documents";
import { DEVICE_LIMIT, HOME_FOLDERS } from "./device";
import type { Library } from "./library";
import { absolute, keyPath } from "./paths";
import type { VolumeIdentity } from "./sources/volumes";

/** The folders that lie elsewhere than at the last start, by their place, each with its earlier path. */
type MovedRoots = Map<MusicRootRole, string>;

interface DeviceFile {
  /** Whether there is such a file at all. */
  readonly exists: boolean;
  readonly moved: MovedRoots;
  readonly travels: boolean;
}

type Stored = Readonly<Record<string, unknown>>;

/** Takes what the file holds. A file that can't be used to its end counts as far as it goes. */
export async function readDevice(library: Library): Promise<DeviceFile> {
  const moved: MovedRoots = new Map();
  const file = join(library.options.userDataPath, settingsNames.musicDevice);
  let stored: Stored = {};
  await removeUnfinishedWrites(file);
  try {
    const document = await readJson(file, DEVICE_LIMIT);
    if (isPlainRecord(document)) stored = document;
    takeDevice(library, stored, moved);
  } catch (error) {
    if (errorCode(error) === "ENOENT") return { exists: false, moved, travels: false };
  }
  return { exists: true, moved, travels: stored.sourceMode6800 === "travel" };
}

function takeDevice(library: Library, stored: Stored, moved: MovedRoots): void {
  const { device, isOwnerLibrary, options, sources } = library;
  const { approved, settings } = device;
  device.enabledProfiles3000 = new Map(
    entriesOf(stored.enabledProfiles3000).filter(
      (entry): entry is [string, boolean] =>
        /^m1500-[0-9a-f]{24}$/.test(entry[0]) && typeof entry[1] === "boolean",
    ),
  );
  device.rootIdentities = new Map(entriesOf(stored.rootIdentities) as [MusicRootRole, VolumeIdentity][]);

  // Folders inside the program's own follow it to wherever it was moved.
  const portable = options.programDirectory ? resolveMusicRoots(stored, options.programDirectory) : {};
  for (const role of MUSIC_ROOT_ROLES) {
    const root = portable[`${role}Root`];
    const before = stored[`${role}Root`];
    if (root === undefined) continue;
    if (typeof before !== "string" || keyPath(before) !== keyPath(root)) {
      device.rootIdentities.delete(role);
      if (typeof before === "string") {
        moved.set(role, before);
        sources.carrySwitch(role, before, root);
      }
    }
    approved.add(keyPath(root));
  }
  for (const root of Array.isArray(stored.approvedRoots) ? stored.approvedRoots : []) {
    try {
      approved.add(keyPath(absolute(root)));
    } catch {
      // Whatever it is, nothing lies there.
    }
  }

  device.discoveredHandled1980 = stored.discoveredHandled1980 === true;
  if (isOwnerLibrary) device.privateSourceOrder = Number(stored.privateSourceOrder) || 0;
  for (const role of MUSIC_ROOT_ROLES) {
    const key = `${role}Root` as const;
    const root = portable[key] ?? stored[key];
    if (root === null) settings[key] = null;
    if (typeof root !== "string") continue;
    const folder = absolute(/^[a-z]:$/i.test(root) ? `${root}\\` : root);
    if (approved.has(keyPath(folder))) settings[key] = folder;
  }

  const minutes = Number(stored.scanIntervalMinutes) || 15;
  settings.scanIntervalMinutes = Math.min(1440, Math.max(1, minutes));
  settings.autoScan = stored.autoScan !== false;
  if (MINIMUM_BITRATES.includes(stored.minimumBitrate as number)) {
    settings.minimumBitrate = stored.minimumBitrate as number;
  }
  const year = Number(stored.oldiesCutoffYear);
  settings.oldiesCutoffYear = year >= 1900 ? Math.min(year, new Date().getFullYear()) : null;
}

function entriesOf(value: unknown): [string, unknown][] {
  return isPlainRecord(value) ? Object.entries(value) : [];
}

/** The home layout always uses its two network folders, whatever was chosen before. */
export async function takeHomeFolders(library: Library, file: DeviceFile): Promise<void> {
  const { device, sources } = library;
  const { settings } = device;
  device.discoveredHandled1980 = true;
  settings.sourceMode6800 = file.travels ? "travel" : "home";
  for (const [role, home] of Object.entries(HOME_FOLDERS) as [keyof typeof HOME_FOLDERS, string][]) {
    const key = `${role}Root` as const;
    const root = settings[key];
    if (root === home) continue;
    if (root) {
      // The folder of earlier versions on the same drive.
      if (/^[mn]:[\\/]!!-Klangfach[\\/]?$/i.test(root) && root[0]?.toUpperCase() === home[0]) {
        file.moved.set(role, root);
        sources.carrySwitch(role, root, home);
      }
      if (sources.kind(root) === "onedrive" && sources.isValidRoot(root)) settings.additionalRoot ??= root;
    }
    device.rootIdentities.delete(role);
    device.approved.add(keyPath(home));
    settings[key] = home;
  }
  if (!file.exists) await library.saveDevice();
}

/** The very first start finds the user's own music folder. */
export async function takeWindowsMusic(library: Library): Promise<void> {
  const { device, isOwnerLibrary, options } = library;
  if (isOwnerLibrary || options.seedPath || !options.windowsMusicPath1980) return;
  const folder = absolute(options.windowsMusicPath1980);
  Object.assign(device.settings, { primaryRoot: folder, fallbackRoot: null, additionalRoot: null });
  device.approved.clear();
  device.approved.add(keyPath(folder));
  await library.saveDevice();
}

/** Files last seen in a folder that only moved count as seen in the new one. */
export function moveMarks({ catalogue, device }: Library, moved: MovedRoots): boolean {
  let isMoved = false;
  for (const { location } of moved.size > 0 ? catalogue.locations.values() : []) {
    if (location.rootId === "share1990" || location.checkedRoot === undefined) continue;
    const before = moved.get(location.rootId);
    const now = device.settings[`${location.rootId}Root`];
    if (!before || !now || location.checkedRoot !== keyPath(before)) continue;
    location.checkedRoot = keyPath(now);
    isMoved = true;
  }
  return isMoved;
}
