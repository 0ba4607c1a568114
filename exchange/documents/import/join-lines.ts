/** Puts the lines of a table together that describe one medium: the program writes one for each of its songs. */
import type { MediaTrack, ReleaseIdentifier } from "../../../ui/collection/rules/record";
import { joinBarcodes, padLocation } from "../export/cells";
import { type AlbumFields, CONTRARY_LINES, type ImportCandidate, type TrackOrigin } from "./candidate";
import { type SameText, sameTextIn } from "./retyped-cells";
import { sameJson } from "./same-json";
import { addCopiedTracks, nameOf } from "./track-origins";

/** A candidate while lines still join it. */
export interface Draft extends ImportCandidate {
  album: Record<string, unknown>;
  present: readonly string[];
  tracks?: MediaTrack[];
  origins?: (TrackOrigin | undefined)[];
  errors: string[];
  sourceRows: number[];
  identifiersComplete: boolean;
  emptied?: readonly string[];
  others?: AlbumFields[];
  isCutOff?: boolean;
}

/** `isOwn`: the program wrote the table. Then a place tells copies of a medium apart. */
export function createDrafts(isOwn: boolean) {
  const candidates = new Set<Draft>();
  /** Those with songs, which further lines with the same id join. */
  const open = new Map<string, Draft[]>();

  return {
    /** The medium of which earlier lines had this id. */
    find: (id: string): Draft | undefined => open.get(id)?.[0],
    add(line: Draft, id: string): void {
      const known = (line.tracks && open.get(id)) || [];
      const medium = isOwn ? known.find((one) => isAtPlaceOf(one, line)) : known[0];
      if (medium) {
        join(medium, line, isOwn);
        return;
      }
      candidates.add(line);
      if (line.tracks && id !== "") open.set(id, [...known, line]);
    },
    end(): Draft[] {
      for (const [first, ...others] of [...open.values()].map(originalFirst)) {
        for (const other of others) {
          // Who gives the lines of some songs another place means the medium. Who copies them has it twice.
          if (!first || repeats(first, other)) continue;
          join(first, other, true);
          candidates.delete(other);
        }
      }
      for (const { tracks, origins } of candidates) if (tracks && origins) addCopiedTracks(tracks, origins);
      return [...candidates];
    },
  };
}

export const placeOf = ({ shelf = "", position = "" }: AlbumFields) =>
  `${padLocation(shelf)}\0${padLocation(position)}`;

/** Whoever adds a song may leave out where its medium stands. */
export function isAtPlaceOf(medium: ImportCandidate, line: ImportCandidate): boolean {
  return (["shelf", "position"] as const).every((field) => {
    const [known, given] = [medium.album[field], line.album[field]];
    return !known || !given || padLocation(known) === padLocation(given);
  });
}

const originalFirst = <Candidate extends ImportCandidate>(same: readonly Candidate[]): Candidate[] =>
  same.toSorted((one, other) => Number(one.isMoved ?? false) - Number(other.isMoved ?? false));

function repeats(medium: Draft, other: Draft): boolean {
  const namesOf = ({ tracks = [], origins = [] }: Draft) =>
    tracks.map((track, index) => nameOf(origins[index] ?? track));
  const known = new Set(namesOf(medium));
  return namesOf(other).some((name) => known.has(name));
}

/** Who copies a medium and gives it another place has one more of it. Its id is that of the first. */
export function separateCopies(candidates: readonly ImportCandidate[]): ImportCandidate[] {
  const byId = Map.groupBy(candidates, ({ album }) => album.id ?? "");
  byId.delete("");
  const copies = new Set<ImportCandidate>();
  for (const same of byId.values()) {
    if (same.length === 1) continue;
    const [first, ...others] = originalFirst(same);
    for (const other of others) if (first && other.isMoved && !isAtPlaceOf(first, other)) copies.add(other);
  }
  return candidates.map((candidate) => {
    if (!copies.has(candidate)) return candidate;
    const { id, ...album } = candidate.album;
    return { ...candidate, album, present: candidate.present.filter((field) => field !== "id") };
  });
}

/** How the songs of an album become one medium that stand in lines of their own. */
const APART =
  "Jede Zeile wird ein eigener Eintrag, auch bei Liedern eines Albums. Wähle oben unter „Weitere Angaben“ bei „Kennung“ die Spalte mit dem Albumtitel, dann kommen sie zusammen.";
const APART_IN_OWN_TABLE =
  "Jede Zeile ohne „Kennung“ wird ein eigener Eintrag, auch bei Liedern eines Albums. Schreibe in alle seine Zeilen dieselbe Kennung, zum Beispiel „neu 1“, und wähle die Datei noch einmal.";

/** What a person should know of songs that don't find together. */
export function adviceForSongs(candidates: readonly ImportCandidate[]): string[] {
  const albums = new Set<string>();
  const isApart = ({ tracks, album, identifiersComplete }: ImportCandidate) => {
    if (!tracks || !album.title || album.id || identifiersComplete) return false;
    const name = `${album.artist}\0${album.title}`;
    return albums.has(name) || !albums.add(name);
  };
  const apart = candidates.find(isApart);
  if (!apart) return [];
  return [apart.isForeign ? APART : APART_IN_OWN_TABLE];
}

/** Adds a further line of a medium. */
function join(medium: Draft, line: Draft, isOwn: boolean): void {
  // The program repeats a medium in each of its lines, what is stored of it in only one; people edit and sort them.
  const [whole, part] = line.identifiersComplete ? [line.album, medium.album] : [medium.album, line.album];
  const contrary = Object.entries(part).filter(
    ([field, value]) =>
      Object.hasOwn(whole, field) && !isSameCell(field, whole[field], value, sameTextIn(line)),
  );
  if (isOwn) {
    medium.album = { ...part, ...whole };
    medium.present = [...new Set([...medium.present, ...line.present])];
    medium.identifiersComplete ||= line.identifiersComplete;
    if (line.emptied !== medium.emptied) {
      medium.emptied = [...new Set([...(medium.emptied ?? []), ...(line.emptied ?? [])])];
    }
    if (contrary.length > 0) {
      medium.others ??= [];
      medium.others.push(Object.fromEntries(contrary));
    }
  } else if (contrary.length > 0) {
    line.errors.push(CONTRARY_LINES);
  }
  medium.tracks?.push(...(line.tracks ?? []));
  medium.origins?.push(...(line.origins ?? []));
  medium.sourceRows.push(...line.sourceRows);
  medium.errors = [...new Set([...medium.errors, ...line.errors])];
  if (line.isCutOff) medium.isCutOff = true;
  if (line.isMoved) medium.isMoved = true;
}

/** Only the barcodes among a medium's identifiers are shown in each line. */
function isSameCell(field: string, whole: unknown, part: unknown, isSame: SameText): boolean {
  if (field !== "identifiers") return sameJson(whole, part);
  return isSame(joinBarcodes(whole as ReleaseIdentifier[]), joinBarcodes(part as ReleaseIdentifier[]));
}
