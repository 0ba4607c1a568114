import { inflateRawSync } from "node:zlib";
import { CodedError } from "../shared/errors";
import {
  crc32,
  DEFLATED,
  DIRECTORY_HEADER_BYTES,
  type DirectoryHeader,
  END_RECORD_BYTES,
  END_RECORD_REACH,
  type EndRecord,
  HAS_DATA_DESCRIPTOR,
  HAS_UTF8_NAME,
  LOCAL_HEADER_BYTES,
  readDirectoryHeader,
  readEndRecord,
  readLocalHeader,
  STORED,
} from "../shared/zip";
import { safeRelative } from "./package-paths";

const MEBIBYTE = 1024 * 1024;
export const MAX_ZIP_BYTES = 360_000_000;
export const MAX_UNPACKED_BYTES = 800 * MEBIBYTE;
const MOST_ENTRY_BYTES = 260 * MEBIBYTE;
const MOST_ENTRIES = 1000;
const GREATEST_RATIO = 300;
const REGULAR_FILE = 0x8000;

export interface ZipEntry {
  readonly name: string;
  readonly data: Buffer;
}

function fail(message: string): never {
  throw new CodedError("update_zip", message);
}

function findEnd(view: DataView): EndRecord & { offset: number } {
  const size = view.byteLength;
  const first = Math.max(0, size - END_RECORD_REACH);
  for (let offset = size - END_RECORD_BYTES; offset >= first; offset--) {
    const end = readEndRecord(view, offset);
    if (!end) continue;
    const endsFile = offset + END_RECORD_BYTES + end.commentBytes === size;
    if (endsFile && end.disk === 0 && end.directoryDisk === 0) return { ...end, offset };
    break;
  }
  return fail("Keine vollständige einzelne ZIP-Datei");
}

function decodeName(bytes: Uint8Array): string {
  try {
    return new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch {
    return fail("Ungültiger ZIP-Dateiname");
  }
}

function isPlainFile({ flags, method, externalAttributes }: DirectoryHeader): boolean {
  const fileType = (externalAttributes >>> 16) & 0xf000;
  return (
    (flags & ~(HAS_DATA_DESCRIPTOR | HAS_UTF8_NAME)) === 0 &&
    (method === STORED || method === DEFLATED) &&
    (fileType === 0 || fileType === REGULAR_FILE)
  );
}

/** Keeps a small archive from unpacking to more than the memory holds. */
function isBounded({ bytes, packedBytes }: DirectoryHeader): boolean {
  return bytes <= MOST_ENTRY_BYTES && bytes <= packedBytes * GREATEST_RATIO + MEBIBYTE;
}

/** Finds an entry's data behind its local header, which must say the same as the directory. */
function locateData(
  bytes: Buffer,
  view: DataView,
  header: DirectoryHeader,
  name: Buffer,
  directoryOffset: number,
) {
  const start = header.localOffset;
  const local = start + LOCAL_HEADER_BYTES <= directoryOffset ? readLocalHeader(view, start) : undefined;
  if (!local || local.flags !== header.flags || local.method !== header.method) {
    return fail("Widersprüchlicher ZIP-Dateikopf");
  }
  const nameStart = start + LOCAL_HEADER_BYTES;
  const dataStart = nameStart + local.nameBytes + local.extraBytes;
  const end = dataStart + header.packedBytes;
  if (end > directoryOffset || !bytes.subarray(nameStart, nameStart + local.nameBytes).equals(name)) {
    fail("Widersprüchlicher ZIP-Dateiname");
  }
  const sameSizes =
    local.crc === header.crc && local.packedBytes === header.packedBytes && local.bytes === header.bytes;
  if (!(header.flags & HAS_DATA_DESCRIPTOR) && !sameSizes) fail("Widersprüchliche ZIP-Dateigröße");
  return { start, dataStart, end };
}

function unpack(packed: Buffer, header: DirectoryHeader): Buffer {
  let data: Buffer;
  try {
    data =
      header.method === STORED
        ? Buffer.from(packed)
        : inflateRawSync(packed, { maxOutputLength: Math.max(1, header.bytes) });
  } catch {
    return fail("ZIP-Daten beschädigt");
  }
  if (data.length !== header.bytes || crc32(data) !== header.crc) fail("ZIP-Prüfsumme stimmt nicht");
  return data;
}

/**
 * Reads an archive that came from outside and trusts none of its numbers. Entries that aren't selected are checked
 * but not unpacked. The result is keyed by the names in lower case.
 */
export function zipEntries(
  bytes: Buffer,
  select: (name: string) => boolean = () => true,
): Map<string, ZipEntry> {
  if (!Buffer.isBuffer(bytes) || bytes.length < END_RECORD_BYTES || bytes.length > MAX_ZIP_BYTES) {
    fail("Ungültige Updategröße");
  }
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const end = findEnd(view);
  const { directoryOffset } = end;
  const countFits = end.entries >= 1 && end.entries <= MOST_ENTRIES && end.entriesOnDisk === end.entries;
  if (!countFits || directoryOffset + end.directoryBytes !== end.offset) fail("Ungültiges ZIP-Verzeichnis");

  const entries = new Map<string, ZipEntry>();
  const names = new Set<string>();
  const ranges: { start: number; end: number }[] = [];
  let unpackedBytes = 0;
  let cursor = directoryOffset;
  for (let index = 0; index < end.entries; index++) {
    const nameStart = cursor + DIRECTORY_HEADER_BYTES;
    const header = nameStart <= end.offset ? readDirectoryHeader(view, cursor) : undefined;
    if (!header) return fail("ZIP-Verzeichnis beschädigt");
    cursor = nameStart + header.nameBytes + header.extraBytes + header.commentBytes;
    if (cursor > end.offset) fail("ZIP-Eintrag beschädigt");
    const nameBytes = bytes.subarray(nameStart, nameStart + header.nameBytes);
    const name = safeRelative(decodeName(nameBytes));
    const key = name.toLowerCase();
    const selected = select(name);

    if (selected) unpackedBytes += header.bytes;
    const bounded = !selected || (isBounded(header) && unpackedBytes <= MAX_UNPACKED_BYTES);
    if (!isPlainFile(header) || names.has(key) || !bounded) fail("Unsicheres Updatearchiv");
    names.add(key);

    const range = locateData(bytes, view, header, nameBytes, directoryOffset);
    ranges.push(range);
    if (selected)
      entries.set(key, { name, data: unpack(bytes.subarray(range.dataStart, range.end), header) });
  }
  if (cursor !== end.offset) fail("Zusätzliche ZIP-Verzeichniseinträge");
  ranges.sort((a, b) => a.start - b.start);
  if (ranges.some((range, index) => range.start < (ranges[index - 1]?.end ?? 0)))
    fail("Überlappende ZIP-Dateien");
  return entries;
}
