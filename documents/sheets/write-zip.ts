import { forEachInSlices } from "../../shared/slices";
import {
  crc32,
  directoryHeader,
  endRecord,
  HAS_UTF8_NAME,
  localHeader,
  STORED,
  type WrittenEntry,
} from "../../shared/zip";
import { xlsxLimits } from "./limits";

export const TOO_LARGE = "Datei ist zu groß";
const CHECKED_AT_ONCE = 1024 * 1024;
const ENCODED_AT_ONCE = 64 * 1024;

/** Encodes a long part while the page goes on. Stops as soon as it is too large, before the rest of it is made. */
export async function encodePart(pieces: Iterable<string>): Promise<Uint8Array<ArrayBuffer>> {
  const encoder = new TextEncoder();
  const encoded: Uint8Array[] = [];
  let text = "";
  let length = 0;
  await forEachInSlices(pieces, (piece) => {
    length += piece.length;
    if (length > xlsxLimits.entryBytes) throw new Error(TOO_LARGE);
    text += piece;
    if (text.length < ENCODED_AT_ONCE) return;
    encoded.push(encoder.encode(text));
    text = "";
  });
  return join([...encoded, encoder.encode(text)]);
}

/** An archive of the given parts in their order, none of them compressed. The page goes on meanwhile. */
export async function writeZip(
  entries: ReadonlyMap<string, string | Uint8Array>,
): Promise<Uint8Array<ArrayBuffer>> {
  const encoder = new TextEncoder();
  const parts: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let offset = 0;
  for (const [path, content] of entries) {
    const name = encoder.encode(path);
    const data = typeof content === "string" ? encoder.encode(content) : content;
    if (name.length > xlsxLimits.nameBytes || data.length > xlsxLimits.entryBytes) throw new Error(TOO_LARGE);
    const entry: WrittenEntry = {
      name,
      flags: HAS_UTF8_NAME,
      method: STORED,
      crc: await checksum(data),
      packedBytes: data.length,
      bytes: data.length,
    };
    const header = localHeader(entry);
    directory.push(directoryHeader(entry, offset));
    parts.push(header, data);
    offset += header.length + data.length;
  }
  const directoryBytes = sumOfLengths(directory);
  parts.push(...directory, endRecord(entries.size, directoryBytes, offset));
  return join(parts);
}

async function checksum(data: Uint8Array): Promise<number> {
  let value = 0;
  await forEachInSlices(piecesOf(data), (piece) => {
    value = crc32(piece, value);
  });
  return value;
}

function* piecesOf(data: Uint8Array): Iterable<Uint8Array> {
  for (let start = 0; start < data.length; start += CHECKED_AT_ONCE) {
    yield data.subarray(start, start + CHECKED_AT_ONCE);
  }
}

function sumOfLengths(parts: readonly Uint8Array[]): number {
  return parts.reduce((sum, { length }) => sum + length, 0);
}

function join(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const size = sumOfLengths(parts);
  if (size > xlsxLimits.archiveBytes) throw new Error(TOO_LARGE);
  const bytes = new Uint8Array(size);
  let end = 0;
  for (const part of parts) {
    bytes.set(part, end);
    end += part.length;
  }
  return bytes;
}
