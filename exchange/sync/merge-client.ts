/** The page's side of a merge. Its worker ends when nobody has needed it for a while, and gives its memory back. */

import { UnsoundMediumError } from "../../documents/medium-line";
import { derived } from "../../records/derived";
import type { MediaRecord } from "../../records/record";
import { ABORTED, CodedError } from "../../shared/errors";
import { fromParts, type LongText, textParts } from "../../shared/long-text";
import { forEachInSlices } from "../../shared/slices";
import type { PageStore } from "../../ui/shell/store/page-store";
import { SharedFileError } from "./contract";
import type { MergedCollection, MergePreview, MergeRequest, MergeSource } from "./merge-engine";

/** A part of a text goes ahead of the question that it belongs to. */
export type MergeWorkerRequest = { id: number } & (MergeQuestion | { kind: "text"; text: string });

type MergeQuestion =
  | { kind: "missing"; digests: string[] }
  | { kind: "file"; scope: string; sha256?: string }
  | { kind: "backup" }
  | { kind: "preview" | "merge"; merge: MergeRequest };

export type MergeReply = { id: number } & (
  | { kind: "records"; part: MediaRecord[] }
  | { kind: "text"; part: string }
  | { kind: "result"; value: unknown }
  | {
      kind: "fault";
      message: string;
      code: string | undefined;
      medium: string | undefined;
      isSyntax: boolean;
    }
);

export interface MergeClient {
  /** Reads the files that the worker doesn't know yet. */
  takeFiles(
    files: readonly MergeSource[],
    scope: string,
    read: (name: string) => Promise<LongText>,
  ): Promise<void>;
  /** Both give the digest of the text, by which a merge names it. */
  takeFile(text: LongText, scope: string): Promise<string>;
  takeBackup(text: LongText): Promise<string>;
  preview(request: MergeRequest): Promise<MergePreview>;
  merge(request: MergeRequest): Promise<MergedCollection>;
}

/** What comes ahead of an answer. */
interface Parts {
  records: MediaRecord[];
  texts: string[];
}

interface Waiting extends Parts {
  resolve(value: unknown): void;
  reject(error: unknown): void;
}

const IDLE_MS = 15 * 60_000;

export function createMergeClient(createWorker = () => new Worker("mergeWorker.js")): MergeClient {
  let worker: Worker | undefined;
  let idle: ReturnType<typeof setTimeout> | undefined;
  let number = 0;
  const waiting = new Map<number, Waiting>();

  function end(error: Error): void {
    worker?.terminate();
    worker = undefined;
    for (const { reject } of waiting.values()) reject(error);
    waiting.clear();
  }

  function start(): Worker {
    clearTimeout(idle);
    if (worker) return worker;
    worker = createWorker();
    worker.onerror = ({ message }) => end(new Error(message));
    worker.onmessage = ({ data }: MessageEvent<MergeReply>) => take(data);
    return worker;
  }

  function take(reply: MergeReply): void {
    const question = waiting.get(reply.id);
    if (!question) return;
    if (reply.kind === "records") return void question.records.push(...reply.part);
    if (reply.kind === "text") return void question.texts.push(reply.part);
    waiting.delete(reply.id);
    if (waiting.size === 0) idle = setTimeout(() => end(new Error(ABORTED)), IDLE_MS);
    if (reply.kind === "result") question.resolve(reply.value);
    else question.reject(errorOf(reply));
  }

  /** The text of a file goes ahead in parts, so that the page draws and answers in between. */
  async function ask<Answer>(
    question: MergeQuestion,
    text: LongText = "",
    parts: Parts = { records: [], texts: [] },
  ): Promise<Answer> {
    number += 1;
    const id = number;
    // From now on, so that the worker doesn't end between two parts; another one would know only the rest.
    const answer = new Promise<Answer>((resolve, reject) => {
      waiting.set(id, { ...parts, resolve: resolve as (value: unknown) => void, reject });
    });
    answer.catch(() => {});
    const post = (request: MergeWorkerRequest) => {
      if (waiting.has(id)) start().postMessage(request);
    };
    await forEachInSlices(textParts(text), (part) => post({ id, kind: "text", text: part }));
    post({ id, ...question });
    return answer;
  }

  return {
    async takeFiles(files, scope, read) {
      const missing = new Set(
        await ask<string[]>({ kind: "missing", digests: files.map(({ sha256 }) => sha256) }),
      );
      let taking: Promise<unknown> = Promise.resolve();
      for (const { name, sha256 } of files) {
        if (!missing.delete(sha256)) continue;
        // One is read while the worker looks at the one before.
        const text = await read(name);
        await taking;
        taking = ask({ kind: "file", sha256, scope }, text).catch((error) => {
          // The end of the worker tells nothing of the file.
          throw worker ? new SharedFileError(name, error) : error;
        });
        taking.catch(() => {});
      }
      await taking;
    },
    takeFile: (text, scope) => ask({ kind: "file", scope }, text),
    takeBackup: (text) => ask({ kind: "backup" }, text),
    preview: (merge) => ask({ kind: "preview", merge }),
    async merge(merge) {
      const parts: Parts = { records: [], texts: [] };
      const merged = await ask<Omit<MergedCollection, "changed" | "file">>(
        { kind: "merge", merge },
        "",
        parts,
      );
      return { ...merged, changed: parts.records, file: fromParts(parts.texts) };
    },
  };
}

/** One worker for the whole interface, since most that it knows serves every merge. */
export const mergeClientOf: (store: PageStore) => MergeClient = derived((_store: PageStore) =>
  createMergeClient(),
);

function errorOf({ message, code, medium, isSyntax }: Extract<MergeReply, { kind: "fault" }>): Error {
  if (medium !== undefined) return new UnsoundMediumError(medium, message);
  if (code) return new CodedError(code, message);
  return isSyntax ? new SyntaxError(message) : new Error(message);
}

/** The collection after a merge. Unchanged media stay the same objects in their places. */
export function changeItems(
  items: readonly MediaRecord[],
  { changed, deleted }: MergedCollection,
): readonly MediaRecord[] {
  const news = new Map(changed.map((medium) => [medium.id, medium]));
  const gone = new Set(deleted);
  const result = items.flatMap((medium) => {
    const change = news.get(medium.id);
    news.delete(medium.id);
    return gone.has(medium.id) ? [] : [change ?? medium];
  });
  return [...result, ...news.values()];
}
