/** Turns long texts into the bytes of files and back, block by block: windows and music wait for this process. */
import { setImmediate as answerOthers } from "node:timers/promises";
import { base64Blocks } from "../../shared/base64";
import { fromParts, isLongText, type LongText, textParts } from "../../shared/long-text";

/** Fails for anything but a text within the limit. */
export async function encodeText(value: unknown, mostBytes: number): Promise<Uint8Array[]> {
  const blocks: Uint8Array[] = [];
  let bytes = 0;
  for (const part of isLongText(value) ? textParts(value) : []) {
    const block = Buffer.from(part);
    blocks.push(block);
    bytes += block.length;
    if (bytes > mostBytes) break;
    await answerOthers();
  }
  if (!isLongText(value) || bytes > mostBytes) throw new Error("Data exceeds limit");
  return blocks;
}

/** Fails for bytes that are no text. */
export async function decodeText(blocks: AsyncIterable<Uint8Array>): Promise<LongText> {
  const decoder = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true });
  const parts: string[] = [];
  for await (const block of blocks) parts.push(decoder.decode(block, { stream: true }));
  parts.push(decoder.decode());
  return fromParts(parts);
}

export async function encodeBase64(bytes: Uint8Array): Promise<LongText> {
  const parts: string[] = [];
  for (const { buffer, byteOffset, length } of base64Blocks(bytes)) {
    parts.push(Buffer.from(buffer, byteOffset, length).toString("base64"));
    await answerOthers();
  }
  return fromParts(parts);
}
