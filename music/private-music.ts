/** Applies an owner's package of tags and covers at a start. */
import { storedRecord } from "./catalogue/records";
import type { PrivateMusic } from "./extensions";
import { formatOf } from "./formats";
import type { Library } from "./library";
import { sleepTurn, visitInTurns } from "./values";

/** Applies a package that wasn't applied yet; without a catalogue it becomes one. Tells whether it did anything. */
export async function takePrivateMusic(library: Library, hasCatalogue: boolean): Promise<boolean> {
  const { catalogue, extensions, options, records } = library;
  if (!options.personalHome6800) return false;
  library.privateMusic = await extensions.loadPrivateMusic6800(options.dataPath).catch(() => undefined);
  const music = library.privateMusic;
  if (!music || music.hash === catalogue.indexDigest6800) return false;

  await visitInTurns(catalogue.locations.values(), sleepTurn, ({ location, record }) => {
    records.enrich6800(record, location);
  });
  if (!hasCatalogue) {
    await catalogue.loadRecords(packageRecords(music));
    catalogue.seeded = catalogue.records.size;
  }
  catalogue.indexDigest6800 = music.hash;
  return true;
}

/** The records of the package's files, each of which may lie in either of the two network folders. */
function* packageRecords(music: PrivateMusic): Iterable<unknown> {
  for (const { artist, audio, source, sourceFileId, title } of music.byLocation.values()) {
    const { bytes: size, relativePath } = source;
    const stream = {
      format: formatOf(relativePath),
      durationSec: audio.durationSeconds,
      bitrate: audio.bitrateBps,
    };
    const record = storedRecord({ id: `idx6800-${sourceFileId}`, title, artist, ...stream });
    music.applyTags(record, { relativePath, size });
    const locations = ["primary", "fallback"].map((rootId) => ({
      id: `idxloc6800-${rootId}-${sourceFileId}`,
      rootId,
      relativePath,
      ...stream,
      size,
      source: "private-index6800",
      available: null,
    }));
    yield { ...record, locations };
  }
}
