/** What the user typed for the automatic scans, as far as it is not saved yet. */
import {
  EARLIEST_OLDIES_YEAR,
  LONGEST_SCAN_INTERVAL,
  type MusicSettingsChanges,
  type MusicSettingsRecord,
} from "../../../shared/music";

export interface ScanEdits {
  autoScan?: boolean;
  minimumBitrate?: number;
  interval?: string;
  oldiesYear?: string;
}

const DEFAULT_INTERVAL = 60;

/** The values that the form shows: those of the library, with the edits in front. */
export function shownScanSettings(settings: MusicSettingsRecord, edits: ScanEdits): Required<ScanEdits> {
  return {
    autoScan: settings.autoScan,
    minimumBitrate: settings.minimumBitrate,
    interval: String(settings.scanIntervalMinutes),
    oldiesYear: String(settings.oldiesCutoffYear ?? ""),
    ...edits,
  };
}

/** The values as the library takes them. */
export function scanSettingsToSave(
  settings: MusicSettingsRecord,
  edits: ScanEdits,
  thisYear = new Date().getFullYear(),
): MusicSettingsChanges {
  const { autoScan, interval, minimumBitrate, oldiesYear } = shownScanSettings(settings, edits);
  const year = Math.round(Number(oldiesYear));
  return {
    minimumBitrate,
    autoScan,
    scanIntervalMinutes: within(1, Math.round(Number(interval)) || DEFAULT_INTERVAL, LONGEST_SCAN_INTERVAL),
    oldiesCutoffYear: year ? within(EARLIEST_OLDIES_YEAR, year, thisYear) : null,
  };
}

function within(least: number, value: number, most: number): number {
  return Math.min(most, Math.max(least, value));
}
