/**
 * Texts of many megabytes as the bytes of their files. `TextEncoder.encode` copies a text several times on its way, so
 * it takes many times as long as writing the parts to where they belong.
 */
import { type LongText, textParts } from "./long-text";

const PART_LENGTH = 30_000;
/** No character takes more than three bytes for each of its units. */
const MOST_BYTES = 3;

const encoder = new TextEncoder();
const scratch = new Uint8Array(PART_LENGTH * MOST_BYTES);

export function utf8Length(text: LongText): number {
  let length = 0;
  for (const part of textParts(text, PART_LENGTH)) length += encoder.encodeInto(part, scratch).written;
  return length;
}

export function utf8Bytes(text: LongText): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(utf8Length(text));
  let length = 0;
  for (const part of textParts(text, PART_LENGTH)) {
    length += encoder.encodeInto(part, bytes.subarray(length)).written;
  }
  return bytes;
}
