/** Archives for tests, also such as nobody should trust. */
import { deflateRawSync } from "node:zlib";
import {
  crc32,
  DEFLATED,
  directoryHeader,
  endRecord,
  HAS_UTF8_NAME,
  localHeader,
  STORED,
  type WrittenEntry,
} from "../../shared/zip";

interface Content {
  readonly name?: string | Buffer;
  readonly data?: string | Buffer;
  readonly packed?: boolean;
  /** What the archive says otherwise than it is, in both headers or in one of them. */
  readonly both?: Partial<WrittenEntry>;
  readonly local?: Partial<WrittenEntry>;
  readonly directory?: Partial<WrittenEntry> & { localOffset?: number };
}

export function archive(contents: readonly Content[], comment = ""): Buffer {
  const locals: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let offset = 0;
  for (const { name = "a.txt", data = "", packed, both, local, directory: listed } of contents) {
    const plain = Buffer.from(data);
    const stored = packed ? deflateRawSync(plain) : plain;
    const entry: WrittenEntry = {
      name: Buffer.from(name),
      flags: HAS_UTF8_NAME,
      method: packed ? DEFLATED : STORED,
      crc: crc32(plain),
      packedBytes: stored.length,
      bytes: plain.length,
      ...both,
    };
    const header = localHeader({ ...entry, ...local });
    locals.push(header, stored);
    directory.push(directoryHeader({ ...entry, ...listed }, listed?.localOffset ?? offset));
    offset += header.length + stored.length;
  }
  const listing = Buffer.concat(directory);
  const end = Buffer.from(endRecord(contents.length, listing.length, offset));
  end.writeUInt16LE(comment.length, 20);
  return Buffer.concat([...locals, listing, end, Buffer.from(comment)]);
}
