import { CodedError } from "../../shared/errors";
import { invalidAudio } from "../record";
import type { ByteSource } from "../source";
import { findBox, type ListBoxes, type Mp4Box, readStart } from "./boxes";

const codecs: ReadonlyMap<string, SoundTrack["codec"]> = new Map([
  ["mp4a", "aac"],
  ["alac", "alac"],
  ["fLaC", "flac"],
  ["Opus", "opus"],
]);

/** How long the track is: this many units of which so many make a second. */
interface Duration {
  readonly units: number;
  readonly timescale: number;
}

export interface SoundTrack {
  readonly durationSec: number;
  readonly codec: "aac" | "alac" | "flac" | "opus";
  readonly channels: number;
  readonly bitDepth: number;
  readonly sampleRate: number;
  /** The box of the codec's own description. */
  readonly sampleEntry: Mp4Box;
  /** The box that tells where the audio lies. */
  readonly sampleTable: Mp4Box;
}

/** Finds and describes the only sound track of a file, given the content of its first `moov` box. */
export async function readSoundTrack(
  source: ByteSource,
  listBoxes: ListBoxes,
  movie: readonly Mp4Box[],
): Promise<SoundTrack> {
  const media = await findSound(source, listBoxes, movie);
  const header = findBox(media, "mdhd");
  const information = findBox(media, "minf");
  if (!header || !information) throw invalidAudio("M4A audio description missing");
  const { units, timescale } = await readDuration(source, header);

  const sampleTable = findBox(await listBoxes(information), "stbl");
  const description = sampleTable && findBox(await listBoxes(sampleTable), "stsd");
  const start = description && (await readStart(source, description, 8));
  if (!start || start.length < 8) throw invalidAudio("M4A codec missing");
  if (start.readUInt32BE(4) !== 1) throw invalidAudio("Multiple M4A codec descriptions");
  const [sampleEntry] = await listBoxes({ start: description.start + 8, end: description.end });
  const codec = codecs.get(sampleEntry?.type ?? "");
  if (!sampleEntry || !codec) {
    throw new CodedError("unsupported_codec", "Unsupported or protected M4A codec");
  }
  const format = await readSampleEntry(source, sampleEntry, timescale);
  return { ...format, codec, durationSec: units / timescale, sampleEntry, sampleTable };
}

/** The boxes that describe the sound; pictures and subtitles may have tracks beside it. */
async function findSound(
  source: ByteSource,
  listBoxes: ListBoxes,
  movie: readonly Mp4Box[],
): Promise<readonly Mp4Box[]> {
  let sound: readonly Mp4Box[] | undefined;
  for (const track of movie.filter(({ type }) => type === "trak")) {
    const mediaBox = findBox(await listBoxes(track), "mdia");
    const media = mediaBox ? await listBoxes(mediaBox) : [];
    const handler = findBox(media, "hdlr");
    const kind = handler && (await readStart(source, handler, 12)).toString("latin1", 8);
    if (kind !== "soun") continue;
    if (sound) throw invalidAudio("Multiple audio tracks are not supported in M4A");
    sound = media;
  }
  if (!sound) throw invalidAudio("M4A has no supported audio track");
  return sound;
}

async function readDuration(source: ByteSource, header: Mp4Box): Promise<Duration> {
  const bytes = await readStart(source, header, 40);
  const isShort = bytes[0] === 0 && bytes.length >= 24;
  const isLong = bytes[0] === 1 && bytes.length >= 36;
  if (!isShort && !isLong) throw invalidAudio("Invalid M4A duration");
  const timescale = bytes.readUInt32BE(isLong ? 20 : 12);
  const units = isLong ? Number(bytes.readBigUInt64BE(24)) : bytes.readUInt32BE(16);
  if (timescale === 0 || units === 0 || !Number.isSafeInteger(units)) {
    throw invalidAudio("Invalid M4A timescale");
  }
  return { units, timescale };
}

async function readSampleEntry(
  source: ByteSource,
  sampleEntry: Mp4Box,
  timescale: number,
): Promise<Pick<SoundTrack, "channels" | "bitDepth" | "sampleRate">> {
  const bytes = await readStart(source, sampleEntry, 28);
  if (bytes.length < 28) throw invalidAudio("Truncated M4A sample entry");
  const channels = bytes.readUInt16BE(16);
  // There is no room for rates above 65,535, but such files count their time in samples.
  const isSampleRate = timescale >= 8000 && timescale <= 192_000;
  const sampleRate = bytes.readUInt16BE(24) || (isSampleRate ? timescale : 0);
  if (channels === 0 || sampleRate === 0) throw invalidAudio("Invalid M4A audio format");
  return { channels, bitDepth: bytes.readUInt16BE(18), sampleRate };
}
