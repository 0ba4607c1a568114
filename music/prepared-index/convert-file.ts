/** Turns an index that somebody made elsewhere into a prepared one. It keeps its thread busy for seconds. */
import { randomUUID } from "node:crypto";
import { lstat, mkdir, open, rm } from "node:fs/promises";
import { extname, join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { createGzip } from "node:zlib";
import { readFileBounded } from "../../host/files/read-bounded";
import { zipEntries } from "../../install/zip-entries";
import type { IndexCounts } from "../extensions";
import { convertCsv } from "./convert-csv";
import { preparedIndexReader } from "./index-file";

const LARGEST_FILE = 260 * 1024 * 1024;
const LINES_PER_WRITE = 256;
/** Reports that lie beside the index and tell what wasn't found. */
const SIDE_REPORT = /-(?:Altbestand-ohne-Treffer|Ordnerhinweise|Dateifehler[^/]*)\.csv$/;

export async function convertIndexFile(folder: string, file: string): Promise<IndexCounts> {
  const extension = extname(file).toLowerCase();
  if (extension === ".gz") return preparedIndexReader.stage(folder, file);
  const status = await lstat(file);
  const isAccepted = status.isFile() && status.size <= LARGEST_FILE && [".csv", ".zip"].includes(extension);
  if (!isAccepted) throw new Error("Ungültige Musikindex-Datei.");
  const bytes = await readFileBounded(file, LARGEST_FILE);
  const csv = extension === ".zip" ? findCsv(bytes) : bytes;

  await mkdir(folder, { recursive: true });
  const converted = join(folder, `.import-music6800-${randomUUID()}.jsonl.gz`);
  try {
    // A stream that opens the file itself may do so after a bad line has ended it, and after the clean-up.
    const output = await open(converted, "wx", 0o600);
    await pipeline(Readable.from(joinLines(convertCsv(csv))), createGzip(), output.createWriteStream());
    return await preparedIndexReader.stage(folder, converted);
  } finally {
    await rm(converted, { force: true });
  }
}

function findCsv(zip: Buffer): Uint8Array {
  const entries = zipEntries(zip, (name) => /\.csv$/i.test(name) && !SIDE_REPORT.test(name));
  const [entry] = entries.values();
  if (!entry || entries.size > 1) {
    throw new Error("Die Ergebnis-ZIP muss genau eine eindeutige Musikindex-CSV enthalten.");
  }
  return entry.data;
}

/** Streams take their time for each piece, however small. */
function* joinLines(lines: Iterable<string>): Generator<string> {
  let joined: string[] = [];
  for (const line of lines) {
    joined.push(line);
    if (joined.length < LINES_PER_WRITE) continue;
    yield joined.join("");
    joined = [];
  }
  if (joined.length > 0) yield joined.join("");
}
