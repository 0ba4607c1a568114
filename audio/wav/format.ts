/** The `fmt ` chunk of a WAV file. */

export const MIN_FORMAT_BYTES = 16;
const EXTENSIBLE = 0xfffe;
const MIN_EXTENSIBLE_BYTES = 40;
/** Ends the identifiers of all codecs that have a number. */
const SUBFORMAT_TAIL = "000000001000800000aa00389b71";

const codecs = { pcm: 1, float: 3, aLaw: 6, muLaw: 7 } as const;

export interface WavFormat {
  /** Whether all samples take the same room, so that their number follows from their bytes. */
  readonly isFixed: boolean;
  readonly sampleRate: number;
  readonly byteRate: number;
  readonly blockAlign: number;
}

/** Decodes the chunk; a text is the issue that makes it useless. */
export function readWavFormat(chunk: Buffer): WavFormat | string {
  const code = chunk.readUInt16LE(0);
  const channels = chunk.readUInt16LE(2);
  const sampleRate = chunk.readUInt32LE(4);
  const byteRate = chunk.readUInt32LE(8);
  const blockAlign = chunk.readUInt16LE(12);
  const bits = chunk.readUInt16LE(14);
  if (code === EXTENSIBLE && !isExtensionSound(chunk, bits)) return "wav:invalid-extensible-fmt";
  const codec = code === EXTENSIBLE ? chunk.readUInt16LE(24) : code;

  if (channels === 0 || sampleRate === 0 || byteRate === 0 || blockAlign === 0)
    return "wav:invalid-fmt-values";
  if (codec === codecs.float && bits !== 32 && bits !== 64) return "wav:invalid-fixed-format";
  if ((codec === codecs.aLaw || codec === codecs.muLaw) && bits !== 8) return "wav:invalid-fixed-format";

  const isFixed = Object.values<number>(codecs).includes(codec);
  const isConsistent =
    bits > 0 && byteRate === sampleRate * blockAlign && blockAlign === channels * Math.ceil(bits / 8);
  if (isFixed && !isConsistent) return "wav:inconsistent-pcm-fmt";
  return { isFixed, sampleRate, byteRate, blockAlign };
}

function isExtensionSound(chunk: Buffer, bits: number): boolean {
  return (
    chunk.length >= MIN_EXTENSIBLE_BYTES &&
    chunk.readUInt16LE(16) >= 22 &&
    chunk.readUInt16LE(18) <= bits &&
    chunk.toString("hex", 26, 40) === SUBFORMAT_TAIL
  );
}
