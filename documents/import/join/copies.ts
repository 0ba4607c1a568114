/** Tells the media of a table from copies that somebody has made of their lines. */
import { padLocation } from "../../export/cells";
import type { AlbumFields, ImportCandidate } from "../candidate";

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

const originalFirst = <Candidate extends ImportCandidate>(same: readonly Candidate[]): Candidate[] =>
  same.toSorted((one, other) => Number(one.isMoved ?? false) - Number(other.isMoved ?? false));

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
