/** The JSON documents in which the library keeps its data. */
import { randomBytes } from "node:crypto";
import { createReadStream } from "node:fs";
import { mkdir, readdir, rm, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { atomicWrite } from "../../host/files/atomic-write";
import { readFileBounded } from "../../host/files/read-bounded";
import { CodedError } from "../../shared/errors";
import { type LargeDocument, readLargeDocument } from "./large-document";

/** The most that a catalogue or a document beside it may take. */
export const CATALOGUE_LIMIT = 512 * 1024 * 1024;
/** With parts of more than 128 KB, which the engine treats apart, the reading takes half as long again. */
const CHUNK_BYTES = 64 * 1024;

/** Fails unless there is a regular file within the limit. */
async function requireDocument(file: string, limit: number): Promise<void> {
  const status = await stat(file);
  if (!status.isFile() || status.size > limit) {
    throw new CodedError("index_size", "Music index exceeds its size limit");
  }
}

export async function readJson(file: string, limit = CATALOGUE_LIMIT): Promise<unknown> {
  await requireDocument(file, limit);
  return JSON.parse((await readFileBounded(file, limit)).toString());
}

/** Opens a document whose named list is too large to be read in one go. */
export async function openLargeDocument(
  file: string,
  limit: number,
  listName: string,
): Promise<LargeDocument> {
  await requireDocument(file, limit);
  return readLargeDocument(readChunks(file), listName);
}

async function* readChunks(file: string): AsyncIterable<Buffer> {
  yield* createReadStream(file, { highWaterMark: CHUNK_BYTES });
}

/** Writes a document so that whoever reads the file finds the old one or the whole new one. */
export async function atomicJson(
  file: string,
  value: unknown,
  limit = Number.POSITIVE_INFINITY,
): Promise<void> {
  await writeDocument(file, [Buffer.from(serialise(value))], limit);
}

function serialise(value: unknown): string {
  try {
    return JSON.stringify(value);
  } catch (error) {
    // The longest text that there can be.
    if (!(error instanceof RangeError)) throw error;
    throw new CodedError(
      "index_size",
      "Catalog serialization exceeds its readable size limit; previous data retained",
    );
  }
}

/** The same for a document that comes in pieces. */
export async function writeDocument(
  file: string,
  pieces: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
  limit: number,
): Promise<void> {
  await mkdir(dirname(file), { recursive: true });
  await atomicWrite(file, limitBytes(pieces, limit), { temporary: temporaryName(file) });
}

/** The name under which a document is written until it is whole; `removeUnfinishedWrites` knows it. */
export function temporaryName(file: string): string {
  return `${file}.${randomBytes(8).toString("hex")}.tmp`;
}

async function* limitBytes(
  pieces: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
  limit: number,
): AsyncIterable<Uint8Array> {
  let bytes = 0;
  for await (const piece of pieces) {
    bytes += piece.length;
    if (bytes > limit) {
      throw new CodedError(
        "index_size",
        "Catalog write exceeds its readable size limit; previous data retained",
      );
    }
    yield piece;
  }
}

/** Deletes what a write left behind when the program was killed in its middle. */
export async function removeUnfinishedWrites(file: string): Promise<void> {
  const folder = dirname(file);
  const name = basename(file);
  for (const entry of await readdir(folder).catch(() => [])) {
    const isUnfinished =
      entry.startsWith(`${name}.`) && /^\.[0-9a-f]{16}\.tmp$/.test(entry.slice(name.length));
    if (isUnfinished) await rm(join(folder, entry), { force: true }).catch(() => undefined);
  }
}
