/** What the library does by itself, at its times. No timer keeps the program running. */
import { freeMemory } from "../host/processes/free-memory";
import type { Library } from "./library";
import { isMissing } from "./playback/failures";

export interface Schedule {
  /** Begins with everything after a start-up. */
  start(): void;
  /** Sets the interval of automatic scans anew, from the settings. */
  restartInterval(): void;
  /** To be called when long work has ended: what it left in memory is given back once the library rests. */
  noteRest(): void;
  /** Starts a scan after a playback that found its file missing, at most once a minute. */
  repairPaths(error: unknown): void;
  /** Looks from now on every few seconds whether the network folders of the home layout are there. */
  startProbing(): void;
  stopProbing(): void;
  stopScans(): void;
}

const FIRST_SCAN_MS = 4000;
const PROBE_MS = 8000;
/** The engine still keeps much of its room for work that ended only seconds ago. */
const REST_MS = 20_000;
const REPAIR_PAUSE_MS = 60_000;
const SECOND_LISTING_MS = 2500;

export function createSchedule(library: Library, giveBackMemory = freeMemory): Schedule {
  const { options } = library;
  let firstScan: NodeJS.Timeout | undefined;
  let interval: NodeJS.Timeout | undefined;
  let probes: NodeJS.Timeout | undefined;
  let rest: NodeJS.Timeout | undefined;
  let lastRepair = Number.NEGATIVE_INFINITY;

  function scan(): void {
    if (library.closed || library.job || !library.device.settings.autoScan) return;
    library.scan.startScan(false).catch(() => undefined);
  }

  function restartInterval(): void {
    clearInterval(interval);
    const { autoScan, scanIntervalMinutes } = library.device.settings;
    if (library.closed || !autoScan) return;
    interval = setInterval(scan, scanIntervalMinutes * 60_000).unref();
  }

  /** An owner's own listing may come with the program, so it is renewed right after. */
  async function listCloud(): Promise<void> {
    await library.extensions.refreshCloud1990();
    if (!options.ownerIndex1990 || library.closed) return;
    setTimeout(() => {
      if (!library.closed) library.extensions.refreshCloud1990(true).catch(() => undefined);
    }, SECOND_LISTING_MS).unref();
  }

  function stopScans(): void {
    clearTimeout(firstScan);
    clearInterval(interval);
  }

  return {
    start() {
      stopScans();
      if (library.closed) return;
      restartInterval();
      if (library.device.settings.autoScan) firstScan = setTimeout(scan, FIRST_SCAN_MS).unref();
      if (options.ownedCloud1990) setImmediate(() => listCloud().catch(() => undefined));
    },
    restartInterval,
    noteRest() {
      clearTimeout(rest);
      rest = setTimeout(() => {
        if (!library.closed && !library.job) giveBackMemory();
      }, REST_MS).unref();
    },
    repairPaths(error) {
      const now = performance.now();
      if (!isMissing(error) || now - lastRepair < REPAIR_PAUSE_MS) return;
      if (library.closed || library.job || !library.device.settings.autoScan) return;
      lastRepair = now;
      scan();
    },
    startProbing() {
      clearInterval(probes);
      probes = setInterval(() => library.sources.checkNas6800(true), PROBE_MS).unref();
    },
    stopProbing: () => clearInterval(probes),
    stopScans,
  };
}
