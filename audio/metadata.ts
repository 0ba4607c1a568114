import { createHash } from "node:crypto";
import { open } from "node:fs/promises";
import { waitWithin } from "../shared/async";
import { CodedError } from "../shared/errors";
import { detectFormat, formatReaders } from "./formats";
import { type AudioPayload1500, createMetadata, issueSink, type MusicMetadata1500 } from "./record";
import { createReader, MAX_REQUEST_BYTES, type ReadableFile, type Reader } from "./source";

export interface ReadOptions {
  /** Also digest the file and its audio. */
  readonly hash?: boolean;
  readonly signal?: AbortSignal | undefined;
  /** The name whose extension tells the format, where the file itself is a copy under another name. */
  readonly sourceName1990?: string;
}

/** Reads tags, stream properties and digests of one music file. */
export async function readMusicMetadata1500(
  file: string,
  { hash = true, signal, sourceName1990 = file }: ReadOptions = {},
): Promise<MusicMetadata1500> {
  return withAbortError(signal, async () => {
    const handle = await waitWithin(() => open(file), { signal, lateCleanup: (late) => late.close() });
    try {
      const before = await waitWithin(() => handle.stat(), { signal });
      if (!before.isFile() || !Number.isSafeInteger(before.size)) {
        throw new CodedError("EMUSIC_FILE", "Music source is not a supported regular file");
      }
      const reader = createReader(handle, before.size, signal);
      const meta = await readMetadata(reader, sourceName1990, before.mtimeMs, hash);
      const after = await waitWithin(() => handle.stat(), { signal });
      const unchanged =
        after.size === before.size &&
        after.mtimeMs === before.mtimeMs &&
        after.ctimeMs === before.ctimeMs &&
        after.ino === before.ino;
      if (!unchanged) throw changed("Music file changed during metadata read");
      return meta;
    } finally {
      const closing = handle.close();
      if (signal?.aborted) closing.catch(() => undefined);
      else await closing;
    }
  });
}

/** The bitrate of a remote file, in bits per second, read through ranged requests. */
export async function readTrackBitrate3100(
  read: ReadableFile["read"],
  size: number,
  name: string,
  signal?: AbortSignal,
): Promise<number | null> {
  if (!Number.isSafeInteger(size) || size < 1) return null;
  return withAbortError(signal, async () => {
    const { bitrate } = await readMetadata(createReader({ read }, size, signal), name, null, false);
    signal?.throwIfAborted();
    return bitrate !== null && Number.isFinite(bitrate) && bitrate > 0 ? bitrate : null;
  });
}

async function readMetadata(
  source: Reader,
  name: string,
  mtimeMs: number | null,
  withHash: boolean,
): Promise<MusicMetadata1500> {
  const meta = createMetadata(source.size, mtimeMs);
  const issue = issueSink(meta);
  meta.format = detectFormat(name, await source.at(0, 12));
  const read = meta.format && formatReaders[meta.format];
  if (!read) issue("audio:unsupported-format");
  const payload = read ? await read(source, meta, issue) : undefined;
  if (withHash) Object.assign(meta, await hashes(source, payload));
  return meta;
}

/** Digests the whole file and, in the same pass, its audio. */
async function hashes(
  source: Reader,
  payload: AudioPayload1500 | undefined,
): Promise<Pick<MusicMetadata1500, "sha256" | "audioHash">> {
  const fileDigest = createHash("sha256");
  const audioDigest = payload && createHash("sha256").update(payload.prefix);
  const block = Buffer.allocUnsafe(Math.min(MAX_REQUEST_BYTES, source.size));
  for (let position = 0; position < source.size; position += block.length) {
    const length = Math.min(block.length, source.size - position);
    if ((await source.fill(block, position, length)) < length)
      throw changed("Music file changed while hashing");
    fileDigest.update(block.subarray(0, length));
    for (const { start, end } of payload?.ranges ?? []) {
      const part = block.subarray(
        Math.max(0, start - position),
        Math.max(0, Math.min(length, end - position)),
      );
      audioDigest?.update(part);
    }
  }
  return { sha256: fileDigest.digest("hex"), audioHash: audioDigest?.digest("hex") ?? null };
}

function changed(message: string): CodedError {
  return new CodedError("EMUSIC_CHANGED", message);
}

/** Whatever reason the caller gave to its signal, the reading ends with one error that names it. */
async function withAbortError<Value>(
  signal: AbortSignal | undefined,
  read: () => Promise<Value>,
): Promise<Value> {
  try {
    signal?.throwIfAborted();
    return await read();
  } catch (error) {
    if (!signal?.aborted || error !== signal.reason) throw error;
    const cancelled = new CodedError("ABORT_ERR", "Music metadata read cancelled", { cause: error });
    cancelled.name = "AbortError";
    throw cancelled;
  }
}
