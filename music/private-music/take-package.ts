/** Applies an owner's package of tags and covers at a start. */
import { storedRecord } from "../catalogue/records";
import { formatOf } from "../formats";
import { canonicalLanguages1501 } from "../languages";
import type { Library } from "../library";
import { sleepTurn, visitInTurns } from "../values";
import { applyPrivateTags6800 } from "./apply-tags";
import { loadPrivateMusic6800, type PrivateMusic } from "./load-package";

/** Applies a package that wasn't applied yet; without a catalogue it becomes one. Tells whether it did anything. */
export async function takePrivateMusic(library: Library, hasCatalogue: boolean): Promise<boolean> {
  const { catalogue, options, records } = library;
  if (!options.personalHome6800) return false;
  library.privateMusic = await loadPrivateMusic6800(options.dataPath).catch(() => undefined);
  const music = library.privateMusic;
  if (!music || music.hash === catalogue.indexDigest6800) return false;

  await visitInTurns(catalogue.locations.values(), sleepTurn, ({ location, record }) => {
    records.enrich6800(record, location);
  });
  if (!hasCatalogue) {
    await catalogue.loadRecords(packageRecords(library, music));
    catalogue.seeded = catalogue.records.size;
  }
  catalogue.indexDigest6800 = music.hash;
  return true;
}

/** The records of the package's files, each of which may lie in either of the two network folders. */
function* packageRecords({ records }: Library, music: PrivateMusic): Iterable<unknown> {
  for (const row of music.byLocation.values()) {
    const { artist, audio, source, sourceFileId, title } = row;
    const { bytes: size, relativePath } = source;
    const stream = {
      format: formatOf(relativePath),
      durationSec: audio.durationSeconds,
      bitrate: audio.bitrateBps,
    };
    const record = storedRecord({ id: `idx6800-${sourceFileId}`, title, artist, ...stream });
    applyPrivateTags6800(record, row, music.artwork, records.genreForTag, canonicalLanguages1501);
    const locations = ["primary", "fallback"].map((rootId) => ({
      id: `idxloc6800-${rootId}-${sourceFileId}`,
      rootId,
      relativePath,
      ...stream,
      size,
      source: "private-index6800",
      available: null,
    }));
    yield Object.assign(record, { locations });
  }
}
