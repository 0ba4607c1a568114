import { createHash } from "node:crypto";
import type { Stats } from "node:fs";
import { open as openFile } from "node:fs/promises";
import { waitWithin } from "../shared/async";
import { CodedError, errorCode } from "../shared/errors";
import { bitrateReaders, detectFormat, formatReaders } from "./formats";
import { readAhead } from "./read-ahead";
import {
  type AudioCheck,
  type AudioPayload1500,
  type ByteRange,
  createMetadata,
  issueSink,
  type MusicMetadata1500,
} from "./record";
import { createSoundDigest } from "./sound-digest";
import { createReader, type ReadableFile, type Reader } from "./source";

/** What is read at once for the digests. */
const BLOCK_BYTES = 1024 * 1024;
/** What is read at once without them; the window holds several such pieces. */
const PIECE_BYTES = 64 * 1024;
/** The longest file that is fetched whole to learn its bitrate; of longer ones a part must do. */
const MAX_REMOTE_WALK_BYTES = 3 * 1024 * 1024;

interface ReadOptions {
  /** Also digest the file and its audio. */
  readonly hash?: boolean;
  readonly signal?: AbortSignal | undefined;
  /** The name whose extension tells the format, where the file itself is a copy under another name. */
  readonly sourceName1990?: string;
  /** Also gives what can be known of a file that breaks the rules of its format, as many do that a browser plays. */
  readonly lenient?: boolean;
  /** Hears of every block that the file gave. What it throws ends the reading. */
  readonly onRead?: () => void;
  /** Opens the file; without it, the threads that all file work of the process shares read it. */
  readonly open?: (file: string) => Promise<MusicFile>;
}

export interface MusicFile extends ReadableFile {
  stat(): Promise<Stats>;
  close(): Promise<void>;
}

/** Reads tags, stream properties and digests of one music file. */
export async function readMusicMetadata1500(
  file: string,
  { hash = true, signal, sourceName1990 = file, lenient = false, onRead, open = openFile }: ReadOptions = {},
): Promise<MusicMetadata1500> {
  return withAbortError(signal, async () => {
    const handle = await waitWithin<MusicFile>(() => open(file), {
      signal,
      lateCleanup: (late) => late.close(),
    });
    try {
      const before = await waitWithin(() => handle.stat(), { signal });
      if (!before.isFile() || !Number.isSafeInteger(before.size)) {
        throw new CodedError("EMUSIC_FILE", "Music source is not a supported regular file");
      }
      const source: ReadableFile = {
        async read(target, offset, length, position) {
          const block = await handle.read(target, offset, length, position);
          onRead?.();
          return block;
        },
      };
      const reader = createReader(source, before.size, signal);
      const meta = await readMetadata(reader, sourceName1990, before.mtimeMs, { hash, lenient });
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
    const source = createReader({ read }, size, signal);
    const format = size > MAX_REMOTE_WALK_BYTES ? detectFormat(name, await source.at(0, 12)) : null;
    const readBitrate = format && bitrateReaders[format];
    const bitrate = readBitrate
      ? await readBitrate(source)
      : (await readMetadata(source, name, null, { hash: false, lenient: false })).bitrate;
    signal?.throwIfAborted();
    return bitrate !== null && Number.isFinite(bitrate) && bitrate > 0 ? bitrate : null;
  });
}

async function readMetadata(
  source: Reader,
  name: string,
  mtimeMs: number | null,
  { hash, lenient }: Required<Pick<ReadOptions, "hash" | "lenient">>,
): Promise<MusicMetadata1500> {
  const meta = createMetadata(source.size, mtimeMs);
  const issue = issueSink(meta);
  meta.format = detectFormat(name, await source.at(0, 12));
  const read = meta.format && formatReaders[meta.format];
  if (!read) issue("audio:unsupported-format");

  /** No browser plays AIFF files, and what decodes them needs them sound. */
  function refuse(fault: unknown): undefined {
    const isPlayable = errorCode(fault) === "invalid_audio" && meta.format !== "aiff";
    if (!lenient || !isPlayable) throw fault;
    issue("audio:invalid-format");
  }

  const payload = (await read?.(source, meta, issue).catch(refuse)) ?? { ranges: [] };
  if (payload.fault !== undefined) refuse(payload.fault);
  const { check } = payload;
  const isProven = () => {
    try {
      return check?.finish() ?? true;
    } catch (fault) {
      return refuse(fault) ?? false;
    }
  };
  if (hash) Object.assign(meta, await readWhole(source, payload, isProven));
  else if (check) await readAudio(source, payload.ranges, check, isProven);
  return meta;
}

/** Digests the whole file and its audio, and lets the format's reader check the audio, all in one pass. */
async function readWhole(
  source: Reader,
  { check, prefix, ranges, sound = createSoundDigest() }: AudioPayload1500,
  isProven: () => boolean,
): Promise<Pick<MusicMetadata1500, "sha256" | "audioHash" | "soundHash">> {
  const fileDigest = createHash("sha256");
  const audioDigest = prefix && createHash("sha256").update(prefix);
  let isSound = true;
  let position = 0;
  const blocks = readAhead(Math.min(BLOCK_BYTES, source.size), (target, position) =>
    readBlock(source, target, position),
  );
  for await (const block of blocks) {
    fileDigest.update(block);
    for (const { start, end } of ranges) {
      if (!isSound || start >= position + block.length || end <= position) continue;
      const part = block.subarray(Math.max(0, start - position), end - position);
      if (check) isSound = check.take(part);
      else sound.take(part);
      audioDigest?.update(part);
    }
    position += block.length;
  }
  return {
    sha256: fileDigest.digest("hex"),
    audioHash: (isProven() && audioDigest?.digest("hex")) || null,
    soundHash: (check?.sound ?? sound).finish(),
  };
}

/** Fills the target from the position on, and gives 0 at the end of the file. */
async function readBlock(source: Reader, target: Buffer, position: number): Promise<number> {
  const length = Math.min(target.length, source.size - position);
  if ((await source.fill(target, position, length)) < length)
    throw changed("Music file changed while hashing");
  return length;
}

/** Lets the format's reader check the audio of a file that isn't digested. */
async function readAudio(
  source: Reader,
  ranges: readonly ByteRange[],
  check: AudioCheck,
  isProven: () => boolean,
): Promise<void> {
  for (const { start, end } of ranges) {
    let position = start;
    let wantsMore = true;
    while (wantsMore && position < end) {
      const piece = await source.at(position, Math.min(PIECE_BYTES, end - position));
      wantsMore = piece.length > 0 && check.take(piece);
      position += piece.length;
    }
  }
  isProven();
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
