/** Adds the tracks of a file to those that a medium has. */
import type { MediaTrack } from "../../../ui/collection/rules/record";
import { isValidTrack } from "../../../ui/collection/rules/validate";
import { couldBecome } from "./retyped-cells";
import { sameJson } from "./same-json";

const REPEATED = "Doppelte Liedzeile in der Importdatei";
const AMBIGUOUS = "Liedzuordnung ist mehrdeutig";
/** The messages that mean that a song of the file is left out. */
export const leftOutTracks: ReadonlySet<string> = new Set([REPEATED, AMBIGUOUS]);

/**
 * The medium's tracks with the imported ones among them; what a person should know is added to the messages. Tracks
 * that it has already change only with `apply`.
 */
export function mergeTrackLists(
  existing: readonly MediaTrack[],
  imported: readonly MediaTrack[],
  issues: string[],
  apply: boolean,
  artistOf: ArtistOf = () => "",
): readonly MediaTrack[] {
  const { settled, left } = pairOff(existing, imported, artistOf);
  if (settled.size === imported.length) return existing;
  const merged = [...existing];
  const ids = new Map(existing.flatMap(({ id }, place) => (id ? [[id, place] as const] : [])));
  // Only what stood there before: else tracks without a number would replace each other.
  const places = Map.groupBy(left, (place) => existing[place]?.position);

  /** The places at a track's position, and among them those with its title. */
  function lookAt({ position, title }: MediaTrack) {
    const there = places.get(position) ?? [];
    return { there, sameTitle: there.filter((place) => existing[place]?.title === title) };
  }
  function placeNamedBy(track: MediaTrack): number | undefined {
    const place = track.id ? ids.get(track.id) : undefined;
    if (place !== undefined) return place;
    const { sameTitle } = lookAt(track);
    if (sameTitle.length > 0) return sameTitle.length === 1 ? sameTitle[0] : undefined;
    // Who numbers songs anew means the same songs.
    const [only, ...more] = titles.get(track.title) ?? [];
    return more.length === 0 && wanted.get(track.title)?.length === 1 ? only : undefined;
  }
  const others = imported.filter((track) => !settled.has(track));
  const titles = Map.groupBy(left, (place) => existing[place]?.title);
  const wanted = Map.groupBy(others, ({ title }) => title);
  /** Those that one of the imported tracks means for certain, or that one has taken. */
  const taken = new Set(others.filter(isValidTrack).map(placeNamedBy));

  const seen = new Set([...settled].map(lineKey));
  for (const track of others) {
    if (!isValidTrack(track)) {
      issues.push("Ungültige Liedangaben");
      continue;
    }
    const key = lineKey(track);
    if (seen.has(key)) {
      issues.push(REPEATED);
      continue;
    }
    seen.add(key);

    let place = placeNamedBy(track);
    if (place === undefined) {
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
      if (track.id) ids.set(track.id, merged.length);
      merged.push(track);
      continue;
    }
    if (match.id && track.id && match.id !== track.id) issues.push("Vorhandene Liedkennung bleibt erhalten");
    const changed = overlay(match, track, artistOf);
    if (sameJson(changed, match)) continue;
    issues.push("Vorhandene Liedangaben weichen ab");
    if (!apply) continue;
    merged[place] = changed;
    if (changed.id) ids.set(changed.id, place);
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
function pairOff(existing: readonly MediaTrack[], imported: readonly MediaTrack[], artistOf: ArtistOf) {
  const key = ({ position, title }: MediaTrack) => `${position}\0${title}`;
  const places = Map.groupBy(existing.keys(), (place) => key(existing[place] as MediaTrack));
  const left = new Set(existing.keys());
  const settled = new Set<MediaTrack>();
  for (const track of imported) {
    const same = places.get(key(track))?.find((place) => {
      const other = existing[place] as MediaTrack;
      return left.has(place) && (other === track || sameJson(overlay(other, track, artistOf), other));
    });
    if (same === undefined) continue;
    left.delete(same);
    settled.add(track);
  }
  return { settled, left };
}

/** The artist that is shown for a track, which may be its medium's. */
type ArtistOf = (track: MediaTrack) => string;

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
