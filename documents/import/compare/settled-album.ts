/** What a medium would say after the import, and what only the person can tell. */
import type { MediaRecord } from "../../../records/record";
import type { AlbumFields, ImportCandidate, Said } from "../candidate";
import { albumFields } from "../understand/album-cells";
import { sameTextIn } from "../understand/retyped-cells";
import { differingDetails } from "./emptied-cells";
import { saysMore } from "./exported-fields";

/** Only the person knows what a medium really says here. */
export interface Doubt {
  field: string;
  /** Of the details of a book or a video cassette those that differ. */
  details?: readonly string[];
  /** What the medium says, if it is there, and what the file says otherwise. */
  values: readonly unknown[];
}

interface SettledAlbum {
  album: AlbumFields;
  doubts: readonly Doubt[];
}

export function settleAlbum(candidate: ImportCandidate, target: MediaRecord | undefined): SettledAlbum {
  const album: Record<string, unknown> = { ...candidate.album };
  const doubts: Doubt[] = [];
  for (const field of candidate.present) {
    const said = candidate.uneven?.[field] ?? [{ value: album[field], lines: 1 }];
    const before = target?.[field as keyof MediaRecord];
    const news = target ? findNews(candidate, target, field, said) : said.map(({ value }) => value);
    const isOpen = news.length > 0 && before && target && mayBeFormer(candidate, target, field);
    if (news.length > 1 || isOpen) doubts.push(doubtOf(field, before ? [before, ...news] : news));
    if (news.length > 0) album[field] = news[0];
    else if (album[field] !== "") album[field] = before;
  }
  return { album, doubts };
}

/** What the file says of a field, and the medium doesn't. */
function findNews(
  candidate: ImportCandidate,
  target: MediaRecord,
  field: string,
  said: readonly Said[],
): readonly unknown[] {
  const { edited } = candidate;
  const isUntouched = edited && !edited.includes(field) && !isUnsure(candidate, field);
  if (isUntouched && isFormer(candidate, target)) return [];
  const news = said.filter(({ value }) => saysMore(target, field, value, sameTextIn(candidate)));
  const [first] = news;
  // Who corrects one line means the whole medium. When the file comes again, the other lines still say what was there before.
  const isKnown =
    news.length === 1 &&
    said.length > 1 &&
    mayBeFormer(candidate, target, field) &&
    said.every((one) => one === first || one.lines < (first?.lines ?? 0));
  if (isKnown) return [];
  return news.map(({ value }) => (edited ? withEdits(target, field, value, edited) : value));
}

/** Of a book or a video cassette only the details that somebody has edited. */
function withEdits(target: MediaRecord, field: string, value: unknown, edited: readonly string[]): unknown {
  if ((field !== "book" && field !== "video") || !edited.includes(field)) return value;
  const details = Object.entries(value as object).filter(([detail]) => edited.includes(detail));
  return { ...target[field], ...Object.fromEntries(details) };
}

/** What people see in a text table stands there only once: nobody can tell whether it was edited. */
const shownFields: ReadonlySet<string> = new Set([
  ...albumFields.filter((field) => field !== "packaging"),
  "identifiers",
  "book",
  "video",
]);
const isUnsure = (candidate: ImportCandidate, field: string) =>
  candidate.isUnsure === true && shownFields.has(field);

/** What the medium says may be newer than the file, or somebody has corrected it in the file since. */
function mayBeFormer(candidate: ImportCandidate, target: MediaRecord, field: string): boolean {
  if (candidate.isForeign) return candidate.uneven?.[field] !== undefined;
  return isUnsure(candidate, field) && candidate.isOfEditedFile === true && isOlder(candidate, target);
}

/** Whether the medium may have changed since the file was written. Then what nobody has edited in the file is no news. */
export const isFormer = (candidate: ImportCandidate, target: MediaRecord): boolean =>
  candidate.isOfEditedFile === true || isOlder(candidate, target);

/** Whether an import or a release has changed the medium since the file was written. */
export function isOlder({ album }: ImportCandidate, { version = 0, synced_at = "" }: MediaRecord): boolean {
  return (album.version ?? 0) < version || (album.synced_at ?? "") < synced_at;
}

function doubtOf(field: string, values: readonly unknown[]): Doubt {
  if (field !== "book" && field !== "video") return { field, values };
  const [first, ...others] = values as readonly object[];
  return { field, details: [...new Set(others.flatMap((other) => differingDetails(first, other)))], values };
}
