/**
 * Tells what somebody has edited in a medium from what the program wrote. The file knows that of some fields; of the others
 * it knows only what several lines say.
 */
import type { BookDetails, MediaRecord, MediaTrack, ReleaseIdentifier } from "../../../records/record";
import { isBarcode } from "../../export/cells";
import type { AlbumFields, Said } from "../candidate";
import { saysMore } from "../compare/exported-fields";
import { sameJson } from "../compare/same-json";
import { importRecordDefaults } from "../understand/fields";
import type { SameText } from "../understand/retyped-cells";

/** By the field, each way to say it once. */
export type Statements = Map<string, Said[]>;

export function addStatements(statements: Statements, album: AlbumFields, lines = 1): void {
  for (const [field, value] of Object.entries(album)) {
    const said = statements.get(field) ?? [];
    const known = said.find((one) => sameJson(one.value, value));
    if (known) known.lines += lines;
    else statements.set(field, [...said, { value, lines }]);
  }
}

export interface Settled {
  /** The medium, as the file has it. */
  album: Record<string, unknown>;
  /** Fields, and details of books and video cassettes, that say something else than the program wrote. */
  edited: ReadonlySet<string>;
  /** Fields of which several lines say different things. */
  uneven: Record<string, readonly Said[]>;
}

export const isWhole = (stored: object): boolean => Object.hasOwn(stored, "title");

/** `stored`: as much of the medium as the file has beside the cells for people. */
export function settleFields(
  statements: Statements,
  stored: Readonly<Record<string, unknown>>,
  tracks: readonly MediaTrack[],
  isSame: SameText,
): Settled {
  const album: Record<string, unknown> = { ...stored };
  const edited = new Set<string>();
  const uneven: Record<string, readonly Said[]> = {};
  const written = { ...importRecordDefaults(""), ...stored, tracks } as MediaRecord;
  const isAuthor = (field: string) => field === "artist" && Boolean(written.book?.author);
  const isKnown = (field: string) => isWhole(stored) || Object.hasOwn(stored, field) || isAuthor(field);
  for (const [field, said] of statements) {
    const edits = isKnown(field) ? said.filter(({ value }) => saysMore(written, field, value, isSame)) : said;
    const [first, ...others] = edits;
    if (!first) {
      if (!isWhole(stored)) album[field] ??= said[0]?.value;
      continue;
    }
    if (isKnown(field)) edited.add(field);
    album[field] = asStored(written, field, first.value);
    // Where the program's own text is known, each of them is an edit.
    const countOf = ({ lines }: Said) => (isKnown(field) ? 1 : lines);
    if (others.length > 0) {
      uneven[field] = edits.map((edit) => ({
        value: asStored(written, field, edit.value),
        lines: countOf(edit),
      }));
    }
  }
  // A book's author is shown as its artist.
  if (written.book?.author && edited.has("artist")) {
    album.book = { ...(album.book as BookDetails), author: album.artist };
    edited.add("book");
  }
  for (const part of ["book", "video"] as const) {
    if (!edited.has(part)) continue;
    for (const detail of changedDetails(written[part], album[part])) edited.add(detail);
  }
  return { album, edited, uneven };
}

function changedDetails(before: object = {}, now: unknown = {}): string[] {
  const stored: Readonly<Record<string, unknown>> = { ...before };
  return Object.entries(now as object).flatMap(([detail, value]) =>
    sameJson(stored[detail], value) ? [] : detail,
  );
}

/** People see only the barcodes among what a medium is known by. */
function asStored({ identifiers = [] }: MediaRecord, field: string, value: unknown): unknown {
  if (field !== "identifiers") return value;
  return [...identifiers.filter((known) => !isBarcode(known)), ...(value as ReleaseIdentifier[])];
}
