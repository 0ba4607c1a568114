import { join } from "node:path";
import type { MusicAction, MusicAnswer } from "../../../shared/music";
import type { Library, MusicLibraryOptions } from "../../library";
import { createStatistics } from "../../query/statistics";
import { neutralExtensions } from "../../testing/extensions";
import { testLibrary } from "../../testing/library";
import { createLists } from "../lists";
import type { SharedListChange } from "../sharing/shared-lists";

/** A library with the real lists over songs of these names, whose files lie in `/music`. */
export async function listLibrary(
  names: readonly string[],
  options: Partial<MusicLibraryOptions> = {},
  remembered?: SharedListChange[],
): Promise<Library> {
  const listSync = {
    ...neutralExtensions.listSync,
    folder: remembered && "/music/shared",
    remember: async (change: SharedListChange) => {
      remembered?.push(change);
    },
  };
  const library = testLibrary(options, {
    lists: createLists,
    statistics: createStatistics,
    records: () => ({
      forgetTagGenres: () => {},
      genreForTag: (text) => text,
      applyLanguageRules: () => false,
    }),
    sources: () => ({
      isPermitted: () => true,
      isApproved: (role) => role === "primary",
      rootOf: () => "/music",
      sourceAvailability: () => () => true,
      usable: () => true,
    }),
    extensions: () => ({ ...neutralExtensions, listSync }),
  });
  await library.catalogue.loadRecords(
    names.map((id) => ({
      id,
      title: id,
      locations: [{ id: `${id}-file`, relativePath: `shared/${id}.mp3` }],
    })),
  );
  return library;
}

export function ask<Action extends MusicAction & keyof Library["lists"]["actions"]>(
  { lists }: Library,
  action: Action,
  fields: object,
): Promise<MusicAnswer<Action>> {
  const request = lists.actions[action] as (fields: object) => Promise<unknown>;
  return request(fields) as Promise<MusicAnswer<Action>>;
}

export function dataFile({ options }: Library, name: string): string {
  return join(options.dataPath, name);
}
