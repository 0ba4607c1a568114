import { createBoxLists, findBox, type ListBoxes, type Mp4Box } from "../m4a/boxes";
import { readSoundTrack, type SoundTrack } from "../m4a/sound-track";
import { type ByteRange, invalidAudio } from "../record";
import { type ByteSource, MAX_REQUEST_BYTES } from "../source";
import { type AlacFormat, readAlacFormat } from "./format";

/** What every sound entry begins with, and what its later versions add before the boxes. */
const ENTRY_BYTES = 28;
const ENTRY_VERSION_BYTES = [0, 16, 36];
const SMALLEST_TABLE_BYTES = 12;

interface AlacTrack {
  readonly codec: SoundTrack["codec"];
  /** Nothing when the file doesn't tell it. */
  readonly format: AlacFormat | undefined;
  /** Where each packet lies, in the order of time. */
  readonly packets: Iterable<ByteRange>;
}

export async function readAlacTrack(source: ByteSource): Promise<AlacTrack> {
  const listBoxes = createBoxLists(source);
  const boxes = await listBoxes({ start: 0, end: source.size }, () => {});
  const movie = findBox(boxes, "moov");
  if (!movie) throw invalidAudio("Invalid M4A container");
  const { codec, sampleEntry, sampleTable } = await readSoundTrack(source, listBoxes, await listBoxes(movie));
  const format = codec === "alac" ? await findFormat(source, listBoxes, sampleEntry) : undefined;
  return { codec, format, packets: await readPacketTable(source, await listBoxes(sampleTable)) };
}

async function findFormat(source: ByteSource, listBoxes: ListBoxes, entry: Mp4Box) {
  const version = (await source.at(entry.start + 8, 2)).readUInt16BE();
  const start = entry.start + ENTRY_BYTES + (ENTRY_VERSION_BYTES[version] ?? 0);
  let boxes = await listBoxes({ start, end: entry.end });
  const wave = findBox(boxes, "wave");
  if (wave) boxes = await listBoxes(wave);
  const description = findBox(boxes, "alac");
  // Its version and flags come first.
  return description && readAlacFormat((await readTable(source, description)).subarray(4));
}

async function readPacketTable(source: ByteSource, boxes: readonly Mp4Box[]): Promise<Iterable<ByteRange>> {
  const sizes = await readTable(source, findBox(boxes, "stsz"));
  const runs = await readTable(source, findBox(boxes, "stsc"));
  const longStarts = findBox(boxes, "co64");
  const starts = await readTable(source, longStarts ?? findBox(boxes, "stco"));
  return listPackets(sizes, runs, starts, longStarts ? 8 : 4);
}

async function readTable(source: ByteSource, box: Mp4Box | undefined): Promise<Buffer> {
  const length = box ? box.end - box.start : 0;
  // The longest that is read has room for a quarter of a million packets, which is hours of sound.
  if (!box || length < SMALLEST_TABLE_BYTES || length > MAX_REQUEST_BYTES) {
    throw invalidAudio("Invalid M4A packet table");
  }
  return Buffer.from(await source.at(box.start, length));
}

/** Packets lie in chunks, and a run of chunks holds the same number of packets each. */
function* listPackets(sizes: Buffer, runs: Buffer, starts: Buffer, startBytes: number): Generator<ByteRange> {
  const sizeOfAll = sizes.readUInt32BE(4);
  const packets = sizeOfAll > 0 ? sizes.readUInt32BE(8) : countRows(sizes, 8, 4);
  const lastRun = countRows(runs, 4, 12) - 1;
  const chunks = lastRun < 0 ? 0 : countRows(starts, 4, startBytes);
  let packet = 0;
  let run = 0;
  for (let chunk = 0; chunk < chunks; chunk++) {
    // Runs name their first chunk, counted from 1.
    while (run < lastRun && runs.readUInt32BE(20 + run * 12) <= chunk + 1) run++;
    const packetsOfChunk = runs.readUInt32BE(12 + run * 12);
    const offset = 8 + chunk * startBytes;
    let start = startBytes === 8 ? Number(starts.readBigUInt64BE(offset)) : starts.readUInt32BE(offset);
    for (const end = Math.min(packets, packet + packetsOfChunk); packet < end; packet++) {
      const size = sizeOfAll || sizes.readUInt32BE(12 + packet * 4);
      yield { start, end: start + size };
      start += size;
    }
  }
}

/** The number of rows behind the place that tells it, but no more than there are. */
function countRows(table: Buffer, countOffset: number, rowBytes: number): number {
  const present = Math.floor((table.length - countOffset - 4) / rowBytes);
  return Math.min(table.readUInt32BE(countOffset), present);
}
