/** Puts the lines of a table together that describe one medium: the program writes one for each of its songs. */
import { collatorFor } from "../../../shared/collate";
import type { MediaTrack, ReleaseIdentifier } from "../../../ui/collection/rules/record";
import { joinBarcodes, padLocation } from "../export/cells";
import { shownBarcodes } from "./album-cells";
import type { AlbumFields, ImportCandidate, TrackOrigin } from "./candidate";
import { withShownBarcodes } from "./edited-cells";
import { sameTextIn } from "./retyped-cells";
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
  packagingWords?: readonly string[];
  others?: AlbumFields[];
  confirmed?: Set<string>;
  isCutOff?: boolean;
}

/** Of thousands of lines with one id each may stand at a place of its own. */
interface SameId {
  media: Draft[];
  byPlace: Map<string, Draft[]>;
  /** Those of which a part of the place is missing. */
  withGap: Draft[];
}

/**
 * `isOwn`: the program wrote the table. Then a place tells copies of a medium apart. `isOfCopy`: another table has a medium
 * of its own for the line.
 */
export function createDrafts(isOwn: boolean, isOfCopy: (album: AlbumFields) => boolean = () => false) {
  const candidates = new Set<Draft>();
  /** Those with songs, which further lines with the same id join. */
  const open = new Map<string, SameId>();
  let isSorted = false;

  return {
    /** The medium of which earlier lines had this id. */
    find: (id: string): Draft | undefined => open.get(id)?.media[0],
    add(line: Draft, id: string): void {
      const same = line.tracks && open.get(id);
      const medium = isOwn ? same && findAtPlaceOf(line, same) : same?.media[0];
      if (medium) {
        // The program begins a medium with what is stored of it, and mostly goes on with its next song.
        const isFurther = (medium.sourceRows.at(-1) ?? 0) + 1 === line.sourceRows[0];
        isSorted ||= !isFurther || (line.identifiersComplete && !medium.identifiersComplete);
        join(medium, line);
        return;
      }
      candidates.add(line);
      if (!line.tracks || id === "") return;
      const known: SameId = same ?? { media: [], byPlace: new Map(), withGap: [] };
      known.media.push(line);
      const place = placeOf(line.album);
      const there = known.byPlace.get(place);
      if (there) there.push(line);
      else known.byPlace.set(place, [line]);
      if (hasGap(line)) known.withGap.push(line);
      open.set(id, known);
    },
    end(): Draft[] {
      for (const [first, ...others] of [...open.values()].map(({ media }) => originalFirst(media))) {
        if (!first || others.length === 0) continue;
        const songs = new Set(songNames(first));
        for (const other of others) {
          // Who gives the lines of some songs another place means the medium. Who copies them has it twice.
          const names = songNames(other);
          if (isOfCopy(other.album) || names.some((name) => songs.has(name))) continue;
          join(first, other);
          candidates.delete(other);
          for (const name of names) songs.add(name);
        }
      }
      for (const medium of candidates) {
        if (medium.tracks && medium.origins) addCopiedTracks(medium.tracks, medium.origins);
        if (isOwn && isSorted) orderByNumber(medium);
        if (!medium.others) delete medium.confirmed;
      }
      return [...candidates];
    },
  };
}

export const placeOf = ({ shelf = "", position = "" }: AlbumFields) =>
  `${padLocation(shelf)}\0${padLocation(position)}`;

/** Whoever adds a song may leave out where its medium stands. */
export function isAtPlaceOf(
  medium: Pick<ImportCandidate, "album">,
  line: Pick<ImportCandidate, "album">,
): boolean {
  return (["shelf", "position"] as const).every((field) => {
    const [known, given] = [medium.album[field], line.album[field]];
    return !known || !given || padLocation(known) === padLocation(given);
  });
}

const hasGap = ({ album }: Draft) => !album.shelf || !album.position;

function findAtPlaceOf(line: Draft, { media, byPlace, withGap }: SameId): Draft | undefined {
  const near = byPlace.get(placeOf(line.album)) ?? (hasGap(line) ? media : withGap);
  const isThere = (medium: Draft) => isAtPlaceOf(medium, line);
  return (
    near.find((medium) => medium.album.title === line.album.title && isThere(medium)) ??
    near.find((medium) => !isOfCopiedAlbum(line, medium) && isThere(medium))
  );
}

/**
 * Whoever copies the lines of an album for another one may forget its place. The same song under two names tells; under one
 * name it stands in two exports that somebody has put together.
 */
function isOfCopiedAlbum({ tracks: [song] = [], origins: [origin] = [] }: Draft, medium: Draft): boolean {
  const { tracks = [], origins = [] } = medium;
  if (!song || !origin) return false;
  const place = origins.findIndex(
    (known) => known?.title === origin.title && known.position === origin.position,
  );
  const known = tracks[place];
  return known !== undefined && [song, known].some((track) => nameOf(track) !== nameOf(origin));
}

const originalFirst = <Candidate extends ImportCandidate>(same: readonly Candidate[]): Candidate[] =>
  same.toSorted((one, other) => Number(one.isMoved ?? false) - Number(other.isMoved ?? false));

/** Who sorts a table means its lines, and not how the songs of an album follow each other. */
function orderByNumber({ tracks = [], origins }: Draft): void {
  const numbers = new Set(tracks.map(({ position }) => position));
  if (numbers.has("") || numbers.size < tracks.length) return;
  const { compare } = collatorFor("de");
  const songs = tracks.map((track, index) => ({ track, origin: origins?.[index] }));
  songs.sort((one, other) => compare(one.track.position, other.track.position));
  for (const [index, { track, origin }] of songs.entries()) {
    tracks[index] = track;
    if (origins) origins[index] = origin;
  }
}

