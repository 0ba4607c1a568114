/** The `COMM` chunk, which describes the samples of an AIFF file. */
import { CodedError } from "../../shared/errors";
import { type AiffLayout, invalidAudio } from "../record";

const DESCRIPTION_BYTES = 18;
/** With the coding that only AIFF-C names. */
export const CODED_DESCRIPTION_BYTES = 22;

/** Whether the lowest byte of a sample comes first, by the codings that leave samples as they are. */
const codings = new Map([
  ["NONE", false],
  ["twos", false],
  ["sowt", true],
]);

export type Description = Omit<AiffLayout, "dataStart" | "dataBytes">;

export function readDescription(chunk: Buffer, isCoded: boolean): Description {
  if (chunk.length < (isCoded ? CODED_DESCRIPTION_BYTES : DESCRIPTION_BYTES)) {
    throw invalidAudio("Invalid AIFF description");
  }
  const littleEndian = codings.get(isCoded ? chunk.toString("latin1", 18, 22) : "NONE");
  if (littleEndian === undefined) {
    throw new CodedError("unsupported_codec", "Unsupported compressed AIFF codec");
  }
  return {
    channels: chunk.readUInt16BE(0),
    frames: chunk.readUInt32BE(2),
    bits: chunk.readUInt16BE(6),
    sampleRate: Math.round(readExtended(chunk, 8)),
    littleEndian,
  };
}

/** A floating-point number of 80 bits; one below zero is none here. */
function readExtended(bytes: Buffer, offset: number): number {
  const exponent = bytes.readUInt16BE(offset);
  if (exponent > 0x7fff) return Number.NaN;
  return Number(bytes.readBigUInt64BE(offset + 2)) * 2 ** (exponent - 16_383 - 63);
}

/** Whether the samples can be played. */
export function isSupported({ bits, channels, frames, sampleRate }: Description): boolean {
  return (
    [8, 16, 24, 32].includes(bits) &&
    channels >= 1 &&
    channels <= 8 &&
    sampleRate >= 8000 &&
    sampleRate <= 192_000 &&
    frames > 0
  );
}
