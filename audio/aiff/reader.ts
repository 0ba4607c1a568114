import { TAG_HEADER_BYTES } from "../id3/layout";
import { id3Tag } from "../id3/tag";
import {
  type AudioPayload1500,
  type ByteRange,
  invalidAudio,
  type MusicMetadata1500,
  type ReportIssue,
} from "../record";
import type { ByteSource } from "../source";
import { dropPadding } from "../tag-values";
import { CODED_DESCRIPTION_BYTES, type Description, isSupported, readDescription } from "./description";

const MAX_CHUNKS = 65_536;
const MAX_TEXT_BYTES = 65_536;
const FORM_HEADER_BYTES = 12;
const CHUNK_HEADER_BYTES = 8;

interface Chunk extends ByteRange {
  readonly id: string;
}

/** Reads an AIFF or AIFF-C file with plain samples, and where exactly these lie. */
export async function aiff(
  source: ByteSource,
  meta: MusicMetadata1500,
  issue: ReportIssue = () => undefined,
): Promise<AudioPayload1500> {
  const head = await source.at(0, FORM_HEADER_BYTES);
  const type = head.toString("latin1", 8);
  const end = head.length < FORM_HEADER_BYTES ? Number.NaN : head.readUInt32BE(4) + CHUNK_HEADER_BYTES;
  const isKnown = head.toString("latin1", 0, 4) === "FORM" && (type === "AIFF" || type === "AIFC");
  if (!isKnown || !(end <= source.size)) throw invalidAudio("Invalid AIFF container");

  let description: Description | undefined;
  let samples: ByteRange | undefined;
  for await (const chunk of readChunks(source, end)) {
    const length = chunk.end - chunk.start;
    switch (chunk.id) {
      case "COMM": {
        const bytes = await source.at(chunk.start, Math.min(CODED_DESCRIPTION_BYTES, length));
        description = readDescription(bytes, type === "AIFC");
        break;
      }
      case "SSND":
        samples = await findSamples(source, chunk);
        break;
      case "NAME":
        if (length <= MAX_TEXT_BYTES) meta.title ??= await readText(source, chunk);
        break;
      case "AUTH":
        if (length <= MAX_TEXT_BYTES) meta.artist ??= await readText(source, chunk);
        break;
      case "ID3 ":
      case "id3 ":
        if (length >= TAG_HEADER_BYTES) await id3Tag(source, chunk.start, chunk.end, meta, issue);
        break;
    }
  }
  if (!description || !samples || !isSupported(description)) {
    throw invalidAudio("Unsupported AIFF PCM configuration");
  }
  const { bits, channels, frames, sampleRate } = description;
  const dataBytes = (frames * channels * bits) / 8;
  if (dataBytes > samples.end - samples.start) throw invalidAudio("Incomplete AIFF samples");
  const found: Partial<MusicMetadata1500> = {
    codec: "aiff-pcm",
    channels,
    sampleRate,
    bitDepth: bits,
    durationSec: frames / sampleRate,
    bitrate: channels * sampleRate * bits,
    aiff1604: { ...description, dataStart: samples.start, dataBytes },
  };
  Object.assign(meta, found);
  return { ranges: [{ start: samples.start, end: samples.start + dataBytes }] };
}

async function* readChunks(source: ByteSource, end: number): AsyncGenerator<Chunk> {
  let position = FORM_HEADER_BYTES;
  for (let chunks = 0; chunks < MAX_CHUNKS && end - position >= CHUNK_HEADER_BYTES; chunks++) {
    const header = await source.at(position, CHUNK_HEADER_BYTES);
    const length = header.length < CHUNK_HEADER_BYTES ? Number.NaN : header.readUInt32BE(4);
    const start = position + CHUNK_HEADER_BYTES;
    if (!(length <= end - start)) throw invalidAudio("Truncated AIFF chunk");
    yield { id: header.toString("latin1", 0, 4), start, end: start + length };
    position = start + length + (length % 2);
  }
}

/** The samples may begin later in their chunk, so that they lie well on a disk. */
async function findSamples(source: ByteSource, { start, end }: Chunk): Promise<ByteRange> {
  const head = await source.at(start, Math.min(8, end - start));
  if (head.length < 8) throw invalidAudio("Invalid AIFF sound chunk");
  const offset = head.readUInt32BE();
  if (offset > end - start - 8) throw invalidAudio("Invalid AIFF sound offset");
  return { start: start + 8 + offset, end };
}

async function readText(source: ByteSource, { start, end }: Chunk): Promise<string | null> {
  const bytes = await source.at(start, end - start);
  return dropPadding(bytes.toString("utf8")) || null;
}
