/** Keeps what files sound like, by their content: an unchanged file is listened to once, wherever it lies. */
import { join } from "node:path";
import { type AcousticFingerprint1500, ALGORITHM } from "../../audio/fingerprint";
import { sha256Hex } from "../../host/files/sha256";
import { isSha256Hex, isSha256InAnyCase } from "../../shared/checks";
import { dataNames } from "../../shared/data-names";
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import type { MusicLocation1500 } from "../../shared/music";
import { atomicJson, readJson } from "../catalogue/documents";
import { positive } from "../values";

interface FingerprintCache {
  /** What was kept for the file's content; a damaged entry counts as none. */
  cachedAcoustic(location: MusicLocation1500): Promise<AcousticFingerprint1500 | undefined>;
  storeAcoustic(location: MusicLocation1500, fingerprint: AcousticFingerprint1500): Promise<void>;
}

const FORMAT = "DIZ-MUSIC-ACOUSTIC-1500";
const ACOUSTIC_CACHE_LIMIT_BYTES = 4 * 1024 * 1024;
const MOST_VALUES = 300_000;
const VALUE_BYTES = 4;

/** The name under which a file's fingerprint is kept; nothing while its content has no digest. */
export function acousticCacheKey({ sha256 }: Pick<MusicLocation1500, "sha256">): string | undefined {
  if (!isSha256InAnyCase(sha256)) return undefined;
  return sha256Hex([FORMAT, ALGORITHM, sha256.toLowerCase()].join("\0"));
}

export function createFingerprintCache(dataPath: string): FingerprintCache {
  const fileOf = (key: string) => join(dataPath, dataNames.fingerprints, `${key}.json`);

  return {
    async cachedAcoustic(location) {
      const cacheKey = acousticCacheKey(location);
      if (!cacheKey) return undefined;
      const entry = await readJson(fileOf(cacheKey), ACOUSTIC_CACHE_LIMIT_BYTES).catch(() => undefined);
      return readEntry(entry, location);
    },

    async storeAcoustic(location, { algorithm, complete, coverageSec, durationSec, fingerprint }) {
      const cacheKey = acousticCacheKey(location);
      const isWhole = algorithm === ALGORITHM && complete && positive(durationSec) && positive(coverageSec);
      if (!cacheKey || !isWhole || !areValues(fingerprint)) {
        throw new CodedError("acoustic_invalid", "Invalid complete fingerprint");
      }
      const bytes = pack(fingerprint);
      const entry = {
        format: FORMAT,
        algorithm,
        sourceSha256: location.sha256,
        complete,
        durationSec,
        coverageSec,
        fingerprintSha256: sha256Hex(bytes),
        fingerprintBase64: bytes.toString("base64"),
      };
      await atomicJson(fileOf(cacheKey), entry, ACOUSTIC_CACHE_LIMIT_BYTES);
    },
  };
}

function readEntry(entry: unknown, { sha256 }: MusicLocation1500): AcousticFingerprint1500 | undefined {
  if (!isPlainRecord(entry)) return undefined;
  const { algorithm, complete, fingerprintBase64: text, fingerprintSha256, format, sourceSha256 } = entry;
  const [durationSec, coverageSec] = [positive(entry.durationSec), positive(entry.coverageSec)];
  const isKnown = format === FORMAT && algorithm === ALGORITHM && complete === true;
  if (!isKnown || sourceSha256 !== sha256 || !durationSec || !coverageSec) return undefined;
  if (typeof text !== "string" || !isSha256Hex(fingerprintSha256)) return undefined;
  const bytes = Buffer.from(text, "base64");
  const isWhole =
    bytes.length > 0 && bytes.length % VALUE_BYTES === 0 && bytes.length <= MOST_VALUES * VALUE_BYTES;
  if (!isWhole || sha256Hex(bytes) !== fingerprintSha256) return undefined;
  return { algorithm: ALGORITHM, complete: true, durationSec, coverageSec, fingerprint: unpack(bytes) };
}

function areValues(values: readonly number[]): boolean {
  const isValue = (value: number) => Number.isInteger(value) && value >= 0 && value < 2 ** 32;
  return values.length > 0 && values.length <= MOST_VALUES && values.every(isValue);
}

function pack(values: readonly number[]): Buffer {
  const bytes = Buffer.alloc(values.length * VALUE_BYTES);
  for (const [index, value] of values.entries()) bytes.writeUInt32LE(value, index * VALUE_BYTES);
  return bytes;
}

function unpack(bytes: Buffer): number[] {
  return Array.from({ length: bytes.length / VALUE_BYTES }, (_, index) =>
    bytes.readUInt32LE(index * VALUE_BYTES),
  );
}
