import type { MusicMetadata1500, ReportIssue } from "../record";
import { cleanText, genreValues, languageValues, mergeValues, yearOf } from "../tag-values";

type TextField =
  "title" | "artist" | "album" | "year" | "trackNumber" | "discNumber" | "genres" | "languages" | "userText";

/** The frames that are read, under their names of all versions: writers mix them. */
export const textFields: ReadonlyMap<string, TextField> = new Map([
  ["TIT2", "title"],
  ["TT2", "title"],
  ["TPE1", "artist"],
  ["TP1", "artist"],
  ["TALB", "album"],
  ["TAL", "album"],
  ["TDRC", "year"],
  ["TYER", "year"],
  ["TYE", "year"],
  ["TRCK", "trackNumber"],
  ["TRK", "trackNumber"],
  ["TPOS", "discNumber"],
  ["TPA", "discNumber"],
  ["TCON", "genres"],
  ["TCO", "genres"],
  ["TLAN", "languages"],
  ["TLA", "languages"],
  ["TXXX", "userText"],
  ["TXX", "userText"],
]);

const utf16 = new TextDecoder("utf-16le", { fatal: true });
const utf16BigEndian = new TextDecoder("utf-16be", { fatal: true });
const utf8 = new TextDecoder("utf-8", { fatal: true });

/** Takes the body of a text frame (an encoding byte, then one or more values) into the record. */
export function applyText(body: Buffer, field: TextField, meta: MusicMetadata1500, issue: ReportIssue): void {
  const values = mergeValues([], (decodeText(body) ?? "").split("\0").map(cleanText));
  const [first, ...others] = values;
  if (first === undefined) {
    issue("id3:invalid-or-empty-text");
    return;
  }
  switch (field) {
    case "year":
      meta.year ??= yearOf(first);
      break;
    case "genres":
      meta.genres = mergeValues(meta.genres, values.flatMap(genreValues));
      break;
    case "languages":
      meta.languages = mergeValues(meta.languages, values.flatMap(languageValues));
      break;
    case "userText":
      if (/^languages?$/i.test(first)) {
        meta.languages = mergeValues(meta.languages, others.flatMap(languageValues));
      }
      break;
    default:
      meta[field] ??= first;
  }
}

/** The text of a frame; nothing when it isn't wholly valid in its encoding. */
function decodeText(body: Buffer): string | undefined {
  const text = body.subarray(1);
  try {
    switch (body[0]) {
      case 0:
        return text.toString("latin1");
      case 1:
        return (text[0] === 0xfe && text[1] === 0xff ? utf16BigEndian : utf16).decode(text);
      case 2:
        return utf16BigEndian.decode(text);
      case 3:
        return utf8.decode(text);
      default:
        return undefined;
    }
  } catch {
    return undefined;
  }
}
