/** What a medium would say after the import, and what only the person can tell. */
import type { MediaRecord } from "../../../records/record";
import type { AlbumFields, ImportCandidate, Said } from "../candidate";
import { couldBecome, sameTextIn } from "../understand/retyped-cells";
import { differingDetails } from "./emptied-cells";
import { saysMore } from "./exported-fields";
import { editedWords, readPackaging } from "./packaging-words";

/** Only the person knows what a medium really says here. */
export interface Doubt {
  field: string;
  /** Of the details of a book or a video cassette those that differ. */
  details?: readonly string[];
  /** What the lines say, in their order. */
  values: readonly unknown[];
}

interface SettledAlbum {
  album: AlbumFields;
  /** Fields with words that aren't understood. */
  unread: readonly string[];
  /** Fields in which lines differ, though nothing that is compared with the medium shows it. */
  uneven: readonly string[];
  doubts: readonly Doubt[];
}

export function settleAlbum(candidate: ImportCandidate, target: MediaRecord | undefined): SettledAlbum {
  const album: Record<string, unknown> = { ...candidate.album };
  if (target) keepTexts(album, target, candidate);
  if (target && candidate.edited && isFormer(candidate, target)) {
    keepUntouched(album, target, new Set([...candidate.edited, ...(candidate.unsure ?? [])]));
  }
  const uneven: string[] = [];
  const doubts: Doubt[] = target ? findFormer(album, target, candidate) : [];
  for (const [field, said] of Object.entries(candidate.uneven ?? {})) {
    const [edit, ...others] = findEdits(candidate, target, field, said);
    if (others.length > 0)
      doubts.push(
        doubtOf(
          field,
          said.map(({ value }) => value),
        ),
      );
    else album[field] = edit ? edit.value : target?.[field as keyof MediaRecord];
    // The medium shows what differs; without one nobody would know.
    if (others.length > 0 || !target) uneven.push(field);
  }
  const words = candidate.packagingWords ?? [];
  const packaging = new Set((target ? editedWords(target, words) : words).map(readPackaging));
  const [meant] = packaging;
  if (packaging.size === 1 && meant) album.packaging = meant;
  else if (target && words.length > 0) album.packaging = target.packaging;
  const isUnread = packaging.size > 1 || (packaging.size === 1 && !meant);
  return { album, unread: isUnread ? ["packaging"] : [], uneven, doubts };
}

/** Whether the medium may have changed since the file was written. Then what nobody has edited in the file is no news. */
export const isFormer = (candidate: ImportCandidate, target: MediaRecord): boolean =>
  candidate.isOfEditedFile === true || isOlder(candidate, target);

/** Whether an import or a release has changed the medium since the file was written. */
export function isOlder({ album }: ImportCandidate, { version = 0, synced_at = "" }: MediaRecord): boolean {
  return (album.version ?? 0) < version || (album.synced_at ?? "") < synced_at;
}

/** What the medium says may be newer than the text table, or somebody has corrected it there since. */
function findFormer(album: AlbumFields, target: MediaRecord, candidate: ImportCandidate): Doubt[] {
  if (!candidate.isOfEditedFile || !isOlder(candidate, target)) return [];
  return (candidate.unsure ?? []).flatMap((field) => {
    const [before, now] = [target, album].map(
      (record) => (record as Readonly<Record<string, unknown>>)[field],
    );
    const isAsked =
      before && !candidate.uneven?.[field] && saysMore(target, field, now, sameTextIn(candidate));
    return isAsked ? doubtOf(field, [before, now]) : [];
  });
}

function keepUntouched(
  album: Record<string, unknown>,
  target: MediaRecord,
  edited: ReadonlySet<string>,
): void {
  const stored: Readonly<Record<string, unknown>> = { ...target };
  for (const [field, value] of Object.entries(album)) {
    if (!edited.has(field)) album[field] = stored[field];
    else if (field === "book" || field === "video") {
      const details = Object.entries(value as object).filter(([detail]) => edited.has(detail));
      album[field] = { ...target[field], ...Object.fromEntries(details) };
    }
  }
}

/** Programs take some texts for numbers or dates. */
function keepTexts(
  album: Record<string, unknown>,
  target: MediaRecord,
  { isRetyped }: ImportCandidate,
): void {
  if (!isRetyped) return;
  for (const [field, text] of Object.entries(album)) {
    const before = target[field as keyof MediaRecord];
    if (typeof before === "string" && typeof text === "string" && couldBecome(before, text))
      album[field] = before;
  }
}

/** Who corrects one line means the whole medium. One edit is the answer; several are a question. */
function findEdits(
  candidate: ImportCandidate,
  target: MediaRecord | undefined,
  field: string,
  said: readonly Said[],
): readonly Said[] {
  // In lists of other people no line is known to be the older one.
  if (candidate.isForeign) return said;
  const isNew = ({ value }: Said) => !target || saysMore(target, field, value, sameTextIn(candidate));
  const news = said.filter(isNew);
  if (target && news.length < said.length && !isOlder(candidate, target)) return news;
  const most = Math.max(...said.map(({ lines }) => lines));
  const rare = said.filter(({ lines }) => lines < most);
  const [edit] = rare;
  const isOne = rare.length === 1 && said.length === 2;
  // What the medium says already has come in before.
  return isOne && edit && (!target || !isNew(edit)) ? rare : said;
}

function doubtOf(field: string, values: readonly unknown[]): Doubt {
  if (field !== "book" && field !== "video") return { field, values };
  const [first, ...others] = values as readonly object[];
  return { field, details: [...new Set(others.flatMap((other) => differingDetails(first, other)))], values };
}
