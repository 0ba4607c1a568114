/** Checks and takes changes of the music settings. */
import { CodedError } from "../../shared/errors";
import { isPlainRecord, objectOf } from "../../shared/json";
import {
  EARLIEST_OLDIES_YEAR,
  LONGEST_SCAN_INTERVAL,
  MINIMUM_BITRATES,
  MUSIC_ROOT_ROLES,
  type MusicRootRole,
  type MusicSettingsAnswer,
  type MusicSettingsRecord,
} from "../../shared/music";
import type { Library, MusicFields } from "../library";
import { absolute, keyPath } from "../paths";
import type { ChangeDevice, DeviceChange } from "./changes";
import { homeLocation } from "./home-layout";
import { requireValidRoot } from "./switches";
import { renewViews } from "./views";

export function createConfigure(
  library: Library,
  changeDevice: ChangeDevice,
): (fields: MusicFields) => Promise<MusicSettingsAnswer> {
  const { device } = library;
  const { personalHome6800 } = library.options;

  function checkedMode(mode: unknown): MusicSettingsRecord["sourceMode6800"] {
    if (personalHome6800 && (mode === "home" || mode === "travel")) return mode;
    throw new CodedError("invalid_source_switch", "Dieser Quellenmodus ist nicht verfügbar.");
  }

  function checkedSwitches(switches: unknown): Map<string, boolean> {
    if (!isPlainRecord(switches)) {
      throw new CodedError("invalid_source_switch", "Quellenschalter müssen Ein/Aus-Werte enthalten.");
    }
    const profiles = new Map(device.enabledProfiles3000);
    const sources = library.sources.roots();
    for (const [key, value] of Object.entries(switches)) {
      const source = sources.find(({ id, profileId }) => id === key || profileId === key);
      if (!source || typeof value !== "boolean") {
        throw new CodedError("invalid_source_switch", "Unbekannte Musikquelle oder ungültiger Schalter.");
      }
      profiles.set(source.profileId, value);
    }
    return profiles;
  }

  function checkedRoot(role: MusicRootRole, value: unknown): string | null {
    const current = library.sources.rootOf(role) ?? null;
    if (personalHome6800 && (role === "primary" || role === "fallback")) {
      if (typeof value === "string" && homeLocation(role, value)) return current;
      throw new CodedError("source_forbidden", "Die beiden NAS-Musikordner sind fest eingestellt.");
    }
    if (!value && (role === "additional" || role === "fallback")) return null;
    const root = absolute(value);
    if (root !== current) requireValidRoot(library, root);
    if (!device.approved.has(keyPath(root))) {
      throw new CodedError("unapproved", "Select the music folder with the native picker first");
    }
    return root;
  }

  /** The settings with the changes in place; the first one that can't be taken ends it. */
  function checkedChange(changes: MusicFields): DeviceChange {
    const settings = { ...device.settings };
    if (changes.sourceMode6800 !== undefined) settings.sourceMode6800 = checkedMode(changes.sourceMode6800);
    const enabledProfiles3000 =
      changes.sourceEnabled3000 === undefined
        ? device.enabledProfiles3000
        : checkedSwitches(changes.sourceEnabled3000);
    for (const role of MUSIC_ROOT_ROLES) {
      const root = changes[`${role}Root`];
      if (root !== undefined) settings[`${role}Root`] = checkedRoot(role, root);
    }
    const { autoScan, minimumBitrate, oldiesCutoffYear, scanIntervalMinutes } = changes;
    if (minimumBitrate !== undefined) settings.minimumBitrate = checkedBitrate(minimumBitrate);
    if (scanIntervalMinutes !== undefined)
      settings.scanIntervalMinutes = checkedInterval(scanIntervalMinutes);
    if (autoScan !== undefined) settings.autoScan = Boolean(autoScan);
    if (oldiesCutoffYear !== undefined) settings.oldiesCutoffYear = checkedYear(oldiesCutoffYear);
    return { settings, enabledProfiles3000 };
  }

  return async ({ settings }) => {
    let isLeaving = false;
    await changeDevice(() => {
      const change = checkedChange(objectOf(settings));
      const isAway = device.settings.sourceMode6800 === "travel";
      isLeaving = !isAway && change.settings?.sourceMode6800 === "travel";
      return change;
    });
    if (isLeaving) {
      await library.sources.checkNas6800(true);
      if (library.sources.isPermitted("share1990")) {
        library.extensions.refreshCloud1990().catch(() => undefined);
      }
    }
    library.schedule.restartInterval();
    renewViews(library);
    return { settings: library.sources.publicSettings() };
  };
}

function checkedBitrate(value: unknown): number {
  const bitrate = MINIMUM_BITRATES.find((offered) => offered === value);
  if (bitrate === undefined) throw new CodedError("invalid_bitrate", "Unsupported minimum bitrate");
  return bitrate;
}

function checkedInterval(value: unknown): number {
  if (typeof value === "number" && value >= 1 && value <= LONGEST_SCAN_INTERVAL) return value;
  throw new CodedError("invalid_interval", "Scan interval must be between 1 and 1440 minutes");
}

function checkedYear(value: unknown): number | null {
  if (value === null || value === 0) return null;
  const isYear = typeof value === "number" && Number.isInteger(value);
  if (isYear && value >= EARLIEST_OLDIES_YEAR && value <= new Date().getFullYear()) return value;
  throw new CodedError("invalid_year", "Invalid Oldies cutoff year");
}
