import { createHash } from "node:crypto";
import { type FileHandle, open, stat } from "node:fs/promises";
import { waitWithin } from "../../shared/async";
import { CodedError } from "../../shared/errors";
import { type FileStatus, sameStatus } from "../file-status";
import { readAhead } from "../read-ahead";

const BLOCK_BYTES = 2 * 1024 * 1024;

/** A recording's file as it was found: a local one, or one that is fetched. */
export interface AudioSource {
  readonly path: string;
  readonly stat: FileStatus;
  readonly openStream1990?: (
    signal: AbortSignal,
  ) => AsyncIterable<Uint8Array> | Promise<AsyncIterable<Uint8Array>>;
}

interface CopiedFile extends FileStatus {
  readonly sha256: string;
}

/** Reads the source once, into a new file. Fails unless it is what its status says, from the first byte to the last. */
export async function copySource(
  source: AudioSource,
  target: string,
  signal: AbortSignal,
): Promise<CopiedFile> {
  const { openStream1990, path, stat: expected } = source;
  const file = await open(target, "wx", 0o600);
  try {
    signal.throwIfAborted();
    const stream = openStream1990
      ? await waitWithin(async () => openStream1990(signal), { signal })
      : readFile(path, expected.size);
    const sha256 = await writeStream(stream, file, expected.size, signal);
    if (!openStream1990) {
      const status = await waitWithin(() => stat(path), { signal });
      if (!sameStatus(status, expected)) throw sourceChanged();
    }
    const { size, mtimeMs } = await file.stat();
    return { size, mtimeMs, sha256 };
  } finally {
    await file.close();
  }
}

function sourceChanged(message = "Recording changed during complete preparation"): CodedError {
  return new CodedError("source_changed", message);
}

async function* readFile(path: string, size: number): AsyncGenerator<Uint8Array> {
  const file = await open(path);
  try {
    // One byte more, so that a file that has grown shows it.
    yield* readAhead(Math.min(BLOCK_BYTES, size + 1), async (target, position) => {
      const { bytesRead } = await file.read(target, 0, target.length, position);
      return bytesRead;
    });
  } finally {
    await file.close();
  }
}

async function writeAll(file: FileHandle, bytes: Uint8Array): Promise<void> {
  for (let written = 0; written < bytes.length; ) {
    written += (await file.write(bytes, written)).bytesWritten;
  }
}

async function writeStream(
  stream: AsyncIterable<Uint8Array>,
  file: FileHandle,
  expectedBytes: number,
  signal: AbortSignal,
): Promise<string> {
  const digest = createHash("sha256");
  const blocks = stream[Symbol.asyncIterator]();
  let bytes = 0;
  try {
    for (;;) {
      const { done, value } = await waitWithin(() => blocks.next(), { signal });
      if (done) break;
      bytes += value.length;
      if (bytes > expectedBytes) throw sourceChanged("Audio exceeds declared size");
      const writing = writeAll(file, value);
      digest.update(value);
      await writing;
    }
  } finally {
    // Nobody waits for that: a network drive that went away may hold the last read for minutes.
    Promise.resolve(blocks.return?.()).catch(() => undefined);
  }
  if (bytes !== expectedBytes) throw sourceChanged();
  return digest.digest("hex");
}
