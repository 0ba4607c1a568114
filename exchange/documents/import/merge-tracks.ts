/** Adds the tracks of a file to those that a medium has. */
import type { MediaTrack } from "../../../ui/collection/rules/record";
import { isValidTrack } from "../../../ui/collection/rules/validate";
import { sameJson } from "./same-json";

/**
 * The medium's tracks with the imported ones among them; what a person should know is added to the messages. Tracks
 * that it has already change only with `apply`.
 */
export function mergeTrackLists(
  existing: readonly MediaTrack[],
  imported: readonly MediaTrack[],
  issues: string[],
  apply: boolean,
): readonly MediaTrack[] {
  if (holdsAll(existing, imported)) return existing;
  const merged = [...existing];
  const ids = new Map(existing.flatMap(({ id }, place) => (id ? [[id, place] as const] : [])));
  // Only what stood there before: else tracks without a number would replace each other.
  const places = Map.groupBy(existing.keys(), (place) => existing[place]?.position);

  /** The places at a track's position, and among them those with its title. */
  function lookAt({ position, title }: MediaTrack) {
    const there = places.get(position) ?? [];
    return { there, sameTitle: there.filter((place) => existing[place]?.title === title) };
  }
  function placeNamedBy(track: MediaTrack): number | undefined {
    const place = track.id ? ids.get(track.id) : undefined;
    if (place !== undefined) return place;
    const { sameTitle } = lookAt(track);
    return sameTitle.length === 1 ? sameTitle[0] : undefined;
  }
  /** Those that one of the imported tracks means for certain, or that one has taken. */
  const taken = new Set(imported.filter(isValidTrack).map(placeNamedBy));

  const seen = new Set<string>();
  for (const track of imported) {
    if (!isValidTrack(track)) {
      issues.push("Ungültige Liedangaben");
      continue;
    }
    const key = track.id ? `id:${track.id}` : `position-title:${track.position}\0${track.title}`;
    if (seen.has(key)) {
      issues.push("Doppelte Liedzeile in der Importdatei");
      continue;
    }
    seen.add(key);

    let place = placeNamedBy(track);
    if (place === undefined) {
      const { there, sameTitle } = lookAt(track);
      if (sameTitle.length > 1 || there.length > 1) {
        issues.push("Liedzuordnung ist mehrdeutig");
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
    const changed = overlay(match, track);
    if (sameJson(changed, match)) continue;
    issues.push("Vorhandene Liedangaben weichen ab");
    if (!apply) continue;
    merged[place] = changed;
    if (changed.id) ids.set(changed.id, place);
  }
  return merged;
}

/** The track with all that the imported one knows of it; its identity stays. */
function overlay(track: MediaTrack, imported: MediaTrack): MediaTrack {
  const known = Object.entries(imported).filter(
    ([, value]) => value !== undefined && value !== null && value !== "",
  );
  const { title, position } = imported;
  return { ...track, ...Object.fromEntries(known), title, position, ...(track.id && { id: track.id }) };
}

/** Whether each imported track stands there already and says nothing new; two equal ones need two. */
function holdsAll(existing: readonly MediaTrack[], imported: readonly MediaTrack[]): boolean {
  const key = ({ position, title }: MediaTrack) => `${position}\0${title}`;
  const left = Map.groupBy(existing, key);
  return imported.every((track) => {
    const alike = left.get(key(track)) ?? [];
    const place = alike.findIndex((other) => other === track || sameJson(overlay(other, track), other));
    return place >= 0 && alike.splice(place, 1).length > 0;
  });
}
