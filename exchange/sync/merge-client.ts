/** The page's side of a merge. Its worker ends when nobody has needed it for a while, and gives its memory back. */
import { CodedError } from "../../shared/errors";
import type { MediaRecord } from "../../ui/collection/rules/record";
import { forEachInSlices, textParts } from "../../ui/shell/base/slices";
import type { MergedCollection, MergePreview, MergeRequest, MergeSource } from "./merge-engine";

export type MergeWorkerRequest =
  /** A part of the text that the next file or backup has. */
  { kind: "text"; text: string } | ({ id: number } & MergeQuestion);

type MergeQuestion =
  | { kind: "missing"; digests: string[] }
  | { kind: "file"; sha256: string; scope: string }
  | { kind: "backup" }
  | { kind: "preview" | "merge"; merge: MergeRequest };

export type MergeReply = { id: number } & (
  | { kind: "records"; part: MediaRecord[] }
  | { kind: "result"; value: unknown }
  | { kind: "fault"; message: string; code: string | undefined }
);

export interface MergeClient {
  /** Reads the files that the worker doesn't know yet. */
  takeFiles(
    files: readonly MergeSource[],
    scope: string,
    read: (name: string) => Promise<string>,
  ): Promise<void>;
  /** Gives the digest of the text. */
  takeBackup(text: string): Promise<string>;
  preview(request: MergeRequest): Promise<MergePreview>;
  merge(request: MergeRequest): Promise<MergedCollection>;
}

interface Waiting {
  records: MediaRecord[];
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
    if (reply.kind === "records") {
      question.records.push(...reply.part);
      return;
    }
    waiting.delete(reply.id);
    if (waiting.size === 0) idle = setTimeout(() => end(new Error("aborted")), IDLE_MS);
    if (reply.kind === "result") question.resolve(reply.value);
    else question.reject(reply.code ? new CodedError(reply.code, reply.message) : new Error(reply.message));
  }

  function ask<Answer>(question: MergeQuestion, records: MediaRecord[] = []): Promise<Answer> {
    number += 1;
    const id = number;
    return new Promise<Answer>((resolve, reject) => {
      waiting.set(id, { records, resolve: resolve as (value: unknown) => void, reject });
      start().postMessage({ id, ...question } satisfies MergeWorkerRequest);
    });
  }

  async function send(text: string): Promise<void> {
    await forEachInSlices(textParts(text), (part) =>
      start().postMessage({ kind: "text", text: part } satisfies MergeWorkerRequest),
    );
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
        await send(text);
        taking = ask({ kind: "file", sha256, scope });
        taking.catch(() => {});
      }
      await taking;
    },
    async takeBackup(text) {
      await send(text);
      return ask({ kind: "backup" });
    },
    preview: (merge) => ask({ kind: "preview", merge }),
    async merge(merge) {
      const changed: MediaRecord[] = [];
      return { ...(await ask<MergedCollection>({ kind: "merge", merge }, changed)), changed };
    },
  };
}
