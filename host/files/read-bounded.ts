import { type FileHandle, open } from "node:fs/promises";
import { FILE_TOO_LARGE } from "../../shared/errors";

const DEFAULT_LIMIT = 60 * 1024 * 1024;
const BLOCK_BYTES = 1024 * 1024;

/** Reads a regular file whole, but never more than the limit, even when it grows meanwhile. */
export async function readFileBounded(path: string, limit = DEFAULT_LIMIT): Promise<Buffer<ArrayBuffer>> {
  const file = await open(path, "r");
  try {
    let bytes = Buffer.alloc((await sizeOf(file, limit)) + 1);
    let filled = 0;
    for (;;) {
      const { bytesRead } = await file.read(bytes, filled, bytes.length - filled);
      if (bytesRead === 0) return bytes.subarray(0, filled);
      filled += bytesRead;
      if (filled > limit) throw new Error(FILE_TOO_LARGE);
      if (filled === bytes.length) bytes = Buffer.concat([bytes], Math.min(limit + 1, filled * 2));
    }
  } finally {
    await file.close();
  }
}

/** The same for a file that is needed only block by block. Each block lies where the one before it lay. */
export async function* readBlocksBounded(path: string, limit: number): AsyncGenerator<Uint8Array, void> {
  const file = await open(path, "r");
  try {
    await sizeOf(file, limit);
    const block = Buffer.alloc(BLOCK_BYTES);
    let length = 0;
    for (;;) {
      const { bytesRead } = await file.read(block);
      if (bytesRead === 0) return;
      length += bytesRead;
      if (length > limit) throw new Error(FILE_TOO_LARGE);
      yield block.subarray(0, bytesRead);
    }
  } finally {
    await file.close();
  }
}

async function sizeOf(file: FileHandle, limit: number): Promise<number> {
  const status = await file.stat();
  if (!status.isFile() || status.size > limit) throw new Error(FILE_TOO_LARGE);
  return status.size;
}
