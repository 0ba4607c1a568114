/**
 * Brings the two radio stations to the page, which may load media only from the program's own address. Each stream has
 * an address that works once.
 */
import { randomBytes } from "node:crypto";
import { fetchOutside } from "../../host/http/fetch-outside";
import type { Fetcher } from "../../host/http/read-body";
import { waitWithin } from "../../shared/async";
import { APP_ORIGIN, type BridgeEvents, type EmitEvent } from "../../shared/bridge";
import { CodedError, errorCode } from "../../shared/errors";
import { objectOf } from "../../shared/json";
import { RADIO_STATIONS, type RadioStation, USER_AGENT } from "../../shared/service-addresses";

/**
 * A caller begins with request(): `prepare` or `play` opens a session and answers with its URL.
 * The page then fetches that URL, which leads to handle(), where the station is asked and its
 * music passed on. Later changes reach the page through `emit`, since request() has answered
 * before the station is asked.
 */
export interface RadioRelay {
  /** Answers at once, or throws an error with a code. */
  request(fields: unknown): unknown;
  /** Answers the page's request for a stream. */
  handle(request: Request): Promise<Response>;
  /** Ends every stream. */
  stop(code?: string): void;
}

export interface RadioRelayOptions {
  emit: EmitEvent;
  fetcher?: Fetcher;
  /** Milliseconds that a station may keep one waiting, at its start and later. */
  patience?: number;
}

/**
 * One permitted stream. It is open just as long as the map holds it under its token.
 */
interface Session {
  readonly id: RadioStation;
  readonly token: string;
  readonly abort: AbortController;
  readonly connectTimer: NodeJS.Timeout;
  /** The one stream request that it permits has come. */
  started: boolean;
  /** The station sends music. */
  reader?: ReadableStreamDefaultReader<Uint8Array>;
}

/**
 * Must fit the URL that openSession builds: 32 random bytes give the 64 hex digits. A new station
 * has to be added here too, or its requests end in a 403.
 */
const ROUTE = /^app:\/\/klangfach\/kf-radio1980\/(oldies|charts)\/([0-9a-f]{64})$/;
/**
 * Takes `audio/mpeg; charset=utf-8` but not `audio/mpegurl`, which names a playlist and no music.
 */
const MP3 = /^audio\/(mpeg|mp3)\s*(;|$)/i;

const failure = (code: string) => new CodedError(code, code);
/**
 * An error that isn't a CodedError goes to the page as radio_unavailable.
 */
const codeOf = (error: unknown) => (error instanceof CodedError && errorCode(error)) || "radio_unavailable";

