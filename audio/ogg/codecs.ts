/** The packets by which Opus and Vorbis introduce themselves. */

/** As much of a packet as is needed to know it. */
export const PACKET_START_BYTES = 30;

export interface OggFormat {
  readonly codec: "opus" | "vorbis";
  readonly channels: number;
  readonly sampleRate: number;
  /** Samples at the start that aren't played. */
  readonly preSkip: number;
  /** The packets before the audio. */
  readonly headerPackets: number;
}

export function readIdentification(start: Buffer): OggFormat | undefined {
  if (start.length >= 19 && start.toString("latin1", 0, 8) === "OpusHead") {
    return {
      codec: "opus",
      channels: start.readUInt8(9),
      sampleRate: 48_000,
      preSkip: start.readUInt16LE(10),
      headerPackets: 2,
    };
  }
  if (start.length >= PACKET_START_BYTES && start.toString("latin1", 0, 7) === "\x01vorbis") {
    return {
      codec: "vorbis",
      channels: start.readUInt8(11),
      sampleRate: start.readUInt32LE(12),
      preSkip: 0,
      headerPackets: 3,
    };
  }
  return undefined;
}

/** Where the comment list of a packet begins; nothing when it holds none. */
export function commentsOffset(start: Buffer): number | undefined {
  if (start.toString("latin1", 0, 8) === "OpusTags") return 8;
  return start.toString("latin1", 0, 7) === "\x03vorbis" ? 7 : undefined;
}

/** Vorbis describes its codebooks between comments and audio. */
export function isVorbisSetup(start: Buffer): boolean {
  return start[0] === 5;
}
