/**
 * The program's own tables hold some things twice: for people, and beside it as they are stored. Whoever edits such a
 * table changes what it shows, so that counts where the two don't say the same.
 */

import { type ArtistFields, trackArtist } from "../../../records/display";
import type { MediaRecord, MediaTrack, ReleaseIdentifier } from "../../../records/record";
import { isPlainRecord } from "../../../shared/json";
import { isBarcode, joinBarcodes } from "../../export/cells";
import type { AlbumFields } from "../candidate";
import { couldBecome, type SameText } from "./retyped-cells";
import { SHORT_TIME, typedTime } from "./retyped-times";

/** The stored identifiers, with other barcodes where somebody changed them. */
export function withShownBarcodes(
  stored: unknown,
  shown: readonly ReleaseIdentifier[],
  isSame: SameText,
): unknown {
  if (!Array.isArray(stored)) return stored;
  const identifiers: readonly ReleaseIdentifier[] = stored;
  const isEdited = !isSame(joinBarcodes(identifiers), joinBarcodes(shown));
  return isEdited ? [...identifiers.filter((identifier) => !isBarcode(identifier)), ...shown] : stored;
}

/** A book's author is shown as its artist. */
export function withShownAuthor(album: Readonly<Record<string, unknown>>, isSame: SameText): unknown {
  const { kind, artist, book } = album;
  if (kind !== "Buch" || !artist || !isPlainRecord(book) || !book.author) return book;
  return isSame(String(book.author), String(artist)) ? book : { ...book, author: artist };
}

/** The text that a cell shows, or what is stored where it shows just that. */
export function editedText(stored: unknown, shown: string | undefined, isSame: SameText): string {
  return typeof stored === "string" && (shown === undefined || isSame(stored, shown))
    ? stored
    : (shown ?? "");
}

/** The same of a time that a program may have retyped. The third shows how times are typed. */
export function editedTime(
  stored: string | undefined,
  shown: string | undefined,
  like = stored || SHORT_TIME,
): string {
  const text = editedText(stored, shown, couldBecome);
  return text === stored ? text : typedTime(text, like);
}

/** The texts of a medium without what programs have made of them. */
export function withStoredFields(stored: MediaRecord, found: AlbumFields): AlbumFields {
  const texts = Object.entries(found).map(([field, text]) => {
    const before = stored[field as keyof MediaRecord];
    const isSame = typeof before === "string" && typeof text === "string" && couldBecome(before, text);
    return [field, isSame ? before : text];
  });
  return Object.fromEntries(texts);
}

/** The tracks of a table that has lost what is stored beside its cells, without what programs have made of them. */
export function withStoredTexts(stored: readonly MediaTrack[], found: readonly MediaTrack[]): MediaTrack[] {
  const isOf = (one: MediaTrack, other: MediaTrack) =>
    one.id && other.id
      ? one.id === other.id
      : couldBecome(one.title, other.title) && (!other.position || couldBecome(one.position, other.position));
  return found.map((track) => {
    const same = stored.filter((other) => isOf(other, track));
    const before =
      same.find(({ duration }) => couldBecome(duration, track.duration)) ??
      same[0] ??
      // Somebody may have numbered it anew.
      stored.find(({ title }) => title !== "" && couldBecome(title, track.title));
    if (!before) return track;
    const texts = { ...track };
    for (const field of ["title", "position", "group", "side", "year"] as const) {
      if (texts[field]) texts[field] = editedText(before[field], texts[field], couldBecome);
    }
    for (const field of ["duration", "counter"] as const) {
      if (texts[field]) texts[field] = editedTime(before[field], texts[field]);
    }
    return texts;
  });
}

/** The artist of a track: as it is stored, which may be none, unless the shown one is another than that would give. */
export function editedTrackArtist(
  album: Partial<ArtistFields>,
  track: Partial<MediaTrack>,
  stored: string,
  shown: string | undefined,
  isSame: SameText,
): string {
  const { kind = "CD", artist = "" } = album;
  const implied = trackArtist(
    { ...album, kind, artist },
    { title: "", position: "", duration: "", ...track, artist: stored },
  );
  return shown === undefined || isSame(implied, shown) ? stored : shown;
}
