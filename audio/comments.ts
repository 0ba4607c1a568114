import { type ByteRange, invalidAudio, type MusicMetadata1500, type ReportIssue } from "./record";
import type { ByteSource } from "./source";
import { cleanText, mergeValues } from "./tag-values";

/** The longest comment that is read as a text; a longer one is a picture. */
const MAX_COMMENT_BYTES = 65_536;
const MAX_COMMENTS = 100_000;

/** Takes one tag, such as `TITLE`, into the record. */
export type ApplyComment = (key: string, value: string) => void;

/** The meaning of the keys that FLAC, Ogg and (under other names) M4A share. One for each file. */
export function createCommentRules(meta: MusicMetadata1500): ApplyComment {
  // The artist of the album stands in only until the track's own one comes.
  let artistOfAlbum = false;

  return (key, text) => {
    const value = cleanText(text).slice(0, MAX_COMMENT_BYTES);
    if (value === "") return;
    switch (key.toUpperCase()) {
      case "TITLE":
        meta.title ??= value;
        break;
      case "ARTIST":
        if (artistOfAlbum) meta.artist = value;
        meta.artist ??= value;
        artistOfAlbum = false;
        break;
      case "ALBUMARTIST":
        artistOfAlbum ||= meta.artist === null;
        meta.artist ??= value;
        break;
      case "ALBUM":
        meta.album ??= value;
        break;
      case "DATE":
      case "YEAR":
        if (/^\d{4}/.test(value)) meta.year ??= Number(value.slice(0, 4));
        break;
      case "TRACKNUMBER":
        meta.trackNumber ??= value;
        break;
      case "DISCNUMBER":
        meta.discNumber ??= value;
        break;
      case "GENRE":
        meta.genres = mergeValues(meta.genres, [value]);
        break;
      case "LANGUAGE":
        meta.languages = mergeValues(
          meta.languages,
          value.split(/[;,/]/).map((part) => part.trim()),
        );
        break;
    }
  };
}

/**
 * Reads the comment list (vendor text, count, then length and "key=value" of each) that FLAC and Ogg share. A comment
 * too long for a text is passed over with an issue.
 */
export async function readComments(
  source: ByteSource,
  list: ByteRange,
  container: "FLAC" | "Ogg",
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<void> {
  const apply = createCommentRules(meta);
  let position = list.start;

  async function readNumber(): Promise<number> {
    if (list.end - position < 4) throw invalidAudio(`Truncated ${container} comments`);
    const bytes = await source.at(position, 4);
    if (bytes.length < 4) throw invalidAudio(`Truncated ${container} comments`);
    position += 4;
    return bytes.readUInt32LE();
  }

  const vendorBytes = await readNumber();
  if (container === "FLAC" && vendorBytes > list.end - position)
    throw invalidAudio("Invalid FLAC vendor size");
  position += vendorBytes;
  const count = await readNumber();
  if (count > MAX_COMMENTS) throw invalidAudio(`${container} comment count limit`);
  for (let comment = 0; comment < count; comment++) {
    const length = await readNumber();
    if (length > list.end - position) throw invalidAudio(`Invalid ${container} comment size`);
    if (length > MAX_COMMENT_BYTES) {
      issue(`${container.toLowerCase()}:oversized-comment`);
    } else {
      const text = (await source.at(position, length)).toString("utf8");
      const separator = text.indexOf("=");
      if (separator > 0) apply(text.slice(0, separator), text.slice(separator + 1));
    }
    position += length;
  }
}
