import { fstatSync, readSync } from "node:fs";
import { type ByteSource, MAX_REQUEST_BYTES } from "./source";

/** Answers at once, because a worker thread may wait for the disk. */
export interface FileSource extends ByteSource {
  at(position: number, length: number): Buffer;
}

export function createFileSource(file: number): FileSource {
  const { size } = fstatSync(file);
  return {
    size,
    at(position, length) {
      if (length > MAX_REQUEST_BYTES) throw new Error("Read limit");
      const available = Math.min(length, size - position);
      if (available <= 0) return Buffer.alloc(0);
      const bytes = Buffer.allocUnsafe(available);
      return bytes.subarray(0, readSync(file, bytes, 0, available, position));
    },
  };
}
