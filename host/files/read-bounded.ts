import { open } from "node:fs/promises";
import { FILE_TOO_LARGE } from "../../shared/errors";

const DEFAULT_LIMIT = 60 * 1024 * 1024;

/** Reads a regular file whole, but never more than the limit, even when it grows meanwhile. */
export async function readFileBounded(path: string, limit = DEFAULT_LIMIT): Promise<Buffer<ArrayBuffer>> {
  const file = await open(path, "r");
  try {
    const status = await file.stat();
    if (!status.isFile() || status.size > limit) throw new Error(FILE_TOO_LARGE);
    let bytes = Buffer.alloc(status.size + 1);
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
