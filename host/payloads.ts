/** Checks of what the page hands over: sizes, encodings and names. */
import { posix } from "node:path";
import { setImmediate as answerOthers } from "node:timers/promises";
import { inflateRawSync } from "node:zlib";
import { isDeviceName } from "../install/package-paths";
import type { PrintOrientation } from "../shared/bridge";
import { isWholeNumber } from "../shared/checks";
import { cutText } from "../shared/cut-text";
import { isLongText, isTextInParts, joinText, textParts } from "../shared/long-text";

const INVALID_BINARY = "Invalid binary data";
const MEBIBYTE = 1024 * 1024;
export const MAX_TEXT_FILE_BYTES = 256 * MEBIBYTE;
export const MAX_BINARY_FILE_BYTES = 60 * MEBIBYTE;
const MAX_XLSX_MEMBER_BYTES = 24 * MEBIBYTE;
const MAX_PRINT_DOCUMENT_BYTES = 16 * MEBIBYTE;

/** A file name that Windows accepts, made from the last component of whatever was suggested. */
export function safeFilename(value: unknown, fallback = "Klangfach"): string {
  if (typeof value !== "string") return fallback;
  const component = posix.basename(value.replaceAll("\\", "/")).replace(/[<>:"/\\|?*\u0000-\u001f]/g, "_");
  const name = cutText(component, 160).replace(/[. ]+$/, "");
  return name === "" || isDeviceName(name) ? fallback : name;
}

export function textPayload(value: unknown, limit: number): string {
  if (typeof value !== "string" || Buffer.byteLength(value) > limit) throw new Error("Data exceeds limit");
  return value;
}

/** The bytes of a canonical base64 text. */
export function binaryPayload(value: unknown, limit = MAX_BINARY_FILE_BYTES): Buffer {
  if (typeof value === "string" && value.length <= Math.ceil(limit / 3) * 4) {
    const bytes = Buffer.from(value, "base64");
    // Only canonical base64 comes back as the same text, so this also tests alphabet, length and padding.
    if (bytes.length <= limit && bytes.toString("base64") === value) return bytes;
  }
  throw new Error(INVALID_BINARY);
}

/** The same for a text that may be long, block by block. */
export async function binaryBlocks(value: unknown, limit = MAX_BINARY_FILE_BYTES): Promise<Uint8Array[]> {
  const blocks: Uint8Array[] = [];
  let left = limit;
  let isEnded = false;
  for (const part of isLongText(value) ? textParts(value) : [value]) {
    const block = binaryPayload(part, left);
    // Only the end of a file is padded.
    if (isEnded) throw new Error(INVALID_BINARY);
    isEnded = block.length % 3 !== 0;
    blocks.push(block);
    left -= block.length;
    await answerOthers();
  }
  return blocks;
}

/** Inflates one member of a workbook for a page that can't do it itself. */
export function inflateXlsx1010(base64: unknown, expected: unknown): string {
  if (!isWholeNumber(expected, 0, MAX_XLSX_MEMBER_BYTES)) throw new Error("Invalid XLSX size");
  const deflated = binaryPayload(base64);
  const { buffer, engine } = inflateRawSync(deflated, {
    maxOutputLength: Math.max(1, expected),
    info: true,
  }) as unknown as { buffer: Buffer; engine: { bytesWritten: number } };
  if (buffer.length !== expected || engine.bytesWritten !== deflated.length) {
    throw new Error("Invalid XLSX member");
  }
  return buffer.toString("base64");
}

export interface PrintRequest {
  html: string;
  title: string;
  orientation: PrintOrientation;
  requestId: string;
}

export function printPayload(value: unknown): PrintRequest {
  if (typeof value !== "object" || value === null) throw new Error("Invalid print request");
  const { html, title, orientation, requestId } = value as Record<string, unknown>;
  return {
    html: textPayload(isTextInParts(html) ? joinText(html) : html, MAX_PRINT_DOCUMENT_BYTES),
    // A title is no path: "AC/DC" keeps both halves.
    title: safeFilename(typeof title === "string" ? title.replace(/[/\\]/g, "_") : title),
    orientation: orientation === "landscape" ? "landscape" : "portrait",
    requestId: textPayload(requestId, 160),
  };
}
