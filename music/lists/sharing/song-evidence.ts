/**
 * What tells which recording here is a song of the shared lists. Its name holds what some computer knew of its file, so the
 * same counts as in `same-recording`, in the same order: the file, its sound, and only then what an unread file shows.
 */
import type { MusicRecord1500 } from "../../../shared/music";
import type { Library } from "../../library";
import { sleepTurn, visitInTurns } from "../../values";
import type { FoundFile } from "./song-files";
import { isNamedAt, isUnreadSign, lengthOf, type SongSigns, signsOf } from "./song-names";

/** A song that isn't known to lie where others saw it. */
export interface SoughtSong {
  readonly signs: SongSigns;
  /** What lies at its place. */
  readonly there: FoundFile | undefined;
  /** The recording that it was before. */
  readonly earlier: MusicRecord1500 | undefined;
  /** Whether a recording kept the folder or the name that the song had. */
  isNear(record: MusicRecord1500): boolean;
}

type Recordings = readonly MusicRecord1500[];

/** Gives the recordings that have something in common with a song. */
interface Alike {
  sameFile(): Recordings;
  sameSound(): Recordings;
  /** As far as one side hasn't read them. Many are equally long by chance. */
  sameLength(): Recordings;
}

/** The strongest evidence first. A weaker one counts only where those before it find nothing. */
const EVIDENCE: readonly ((song: SoughtSong, alike: Alike) => Recordings)[] = [
  (_, { sameFile }) => sameFile(),
  (_, { sameSound }) => sameSound(),
  ({ earlier, signs }, { sameLength }) =>
    sameLength().filter((record) => record === earlier || wasNamedAt(signs, record)),
  // Among several, as the parts of a talking book, a folder or a name proves nothing: whoever saw the song go tells where.
  ({ isNear, there }, { sameLength }) =>
    sameLength().filter((record, _, all) => (all.length > 1 ? record === there?.record : isNear(record))),
  // As long as nobody knows better, it is the one that others saw there.
  (song) => (song.there && !isOther(song.there, song) ? [song.there.record] : []),
];

function wasNamedAt(signs: SongSigns, { locations }: MusicRecord1500): boolean {
  return locations.some(({ relativePath }) => isNamedAt(signs, relativePath));
}

/**
 * Whether the file at a song's place is known to be another song: it sounds otherwise, went on from there, or came from
 * elsewhere while the song was known as another recording, or by no more than its length.
 */
function isOther({ location, record }: FoundFile, { earlier, signs }: SoughtSong): boolean {
  if (location.soundHash && signs.sound) return true;
  const others = record.locations.filter((other) => other !== location);
  if (others.length === 0) return false;
  const isGone = location.available === false && others.some(({ available }) => available);
  return isGone || (earlier ? earlier !== record : isUnreadSign(signs));
}

/** Recordings by one of their signs. Only those are noted that some song asks for: a library has a hundred thousand. */
function createIndex() {
  const recordings = new Map<string | undefined, Set<MusicRecord1500>>();
  return {
    ask: (sign: string | undefined) => sign !== undefined && recordings.set(sign, new Set()),
    add: (sign: string | undefined, record: MusicRecord1500) => recordings.get(sign)?.add(record),
    get: (sign: string | undefined): Recordings => [...(recordings.get(sign) ?? [])],
  };
}

/** Looks through the whole library once for all songs. Gives the recordings that one of them may be. */
export async function gatherEvidence(
  { records }: Library["catalogue"],
  songs: Iterable<{ readonly signs: SongSigns }>,
): Promise<(song: SoughtSong) => Recordings> {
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
  return (song) => {
    const { signs } = song;
    const alike: Alike = {
      sameFile: () => byFile.get(signs.file),
      sameSound: () => bySound.get(signs.sound),
      sameLength: () => lengthsFor(signs).get(lengthOf(signs)),
    };
    for (const find of EVIDENCE) {
      const found = find(song, alike);
      if (found.length > 0) return found;
    }
    return [];
  };
}
