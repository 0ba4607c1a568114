/** Which medium of the collection a candidate meets, and what a new one is called, so that it is found again. */
import { displayTitle, recordArtist } from "../../../records/display";
import type { MediaRecord } from "../../../records/record";
import type { ImportCandidate } from "../candidate";
import type { CollectionRegister } from "../decide/register";
import { normalizeHeaderText } from "../understand/fields";

/** `chosen`: the id of the medium that the person wants to complete. */
export function findTarget(
  items: readonly MediaRecord[],
  { places }: CollectionRegister,
  candidate: ImportCandidate,
  chosen: string | undefined,
): MediaRecord | undefined {
  const { album, isForeign, namesakes } = candidate;
  const withId = (id = "") => items[places.get(id) ?? -1];
  const record = withId(chosen || album.id);
  if (chosen || !record)
    return record ?? (isForeign && !chosen ? findImported(withId, candidate) : undefined);
  if (namesakes) {
    // A copy may stand above the line that it was made of. The one that is still called like the medium is the medium.
    const calledSo = (title = "") => (namesakes.includes(title) ? title : namesakes[0]);
    const isMeant = namesakes.length > 0 && calledSo(album.title) === calledSo(displayTitle(record));
    return isMeant ? record : undefined;
  }
  if (!isForeign || isSame(displayTitle(record), album.title)) return record;
  // Other lists count from 1, too. Somebody may have corrected the title in this one since.
  const isOfArtist =
    isSame(recordArtist(record), album.artist) && (!album.kind || album.kind === record.kind);
  return findImported(withId, candidate) ?? (isOfArtist ? record : undefined);
}

const isSame = (known: string, found = "") =>
  found !== "" && normalizeHeaderText(known) === normalizeHeaderText(found);

/** So many media of other people's lists may have one number. */
const MOST_ALIKE = 50;

/** Of the media that were called alike when they came in, the first with this title and artist. */
function findImported(withId: (id: string) => MediaRecord | undefined, candidate: ImportCandidate) {
  const { artist, title } = candidate.album;
  const base = importedId(candidate);
  for (let number = 1; number <= MOST_ALIKE; number += 1) {
    const record = withId(numberedId(base, number));
    if (!record) return undefined;
    if (isSame(displayTitle(record), title) && (!artist || isSame(recordArtist(record), artist)))
      return record;
  }
  return undefined;
}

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
