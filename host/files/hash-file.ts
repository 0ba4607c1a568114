import { createHash } from "node:crypto";
import { constants } from "node:fs";
import { lstat, open } from "node:fs/promises";

const BLOCK_BYTES = 1024 * 1024;

interface HashedFile {
  readonly bytes: number;
  readonly sha256: string;
  /** Whether the file was written to while it was read. */
  readonly changed: boolean;
}

/** Hashes a file in one pass without holding up the host; nothing when the path is a link or no regular file. */
export async function hashFile(path: string): Promise<HashedFile | undefined> {
  const before = await lstat(path);
  if (!before.isFile()) return undefined;
  // Windows has no such flag; there a link is only kept out by the look above.
  const file = await open(path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0));
  try {
    const hash = createHash("sha256");
    const block = Buffer.alloc(Math.min(BLOCK_BYTES, before.size + 1));
    let bytes = 0;
    for (;;) {
      const { bytesRead } = await file.read(block);
      if (bytesRead === 0) break;
      hash.update(block.subarray(0, bytesRead));
      bytes += bytesRead;
    }
    const after = await file.stat();
    const changed = after.size !== before.size || after.mtimeMs !== before.mtimeMs || bytes !== before.size;
    return { bytes, sha256: hash.digest("hex"), changed };
  } finally {
    await file.close();
  }
}
