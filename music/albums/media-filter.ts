/** Which recordings belong to the kinds of media that the user picked in the collection. */
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import { MEDIA_FORMATS_1503, type MediaFilter1503, type MusicRecord1500 } from "../../shared/music";
import { remember } from "../values";
import { isKnownArtist, normalize } from "./normalize";

export type RecordTest = (record: MusicRecord1500) => boolean;

type Medium = MediaFilter1503["collection"][number];

/** What may tie a recording to media: their ids, albums and songs. */
interface MediaKeys {
  readonly ids: Set<string>;
  readonly albums: Set<string>;
  readonly songs: Set<string>;
}

const formats: ReadonlySet<unknown> = new Set(MEDIA_FORMATS_1503);
const MOST_MEDIA = 10_000;
const MOST_TRACKS = 2000;
const MOST_TRACKS_IN_ALL = 100_000;

function emptyKeys(): MediaKeys {
  return { ids: new Set(), albums: new Set(), songs: new Set() };
}

function keyOf(artist: string, name: string): string {
  return `${artist}\u001f${name}`;
}

function checkFilter(filter: unknown): asserts filter is MediaFilter1503 {
  const isSound =
    isPlainRecord(filter) &&
    Array.isArray(filter.formats) &&
    filter.formats.every((format) => formats.has(format)) &&
    Array.isArray(filter.collection) &&
    filter.collection.length <= MOST_MEDIA;
  if (!isSound) throw new CodedError("invalid_album", "Invalid media filter");
  const ids = new Set<string>();
  let tracks = 0;
  for (const medium of filter.collection as unknown[]) {
    if (isPlainRecord(medium) && Array.isArray(medium.tracks)) tracks += medium.tracks.length;
    if (!isMedium(medium) || ids.has(medium.id) || tracks > MOST_TRACKS_IN_ALL) {
      throw new CodedError("invalid_album", "Invalid collection filter");
    }
    ids.add(medium.id);
  }
}

function isMedium(medium: unknown): medium is Medium {
  return (
    isPlainRecord(medium) &&
    typeof medium.id === "string" &&
    formats.has(medium.format) &&
    Array.isArray(medium.tracks) &&
    medium.tracks.length <= MOST_TRACKS
  );
}

/** Makes the test of a filter; with a whole collection that takes a while, so other work gets its turns. */
export async function mediaPredicate(filter: unknown, turn: () => Promise<void>): Promise<RecordTest> {
  if (filter === undefined || filter === null) return () => true;
  checkFilter(filter);
  const chosenFormats = new Set(filter.formats);
  const all = emptyKeys();
  const chosen = emptyKeys();
  for (const medium of filter.collection) {
    await turn();
    addKeys(medium, chosenFormats.has(medium.format) ? [all, chosen] : [all]);
  }
  const isUnassignedChosen = chosenFormats.has("unassigned");
  const fold = remember(normalize);

  return ({ album, albumIds, artist, title }) => {
    if (albumIds.some((id) => all.ids.has(id))) return albumIds.some((id) => chosen.ids.has(id));
    const artistText = fold(artist);
    const albumKey = keyOf(artistText, fold(album));
    const songKey = keyOf(artistText, normalize(title));
    if (chosen.albums.has(albumKey) || chosen.songs.has(songKey)) return true;
    return isUnassignedChosen && !all.albums.has(albumKey) && !all.songs.has(songKey);
  };
}

function addKeys({ album, artist, id, tracks }: Medium, lists: readonly MediaKeys[]): void {
  const albumText = normalize(album);
  const albumKey = keyOf(normalize(artist), albumText);
  const songKeys = tracks.flatMap((track) => {
    const trackArtist = normalize(track?.artist);
    const title = normalize(track?.title);
    return isKnownArtist(trackArtist) && title !== "" ? keyOf(trackArtist, title) : [];
  });
  for (const keys of lists) {
    keys.ids.add(id);
    if (albumText !== "") keys.albums.add(albumKey);
    for (const key of songKeys) keys.songs.add(key);
  }
}
