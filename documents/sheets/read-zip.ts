/** Reads archives that a person picked: only plain ones, and never more than the limits allow. */
import {
  crc32,
  DEFLATED,
  DIRECTORY_HEADER_BYTES,
  type DirectoryHeader,
  END_RECORD_BYTES,
  END_RECORD_REACH,
  type EndRecord,
  HAS_DATA_DESCRIPTOR,
  LOCAL_HEADER_BYTES,
  readDirectoryHeader,
  readEndRecord,
  readLocalHeader,
  STORED,
} from "../../shared/zip";
import { xlsxLimits } from "./limits";

/** Unpacks one part where the page can't: gives exactly so many bytes. */
export type InflateFallback = (
  packed: Uint8Array<ArrayBuffer>,
  size: number,
) => Uint8Array<ArrayBuffer> | Promise<Uint8Array<ArrayBuffer>>;

interface Archive {
  bytes: Uint8Array<ArrayBuffer>;
  view: DataView;
  end: EndRecord & { offset: number };
}

/** Flags: the entry or the whole directory is encrypted. */
const ENCRYPTED = 0x2041;
const UNPACKED_TOO_LARGE = "XLSX-Entpackgrenze überschritten";
export const DAMAGED = "XLSX-Prüfsumme stimmt nicht";

/** The parts by their path, in the order of the archive. */
export async function readZip(
  bytes: Uint8Array<ArrayBuffer>,
  inflateFallback?: InflateFallback,
): Promise<Map<string, Uint8Array<ArrayBuffer>>> {
  if (bytes.length < END_RECORD_BYTES || bytes.length > xlsxLimits.archiveBytes) {
    throw new Error("Ungültige oder zu große XLSX-Datei");
  }
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const archive: Archive = { bytes, view, end: findEnd(view) };
  const { end } = archive;
  const parts = new Map<string, Uint8Array<ArrayBuffer>>();
  const taken: Range[] = [];
  let unpacked = 0;
  let offset = end.directoryOffset;
  for (let entry = 0; entry < end.entries; entry += 1) {
    const isWhole = offset + DIRECTORY_HEADER_BYTES <= end.offset;
    const header = isWhole ? readDirectoryHeader(view, offset) : undefined;
    if (!header) throw new Error("XLSX-Verzeichnis beschädigt");
    const nameStart = offset + DIRECTORY_HEADER_BYTES;
    offset = nameStart + header.nameBytes + header.extraBytes + header.commentBytes;
    if (offset > end.offset || !isSafeEntry(header, end)) throw new Error("Unsichere XLSX-ZIP-Datei");
    unpacked += header.bytes;
    if (unpacked > xlsxLimits.unpackedBytes) throw new Error(UNPACKED_TOO_LARGE);

    const name = decodeName(bytes.subarray(nameStart, nameStart + header.nameBytes));
    if (!isSafeZipPath(name.replace(/\/$/, "")) || parts.has(name)) {
      throw new Error("Ungültiger oder doppelter XLSX-Dateipfad");
    }
    const range = locateData(archive, header, name);
    if (taken.some(({ start, stop }) => range.start < stop && start < range.stop)) {
      throw new Error("Überlappende XLSX-Dateien");
    }
    taken.push(range);
    const packed = bytes.slice(range.stop - header.packedBytes, range.stop);
    const data = header.method === STORED ? packed : await inflateRaw(packed, header.bytes, inflateFallback);
    if (data.length !== header.bytes || crc32(data) !== header.crc) {
      throw new Error(DAMAGED);
    }
    parts.set(name, data);
  }
  if (offset !== end.offset) throw new Error("XLSX-Verzeichnisgröße stimmt nicht");
  return parts;
}

