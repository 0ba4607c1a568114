/** The lanes of requests: how many of a kind run at once, how many may wait, and how long each may take. */
import { AsyncLocalStorage } from "node:async_hooks";
import { randomUUID } from "node:crypto";
import { isRequestId } from "../shared/bridge";
import { CodedError } from "../shared/errors";
import type { MusicFields } from "./library";
import { dropOldest, sleepTurn } from "./values";

interface Lane {
  readonly mostRunning: number;
  readonly mostWaiting: number;
  running: number;
  readonly waiting: LaneRequest[];
}

interface LaneRequest {
  readonly id: string;
  readonly lane: Lane;
  readonly controller: AbortController;
  /** In milliseconds since 1970. */
  readonly expires: number;
  readonly timer: NodeJS.Timeout;
  lastYield: number;
  started: boolean;
  readonly work: () => Promise<unknown>;
  readonly succeed: (result: unknown) => void;
  readonly fail: (error: unknown) => void;
}

export interface MusicRequests {
  /** Does a request's work in its lane. */
  run<Result>(input: MusicFields, work: () => Promise<Result>): Promise<Result>;
  /** Ends a request at once, also one that is yet to come; tells whether it was there. */
  cancel(id: unknown, reason?: Error): { cancelled: boolean };
  close(): void;
  status(): Record<string, { active: number; queued: number }>;
}

type LaneLimits = Readonly<Record<string, readonly [running: number, waiting: number]>>;

const defaultLanes: LaneLimits = {
  control: [2, 24],
  query: [1, 3],
  ratings: [1, 24],
  album: [1, 3],
  playback: [2, 4],
  bulk: [1, 3],
};

const lanesOfActions: ReadonlyMap<unknown, string> = new Map([
  ["query", "query"],
  ["update", "ratings"],
  ["albumPlayback", "album"],
  ["playback", "playback"],
  ["overview", "bulk"],
  ["export", "bulk"],
  ["duplicateReport", "bulk"],
  ["updateMany", "bulk"],
]);

const secondsOfActions: ReadonlyMap<unknown, number> = new Map([
  ["selectRoot", 300],
  ["importIndex1990", 300],
  ["confirmScanFindings", 300],
  ["playback", 45],
  ["export", 120],
  ["duplicateReport", 120],
  ["updateMany", 120],
]);

const MOST_EARLY_CANCELS = 256;
const SLICE_MS = 5;

/** The request whose work runs, wherever in the library. */
const currentRequest = new AsyncLocalStorage<LaneRequest>();

function timeoutOf({ action, operation }: MusicFields): number {
  const opensDialog = action === "oneDriveListSync" && operation === "enable";
  return 1000 * (opensDialog ? 300 : (secondsOfActions.get(action) ?? 30));
}

function requestCancelled(): CodedError {
  return new CodedError("request_cancelled", "Music request cancelled");
}

function requestTimeout(): CodedError {
  return new CodedError("request_timeout", "Music request timed out");
}

export function libraryClosed(): CodedError {
  return new CodedError("closed", "Music library closed");
}

export function createMusicRequests1970(options: { lanes?: LaneLimits } = {}): MusicRequests {
  const lanes = new Map(
    Object.entries({ ...defaultLanes, ...options.lanes }).map(
      ([name, [mostRunning, mostWaiting]]): [string, Lane] => [
        name,
        { mostRunning, mostWaiting, running: 0, waiting: [] },
      ],
    ),
  );
  const requests = new Map<string, LaneRequest>();
  const earlyCancels = new Set<string>();
  let closed = false;

  function drain(lane: Lane): void {
    while (!closed && lane.running < lane.mostRunning) {
      const request = lane.waiting.shift();
      if (!request) return;
      lane.running++;
      request.started = true;
      setImmediate(() => start(request));
    }
  }

  async function start(request: LaneRequest): Promise<void> {
    await currentRequest.run(request, async () => {
      try {
        checkRequest1970();
        const result = await request.work();
        checkRequest1970();
        request.succeed(result);
      } catch (error) {
        request.fail(error);
      }
    });
    // Only now: a request that was answered early still did its work until here.
    request.lane.running--;
    forget(request);
  }

  function forget(request: LaneRequest): void {
    clearTimeout(request.timer);
    requests.delete(request.id);
    drain(request.lane);
  }

  function end(request: LaneRequest, reason: Error): void {
    request.controller.abort(reason);
    request.fail(request.controller.signal.reason);
    if (request.started) return;
    request.lane.waiting.splice(request.lane.waiting.indexOf(request), 1);
    forget(request);
  }

  return {
    async run<Result>(input: MusicFields, work: () => Promise<Result>) {
      if (closed) throw libraryClosed();
      const { action, requestId1970 } = input;
      const id = isRequestId(requestId1970) ? requestId1970 : `internal-${randomUUID()}`;
      if (requests.has(id)) throw new CodedError("duplicate_request", "Music request already running");
      if (earlyCancels.delete(id)) throw requestCancelled();
      const lane = lanes.get(lanesOfActions.get(action) ?? "control") as Lane;
      if (lane.running >= lane.mostRunning && lane.waiting.length >= lane.mostWaiting) {
        throw new CodedError("request_busy", "Music request queue is full; retry shortly");
      }
      return new Promise<Result>((succeed, fail) => {
        const milliseconds = timeoutOf(input);
        const request: LaneRequest = {
          id,
          lane,
          controller: new AbortController(),
          expires: Date.now() + milliseconds,
          timer: setTimeout(() => end(request, requestTimeout()), milliseconds).unref(),
          lastYield: performance.now(),
          started: false,
          work,
          succeed: succeed as (result: unknown) => void,
          fail,
        };
        requests.set(id, request);
        lane.waiting.push(request);
        drain(lane);
      });
    },

    cancel(id, reason = requestCancelled()) {
      if (!isRequestId(id)) return { cancelled: false };
      const request = requests.get(id);
      if (request) {
        end(request, reason);
        return { cancelled: true };
      }
      earlyCancels.add(id);
      dropOldest(earlyCancels, MOST_EARLY_CANCELS);
      return { cancelled: false };
    },

    close() {
      closed = true;
      for (const request of [...requests.values()]) end(request, libraryClosed());
      earlyCancels.clear();
    },

    status: () =>
      Object.fromEntries(
        [...lanes].map(([name, { running, waiting }]) => [name, { active: running, queued: waiting.length }]),
      ),
  };
}

/** Fails when the current request was cancelled or its time is up; outside a request it does nothing. */
export function checkRequest1970(): void {
  const request = currentRequest.getStore();
  if (!request) return;
  if (Date.now() >= request.expires) request.controller.abort(requestTimeout());
  request.controller.signal.throwIfAborted();
}

/**
 * For long loops: checks the request and gives other work a turn, inside a request no more often than every 5 ms
 * unless forced.
 */
export async function checkpoint1970(force = false): Promise<void> {
  checkRequest1970();
  const request = currentRequest.getStore();
  if (!force && request && performance.now() - request.lastYield < SLICE_MS) return;
  await sleepTurn();
  if (request) request.lastYield = performance.now();
  checkRequest1970();
}

/** The signal that ends the current request; nothing outside a request. */
export function requestSignal1970(): AbortSignal | undefined {
  return currentRequest.getStore()?.controller.signal;
}
