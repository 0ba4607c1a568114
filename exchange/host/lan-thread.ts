/**
 * The exchange with a phone for the host. What both hand over has tens of megabytes, and windows and music would wait
 * while the host checks and packs it, so a thread does that for as long as there is a session.
 */
import { Worker } from "node:worker_threads";
import { workerFile } from "../../host/processes/worker-file";
import type { EmitEvent } from "../../shared/bridge";
import { CodedError } from "../../shared/errors";
import { exchangeFailure } from "../../shared/exchange-failures";
import { isPlainRecord } from "../../shared/json";
import { createKfLan1020, type LanExchange } from "./lan-exchange";
import { hearPort, tellPort } from "./lan-port";

export interface LanQuestion {
  id: number;
  fields: unknown;
}

export type LanReply =
  | { id: number; result: unknown }
  | { id: number; fault: string; code: string | undefined }
  | { event: string; detail: unknown };

interface Waiting {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

interface LanThreadOptions {
  readonly emit: EmitEvent;
  /** Finds what the thread runs. */
  readonly program?: typeof workerFile;
}

export function createLanThread({ emit, program = workerFile }: LanThreadOptions): LanExchange {
  /** Answers while there is no session. */
  const idle = createKfLan1020({ emit });
  let thread: ReturnType<typeof start> | undefined;
  /** The last session ended with its thread, which the page can't know. */
  let isLost = false;

  function start() {
    const worker = new Worker(program("lan-worker"));
    // A session is no reason for the program to stay.
    worker.unref();
    const waiting = new Map<number, Waiting>();
    let questions = 0;

    function end(): void {
      if (thread?.end === end) thread = undefined;
      void worker.terminate();
      for (const { reject } of waiting.values())
        reject(exchangeFailure("session-over", "WLAN-Sitzung fehlt."));
      waiting.clear();
    }
    worker.on("error", () => {
      isLost = thread?.end === end;
      end();
    });
    hearPort(worker, (message) => {
      const reply = message as LanReply;
      if ("event" in reply) return emit(reply.event, reply.detail);
      const question = waiting.get(reply.id);
      waiting.delete(reply.id);
      if ("fault" in reply) question?.reject(failureOf(reply));
      else question?.resolve(reply.result);
    });

    return {
      end,
      ask(fields: unknown): Promise<unknown> {
        questions += 1;
        const id = questions;
        return new Promise((resolve, reject) => {
          waiting.set(id, { resolve, reject });
          void tellPort(worker, { id, fields } satisfies LanQuestion);
        });
      },
    };
  }

  function close(): void {
    thread?.end();
    isLost = false;
  }

  return {
    async request(fields) {
      const op = isPlainRecord(fields) ? fields.op : undefined;
      // Either ends the session before.
      if (op === "host" || op === "close") close();
      if (op === "host") thread = start();
      const answer = await (thread?.ask ?? idle.request)(fields);
      return isLost && op === "pending" ? { ...(answer as object), isOver: true } : answer;
    },
    close,
  };
}

function failureOf({ fault, code }: Extract<LanReply, { fault: string }>): Error {
  return code === undefined ? new Error(fault) : new CodedError(code, fault);
}
