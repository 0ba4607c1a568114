/** Adds the tracks of a file to those that a medium has. */
import type { MediaTrack } from "../../../records/record";
import { isValidTrack } from "../../../records/validate";
import { CLEARED, type TrackOrigins } from "../candidate";
import { followOrigins, namedColumns, nameOf } from "../join/track-origins";
import { couldBecome } from "../understand/retyped-cells";
import { sameJson } from "./same-json";

const REPEATED = "Doppelte Liedzeile in der Importdatei";
const AMBIGUOUS = "Liedzuordnung ist mehrdeutig";
/** The messages that mean that a song of the file is left out. */
export const leftOutTracks: ReadonlySet<string> = new Set([REPEATED, AMBIGUOUS]);

interface MergeOptions {
  artistOf?: ArtistOf;
  /** Of the imported tracks. */
  origins?: TrackOrigins | undefined;
}

/**
 * The medium's tracks with the imported ones among them; what a person should know is added to the messages. Tracks
 * that it has already change only with `apply`.
 */
export function mergeTrackLists(
  existing: readonly MediaTrack[],
  imported: readonly MediaTrack[],
  issues: string[],
  apply: boolean,
  { artistOf = () => "", origins }: MergeOptions = {},
): readonly MediaTrack[] {
  const { settled, left } = pairOff(existing, imported, origins, artistOf);
  const emptied = new Map(
    imported.flatMap((track, index) => {
      const fields = origins?.[index]?.emptied;
      return fields ? [[track, fields] as const] : [];
    }),
  );
  const nameCleared = (track: MediaTrack, known: MediaTrack | undefined) => {
    for (const field of emptied.get(track) ?? []) {
      if (known?.[field]) issues.push(CLEARED + namedColumns[field]);
    }
  };
  const nameKeptId = (track: MediaTrack, known: MediaTrack | undefined) => {
    if (known?.id && track.id && known.id !== track.id) issues.push("Vorhandene Liedkennung bleibt erhalten");
  };
  for (const [track, place] of settled) {
    nameCleared(track, existing[place]);
    nameKeptId(track, existing[place]);
  }
  if (settled.size === imported.length) return existing;
  const { found, isAdded } = followOrigins(existing, left, imported, settled, origins);
  const merged = [...existing];
  const ids = new Map(existing.flatMap(({ id }, place) => (id ? [[id, place] as const] : [])));
  // Only what stood there before: else tracks without a number would replace each other.
  const places = Map.groupBy(left, (place) => existing[place]?.position);
  const others = imported.filter((track) => !settled.has(track) && !found.has(track));
  const titles = Map.groupBy(left, (place) => existing[place]?.title);
  const wanted = Map.groupBy(others, ({ title }) => title);

  /** The places at a track's position, and among them those with its title. */
  function lookAt({ position, title }: MediaTrack) {
    const there = places.get(position) ?? [];
    return { there, sameTitle: there.filter((place) => existing[place]?.title === title) };
  }
  function placeNamedBy(track: MediaTrack): number | undefined {
    const place = track.id ? ids.get(track.id) : undefined;
    if (place !== undefined && left.has(place)) return place;
    const { sameTitle } = lookAt(track);
    if (sameTitle.length > 0) return sameTitle.length === 1 ? sameTitle[0] : undefined;
    // Who numbers songs anew means the same songs.
    const [only, ...more] = titles.get(track.title) ?? [];
    return more.length === 0 && wanted.get(track.title)?.length === 1 ? only : undefined;
  }
  /** Those that one of the imported tracks means for certain, or that one has taken. */
  const taken = new Set(others.filter(isValidTrack).map(placeNamedBy));

  const seen = new Set([...settled.keys()].map(lineKey));
  for (const track of imported) {
    if (settled.has(track)) continue;
    if (!isValidTrack(track)) {
      issues.push("Ungültige Liedangaben");
      continue;
    }
    let place = found.get(track);
    if (place === undefined) {
      const key = lineKey(track);
      if (seen.has(key)) {
        issues.push(REPEATED);
        continue;
      }
      seen.add(key);
      place = placeNamedBy(track);
    }
    if (place === undefined && !isAdded(track)) {
      const { there, sameTitle } = lookAt(track);
      if (sameTitle.length > 1 || there.length > 1) {
        issues.push(AMBIGUOUS);
        continue;
      }
      place = there.find((only) => !taken.has(only));
      if (place !== undefined) issues.push("Abweichender Liedtitel an derselben Position");
      taken.add(place);
    }
    const match = place === undefined ? undefined : merged[place];
    if (place === undefined || !match) {
      merged.push(isAdded(track) ? withoutArtistOfMedium(track, artistOf) : track);
      continue;
    }
    nameKeptId(track, match);
    nameCleared(track, match);
    const changed = overlay(match, track, artistOf);
    if (sameJson(changed, match)) continue;
    issues.push("Vorhandene Liedangaben weichen ab");
    if (apply) merged[place] = changed;
  }
  return merged;
}

