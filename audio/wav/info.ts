import type { MusicMetadata1500, ReportIssue } from "../record";
import type { ByteSource } from "../source";
import { cleanText, genreValues, languageValues, mergeValues, yearOf } from "../tag-values";

const MAX_TEXT = 64 * 1024;
const MAX_ENTRIES = 4096;
const utf8 = new TextDecoder("utf-8", { fatal: true });

/** Takes the entries of a RIFF INFO list into the record. */
export async function wavInfo(
  source: ByteSource,
  start: number,
  end: number,
  meta: MusicMetadata1500,
  issue: ReportIssue,
): Promise<void> {
  const numbers: Numbers = {};
  await readEntries(source, start, end, meta, numbers, issue);
  const { IPRT: part = null, ITRK: track = part } = numbers;
  meta.trackNumber ??= track;
  if (part !== track) meta.discNumber ??= part;
}

/** Common programs write the track as part. Beside another track, the part can only be the disc. */
interface Numbers {
  ITRK?: string;
  IPRT?: string;
}

async function readEntries(
  source: ByteSource,
  start: number,
  end: number,
  meta: MusicMetadata1500,
  numbers: Numbers,
  issue: ReportIssue,
): Promise<void> {
  let position = start;
  for (let entries = 0; end - position >= 8; entries++) {
    if (entries === MAX_ENTRIES) {
      issue("wav:info-limit");
      return;
    }
    const header = await source.at(position, 8);
    if (header.length < 8) return;
    const key = header.toString("latin1", 0, 4);
    const length = header.readUInt32LE(4);
    position += 8;
    if (length + (length % 2) > end - position) {
      issue("wav:truncated-info");
      return;
    }
    if (length > MAX_TEXT) issue("wav:oversized-info-text");
    else applyInfo(key, cleanText(decodeText(await source.at(position, length))), meta, numbers);
    position += length + (length % 2);
  }
}

/** Old programs wrote the letters of their system, which only look like UTF-8 by chance. */
function decodeText(bytes: Buffer): string {
  try {
    return utf8.decode(bytes);
  } catch {
    return bytes.toString("latin1");
  }
}

function applyInfo(key: string, text: string, meta: MusicMetadata1500, numbers: Numbers): void {
  if (text === "") return;
  switch (key) {
    case "INAM":
      meta.title ??= text;
      break;
    case "IART":
      meta.artist ??= text;
      break;
    case "IPRD":
      meta.album ??= text;
      break;
    case "ICRD":
      meta.year ??= yearOf(text);
      break;
    case "ITRK":
    case "IPRT":
      numbers[key] ??= text;
      break;
    case "IGNR":
      meta.genres = mergeValues(meta.genres, genreValues(text));
      break;
    case "ILNG":
      meta.languages = mergeValues(meta.languages, languageValues(text));
      break;
  }
}
