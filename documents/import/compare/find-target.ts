/** Which medium of the collection a candidate meets, and what a new one is called, so that it is found again. */
import { derived } from "../../../records/derived";
import { displayTitle, recordArtist } from "../../../records/display";
import type { MediaRecord } from "../../../records/record";
import type { AlbumFields, ImportCandidate } from "../candidate";
import type { CollectionRegister } from "../decide/register";
import { normalizeHeaderText } from "../understand/fields";

/** `chosen`: the id of the medium that the person wants to complete. */
export function findTarget(
  items: readonly MediaRecord[],
  register: CollectionRegister,
  candidate: ImportCandidate,
  chosen: string | undefined,
): MediaRecord | undefined {
  const { places, numbers } = register;
  const { album, isRetyped, isForeign, namesakes } = candidate;
  const withId = (id = "") => items[places.get(id) ?? (isRetyped ? numbers.get(id) : undefined) ?? -1];
  if (chosen) return withId(chosen);
  if (!isForeign) {
    const known = withId(album.id);
    if (!known || !namesakes) return known;
    // A copy may stand above the line that it was made of. The one that is still called like the medium is the medium.
    const calledSo = (title = "") => (namesakes.includes(title) ? title : namesakes[0]);
    return namesakes.length > 0 && calledSo(album.title) === calledSo(displayTitle(known))
      ? known
      : undefined;
  }
  // Other lists count from 1, too. Somebody may have corrected the title in this one since.
  const record = withId(album.id);
  const isSame = (known: string, found = "") =>
    found !== "" && normalizeHeaderText(known) === normalizeHeaderText(found);
  if (record && isSame(displayTitle(record), album.title)) return record;
  const imported = findImported(items, register, importedId(candidate), album);
  if (imported || !record) return imported;
  const isOfArtist =
    isSame(recordArtist(record), album.artist) && (!album.kind || album.kind === record.kind);
  return isOfArtist ? record : undefined;
}

/** Of the media that were called alike when they came in, the first with this title and artist. */
function findImported(
  items: readonly MediaRecord[],
  register: CollectionRegister,
  base: string,
  { artist, title }: AlbumFields,
): MediaRecord | undefined {
  const withNumber = (number: number) => items[register.places.get(numberedId(base, number)) ?? -1];
  const first = withNumber(1);
  if (!first || !title) return undefined;
  const name = nameOf(title, artist || undefined);
  if (namesOf(first).includes(name)) return first;
  const lists = importedMedia(register);
  let media = lists.get(base);
  if (!media) {
    media = new Map();
    for (let number = 2, record = withNumber(2); record; number += 1, record = withNumber(number)) {
      for (const known of namesOf(record)) if (!media.has(known)) media.set(known, record);
    }
    lists.set(base, media);
  }
  return media.get(name);
}

const nameOf = (title: string, artist?: string) =>
  normalizeHeaderText(title) + (artist === undefined ? "" : `\0${normalizeHeaderText(artist)}`);

/** A list may leave out the artist. */
const namesOf = (record: MediaRecord) => [
  nameOf(displayTitle(record)),
  nameOf(displayTitle(record), recordArtist(record)),
];

/** Those with a number behind their id, by the id and then by name: thousands of lines may share one. */
const importedMedia = derived((_register: CollectionRegister) => new Map<string, Map<string, MediaRecord>>());

/** What a new medium is called whose own id is missing or taken. */
export function importedId({ key, album, isForeign }: ImportCandidate): string {
  // Until a list is read again its lines may have moved; its own numbers stay.
  const name = isForeign && album.id ? `${sheetOf(key)}:${album.id}` : key;
  return `kf-import-${name.replace(/[^\p{L}\p{Nd}_.:-]/gu, "_")}`;
}

export const sheetOf = (key: string) => key.slice(0, key.indexOf(":"));

const numberedId = (base: string, number: number) => (number === 1 ? base : `${base}-${number}`);

/** Gives each new medium the first free id. */
export function createIdGiver(isTaken: (id: string) => boolean): (candidate: ImportCandidate) => string {
  /** Of each id the number up to which all are taken. */
  const last = new Map<string, number>();
  return (candidate) => {
    const { album, namesakes = [album.title] } = candidate;
    // The medium that a copy was made of may come after it.
    if (album.id && namesakes.length > 0 && !isTaken(album.id)) return album.id;
    const base = importedId(candidate);
    let number = last.get(base) ?? 1;
    while (isTaken(numberedId(base, number))) number += 1;
    last.set(base, number);
    return numberedId(base, number);
  };
}
