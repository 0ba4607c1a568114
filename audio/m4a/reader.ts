import { type AudioPayload1500, averageBitrate, invalidAudio, type MusicMetadata1500 } from "../record";
import type { ByteSource } from "../source";
import { createBoxLists, findBox, type ListBoxes, type Mp4Box } from "./boxes";
import { readSoundTrack } from "./sound-track";
import { readTags } from "./tags";

/**
 * Reads an MPEG-4 file with one sound track. Other programs hang their tags behind it, and downloads break off: what
 * stands before that counts all the same.
 */
export async function m4a(source: ByteSource, meta: MusicMetadata1500): Promise<AudioPayload1500> {
  const listBoxes = createBoxLists(source);
  let faultOfFile: unknown;
  const boxes = await listBoxes({ start: 0, end: source.size }, (fault) => {
    faultOfFile = fault;
  });
  const movieBox = findBox(boxes, "moov");
  const audio = boxes.filter(({ type }) => type === "mdat");
  if (!findBox(boxes, "ftyp") || !movieBox || audio.length === 0) {
    throw faultOfFile ?? invalidAudio("Invalid M4A container");
  }
  const movie = await listBoxes(movieBox);
  // Neither needs the other: the sound may be odd and have good tags, and the other way round.
  const faultOfSound = await faultOf(describe(source, listBoxes, movie, audio, meta));
  const faultOfTags = await faultOf(readTags(source, listBoxes, movie, meta));
  // A part of the sound would tell the whole file, once it has come, from this one.
  const isCut = faultOfFile !== undefined && audio.some(({ end }) => end === source.size);
  return { ranges: isCut ? [] : audio, fault: faultOfFile ?? faultOfSound ?? faultOfTags };
}

function faultOf(reading: Promise<void>): Promise<unknown> {
  return reading.then(
    () => undefined,
    (error) => error,
  );
}

async function describe(
  source: ByteSource,
  listBoxes: ListBoxes,
  movie: readonly Mp4Box[],
  audio: readonly Mp4Box[],
  meta: MusicMetadata1500,
): Promise<void> {
  const track = await readSoundTrack(source, listBoxes, movie);
  const { bitDepth, channels, codec, durationSec, sampleRate } = track;
  const audioBytes = audio.reduce((sum, { start, end }) => sum + end - start, 0);
  const bitrate = averageBitrate(audioBytes, durationSec);
  Object.assign(meta, { durationSec, codec, channels, bitDepth, sampleRate, bitrate });
}
