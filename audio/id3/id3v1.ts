import type { MusicMetadata1500 } from "../record";
import { cleanText, id3Genres, yearOf } from "../tag-values";

export const ID3V1_BYTES = 128;

/** Takes an ID3v1 tag into the fields that are still empty. */
export function id3v1(tag: Buffer, meta: MusicMetadata1500): void {
  const text = (offset: number, length: number) => {
    const [beforeZero = ""] = tag.toString("latin1", offset, offset + length).split("\0");
    return cleanText(beforeZero);
  };
  meta.title ??= text(3, 30) || null;
  meta.artist ??= text(33, 30) || null;
  meta.album ??= text(63, 30) || null;
  meta.year ??= yearOf(text(93, 4));
  // A zero before the comment's last byte says that this byte is the track.
  const [marker, track, genre = 255] = tag.subarray(125);
  if (marker === 0 && track) meta.trackNumber ??= String(track);
  const name = id3Genres[genre];
  if (name !== undefined && meta.genres.length === 0) meta.genres = [name];
}
