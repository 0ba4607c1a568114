import type { MusicQuery1500, MusicQueryResult1500 } from "../../../shared/music";
import type { Library, MusicLibraryOptions } from "../../library";
import { type Stands, testLibrary } from "../../testing/library";
import { createQueryEngine } from "../query";
import { createStatistics } from "../statistics";

/** A stored record whose only file is there. */
export function song(id: string, fields: object = {}): object {
  const locations = [{ id: `${id}-file`, relativePath: `${id}.mp3`, available: true }];
  return { id, title: id, locations, ...fields };
}

/** A library with the real search over these records; a recording can be heard when one of its files is there. */
export async function searchLibrary(
  records: Iterable<object>,
  modules: Stands = {},
  options: Partial<MusicLibraryOptions> = {},
): Promise<Library> {
  const library = testLibrary(options, {
    statistics: createStatistics,
    query: createQueryEngine,
    sources: () => ({
      isPermitted: () => true,
      sourceAvailability: () => (location) => location.available === true,
      usable: (record, isAvailable) => record.locations.some(isAvailable),
    }),
    ...modules,
  });
  await library.catalogue.loadRecords(records);
  return library;
}

export function search(library: Library, query: MusicQuery1500 = {}): Promise<MusicQueryResult1500> {
  return library.query.actions.query({ ...query });
}

export async function foundIds(library: Library, query: MusicQuery1500 = {}): Promise<string[]> {
  return (await search(library, query)).records.map(({ id }) => id);
}
