/**
 * The program's own tables hold some things twice: for people, and beside it as they are stored. Whoever edits such a
 * table changes what it shows, so that counts where the two don't say the same.
 */
import { isPlainRecord } from "../../../shared/json";
import { type ArtistFields, trackArtist } from "../../../ui/collection/rules/display";
import type { MediaTrack, ReleaseIdentifier } from "../../../ui/collection/rules/record";
import { isBarcode } from "../export/cells";
import { sameJson } from "./same-json";

/** The stored identifiers, with other barcodes where somebody changed them. */
export function withShownBarcodes(stored: unknown, shown: unknown): unknown {
  if (!Array.isArray(stored) || !Array.isArray(shown)) return stored;
  const identifiers: readonly ReleaseIdentifier[] = stored;
  const codes = identifiers.filter((identifier) => isBarcode(identifier) && identifier.value !== "");
  const isEdited = !sameJson(
    codes.map(({ value }) => value),
    shown.map(({ value }) => value),
  );
  return isEdited ? [...identifiers.filter((identifier) => !isBarcode(identifier)), ...shown] : stored;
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
  return shown === undefined || shown === "" || shown === implied ? stored : shown;
}

/** A book's author is shown as its artist. */
export function withShownAuthor(album: Readonly<Record<string, unknown>>): unknown {
  const { kind, artist, book } = album;
  const isEdited = kind === "Buch" && artist && isPlainRecord(book) && book.author && book.author !== artist;
  return isEdited ? { ...book, author: artist } : book;
}
