import { createHash } from "node:crypto";
import { crc32 } from "node:zlib";

/** As much of a sound as differs from that of nearly all others. */
const START_BYTES = 64 * 1024;

/** Makes a sound known again after its file got other tags. */
export interface SoundDigest {
  take(bytes: Buffer): void;
  /** Nothing when there was no sound. */
  finish(): string | null;
}

/**
 * Digests the beginning, and takes a checksum and the length of all: together they tell as much as a digest of all, which
 * would take longer than the reading. The first `skippedBytes` don't count.
 */
export function createSoundDigest(skippedBytes = 0): SoundDigest {
  const digest = createHash("sha256");
  let skipped = 0;
  let bytes = 0;
  let checksum = 0;
  return {
    take(piece) {
      const silent = Math.min(skippedBytes - skipped, piece.length);
      const sound = piece.subarray(silent);
      skipped += silent;
      if (bytes < START_BYTES) digest.update(sound.subarray(0, START_BYTES - bytes));
      checksum = crc32(sound, checksum);
      bytes += sound.length;
    },
    finish: () => (bytes === 0 ? null : digest.update(`\0${bytes} ${checksum}`).digest("hex")),
  };
}
