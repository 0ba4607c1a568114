import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Library, MusicLibraryOptions, ScanJob } from "./library";
import { runJob } from "./scan/jobs";
import { createSchedule } from "./schedule";
import type { OwnedCloud } from "./share/contract";
import { neutralExtensions } from "./testing/extensions";
import { testLibrary } from "./testing/library";

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "performance"] });
});
afterEach(() => {
  vi.useRealTimers();
});

function scheduledLibrary(options: Partial<MusicLibraryOptions> = {}) {
  const startScan = vi.fn(async () => ({ jobId: "scan" }));
  const refreshCloud1990 = vi.fn(async () => {});
  const library = testLibrary(options, {
    scan: () => ({ startScan }),
    extensions: () => ({ ...neutralExtensions, refreshCloud1990 }),
  });
  return { library, startScan, refreshCloud1990 };
}

const missing = Object.assign(new Error("gone"), { code: "ENOENT" });

test("scans come soon after the start, at their interval, and when a file is missing", () => {
  const { library, startScan } = scheduledLibrary();
  library.schedule.start();
  vi.advanceTimersByTime(3999);
  expect(startScan).toHaveBeenCalledTimes(0);
  vi.advanceTimersByTime(1);
  expect(startScan).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(15 * 60_000);
  expect(startScan).toHaveBeenCalledTimes(2);
  library.device.settings.scanIntervalMinutes = 1;
  library.schedule.restartInterval();
  vi.advanceTimersByTime(60_000);
  expect(startScan).toHaveBeenCalledTimes(3);

  library.schedule.stopScans();
  const { repairPaths } = library.schedule;
  repairPaths(new Error("something else"));
  expect(startScan).toHaveBeenCalledTimes(3);
  repairPaths(missing);
  repairPaths(missing);
  vi.advanceTimersByTime(59_999);
  repairPaths(missing);
  expect(startScan).toHaveBeenCalledTimes(4);
  vi.advanceTimersByTime(1);
  repairPaths(missing);
  expect(startScan).toHaveBeenCalledTimes(5);
});

test.each<[string, (library: Library) => void]>([
  ["automatic scans are off", ({ device }) => Object.assign(device.settings, { autoScan: false })],
  ["a scan runs", (library) => Object.assign(library, { job: {} as ScanJob })],
  ["the library is closed", (library) => Object.assign(library, { closed: true })],
])("no scan starts by itself while %s", (_what, change) => {
  for (const isEarlier of [true, false]) {
    const { library, startScan } = scheduledLibrary();
    if (isEarlier) change(library);
    library.schedule.start();
    change(library);
    vi.advanceTimersByTime(60 * 60_000);
    library.schedule.repairPaths(missing);
    expect(startScan).not.toHaveBeenCalled();
  }
});

test("an owner's share is listed twice after the start", async () => {
  const ownedCloud1990 = {} as OwnedCloud;
  const { library, refreshCloud1990 } = scheduledLibrary({ ownedCloud1990, ownerIndex1990: { file: "a" } });
  library.schedule.start();
  await new Promise(setImmediate);
  await vi.advanceTimersByTimeAsync(2500);
  expect(refreshCloud1990.mock.calls).toEqual([[], [true]]);
});

test("memory is given back once after the last of several works, and never while one runs", async () => {
  const { library } = scheduledLibrary();
  const freeMemory = vi.fn();
  Object.assign(library, { schedule: createSchedule(library, freeMemory) });
  const work = () => runJob(library, async () => vi.advanceTimersByTime(60_000));
  await work();
  await work();
  expect(freeMemory).not.toHaveBeenCalled();
  vi.advanceTimersByTime(60_000);
  expect(freeMemory).toHaveBeenCalledTimes(1);
});