const songNames = ({ tracks = [], origins = [] }: Draft): string[] =>
  tracks.map((track, index) => nameOf(origins[index] ?? track));

/** Who copies a medium and gives it another place or title has one more. Its id is that of the first. */
export function separateCopies(candidates: readonly ImportCandidate[]): ImportCandidate[] {
  const byId = Map.groupBy(candidates, ({ album }) => album.id ?? "");
  byId.delete("");
  const separate = new Map<ImportCandidate, ImportCandidate>();
  for (const same of byId.values()) {
    if (same.length === 1) continue;
    const [first, ...others] = originalFirst(same);
    if (!first) continue;
    const copies = others.filter((other) => isCopy(other, first));
    for (const copy of copies) separate.set(copy, withoutId(copy));
    // These may be the medium as well, and the first one a copy above it.
    const titles = copies.flatMap(({ isMoved, album }) => (isMoved ? [] : (album.title ?? "")));
    if (titles.length > 0) separate.set(first, { ...first, rivals: titles });
  }
  return candidates.map((candidate) => separate.get(candidate) ?? candidate);
}

/** Other sheets speak of the first one with the id. */
function withoutId({ elsewhere, ...copy }: ImportCandidate): ImportCandidate {
  const { id, ...album } = copy.album;
  const present = copy.present.filter((field) => field !== "id");
  return { ...copy, album, present, ...(!copy.isMoved && { writtenId: id }) };
}

/** Whoever copies a line for a new medium changes its title, and may forget its place. */
function isCopy(line: ImportCandidate, original: ImportCandidate): boolean {
  const isRenamed = !line.isForeign && line.album.title !== original.album.title;
  return isRenamed || (line.isMoved === true && !isAtPlaceOf(original, line));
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

/** Adds a further line of a medium, or several that have come together. */
function join(medium: Draft, line: Draft): void {
  joinAlbum(medium, line, compareCells(medium, line));
  medium.tracks?.push(...(line.tracks ?? []));
  medium.origins?.push(...(line.origins ?? []));
  medium.sourceRows.push(...line.sourceRows);
  medium.errors = [...new Set([...medium.errors, ...line.errors])];
  if (line.isCutOff) medium.isCutOff = true;
  if (line.isMoved) medium.isMoved = true;
}

function joinAlbum(medium: Draft, line: Draft, contrary: Record<string, unknown>): void {
  const shown = identifiersOf(medium);
  medium.album = { ...line.album, ...medium.album };
  // What is stored beside the cells stands in only one line of a medium, and people sort them.
  if (shown && line.identifiersComplete) {
    const stored = identifiersOf(line) ?? shown;
    medium.album.identifiers = withShownBarcodes(stored, shownBarcodes(shown), sameTextIn(line));
  }
  medium.present = [...new Set([...medium.present, ...line.present])];
  medium.identifiersComplete ||= line.identifiersComplete;
  medium.emptied = joinLists(medium.emptied, line.emptied);
  medium.packagingWords = joinLists(medium.packagingWords, line.packagingWords);
  if (line.isMoved && !medium.isMoved) moveTo(medium, line.album, contrary);
  const repeated = Object.entries(contrary).filter(([field]) => line.confirmed?.has(field));
  for (const other of [contrary, Object.fromEntries(repeated), ...(line.others ?? [])]) {
    if (Object.keys(other).length === 0) continue;
    medium.others ??= [];
    medium.others.push(other);
  }
}

/** Most lines say the same: then the list stays. */
function joinLists(known: readonly string[] = [], added: readonly string[] = []): readonly string[] {
  const isKnown = known === added || added.every((entry) => known.includes(entry));
  return isKnown ? known : [...new Set([...known, ...added])];
}

const identifiersOf = ({ album }: Draft) => album.identifiers as ReleaseIdentifier[] | undefined;

/** What the line says otherwise than the medium's first ones; the rest of what both say is confirmed. */
function compareCells(medium: Draft, line: Draft): Record<string, unknown> {
  const contrary: Record<string, unknown> = {};
  medium.confirmed ??= new Set();
  for (const [field, value] of Object.entries(line.album)) {
    if (!Object.hasOwn(medium.album, field)) continue;
    if (field === "identifiers" ? hasSameBarcodes(medium, line) : sameJson(medium.album[field], value)) {
      medium.confirmed.add(field);
    } else {
      contrary[field] = field === "identifiers" ? shownBarcodes(identifiersOf(line) ?? []) : value;
    }
  }
  return contrary;
}

/** Only the barcodes among a medium's identifiers are shown in each line. */
function hasSameBarcodes(medium: Draft, line: Draft): boolean {
  const [whole, part] = line.identifiersComplete ? [line, medium] : [medium, line];
  return sameTextIn(line)(joinBarcodes(identifiersOf(whole)), joinBarcodes(identifiersOf(part)));
}

/** Who gives some of its lines another place has moved the medium. */
function moveTo(medium: Draft, place: AlbumFields, contrary: Record<string, unknown>): void {
  for (const field of ["shelf", "position"] as const) {
    if (!Object.hasOwn(contrary, field)) continue;
    medium.album[field] = place[field];
    medium.confirmed?.delete(field);
    delete contrary[field];
  }
}
