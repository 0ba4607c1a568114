/** Which recordings a song of the shared lists may be, by what its name tells of its file. */
import type { MusicRecord1500 } from "../../../shared/music";
import type { Library } from "../../library";
import { sleepTurn, visitInTurns } from "../../values";
import { isUnreadSign, lengthOf, type SongSigns, signsOf } from "./song-names";

export type Recordings = ReadonlySet<MusicRecord1500>;

interface LikelySongs {
  /** Those with the same file, or else with the same sound. */
  equal(signs: SongSigns): Recordings;
  /** Those whose files are as long, as far as one side hasn't read them. Many are so by chance. */
  equallyLong(signs: SongSigns): Recordings;
}

const nothing: Recordings = new Set();

/** Recordings by one of their signs. Only those are noted that some song asks for: a library has a hundred thousand. */
function createIndex() {
  const recordings = new Map<string | undefined, Set<MusicRecord1500>>();
  return {
    ask: (sign: string | undefined) => sign !== undefined && recordings.set(sign, new Set()),
    add: (sign: string | undefined, record: MusicRecord1500) => recordings.get(sign)?.add(record),
    get: (sign: string | undefined): Recordings => recordings.get(sign) ?? nothing,
  };
}

/** Looks through the whole library once for all songs. */
export async function findLikely(
  { records }: Library["catalogue"],
  songs: Iterable<{ readonly signs: SongSigns }>,
): Promise<LikelySongs> {
  const [byFile, bySound, byLength, byUnreadLength] = [
    createIndex(),
    createIndex(),
    createIndex(),
    createIndex(),
  ];
  /** Who has read a song knows better than its length whether another read one is the same. */
  const lengthsFor = (signs: SongSigns) => (isUnreadSign(signs) ? byLength : byUnreadLength);

  await visitInTurns(songs, sleepTurn, ({ signs }) => {
    byFile.ask(signs.file);
    bySound.ask(signs.sound);
    lengthsFor(signs).ask(lengthOf(signs));
  });
  await visitInTurns([...records.values()], sleepTurn, (record) => {
    for (const location of record.locations) {
      const signs = signsOf(location);
      if (!signs) continue;
      byFile.add(signs.file, record);
      bySound.add(signs.sound, record);
      if (location.available === false) continue;
      byLength.add(lengthOf(signs), record);
      if (isUnreadSign(signs)) byUnreadLength.add(lengthOf(signs), record);
    }
  });
  return {
    equal(signs) {
      const found = byFile.get(signs.file);
      return found.size > 0 ? found : bySound.get(signs.sound);
    },
    equallyLong: (signs) => lengthsFor(signs).get(lengthOf(signs)),
  };
}