function findEnd(view: DataView): Archive["end"] {
  const size = view.byteLength;
  const first = Math.max(0, size - END_RECORD_REACH);
  for (let offset = size - END_RECORD_BYTES; offset >= first; offset -= 1) {
    const end = readEndRecord(view, offset);
    if (!end || offset + END_RECORD_BYTES + end.commentBytes !== size) continue;
    const isPlain =
      end.disk === 0 &&
      end.directoryDisk === 0 &&
      end.entriesOnDisk === end.entries &&
      end.entries > 0 &&
      end.entries <= xlsxLimits.entries &&
      end.directoryOffset + end.directoryBytes === offset;
    if (!isPlain) throw new Error("Nicht unterstützte XLSX-ZIP-Struktur");
    return { ...end, offset };
  }
  throw new Error("XLSX-ZIP-Abschluss fehlt");
}

function isSafeEntry(header: DirectoryHeader, { directoryOffset }: EndRecord): boolean {
  const { nameBytes, flags, method, bytes, packedBytes, disk, localOffset } = header;
  return (
    nameBytes > 0 &&
    nameBytes <= xlsxLimits.nameBytes &&
    (flags & ENCRYPTED) === 0 &&
    (method === STORED || method === DEFLATED) &&
    bytes <= xlsxLimits.entryBytes &&
    packedBytes <= xlsxLimits.archiveBytes &&
    (packedBytes > 0 || bytes === 0) &&
    disk === 0 &&
    localOffset + LOCAL_HEADER_BYTES <= directoryOffset
  );
}

function decodeName(bytes: Uint8Array): string {
  try {
    return new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch {
    throw new Error("XLSX-Verzeichnis beschädigt");
  }
}

/** Whether a path may name a part: plain characters, and no way out of the archive. */
export function isSafeZipPath(path: string): boolean {
  const segments = path.split("/");
  return (
    /^[\w\-./[\] ]+$/.test(path) &&
    segments.every((segment) => segment !== "" && segment !== "." && segment !== "..")
  );
}

/** From an entry's local header to the end of its data. */
interface Range {
  start: number;
  stop: number;
}

function locateData({ bytes, view, end }: Archive, header: DirectoryHeader, name: string): Range {
  const start = header.localOffset;
  const local = readLocalHeader(view, start);
  if (!local || local.flags !== header.flags || local.method !== header.method) {
    throw new Error("XLSX-Dateikopf stimmt nicht");
  }
  const nameStart = start + LOCAL_HEADER_BYTES;
  const stop = nameStart + local.nameBytes + local.extraBytes + header.packedBytes;
  const isNamed = () => decodeName(bytes.subarray(nameStart, nameStart + local.nameBytes)) === name;
  if (stop > end.directoryOffset || !isNamed()) throw new Error("XLSX-Dateigrenze stimmt nicht");
  const hasSizes = (header.flags & HAS_DATA_DESCRIPTOR) === 0;
  const isSame =
    local.crc === header.crc && local.packedBytes === header.packedBytes && local.bytes === header.bytes;
  if (hasSizes && !isSame) throw new Error("XLSX-Dateigröße stimmt nicht");
  return { start, stop };
}

export async function inflateRaw(
  packed: Uint8Array<ArrayBuffer>,
  size: number,
  inflateFallback?: InflateFallback,
): Promise<Uint8Array<ArrayBuffer>> {
  let inflater: DecompressionStream;
  try {
    inflater = new DecompressionStream("deflate-raw");
  } catch {
    if (inflateFallback) return inflateFallback(packed, size);
    throw new Error(
      "Diese WebView kann komprimierte XLSX-Dateien noch nicht lesen. Bitte Android System WebView aktualisieren.",
    );
  }
  const data = new Uint8Array(size);
  let length = 0;
  try {
    // Leaving the loop ends the stream, so that an archive that unpacks to gigabytes never does.
    for await (const chunk of new Blob([packed]).stream().pipeThrough(inflater)) {
      if (length + chunk.length > size) throw new Error(UNPACKED_TOO_LARGE);
      data.set(chunk, length);
      length += chunk.length;
    }
  } catch (error) {
    // What the browser says of damaged data is in English.
    throw error instanceof TypeError ? new Error(DAMAGED) : error;
  }
  if (length !== size) throw new Error("XLSX-Größenprüfung fehlgeschlagen");
  return data;
}
