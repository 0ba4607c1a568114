/** Which recordings belong to the kinds of media that the user picked in the collection. */
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import { type FilterMedium1503, MEDIA_FORMATS_1503, type MusicRecord1500 } from "../../shared/music";
import { remember } from "../values";
import { isKnownArtist, normalize } from "./normalize";

export type RecordTest = (record: MusicRecord1500) => boolean;

/** The formats in which the user has a recording, a bit for each. */
export type FormatsOf = (record: MusicRecord1500) => number;

/** What may tie a recording to media: their ids, albums and songs, each with the formats in which the user has it. */
interface MediaKeys {
  readonly ids: Map<string, number>;
  readonly albums: Map<string, number>;
  readonly songs: Map<string, number>;
}

interface Limits {
  readonly media: number;
  readonly tracks: number;
  readonly tracksOfMedium: number;
}

/** For a collection that stands in the request itself. */
const LIMITS_OF_REQUEST: Limits = { media: 10_000, tracks: 100_000, tracksOfMedium: 2000 };
/** More than twice what the largest collections have. */
const LIMITS_IN_PARTS: Limits = { media: 50_000, tracks: 600_000, tracksOfMedium: 600_000 };

/** A bit for each format. */
const bits: ReadonlyMap<unknown, number> = new Map(
  MEDIA_FORMATS_1503.map((format, index) => [format, 1 << index]),
);
const UNASSIGNED = bits.get("unassigned") ?? 0;

/** Joined, because the engine keeps the parts of a template beside each other, which takes twice the memory. */
function keyOf(artist: string, name: string): string {
  return [artist, name].join("\u001f");
}

/** Makes the test of a filter. One without a collection is for the collection that was told before. */
export async function mediaPredicate(
  filter: unknown,
  turn: () => Promise<void>,
  told?: FormatsOf,
): Promise<RecordTest> {
  if (filter === undefined || filter === null) return () => true;
  const { collection, formats } = filter as Partial<Record<string, unknown>>;
  const isOfTold = told !== undefined && collection === undefined;
  const isSound =
    Array.isArray(formats) &&
    formats.every((format) => bits.has(format)) &&
    (isOfTold || (Array.isArray(collection) && collection.length <= LIMITS_OF_REQUEST.media));
  if (!isSound) throw new CodedError("invalid_album", "Invalid media filter");
  const chosen = formats.reduce<number>((all, format) => all | (bits.get(format) ?? 0), 0);
  const formatsOf = isOfTold ? told : await readMedia(collection as unknown[], LIMITS_OF_REQUEST, turn);
  return (record) => (formatsOf(record) & chosen) !== 0;
}

/** Takes a collection of any size as a text in parts, with a medium in each line. */
export function readCollectionText(parts: Iterable<string>, turn: () => Promise<void>): Promise<FormatsOf> {
  return readMedia(parseLines(parts), LIMITS_IN_PARTS, turn);
}

function* parseLines(parts: Iterable<string>): Iterable<unknown> {
  let rest = "";
  for (const part of parts) {
    const lines = (rest + part).split("\n");
    rest = lines.pop() ?? "";
    for (const line of lines) if (line !== "") yield JSON.parse(line);
  }
}

async function readMedia(
  media: Iterable<unknown>,
  most: Limits,
  turn: () => Promise<void>,
): Promise<FormatsOf> {
  const keys: MediaKeys = { ids: new Map(), albums: new Map(), songs: new Map() };
  const fold = remember(normalize);
  let tracks = 0;
  for (const medium of media) {
    await turn();
    const isSound =
      isMedium(medium) && medium.tracks.length <= most.tracksOfMedium && !keys.ids.has(medium.id);
    if (!isSound) throw new CodedError("invalid_album", "Invalid collection filter");
    tracks += medium.tracks.length;
    if (keys.ids.size === most.media || tracks > most.tracks) {
      const code = most === LIMITS_IN_PARTS ? "collection_limit" : "invalid_album";
      throw new CodedError(code, "Invalid collection filter");
    }
    addMedium(keys, medium, fold);
  }
  return findFormats(keys);
}

function isMedium(medium: unknown): medium is FilterMedium1503 {
  return (
    isPlainRecord(medium) &&
    typeof medium.id === "string" &&
    bits.has(medium.format) &&
    Array.isArray(medium.tracks)
  );
}

function addMedium(
  { albums, ids, songs }: MediaKeys,
  { album, artist, format, id, tracks }: FilterMedium1503,
  fold: (artist: string) => string,
): void {
  const bit = bits.get(format) ?? 0;
  const add = (keys: Map<string, number>, key: string) => keys.set(key, (keys.get(key) ?? 0) | bit);
  add(ids, id);
  const albumText = normalize(album);
  if (albumText !== "") add(albums, keyOf(fold(artist), albumText));
  for (const track of tracks) {
    const trackArtist = fold(track?.artist);
    const title = normalize(track?.title);
    if (isKnownArtist(trackArtist) && title !== "") add(songs, keyOf(trackArtist, title));
  }
}

function findFormats({ albums, ids, songs }: MediaKeys): FormatsOf {
  const fold = remember(normalize);
  return ({ album, albumIds, artist, title }) => {
    const linked = albumIds.reduce((all, id) => all | (ids.get(id) ?? 0), 0);
    if (linked !== 0) return linked;
    const artistText = fold(artist);
    const albumFormats = albums.get(keyOf(artistText, fold(album))) ?? 0;
    const songFormats = songs.get(keyOf(artistText, normalize(title))) ?? 0;
    return albumFormats | songFormats || UNASSIGNED;
  };
}
