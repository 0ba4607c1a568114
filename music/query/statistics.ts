/** Counts what the user can use of the catalogue as it is now. */
import type { MusicRecord1500, MusicStats1500 } from "../../shared/music";
import { genreIndex } from "../genres";
import { languageKey1501 } from "../languages";
import type { Library } from "../library";
import { remember, sleepTurn, visitInTurns } from "../values";

/** What the user can hear now. */
export interface UsableRecords {
  /** In the order of the catalogue. */
  readonly usable: readonly MusicRecord1500[];
  readonly stats: MusicStats1500;
}

export interface Statistics {
  countUsable(): Promise<UsableRecords>;
  /** The statistics of the catalogue as it is; shared, so never change them. */
  getStats(): Promise<MusicStats1500>;
  /** The last complete ones since the sources changed. */
  readonly lastStats1970: MusicStats1500 | undefined;
  forgetLastStats(): void;
}

export function createStatistics(library: Library): Statistics {
  const { catalogue, device } = library;
  let running: Promise<UsableRecords> | undefined;
  let last: MusicStats1500 | undefined;

  async function count(): Promise<UsableRecords> {
    const { caches } = catalogue;
    const { sourceRevision3000 } = device;
    const records = [...catalogue.records.values()];
    const stats = { ...emptyStats(), seeded: catalogue.seeded, totalRecords: records.length };
    const usable: MusicRecord1500[] = [];
    const countRecord = createCounter(library, stats);
    await visitInTurns(records, sleepTurn, (record) => {
      if (countRecord(record)) usable.push(record);
    });
    stats.languageClassified = stats.records - stats.languageUnknown;
    caches.usableRecords = { usable, stats };
    // A library that still loads would be remembered with half of its records.
    if (library.initialized && device.sourceRevision3000 === sourceRevision3000) last = stats;
    return caches.usableRecords;
  }

  async function countUsable(): Promise<UsableRecords> {
    for (;;) {
      const { usableRecords } = catalogue.caches;
      if (usableRecords) return usableRecords;
      if (running) {
        // It may have begun before the last change, so what it found is looked up in the caches.
        await running.catch(() => undefined);
        continue;
      }
      const { sourceRevision3000 } = device;
      running = count().finally(() => {
        running = undefined;
      });
      const counted = await running;
      if (device.sourceRevision3000 === sourceRevision3000) return counted;
    }
  }

  return {
    countUsable,
    getStats: async () => (await countUsable()).stats,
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

/** Gives the function that adds a record to the statistics, and tells whether it can be heard. */
function createCounter(library: Library, stats: MusicStats1500): (record: MusicRecord1500) => boolean {
  const { catalogue, completeAudio, isAllowed, sources } = library;
  const genreOf = genreIndex(catalogue.genres);
  const isAvailable = sources.sourceAvailability();

  const isLanguageUnknown = remember((languages: readonly string[]) =>
    languages.every((language) => languageKey1501(language) === "unknown"),
  );
  const isGenreUnknown = remember((genres: readonly string[]) =>
    genres.every((genre) => genreOf(genre) === "unknown"),
  );

  function addUsable({ genres, languages }: MusicRecord1500): void {
    stats.records++;
    if (isLanguageUnknown(languages)) stats.languageUnknown++;
    if (isGenreUnknown(genres)) stats.genreUnknown++;
  }

  return (record) => {
    const { locations } = record;
    let available = 0;
    let allowed = 0;
    let isBitrateKnown = false;
    for (const location of locations) {
      if (location.scanned) stats.scanned++;
      if (!isAvailable(location)) continue;
      available++;
      if (!isAllowed(record, location)) continue;
      allowed++;
      isBitrateKnown ||= (location.bitrate ?? 0) > 0;
    }
    stats.locations += locations.length;
    stats.duplicates += Math.max(0, available - 1);

    const isUsable = allowed > 0 || sources.usable(record, isAvailable);
    if (isUsable) {
      addUsable(record);
      if (!isBitrateKnown) stats.unknownBitrate++;
    } else if (available > 0) {
      stats.belowMinimum++;
    }
    if (available === 0) {
      const permitted = locations.filter(({ rootId }) => sources.isPermitted(rootId));
      if (!completeAudio.available(record.id, permitted)) stats.missing++;
    }
    return isUsable;
  };
}
