import { waitWithin } from "../shared/async";

/** The window that a file is read through. */
const CACHE_BYTES = 256 * 1024;
/** The most that one request may ask for. */
export const MAX_REQUEST_BYTES = 1024 * 1024;

/** What every format reader reads from. */
export interface ByteSource {
  readonly size: number;
  /**
   * The bytes from a position on: at most `length` of them, fewer where the source ends earlier. They may lie in a
   * window that the next call replaces, so copy what you keep.
   *
   * The answer comes without waiting while the window holds the bytes. Loops over many small pieces should wait only
   * for a promise (`bytes instanceof Promise ? await bytes : bytes`): a tick for each of them would take longer than
   * the reading.
   */
  at(position: number, length: number): Buffer | Promise<Buffer>;
}

/** What an opened file, or a remote one, must be able to do. */
export interface ReadableFile {
  read(
    target: Uint8Array,
    offset: number,
    length: number,
    position: number,
  ): Promise<{ readonly bytesRead: number }>;
}

/** The byte source of one file, for one reading. */
export interface Reader extends ByteSource {
  /** Reads past the window into the start of the target; gives the number of bytes, fewer only at the file's end. */
  fill(target: Uint8Array, position: number, length: number): Promise<number>;
}

export function createReader(file: ReadableFile, size: number, signal?: AbortSignal): Reader {
  let window: Buffer = Buffer.alloc(0);
  let windowStart = -1;
  let windowBytes = 0;

  async function fill(target: Uint8Array, position: number, length: number): Promise<number> {
    let filled = 0;
    while (filled < length) {
      const { bytesRead } = await waitWithin(
        () => file.read(target, filled, length - filled, position + filled),
        { signal },
      );
      if (bytesRead === 0) break;
      filled += bytesRead;
    }
    signal?.throwIfAborted();
    return filled;
  }

  async function readPastWindow(position: number, length: number): Promise<Buffer> {
    const bytes = Buffer.allocUnsafe(length);
    return bytes.subarray(0, await fill(bytes, position, length));
  }

  async function moveWindow(position: number, length: number): Promise<Buffer> {
    if (window.length === 0) window = Buffer.allocUnsafeSlow(Math.min(CACHE_BYTES, size));
    // Nothing may be served from a window whose filling failed half-way.
    windowStart = -1;
    windowBytes = await fill(window, position, Math.min(window.length, size - position));
    windowStart = position;
    return window.subarray(0, Math.min(length, windowBytes));
  }

  function at(position: number, length: number): Buffer | Promise<Buffer> {
    signal?.throwIfAborted();
    if (!isCount(position) || !isCount(length) || length > MAX_REQUEST_BYTES) {
      throw new Error("Invalid bounded music read");
    }
    const available = Math.min(length, size - position);
    if (available <= 0) return Buffer.alloc(0);
    if (available > CACHE_BYTES) return readPastWindow(position, available);
    const offset = position - windowStart;
    if (windowStart >= 0 && offset >= 0 && offset + available <= windowBytes) {
      return window.subarray(offset, offset + available);
    }
    return moveWindow(position, available);
  }

  return { size, at, fill };
}

function isCount(value: number): boolean {
  return Number.isSafeInteger(value) && value >= 0;
}

/** A byte source over bytes that are in memory already. */
export function createMemorySource(bytes: Buffer): ByteSource {
  return {
    size: bytes.length,
    at: (position, length) => bytes.subarray(position, position + length),
  };
}
