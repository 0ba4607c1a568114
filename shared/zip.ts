/** The records of a ZIP archive as they lie in the file. What a reader accepts, it decides itself. */

const LOCAL_SIGNATURE = 0x04034b50;
const DIRECTORY_SIGNATURE = 0x02014b50;
const END_SIGNATURE = 0x06054b50;

export const LOCAL_HEADER_BYTES = 30;
export const DIRECTORY_HEADER_BYTES = 46;
export const END_RECORD_BYTES = 22;
/** How far before the end of a file its end record can begin, behind it the longest comment. */
export const END_RECORD_REACH = END_RECORD_BYTES + 0xffff;

export const STORED = 0;
export const DEFLATED = 8;
/** Flag: sizes and checksum follow the data, the local header leaves them out. */
export const HAS_DATA_DESCRIPTOR = 1 << 3;
/** Flag: the name is UTF-8. */
export const HAS_UTF8_NAME = 1 << 11;

const CRC_TABLE = Uint32Array.from({ length: 256 }, (_, index) => {
  let value = index;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1;
  return value;
});

/** Of long data also piece by piece: each time with the checksum of what stands before. */
export function crc32(bytes: Uint8Array, before = 0): number {
  let value = before ^ 0xffffffff;
  // By index, because the iterator takes three times as long over the hundreds of megabytes of an update.
  for (let index = 0; index < bytes.length; index++) {
    value = (value >>> 8) ^ (CRC_TABLE[(value ^ (bytes[index] as number)) & 0xff] as number);
  }
  return (value ^ 0xffffffff) >>> 0;
}

/** What the local header and the directory say about an entry alike. */
interface EntryFields {
  readonly flags: number;
  readonly method: number;
  readonly crc: number;
  readonly packedBytes: number;
  readonly bytes: number;
}

interface LocalHeader extends EntryFields {
  readonly nameBytes: number;
  readonly extraBytes: number;
}

export interface DirectoryHeader extends LocalHeader {
  readonly commentBytes: number;
  readonly disk: number;
  readonly externalAttributes: number;
  readonly localOffset: number;
}

export interface EndRecord {
  readonly disk: number;
  readonly directoryDisk: number;
  readonly entriesOnDisk: number;
  readonly entries: number;
  readonly directoryBytes: number;
  readonly directoryOffset: number;
  readonly commentBytes: number;
}

function readFields(view: DataView, offset: number): LocalHeader {
  return {
    flags: view.getUint16(offset, true),
    method: view.getUint16(offset + 2, true),
    crc: view.getUint32(offset + 8, true),
    packedBytes: view.getUint32(offset + 12, true),
    bytes: view.getUint32(offset + 16, true),
    nameBytes: view.getUint16(offset + 20, true),
    extraBytes: view.getUint16(offset + 22, true),
  };
}

/** The local header at an offset; nothing when none begins there. */
export function readLocalHeader(view: DataView, offset: number): LocalHeader | undefined {
  if (offset + LOCAL_HEADER_BYTES > view.byteLength) return undefined;
  return view.getUint32(offset, true) === LOCAL_SIGNATURE ? readFields(view, offset + 6) : undefined;
}

export function readDirectoryHeader(view: DataView, offset: number): DirectoryHeader | undefined {
  if (offset + DIRECTORY_HEADER_BYTES > view.byteLength) return undefined;
  if (view.getUint32(offset, true) !== DIRECTORY_SIGNATURE) return undefined;
  return {
    ...readFields(view, offset + 8),
    commentBytes: view.getUint16(offset + 32, true),
    disk: view.getUint16(offset + 34, true),
    externalAttributes: view.getUint32(offset + 38, true),
    localOffset: view.getUint32(offset + 42, true),
  };
}

export function readEndRecord(view: DataView, offset: number): EndRecord | undefined {
  if (offset + END_RECORD_BYTES > view.byteLength) return undefined;
  if (view.getUint32(offset, true) !== END_SIGNATURE) return undefined;
  return {
    disk: view.getUint16(offset + 4, true),
    directoryDisk: view.getUint16(offset + 6, true),
    entriesOnDisk: view.getUint16(offset + 8, true),
    entries: view.getUint16(offset + 10, true),
    directoryBytes: view.getUint32(offset + 12, true),
    directoryOffset: view.getUint32(offset + 16, true),
    commentBytes: view.getUint16(offset + 20, true),
  };
}

/** An entry as it is written: its name in UTF-8 and the fields that both headers repeat. */
export interface WrittenEntry extends EntryFields {
  readonly name: Uint8Array;
  readonly externalAttributes?: number;
}

const VERSION = 20;
/** 1 January 1980: the same content gives the same archive on every day. */
const FIRST_DATE = 33;

function writeFields(view: DataView, offset: number, entry: WrittenEntry): void {
  view.setUint16(offset, VERSION, true);
  view.setUint16(offset + 2, entry.flags, true);
  view.setUint16(offset + 4, entry.method, true);
  view.setUint16(offset + 8, FIRST_DATE, true);
  view.setUint32(offset + 10, entry.crc, true);
  view.setUint32(offset + 14, entry.packedBytes, true);
  view.setUint32(offset + 18, entry.bytes, true);
  view.setUint16(offset + 22, entry.name.length, true);
}

/** The header that stands before an entry's data, its name included. */
export function localHeader(entry: WrittenEntry): Uint8Array<ArrayBuffer> {
  const header = new Uint8Array(LOCAL_HEADER_BYTES + entry.name.length);
  const view = new DataView(header.buffer);
  view.setUint32(0, LOCAL_SIGNATURE, true);
  writeFields(view, 4, entry);
  header.set(entry.name, LOCAL_HEADER_BYTES);
  return header;
}

/** The entry's line in the directory at the archive's end. */
export function directoryHeader(entry: WrittenEntry, localOffset: number): Uint8Array<ArrayBuffer> {
  const header = new Uint8Array(DIRECTORY_HEADER_BYTES + entry.name.length);
  const view = new DataView(header.buffer);
  view.setUint32(0, DIRECTORY_SIGNATURE, true);
  view.setUint16(4, VERSION, true);
  writeFields(view, 6, entry);
  view.setUint32(38, entry.externalAttributes ?? 0, true);
  view.setUint32(42, localOffset, true);
  header.set(entry.name, DIRECTORY_HEADER_BYTES);
  return header;
}

export function endRecord(
  entries: number,
  directoryBytes: number,
  directoryOffset: number,
): Uint8Array<ArrayBuffer> {
  const record = new Uint8Array(END_RECORD_BYTES);
  const view = new DataView(record.buffer);
  view.setUint32(0, END_SIGNATURE, true);
  view.setUint16(8, entries, true);
  view.setUint16(10, entries, true);
  view.setUint32(12, directoryBytes, true);
  view.setUint32(16, directoryOffset, true);
  return record;
}
