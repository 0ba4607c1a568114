/** The file of a prepared music index: one line for each music file of a folder, packed. */
import { randomUUID } from "node:crypto";
import { createReadStream } from "node:fs";
import { lstat, mkdir } from "node:fs/promises";
import { join } from "node:path";
import { createGunzip } from "node:zlib";
import { atomicWrite } from "../../host/files/atomic-write";
import { isSha256Hex } from "../../shared/checks";
import { dataNames } from "../../shared/data-names";
import { isPlainRecord } from "../../shared/json";
import type { IndexCounts, PreparedIndexReader, PreparedIndexRecord1990 } from "../extensions";
import { isPortablePath } from "../paths";
import { sleepTurn } from "../values";

export const LARGEST_INDEX = 180 * 1024 * 1024;
export const MOST_INDEXED = 250_000;

/**
 * Packed size says little about what comes out, so the unpacked bytes have a limit of their own.
 */
const MOST_UNPACKED = 600 * 1024 * 1024;
const LONGEST_LINE = 131_072;
const RECORDS_PER_TURN = 128;
/** What the tags of a file, or a plain list of files, are told to be when nothing is wrong with them. */
const SOUND_STATUSES = new Set(["OK", "MatchedPriorTags", "InventoryOnly"]);

export const preparedIndexReader: PreparedIndexReader = { walk, stage };

async function requireIndexFile(file: string): Promise<void> {
  // lstat doesn't follow links, so a link fails isFile even when it points to a good index.
  const status = await lstat(file);
  if (!status.isFile() || status.size > LARGEST_INDEX) throw new Error("Ungültige Musikindex-Datei");
}

async function walk(
  file: string,
  visit: (row: PreparedIndexRecord1990) => unknown = () => {},
  signal?: AbortSignal,
): Promise<IndexCounts> {
  await requireIndexFile(file);
  const ids = new Set<string>();
  let issues = 0;
  const packed = createReadStream(file, { signal });
  const unpacked = createGunzip();
  // pipe doesn't pass on errors of its source. Without this line, a failed read or an abort would
  // leave the loop below waiting for data.
  packed.on("error", (error) => unpacked.destroy(error));
  try {
    for await (const line of readLines(packed.pipe(unpacked))) {
      if (line.trim() === "") continue;
      // Checked before parsing, and before the row is added, so exactly MOST_INDEXED rows still
      // pass.
      if (line.length > LONGEST_LINE || ids.size === MOST_INDEXED) throw tooLarge();
      const row: unknown = JSON.parse(line);
      if (!isIndexRow(row) || ids.has(row.sourceFileId)) {
        // The number counts rows; blank lines skipped above are not in it.
        throw new Error(`Ungültige Daten in Musikindex-Zeile ${ids.size + 1}`);
      }
      ids.add(row.sourceFileId);
      // An unusual status is only counted. The row itself stays valid and is still visited.
      if (!SOUND_STATUSES.has(row.metadataStatus)) issues++;
      await visit(row);
      if (ids.size % RECORDS_PER_TURN === 0) await sleepTurn();
    }
  } finally {
    // An error in the loop leaves the file open unless its stream is ended too, since pipe doesn't
    // do that.
    packed.destroy();
    unpacked.destroy();
  }
  if (ids.size === 0) throw new Error("Musikindex ist leer");
  return { records: ids.size, issues };
}

/** The copy is what gets checked, so a file that changes meanwhile never arrives half tested. */
async function stage(folder: string, file: string, signal?: AbortSignal): Promise<IndexCounts> {
  await mkdir(folder, { recursive: true });
  await requireIndexFile(file);
  const target = join(folder, dataNames.preparedIndex);
  const temporary = `${target}.${randomUUID()}.tmp`;
  let counts: IndexCounts | undefined;
  try {
    const check = async () => {
      // The walk reads the temporary copy, not the source. Once it has succeeded it isn't repeated
      // if the check runs again, while the signal is looked at each time.
      counts ??= await walk(temporary, undefined, signal);
      signal?.throwIfAborted();
    };
    await atomicWrite(target, createReadStream(file, { signal }), { temporary, check });
  } catch (error) {
    // An abort can surface as various stream errors, so the signal decides which message the
    // caller gets.
    throw signal?.aborted ? new Error("Import abgebrochen") : error;
  }
  return counts as IndexCounts;
}

function tooLarge(): Error {
  return new Error("Musikindex überschreitet die erlaubte Größe");
}

/** Node's own reader of lines also ends them at characters that may stand inside a title. */
async function* readLines(chunks: AsyncIterable<Buffer>): AsyncIterable<string> {
  const decoder = new TextDecoder();
  let bytes = 0;
  let text = "";
  for await (const chunk of chunks) {
    bytes += chunk.length;
    if (bytes > MOST_UNPACKED) throw new Error("Musikindex zu groß");
    // A "\r" at the very end isn't split off yet, because its "\n" may open the next chunk.
    // Splitting there would make one line end look like two.
    const lines = (text + decoder.decode(chunk, { stream: true })).split(/\r\n|\n|\r(?!$)/);
    text = lines.pop() ?? "";
    // The unfinished line is measured as it grows, so one without an end can't fill the memory.
    // The extra 1 leaves room for a held-back "\r".
    if (text.length > LONGEST_LINE + 1) throw tooLarge();
    yield* lines;
  }
  // Nothing can follow a held-back "\r" any more, so it now ends its line. The empty remainder is
  // skipped by walk.
  yield* (text + decoder.decode()).split("\r");
}

function isIndexRow(row: unknown): row is PreparedIndexRecord1990 {
  // Backslashes are turned for the path check alone; the row keeps its own spelling. A size of 0
  // is fine here, although convertCsv refuses it.
  if (!isPlainRecord(row) || !isPlainRecord(row.source) || !isPlainRecord(row.audio)) return false;
  const { bytes, relativePath } = row.source;
  return (
    isSha256Hex(row.sourceFileId) &&
    typeof row.metadataStatus === "string" &&
    typeof relativePath === "string" &&
    isPortablePath(relativePath.replaceAll("\\", "/")) &&
    Number.isSafeInteger(bytes) &&
    Number(bytes) >= 0
  );
}