/** The same for two lines that mean one track. */
function lineKey({ id, position, title }: MediaTrack): string {
  return id ? `id:${id}` : `position-title:${position}\0${title}`;
}

/**
 * Finds the imported tracks that stand there already and say nothing new, each in a place of its own. They raise no
 * question, even where nothing tells two of them apart.
 */
function pairOff(
  existing: readonly MediaTrack[],
  imported: readonly MediaTrack[],
  origins: TrackOrigins | undefined,
  artistOf: ArtistOf,
) {
  const trackAt = (place: number) => existing[place] as MediaTrack;
  const byName = Map.groupBy(existing.keys(), (place) => nameOf(trackAt(place)));
  let byTitle: ReadonlyMap<string, readonly number[]> | undefined;
  /** Those with a title that no line names in full. */
  const titled = (title: string) => {
    if (!byTitle) {
      const named = new Set(imported.map((track, index) => nameOf(origins?.[index] ?? track)));
      const others = [...existing.keys()].filter((place) => !named.has(nameOf(trackAt(place))));
      byTitle = Map.groupBy(others, (place) => trackAt(place).title);
    }
    return byTitle.get(title) ?? [];
  };
  const left = new Set(existing.keys());
  const settled = new Map<MediaTrack, number>();
  function settle(saysTheSame: (known: MediaTrack, track: MediaTrack) => boolean): void {
    /** How many lines had a name so far. */
    const counts = new Map<string, number>();
    for (const [index, track] of imported.entries()) {
      const name = nameOf(origins?.[index] ?? track);
      const count = counts.get(name) ?? 0;
      counts.set(name, count + 1);
      if (settled.has(track)) continue;
      const places = byName.get(name) ?? titled(track.title);
      const isSame = (place: number | undefined) =>
        place !== undefined && left.has(place) && saysTheSame(trackAt(place), track);
      // Those that are called the same stand in one order, where nobody sorts.
      const same = isSame(places[count]) ? places[count] : places.find(isSame);
      if (same === undefined) continue;
      left.delete(same);
      settled.set(track, same);
    }
  }
  settle(sameJson);
  if (settled.size < imported.length) {
    settle((known, track) => sameJson(overlay(known, track, artistOf), known));
  }
  return { settled, left };
}

/** The artist that is shown for a track, which may be its medium's. */
type ArtistOf = (track: MediaTrack) => string;

/** Tables show the medium's artist where a song has none of its own. */
function withoutArtistOfMedium(track: MediaTrack, artistOf: ArtistOf): MediaTrack {
  const { artist, ...others } = track;
  return artist && couldBecome(artistOf(others), artist) ? others : track;
}

/** The track with all that the imported one knows of it; its identity stays. */
function overlay(track: MediaTrack, imported: MediaTrack, artistOf: ArtistOf): MediaTrack {
  const known = Object.entries(imported).filter(
    ([field, value]) =>
      value !== undefined &&
      value !== null &&
      value !== "" &&
      // Who gives the medium another artist doesn't mean that its songs keep the old one.
      !(field === "artist" && couldBecome(artistOf(track), value as string)),
  );
  return { ...track, ...Object.fromEntries(known), ...(track.id && { id: track.id }) };
}
