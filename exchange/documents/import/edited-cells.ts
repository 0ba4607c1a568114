/**
 * The program's own tables hold some things twice: for people, and beside it as they are stored. Whoever edits such a
 * table changes what it shows, so that counts where the two don't say the same.
 */
import { isPlainRecord } from "../../../shared/json";
import { type ArtistFields, trackArtist } from "../../../ui/collection/rules/display";
import type { MediaTrack, ReleaseIdentifier } from "../../../ui/collection/rules/record";
import { isBarcode, joinBarcodes } from "../export/cells";
import { couldBecome } from "./retyped-cells";

/** The stored identifiers, with other barcodes where somebody changed them. */
export function withShownBarcodes(stored: unknown, shown: readonly ReleaseIdentifier[]): unknown {
  if (!Array.isArray(stored)) return stored;
  const identifiers: readonly ReleaseIdentifier[] = stored;
  const isEdited = !couldBecome(joinBarcodes(identifiers), joinBarcodes(shown));
  return isEdited ? [...identifiers.filter((identifier) => !isBarcode(identifier)), ...shown] : stored;
}

/** A book's author is shown as its artist. */
export function withShownAuthor(album: Readonly<Record<string, unknown>>): unknown {
  const { kind, artist, book } = album;
  if (kind !== "Buch" || !artist || !isPlainRecord(book) || !book.author) return book;
  return couldBecome(String(book.author), String(artist)) ? book : { ...book, author: artist };
}

/** The text that a cell shows, or what is stored where it shows just that. */
export function editedText(stored: unknown, shown: string | undefined): string {
  return typeof stored === "string" && (shown === undefined || couldBecome(stored, shown))
    ? stored
    : (shown ?? "");
}

/** The artist of a track: as it is stored, which may be none, unless the shown one is another than that would give. */
export function editedTrackArtist(
  album: Partial<ArtistFields>,
  track: Partial<MediaTrack>,
  stored: string,
  shown: string | undefined,
): string {
  const { kind = "CD", artist = "" } = album;
  const implied = trackArtist(
    { ...album, kind, artist },
    { title: "", position: "", duration: "", ...track, artist: stored },
  );
  return !shown || couldBecome(implied, shown) ? stored : shown;
}