export function createRadio1980(options: RadioRelayOptions): RadioRelay {
  const { emit, fetcher = fetchOutside, patience = 15_000 } = options;
  const sessions = new Map<string, Session>();
  // The session that counts as playing. After `play` it is the pending one as well, so both
  // variables may hold the same session.
  let active: Session | undefined;
  let pending: Session | undefined;

  const isOpen = (session: Session) => sessions.get(session.token) === session;

  function tell({ id, token }: Session, playing: boolean, errorCode = ""): void {
    const state = { station: id, token, playing, loading: false, errorCode };
    emit("kf-radio1980-state", state satisfies BridgeEvents["kf-radio1980-state"]);
  }

  function openSession(id: RadioStation): object {
    const token = randomBytes(32).toString("hex");
    // Runs from the permission on, so it also ends a session whose URL the page never fetches.
    const connectTimer = setTimeout(() => closeSession(session, "radio_timeout"), patience);
    // A station that nobody waits for doesn't keep the program from ending.
    connectTimer.unref();
    const session: Session = { id, token, abort: new AbortController(), connectTimer, started: false };
    sessions.set(token, session);
    pending = session;
    const url = `${APP_ORIGIN}/kf-radio1980/${id}/${token}`;
    return { station: id, token, url, playing: false, loading: true };
  }

  function closeSession(session: Session | undefined, code = ""): void {
    if (!session || !isOpen(session)) return;
    // Out of the map first: abort() and cancel() can set off failures in connect() and relay(),
    // which call closeSession again. Those calls then return at the guard, so the page hears of
    // one end, with the first code.
    sessions.delete(session.token);
    if (active === session) active = undefined;
    if (pending === session) pending = undefined;
    clearTimeout(session.connectTimer);
    session.abort.abort();
    session.reader?.cancel().catch(() => undefined);
    tell(session, false, code);
  }

  function stop(code = ""): void {
    for (const session of [...sessions.values()]) closeSession(session, code);
  }

  const actions: Readonly<Record<string, (id: RadioStation, token: string) => object>> = {
    prepare(id) {
      // After `play` the pending session is the active one and must go on while the next is
      // prepared. Only a prepared session that wasn't committed is ended.
      if (pending !== active) closeSession(pending);
      return openSession(id);
    },
    play(id) {
      stop();
      const answer = openSession(id);
      active = pending;
      return answer;
    },
    // Works only once the station has delivered, as handle() sets the reader then. The former
    // active session isn't ended here: it runs on until a `release`, a stop or the end of its
    // stream.
    commit(id, token) {
      const session = sessions.get(token);
      if (session?.id !== id || !session.reader) throw failure("radio_unavailable");
      active = session;
      if (pending === session) pending = undefined;
      return { station: id, playing: true };
    },
    release(id, token) {
      closeSession(sessions.get(token));
      return { station: id };
    },
    // Both can be true at once, when a station plays and a second session for it still waits for
    // its reader.
    status: (id) => ({
      station: id,
      playing: active?.id === id && active.reader !== undefined,
      loading: pending?.id === id && pending.reader === undefined,
    }),
    stop(id) {
      stop();
      return { station: id, playing: false, loading: false };
    },
  };

  /** Asks the station for its music. */
  async function connect(session: Session): Promise<ReadableStreamDefaultReader<Uint8Array>> {
    const response = await fetcher(RADIO_STATIONS[session.id].stream, {
      headers: { "User-Agent": USER_AGENT, Accept: "audio/mpeg,audio/*;q=0.8" },
      signal: session.abort.signal,
    });
    const isMusic = response.ok && MP3.test(response.headers.get("Content-Type") ?? "");
    // The session may have been closed while the station was answering, so it is checked again
    // after the wait.
    if (isOpen(session) && isMusic && response.body) return response.body.getReader();
    await response.body?.cancel();
    throw failure(isOpen(session) ? "radio_unavailable" : "radio_cancelled");
  }

  /** The music, read only as fast as the page plays it. */
  function relay(session: Session, reader: ReadableStreamDefaultReader<Uint8Array>): ReadableStream {
    const timeout = { milliseconds: patience, error: () => failure("radio_timeout") };
    return new ReadableStream<Uint8Array>({
      // Called when the page's side has room, and passes on one chunk each time. The patience
      // counts for a single read, so it limits a station's silence and not the length of the
      // music.
      async pull(stream) {
        try {
          const { done, value } = await waitWithin(() => reader.read(), { timeout });
          if (isOpen(session) && !done) return stream.enqueue(value);
          // Reached when the station ends and when the session was closed during the read. In the
          // second case closeSession does nothing, so radio_ended doesn't follow the real reason.
          closeSession(session, "radio_ended");
          stream.close();
        } catch (error) {
          closeSession(session, codeOf(error));
          stream.error(error);
        }
      },
      cancel: () => closeSession(session),
    });
  }

  return {
    stop,

    request(fields) {
      const { action, station, token } = objectOf(fields);
      const id = station || "oldies";
      if (!isStation(id)) throw failure("radio_station");
      // Object.hasOwn keeps inherited names such as `constructor` from passing as actions.
      if (typeof action !== "string" || !Object.hasOwn(actions, action)) throw failure("radio_request");
      // A missing token becomes the text `undefined`, which no session has.
      return actions[action]?.(id, String(token)) ?? {};
    },

    async handle({ method, signal, url }) {
      const [, station, token = ""] = ROUTE.exec(url) ?? [];
      const session = sessions.get(token);
      if (method !== "GET" || !session || session.id !== station || session.started) {
        return new Response("Unavailable", { status: 403 });
      }
      // Set before the first await, so a second request for the same URL gets the 403 even while
      // the first is still connecting.
      session.started = true;
      signal.addEventListener("abort", () => closeSession(session));
      try {
        const reader = await connect(session);
        // The reader must be there before the page is told, because a `commit` that follows at
        // once looks for it. From here on relay() watches the time instead of the connect timer.
        session.reader = reader;
        clearTimeout(session.connectTimer);
        tell(session, true);
        return new Response(relay(session, reader), {
          headers: {
            "Content-Type": "audio/mpeg",
            "Cache-Control": "no-store",
            "X-Content-Type-Options": "nosniff",
          },
        });
      } catch (error) {
        // If the session was closed before, by its timer for instance, this adds nothing and the
        // earlier code stands.
        closeSession(session, codeOf(error));
        return new Response("Radio unavailable", { status: 502 });
      }
    },
  };
}

function isStation(value: unknown): value is RadioStation {
  return typeof value === "string" && Object.hasOwn(RADIO_STATIONS, value);
}
