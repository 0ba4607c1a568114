/**
 * The DevTools protocol over the two pipes of a Chromium that was started for it. Only who holds the pipes can
 * speak to the browser, and it ends when they close.
 */
import { EventEmitter } from "node:events";
import type { Readable, Writable } from "node:stream";
import type { CDPSession } from "playwright-core";

/** One page, or the browser itself. Typed as Playwright types it. */
export interface DevToolsSession {
  send: CDPSession["send"];
  on: CDPSession["on"];
  /** The session of a target that this one was attached to. */
  child(sessionId: string): DevToolsSession;
}

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

interface Question {
  sessionId: string;
  method: string;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

export function connectDevTools(output: Writable, input: Readable): DevToolsSession {
  const questions = new Map<number, Question>();
  const sessions = new Map<string, EventEmitter>();
  let last = 0;
  let ended = false;

  function session(id: string): DevToolsSession {
    const events = sessions.get(id) ?? new EventEmitter();
    sessions.set(id, events);
    const send = (method: string, params: unknown = {}) =>
      new Promise((resolve, reject) => {
        if (ended) {
          reject(new Error(`${method}: Chromium has ended`));
          return;
        }
        last += 1;
        questions.set(last, { sessionId: id, method, resolve, reject });
        output.write(`${JSON.stringify({ id: last, sessionId: id || undefined, method, params })}\0`);
      });
    return {
      send: send as CDPSession["send"],
      on: events.on.bind(events) as unknown as CDPSession["on"],
      child: session,
    };
  }

  function receive(text: string): void {
    const { id, sessionId = "", method, params, result, error } = JSON.parse(text) as Message;
    if (method) {
      sessions.get(sessionId)?.emit(method, params);
      if (method === "Target.detachedFromTarget") forget((params as { sessionId: string }).sessionId);
      return;
    }
    const question = questions.get(id ?? 0);
    questions.delete(id ?? 0);
    if (error) question?.reject(new Error(`${question.method}: ${error.message}`));
    else question?.resolve(result);
  }

  /** Nobody answers for a page that has gone. */
  function forget(sessionId: string): void {
    sessions.delete(sessionId);
    for (const [id, question] of questions) {
      if (question.sessionId !== sessionId) continue;
      questions.delete(id);
      question.reject(new Error(`${question.method}: The page has gone`));
    }
  }

  let parts: Buffer[] = [];
  input.on("data", (data: Buffer) => {
    let start = 0;
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      parts.push(data.subarray(start, end));
      const text = Buffer.concat(parts).toString("utf8");
      parts = [];
      start = end + 1;
      receive(text);
    }
    if (start < data.length) parts.push(data.subarray(start));
  });
  output.on("error", () => {});
  input.on("error", () => {});
  input.on("close", () => {
    ended = true;
    for (const { method, reject } of questions.values()) reject(new Error(`${method}: Chromium has ended`));
    questions.clear();
  });
  return session("");
}
