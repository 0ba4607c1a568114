/** Which recordings may stand for a track of a physical album. */
import type { MusicRecord1500 } from "../../shared/music";
import { checkpoint1970 } from "../lanes";
import type { Library } from "../library";
import { remember, visitInTurns } from "../values";
import { isKnownArtist, normalize } from "./normalize";
import { invalidAlbum, type Slot } from "./slots";
import { core, versions } from "./titles";

export type FindCandidates = (slot: Slot) => MusicRecord1500[];

interface Match {
  readonly record: MusicRecord1500;
  readonly reason: "linked" | "album-tags" | "artist-title";
}

const MOST_CANDIDATES = 100;

/** Sorts out the recordings of the tracks' artists, once for all tracks. */
export async function indexCandidates(
  { catalogue, isAllowed }: Library,
  tracks: readonly Slot[],
): Promise<FindCandidates> {
  const fold = remember(normalize);
  const artists = new Set(tracks.map(({ artist }) => fold(artist)).filter(isKnownArtist));
  const songs = new Map<string, MusicRecord1500[]>();
  await visitInTurns([...catalogue.records.values()], checkpoint1970, (record) => {
    if (!artists.has(fold(record.artist))) return;
    if (!record.locations.some((location) => isAllowed(record, location))) return;
    const key = `${fold(record.artist)}\0${core(record.title)}`;
    songs.set(key, [...(songs.get(key) ?? []), record]);
  });

  return ({ artist, title }) => {
    const candidates = songs.get(`${fold(artist)}\0${core(title)}`) ?? [];
    if (candidates.length > MOST_CANDIDATES) throw invalidAlbum("Too many candidate recordings");
    return candidates;
  };
}

/** The one candidate that the album's own data point to; nothing when there are several or none. */
export function findMatch(
  { title }: Slot,
  candidates: readonly MusicRecord1500[],
  { albumId, albumTitle }: { albumId: string; albumTitle: string },
): Match | undefined {
  const wantedTitle = normalize(title);
  const wantedVersions = versions(`${title} ${albumTitle}`);
  const wantedAlbum = normalize(albumTitle);
  const exact = candidates.filter(
    (record) =>
      normalize(record.title) === wantedTitle &&
      versions(`${record.title} ${record.album}`) === wantedVersions,
  );
  const pools: readonly [Match["reason"], (record: MusicRecord1500) => boolean][] = [
    ["linked", ({ albumIds }) => albumIds.includes(albumId)],
    ["album-tags", ({ album }) => wantedAlbum !== "" && normalize(album) === wantedAlbum],
    ["artist-title", ({ album }) => normalize(album) === ""],
  ];
  for (const [reason, isIn] of pools) {
    const [record, ...others] = exact.filter(isIn);
    if (record) return others.length === 0 ? { record, reason } : undefined;
  }
  return undefined;
}
