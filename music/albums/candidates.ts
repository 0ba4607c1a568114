/** Which recordings may stand for a track of a physical album. */
import type { MusicRecord1500 } from "../../shared/music";
import { checkpoint1970 } from "../lanes";
import type { Library } from "../library";
import { isKnownArtist, normalize } from "./normalize";
import { invalidAlbum, type Slot } from "./slots";
import { core, versions } from "./titles";

export type FindCandidates = (slot: Slot) => MusicRecord1500[];

export interface Match {
  readonly record: MusicRecord1500;
  readonly reason: "linked" | "album-tags" | "artist-title";
}

const RECORDS_PER_TURN = 256;
const MOST_CANDIDATES = 100;

function songKey(artist: string, title: string): string {
  return `${normalize(artist)}\0${core(title)}`;
}

export async function indexCandidates({ catalogue, isAllowed }: Library): Promise<FindCandidates> {
  const songs = new Map<string, MusicRecord1500[]>();
  let count = 0;
  for (const record of [...catalogue.records.values()]) {
    if (count % RECORDS_PER_TURN === 0) await checkpoint1970();
    count++;
    if (!record.locations.some((location) => isAllowed(record, location))) continue;
    const key = songKey(record.artist, record.title);
    const others = songs.get(key);
    if (others) others.push(record);
    else songs.set(key, [record]);
  }

  return ({ artist, title }) => {
    if (!isKnownArtist(normalize(artist))) return [];
    const candidates = songs.get(songKey(artist, title)) ?? [];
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
