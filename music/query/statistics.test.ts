import { expect, test } from "vitest";
import type { Library } from "../library";
import { createSources } from "../sources/sources";
import { searchLibrary, song } from "./testing/test-library";

/** A library with two music folders; the second can be switched off. */
async function countedLibrary(records: Iterable<object>): Promise<Library> {
  const library = await searchLibrary(records, { sources: createSources });
  const { approved, settings } = library.device;
  Object.assign(settings, { primaryRoot: "/music", fallbackRoot: "/more" });
  approved.add("/music").add("/more");
  return library;
}

function switchOff(library: Library, source: string): void {
  const profileId = library.sources.roots().find(({ id }) => id === source)?.profileId ?? "";
  library.device.enabledProfiles3000.set(profileId, false);
  library.sources.changedSources3000();
}

const file = (relativePath: string, fields: object = {}) => ({ relativePath, available: true, ...fields });

test("the statistics count what can be heard, and why the rest can't", async () => {
  const library = await countedLibrary([
    song("thrice", {
      locations: [file("a.mp3"), file("b.flac", { bitrate: 1 }), file("c.mp3", { scanned: true })],
    }),
    song("poor", { genres: ["rock"], locations: [file("d.mp3", { bitrate: 64_000 })] }),
    song("missing", {
      locations: [file("e.mp3", { available: false }), file("f.mp3", { superseded: true })],
    }),
    song("archived", { locations: [file("Klangfach Dubletten-Archiv/g.mp3")] }),
    song("unheard", {
      languages: ["und"],
      genres: ["g"],
      locations: [file("h.mp3", { rootId: "fallback" })],
    }),
    song("tagged", {
      languages: ["Klingon"],
      genres: ["rock"],
      locations: [file("i.mp3", { bitrate: 320_000 })],
    }),
  ]);
  library.catalogue.genres = [{ id: "g", name: "Unbekannt", enabled: true, tagAliases: [] }];
  library.catalogue.seeded = 4;
  const stats = await library.statistics.getStats();
  expect(stats).toEqual({
    records: 3,
    locations: 9,
    belowMinimum: 1,
    unknownBitrate: 1,
    missing: 2,
    duplicates: 2,
    seeded: 4,
    scanned: 1,
    totalRecords: 6,
    languageUnknown: 2,
    languageClassified: 1,
    genreUnknown: 2,
  });
  expect(await library.statistics.getStats()).toBe(stats);
  expect(library.statistics.lastStats1970).toBe(stats);
});

test("who asks while sources are switched hears how it is afterwards", async () => {
  const records = Array.from({ length: 600 }, (_, number) =>
    song(`${number}`, {
      locations: [file(`${number}.mp3`, { rootId: number % 2 ? "fallback" : "primary" })],
    }),
  );
  const library = await countedLibrary(records);
  const asked = [library.statistics.getStats(), library.statistics.getStats()];
  await new Promise(setImmediate);
  switchOff(library, "fallback");
  expect(library.statistics.lastStats1970).toBeUndefined();
  for (const stats of await Promise.all(asked)) expect(stats.records).toBe(300);
});

test("a library that still loads isn't remembered by its first records", async () => {
  const library = await countedLibrary([song("a")]);
  library.initialized = false;
  expect((await library.statistics.getStats()).records).toBe(1);
  expect(library.statistics.lastStats1970).toBeUndefined();
});
