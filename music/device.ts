/** The music folders of this computer, and the file that keeps them. */
import { join } from "node:path";
import { relativeMusicRoots } from "../host/data/music-roots";
import { settingsNames } from "../shared/data-names";
import { atomicJson } from "./catalogue/documents";
import type { DeviceState, Library, LibraryOptions } from "./library";
import { keyPath } from "./paths";

export const DEVICE_LIMIT = 1024 * 1024;

/** The two network folders of the home layout. */
export const HOME_FOLDERS = { primary: "M:\\Klangfach", fallback: "N:\\Klangfach" } as const;

/** The folders from which everybody starts. */
export function defaultDevice({ personalHome6800, privateOneDriveRoots }: LibraryOptions): DeviceState {
  const primaryRoot = personalHome6800 ? HOME_FOLDERS.primary : "M:\\!!-Klangfach";
  const fallbackRoot = personalHome6800 ? HOME_FOLDERS.fallback : "W:\\!!-Klangfach";
  return {
    settings: {
      primaryRoot,
      fallbackRoot,
      additionalRoot: null,
      scanIntervalMinutes: 15,
      autoScan: true,
      minimumBitrate: privateOneDriveRoots ? 96_000 : 128_000,
      oldiesCutoffYear: null,
      ...(personalHome6800 && { sourceMode6800: "home" }),
    },
    approved: new Set([keyPath(primaryRoot), keyPath(fallbackRoot)]),
    enabledProfiles3000: new Map(),
    rootIdentities: new Map(),
    discoveredHandled1980: false,
    privateSourceOrder: 0,
    confirmedVolumes: new Set(),
    sourceRevision3000: 0,
  };
}

export async function saveDevice({ device, isOwnerLibrary, options }: Library): Promise<void> {
  const { programDirectory, userDataPath } = options;
  const document = {
    ...device.settings,
    enabledProfiles3000: Object.fromEntries(device.enabledProfiles3000),
    discoveredHandled1980: device.discoveredHandled1980,
    ...(isOwnerLibrary && { privateSourceOrder: device.privateSourceOrder }),
    rootIdentities: Object.fromEntries(device.rootIdentities),
    approvedRoots: [...device.approved],
    ...(programDirectory && {
      portableRoots: relativeMusicRoots({ ...device.settings }, programDirectory),
    }),
  };
  await atomicJson(join(userDataPath, settingsNames.musicDevice), document, DEVICE_LIMIT);
}
