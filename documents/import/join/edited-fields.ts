/**
 * Tells what somebody has edited in a medium from what the program wrote. The file knows that of some fields; of the others
 * it knows only what several lines say.
 */

import type { BookDetails, MediaRecord, MediaTrack, ReleaseIdentifier } from "../../../records/record";
import { sameValue } from "../../../shared/json";
import { isBarcode } from "../../export/cells";
import type { AlbumFields, Said } from "../candidate";
import { saysMore } from "../compare/exported-fields";
import { importRecordDefaults } from "../understand/fields";
import type { SameText } from "../understand/retyped-cells";

/** By the field, each way to say it once. */
export type Statements = Map<string, Said[]>;

export function addStatements(statements: Statements, album: AlbumFields): void {
  for (const [field, value] of Object.entries(album)) {
    if (value === undefined) continue;
    const said = statements.get(field) ?? [];
    const known = said.find((one) => sameValue(one.value, value));
    if (known) known.lines += 1;
    else statements.set(field, [...said, { value, lines: 1 }]);
  }
}

export interface Settled {
  /** The medium, as the file has it. */
  album: Record<string, unknown>;
  /** As the program wrote it, as far as the file tells. */
  written: MediaRecord;
  /** Fields, and details of books and video cassettes, that say something else than the program wrote. */
  edited: ReadonlySet<string>;
  /** Fields of which several lines say different things. */
  uneven: Record<string, readonly Said[]>;
}

/** `stored`: as much of the medium as the file has beside the cells for people. */
export function settleFields(
  statements: Statements,
  stored: AlbumFields,
  tracks: readonly MediaTrack[],
  isSame: SameText,
): Settled {
  const isWhole = Object.hasOwn(stored, "title");
  const shown = Object.fromEntries([...statements].map(([field, [first]]) => [field, first?.value]));
  const album: Record<string, unknown> = { ...(!isWhole && shown), ...stored };
  const written: MediaRecord = { ...importRecordDefaults(""), ...album, tracks: [...tracks] };
  // A book's author is shown as its artist.
  const hasAuthor = Boolean(written.book?.author);
  if (hasAuthor) written.artist = "";
  const edited = new Set<string>();
  const uneven: Record<string, readonly Said[]> = {};
  for (const [field, said] of statements) {
    const isAuthor = field === "artist" && hasAuthor;
    const isKnown = isWhole || Object.hasOwn(stored, field) || isAuthor;
    const edits = (isKnown ? said.filter(({ value }) => saysMore(written, field, value, isSame)) : said).map(
      (edit) => ({ ...edit, value: asStored(written, field, edit.value) }),
    );
    if (edits.length > 1) uneven[field] = edits;
    if (!(isKnown && edits[0])) continue;
    edited.add(field);
    album[field] = edits[0].value;
  }
  if (hasAuthor && edited.has("artist")) {
    album.book = { ...(album.book as BookDetails), author: album.artist };
    edited.add("book");
  }
  for (const part of ["book", "video"] as const) {
    if (!edited.has(part)) continue;
    const before: Readonly<Record<string, unknown>> = { ...written[part] };
    for (const [detail, value] of Object.entries(album[part] as object))
      if (!sameValue(before[detail], value)) edited.add(detail);
  }
  return { album, written, edited, uneven };
}

/** People see only the barcodes among what a medium is known by. */
function asStored({ identifiers = [] }: MediaRecord, field: string, value: unknown): unknown {
  if (field !== "identifiers") return value;
  return [...identifiers.filter((known) => !isBarcode(known)), ...(value as ReleaseIdentifier[])];
}
