/** Applies an owner's package of tags and covers at a start. */

import type { MusicRecord1500 } from "../shared/music";
import type { PreparedIndexRecord1990, PrivateMusic6800 } from "./extensions";
import { formatOf } from "./formats";
import type { Library } from "./library";
import { sleepTurn, visitInTurns } from "./values";

/** Applies a package that wasn't applied yet; without a catalogue it becomes one. Tells whether it did anything. */
export async function takePrivateMusic(library: Library, hasCatalogue: boolean): Promise<boolean> {
  const { catalogue, extensions, options, scan } = library;
  if (!options.personalHome6800) return false;
  library.privateMusic = await extensions.loadPrivateMusic6800(options.dataPath).catch(() => undefined);
  const music = library.privateMusic;
  if (!music || music.hash === catalogue.indexDigest6800) return false;

  await visitInTurns(catalogue.locations.values(), sleepTurn, ({ location, record }) => {
    scan.enrich6800(record, location);
  });
  if (!hasCatalogue) {
    await catalogue.loadRecords(packageRecords(music));
    catalogue.seeded = catalogue.records.size;
  }
  catalogue.indexDigest6800 = music.hash;
  return true;
}

function* packageRecords(music: PrivateMusic6800): Iterable<unknown> {
  for (const row of music.byLocation.values()) {
    const record = packageRecord(row);
    music.applyTags(record, { relativePath: row.source.relativePath, size: row.source.bytes });
    yield record;
  }
}

/** The record of a file that may lie in either of the two network folders. */
function packageRecord({
  artist,
  audio,
  source,
  sourceFileId,
  title,
}: PreparedIndexRecord1990): MusicRecord1500 {
  const { bytes: size, relativePath } = source;
  const stream = {
    format: formatOf(relativePath) ?? "mp3",
    durationSec: audio.durationSeconds ?? null,
    bitrate: audio.bitrateBps ?? null,
  };
  return {
    id: `idx6800-${sourceFileId}`,
    title: title ?? "",
    artist: artist ?? "",
    album: "",
    ...stream,
    genres: ["unknown"],
    languages: ["unknown"],
    originalGenres: [],
    originalLanguages: [],
    albumIds: [],
    identityKind: "path",
    favourite: false,
    topFavourite110: false,
    disliked: false,
    locations: (["primary", "fallback"] as const).map((role) => ({
      id: `idxloc6800-${role}-${sourceFileId}`,
      rootId: role,
      role,
      relativePath,
      ...stream,
      size,
      mtimeMs: null,
      source: "private-index6800",
      available: null,
    })),
  };
}
