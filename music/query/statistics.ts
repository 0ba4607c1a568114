/** Counts what the user can use of the catalogue as it is now. */
import type { MusicRecord1500, MusicStats1500 } from "../../shared/music";
import { RECORDS_PER_TURN } from "../catalogue/catalogue";
import { genreIndex } from "../genres";
import { languageKey1501 } from "../languages";
import type { Library } from "../library";
import { sleepTurn } from "../values";

export interface Statistics {
  /** The statistics of the catalogue as it is; shared, so never change them. */
  getStats(): Promise<MusicStats1500>;
  /** The last complete ones since the sources changed. */
  readonly lastStats1970: MusicStats1500 | undefined;
  forgetLastStats(): void;
}

export function createStatistics(library: Library): Statistics {
  const { catalogue, device } = library;
  let running: Promise<MusicStats1500> | undefined;
  let last: MusicStats1500 | undefined;

  async function count(): Promise<MusicStats1500> {
    const { caches } = catalogue;
    const { sourceRevision3000 } = device;
    const records = [...catalogue.records.values()];
    const stats = { ...emptyStats(), seeded: catalogue.seeded, totalRecords: records.length };
    const countRecord = createCounter(library, stats);
    for (const [index, record] of records.entries()) {
      countRecord(record);
      if (index % RECORDS_PER_TURN === RECORDS_PER_TURN - 1) await sleepTurn();
    }
    stats.languageClassified = stats.records - stats.languageUnknown;
    caches.statistics = stats;
    // A library that still loads would be remembered with half of its records.
    if (library.initialized && device.sourceRevision3000 === sourceRevision3000) last = stats;
    return stats;
  }

  return {
    async getStats() {
      for (;;) {
        const { statistics } = catalogue.caches;
        if (statistics) return statistics;
        if (running) {
          // It may have begun before the last change, so what it found is looked up in the caches.
          await running.catch(() => undefined);
          continue;
        }
        const { sourceRevision3000 } = device;
        running = count().finally(() => {
          running = undefined;
        });
        const stats = await running;
        if (device.sourceRevision3000 === sourceRevision3000) return stats;
      }
    },
    get lastStats1970() {
      return last;
    },
    forgetLastStats() {
      last = undefined;
    },
  };
}

function emptyStats(): MusicStats1500 {
  return {
    records: 0,
    locations: 0,
    belowMinimum: 0,
    unknownBitrate: 0,
    missing: 0,
    duplicates: 0,
    seeded: 0,
    scanned: 0,
    totalRecords: 0,
    languageUnknown: 0,
    languageClassified: 0,
    genreUnknown: 0,
  };
}

/** Gives the function that adds a record to the statistics. */
function createCounter(library: Library, stats: MusicStats1500): (record: MusicRecord1500) => void {
  const { catalogue, completeAudio, isAllowed, sources } = library;
  const genreOf = genreIndex(catalogue.genres);
  const isAvailable = sources.sourceAvailability();

  function countUsable(record: MusicRecord1500, isBitrateKnown: boolean): void {
    stats.records++;
    if (record.languages.every((language) => languageKey1501(language) === "unknown"))
      stats.languageUnknown++;
    if (record.genres.every((genre) => genreOf(genre) === "unknown")) stats.genreUnknown++;
    if (!isBitrateKnown) stats.unknownBitrate++;
  }

  return (record) => {
    const { locations } = record;
    const available = locations.filter(isAvailable);
    const allowed = available.filter((location) => isAllowed(record, location));
    if (sources.usable(record, isAvailable)) {
      countUsable(
        record,
        allowed.some(({ bitrate }) => (bitrate ?? 0) > 0),
      );
    } else if (allowed.length < available.length) stats.belowMinimum++;
    stats.locations += locations.length;
    stats.duplicates += Math.max(0, available.length - 1);
    stats.scanned += locations.filter(({ scanned }) => scanned === true).length;
    if (available.length > 0) return;
    const permitted = locations.filter(({ rootId }) => sources.isPermitted(rootId));
    if (!completeAudio.available(record.id, permitted)) stats.missing++;
  };
}
