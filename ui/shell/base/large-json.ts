/** JSON texts of hundreds of megabytes, written and read without holding the page up. */
import { isPlainRecord } from "../../../shared/json";
import { joinText, type LongText, lengthOf, textParts } from "../../../shared/long-text";
import { forEachInSlices, joinInSlices } from "../../../shared/slices";
import type { JsonReply } from "./json-worker";

export type ParseJson = (text: LongText) => Promise<unknown>;

/** Below this length a worker takes longer than the parsing itself. */
const LARGE = 1_000_000;

export const isLargeJson = (text: LongText): boolean => lengthOf(text) >= LARGE;

/** Gives a worker the text in parts, and nothing after the last one. */
export async function postText(worker: Worker, text: LongText): Promise<void> {
  await forEachInSlices(textParts(text), (part) => worker.postMessage(part));
  worker.postMessage(null);
}

/** Gives what `JSON.parse` gives, and fails as it does. */
export function createJsonParser(createWorker = () => new Worker("jsonWorker.js")): ParseJson {
  return async (text) => {
    if (!isLargeJson(text)) return JSON.parse(joinText(text));
    const worker = createWorker();
    try {
      const value = readReplies(worker);
      await postText(worker, text);
      return await value;
    } finally {
      worker.terminate();
    }
  };
}

function readReplies(worker: Worker): Promise<unknown> {
  return new Promise((resolve, reject) => {
    let value: unknown;
    const parts = new Map<string, unknown[]>();
    worker.onerror = ({ message }) => reject(new Error(message));
    worker.onmessage = ({ data: reply }: MessageEvent<JsonReply>) => {
      if (reply.kind === "fault") return reject(new SyntaxError(reply.message));
      if (reply.kind === "value") {
        value = reply.value;
        for (const member of reply.large) parts.set(member, []);
      } else if (reply.kind === "part") {
        parts.get(reply.member)?.push(...reply.part);
        worker.postMessage(true);
      } else {
        resolve(join(value, parts));
      }
    };
  });
}

function join(value: unknown, parts: ReadonlyMap<string, unknown[]>): unknown {
  if (!isPlainRecord(value) || parts.size === 0) return value;
  const members = Object.entries(value).map(([member, content]) => {
    const items = parts.get(member);
    if (!items) return [member, content];
    return [member, Array.isArray(content) ? items : Object.fromEntries(items as [string, unknown][])];
  });
  return Object.fromEntries(members);
}

/** The pieces of what `JSON.stringify` gives for an object; its lists come item by item. */
function* jsonPieces(value: unknown, levels = 2): Iterable<string> {
  if (levels === 0 || typeof value !== "object" || value === null) {
    yield JSON.stringify(value) ?? "null";
    return;
  }
  const isList = Array.isArray(value);
  let separator = isList ? "[" : "{";
  for (const [name, member] of Object.entries(value)) {
    if (!isList && member === undefined) continue;
    yield isList ? separator : `${separator}${JSON.stringify(name)}:`;
    yield* jsonPieces(member, levels - 1);
    separator = ",";
  }
  yield separator === "," ? "" : separator;
  yield isList ? "]" : "}";
}

/** Does what `JSON.stringify` does. Each piece is shown to the callback first, which may refuse to go on. */
export function stringifyLarge(value: object, check: (piece: string) => void): Promise<LongText> {
  return joinInSlices(jsonPieces(value), check);
}
