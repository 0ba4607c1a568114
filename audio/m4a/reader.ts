import { averageBitrate, invalidAudio, type MusicMetadata1500 } from "../record";
import type { ByteSource } from "../source";
import { createBoxLists, findBox } from "./boxes";
import { readSoundTrack } from "./sound-track";
import { readTags } from "./tags";

/** Reads an MPEG-4 file with AAC or Apple Lossless sound. */
export async function m4a(source: ByteSource, meta: MusicMetadata1500): Promise<undefined> {
  const listBoxes = createBoxLists(source);
  const boxes = await listBoxes({ start: 0, end: source.size });
  const movieBox = findBox(boxes, "moov");
  const audio = boxes.filter(({ type }) => type === "mdat");
  if (!findBox(boxes, "ftyp") || !movieBox || audio.length === 0) {
    throw invalidAudio("Invalid M4A container");
  }
  const movie = await listBoxes(movieBox);
  const track = await readSoundTrack(source, listBoxes, movie);
  const { bitDepth, channels, codec, durationSec, sampleRate } = track;
  const audioBytes = audio.reduce((sum, { start, end }) => sum + end - start, 0);
  const bitrate = averageBitrate(audioBytes, durationSec);
  Object.assign(meta, { durationSec, codec, channels, bitDepth, sampleRate, bitrate });
  await readTags(source, listBoxes, movie, meta);
}
