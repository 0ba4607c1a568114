import { expect, test } from "vitest";
import { testSettings } from "../testing/music-host";
import { type ScanEdits, scanSettingsToSave } from "./scan-settings";

const stored = testSettings({ scanIntervalMinutes: 15, oldiesCutoffYear: 1979 });

test.each<[ScanEdits, number, number | null]>([
  [{}, 15, 1979],
  [{ interval: "", oldiesYear: "" }, 60, null],
  [{ interval: "0", oldiesYear: "12" }, 60, 1900],
  [{ interval: "5000", oldiesYear: "2999" }, 1440, 2026],
  [{ interval: "-3", oldiesYear: "1984.6" }, 1, 1985],
])("%o is saved as %d minutes and the year %s", (edits, scanIntervalMinutes, oldiesCutoffYear) => {
  expect(scanSettingsToSave(stored, edits, 2026)).toEqual({
    autoScan: true,
    minimumBitrate: 128_000,
    scanIntervalMinutes,
    oldiesCutoffYear,
  });
});
