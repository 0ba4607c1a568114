/** The page's side of the bridge: the host's operations, its events, and one request with its answer. */
import {
  type AppInfo,
  type BridgeAnswer,
  type BridgeEvents,
  HOST_EVENT,
  HOST_TEXT,
  type HostEvent,
  type KFNative,
  PAGE_TEXT,
  REQUEST_CHANNELS,
  type RequestChannelName,
} from "../../../shared/bridge";
import {
  createLongTexts,
  isLong,
  joinText,
  type LongText,
  packLongTexts,
  sendAhead,
  type TextAhead,
} from "../../../shared/long-text";
import { forEachInSlices } from "../../../shared/slices";

type BridgeWindowEvents = { [Name in keyof BridgeEvents]: CustomEvent<BridgeEvents[Name]> };

declare global {
  interface Window {
    /** Absent when the page runs outside the program. */
    KFNative?: Partial<KFNative>;
  }
  /** Makes `window.addEventListener("kf-…")` know each event's detail. */
  interface WindowEventMap extends BridgeWindowEvents {
    [HOST_EVENT]: CustomEvent<string>;
    [HOST_TEXT]: CustomEvent<string>;
  }
}

/** Lets what the host tells arrive as the events that everybody here listens to. */
export function hearHost(): void {
  const texts = createLongTexts();
  window.addEventListener(HOST_TEXT, ({ detail: piece }) => texts.take(piece));
  window.addEventListener(HOST_EVENT, ({ detail: json }) => {
    const { name, detail } = texts.unpack(json) as HostEvent;
    window.dispatchEvent(new CustomEvent(name, { detail }));
  });
}

/** Has to end before the message is sent in which the names of the texts stand. */
export async function tellTexts(ahead: Iterable<TextAhead>): Promise<void> {
  for (const { pieces } of ahead) {
    await forEachInSlices(pieces, (detail) => {
      window.dispatchEvent(new CustomEvent(PAGE_TEXT, { detail }));
    });
  }
}

/** Gives what stands for the text in a call of the host: itself, or the name under which it went ahead in parts. */
export async function handOver(text: LongText): Promise<string> {
  if (!isLong(text)) return joinText(text);
  const ahead = sendAhead(text);
  await tellTexts([ahead]);
  return ahead.name;
}

const REQUEST_OPERATIONS = {
  music: "musicRequest1500",
  paths: "pathRequest1950",
  radio: "radioRequest1980",
  cover: "coverRequest1200",
  lan: "lanRequest1020",
  update: "updateRequest1020",
  cloud: "cloudRequest",
  discogs: "discogsRequest",
} as const satisfies Record<RequestChannelName, keyof KFNative>;

/** To look for long texts in all requests would take too long. */
const CHANNELS_WITH_TEXTS: readonly RequestChannelName[] = ["cloud", "lan"];

const appInfos = new WeakMap<object, AppInfo | undefined>();

/** What the host tells about the program, if there is a host that tells it. The page stands still until it is there, so it asks once. */
export function readAppInfo(): AppInfo | undefined {
  const { KFNative: native } = window;
  if (!native) return undefined;
  if (!appInfos.has(native)) {
    const text = native.appInfo?.();
    appInfos.set(native, text ? (JSON.parse(text) as AppInfo) : undefined);
  }
  return appInfos.get(native);
}

export function hasRequestChannel(channel: RequestChannelName): boolean {
  return typeof window.KFNative?.[REQUEST_OPERATIONS[channel]] === "function";
}

export type RequestFailure =
  | { reason: "unavailable" | "timeout" }
  | { reason: "aborted"; signal: AbortSignal }
  /** The call itself threw: nothing has reached the host. */
  | { reason: "call"; error: unknown }
  | { reason: "answer"; answer: Extract<BridgeAnswer, { success: false }> };

export interface BridgeRequest {
  channel: RequestChannelName;
  /** Unique; only the answer that carries it ends the wait. */
  id: string;
  /** Travels as JSON text. */
  fields: object;
  /** Milliseconds until the wait ends without an answer. */
  timeout: number;
  signal?: AbortSignal;
  /** The error that the caller gets. It is asked once, before the request fails. */
  toError(failure: RequestFailure): unknown;
}

/** Sends one request and waits for its answer. The first outcome counts; whatever comes later changes nothing. */
export function sendRequest(request: BridgeRequest): Promise<unknown> {
  const { channel, id, signal } = request;
  return new Promise((resolve, reject) => {
    const fail = (failure: RequestFailure) => reject(request.toError(failure));
    const operation = window.KFNative?.[REQUEST_OPERATIONS[channel]];
    if (typeof operation !== "function") return fail({ reason: "unavailable" });
    if (signal?.aborted) return fail({ reason: "aborted", signal });

    const waiting = new AbortController();
    const end = (failure?: RequestFailure) => {
      clearTimeout(timer);
      waiting.abort();
      if (failure) fail(failure);
    };
    const timer = setTimeout(() => end({ reason: "timeout" }), request.timeout);
    signal?.addEventListener("abort", () => end({ reason: "aborted", signal }), { signal: waiting.signal });
    window.addEventListener(
      REQUEST_CHANNELS[channel].answer,
      ({ detail: answer }) => {
        if (answer.requestId !== id) return;
        if (answer.success !== true) return end({ reason: "answer", answer });
        end();
        resolve(answer.result);
      },
      { signal: waiting.signal },
    );
    const call = (json: string) => {
      try {
        // Nobody waits for the answer any more when it took too long to get here.
        if (!waiting.signal.aborted) operation(id, json);
      } catch (error) {
        end({ reason: "call", error });
      }
    };
    if (!CHANNELS_WITH_TEXTS.includes(channel)) return call(JSON.stringify(request.fields));
    const { json, ahead } = packLongTexts(request.fields);
    if (ahead.length === 0) call(json);
    else void tellTexts(ahead).then(() => call(json));
  });
}
