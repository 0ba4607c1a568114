/** Reads and writes the files that hold lists, of which a large one leaves the host time for other work. */
import { createHash, randomUUID } from "node:crypto";
import { lstat } from "node:fs/promises";
import { atomicWrite } from "../../../host/files/atomic-write";
import { readFileBounded } from "../../../host/files/read-bounded";
import { errorCode } from "../../../shared/errors";
import type { Steps } from "../../../shared/steps";
import { takeInTurns } from "../../values";
import { formatError } from "./list-file";
import { parseJson } from "./parse-json";

const HASHED_PER_STEP = 2 * 1024 * 1024;

/** The bytes of a regular file within the limit; nothing when there is none. */
export async function readLists(file: string, limit: number): Promise<Buffer | undefined> {
  try {
    const status = await lstat(file);
    if (!status.isFile() || status.size > limit) throw formatError();
    return await readFileBounded(file, limit);
  } catch (error) {
    if (errorCode(error) === "ENOENT") return undefined;
    throw error;
  }
}

export async function parseLists(bytes: Buffer): Promise<unknown> {
  try {
    return await takeInTurns(parseJson(bytes));
  } catch {
    throw formatError();
  }
}

/** Gives the fingerprint of what was written. */
export async function writeLists(
  file: string,
  text: AsyncIterable<Buffer>,
  limit: number,
  check?: () => Promise<void>,
): Promise<string> {
  const hash = createHash("sha256");
  let length = 0;
  async function* content(): AsyncIterable<Buffer> {
    for await (const piece of linesOf(text)) {
      length += piece.length;
      if (length > limit) throw formatError();
      hash.update(piece);
      yield piece;
    }
  }
  await atomicWrite(file, content(), { temporary: `${file}.${randomUUID()}.tmp`, check });
  return hash.digest("hex");
}

async function* linesOf(text: AsyncIterable<Buffer>): AsyncIterable<Buffer> {
  yield* text;
  yield Buffer.from("\n");
}

export function* fingerprintOf(bytes: Buffer): Steps<string> {
  const hash = createHash("sha256");
  for (let start = 0; start < bytes.length; start += HASHED_PER_STEP) {
    hash.update(bytes.subarray(start, start + HASHED_PER_STEP));
    yield;
  }
  return hash.digest("hex");
}
