/** Every transfer from Discogs: its pace, its limits, and what its failures are called. */
import { type Fetcher, readBody } from "../../host/http/read-body";
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import { DISCOGS, USER_AGENT } from "../../shared/service-addresses";

const MOST_ANSWER_BYTES = 8 * 1024 * 1024;
/**
 * Counts for the whole transfer, body included, because the timer is cleared only after readBody
 * has ended.
 */
const TRANSFER_TIME_MS = 30_000;
/** Discogs allows more calls a minute to those who say who they are. */
const PACE_MS = { known: 1100, unknown: 2600 };
const LONGEST_WAIT_SECONDS = 3600;
const UNTOLD_WAIT_SECONDS = 60;

interface DiscogsTransfer {
  /** Asks the programming interface, with the token unless it is empty. */
  api(path: string, token: string): Promise<Record<string, unknown>>;
  /** Loads a picture. The token never goes with it. */
  image(address: string): Promise<Buffer<ArrayBuffer>>;
  /** Ends running transfers and refuses new ones. */
  close(): void;
}

interface Get {
  address: string;
  headers: Record<string, string>;
  tooLarge: () => Error;
  /** The code of an answer that asks for a login. */
  refused: "invalid_token" | "auth_required";
}

export function createDiscogsTransfer(fetcher: Fetcher, now: () => number): DiscogsTransfer {
  const running = new Set<AbortController>();
  let isClosed = false;
  // The earliest time, by now(), at which api may ask again. Zero lets the first call through.
  // Each call and each 429 moves it.
  let nextCall = 0;

  async function get({ address, headers, tooLarge, refused }: Get): Promise<Buffer<ArrayBuffer>> {
    const transfer = new AbortController();
    const timer = setTimeout(() => transfer.abort(), TRANSFER_TIME_MS);
    running.add(transfer);
    try {
      // Whoever is sent to another place would take the token there.
      const response = await fetcher(address, {
        headers: { "User-Agent": USER_AGENT, ...headers },
        redirect: "error",
        signal: transfer.signal,
      });
      if (!response.ok) {
        await response.body?.cancel();
        throw statusFailure(response, refused);
      }
      return await readBody(response, { mostBytes: MOST_ANSWER_BYTES, tooLarge });
    } catch (error) {
      if (error instanceof CodedError) throw error;
      // An abort by close() counts as a timeout too. A refused redirect or a broken connection
      // leaves the signal alone and becomes "network".
      const code = transfer.signal.aborted ? "timeout" : "network";
      throw new CodedError(code, "Discogs konnte nicht erreicht werden.");
    } finally {
      clearTimeout(timer);
      running.delete(transfer);
    }
  }

  function statusFailure({ status, headers }: Response, refused: Get["refused"]): CodedError {
    if (status === 429) {
      // A missing header and "0" give 0, and a date gives NaN, so all three become 60. "1.5" stays
      // 1.5, "-5" is raised to 1, and "7200" is cut to 3600.
      const told = Number(headers.get("Retry-After")) || UNTOLD_WAIT_SECONDS;
      const retryAfterSeconds = Math.min(Math.max(told, 1), LONGEST_WAIT_SECONDS);
      // The later time wins, so a short Retry-After can't undercut the pause that api has already
      // set.
      nextCall = Math.max(nextCall, now() + retryAfterSeconds * 1000);
      return new CodedError("rate_limit", "Discogs begrenzt die Anfragen.", { retryAfterSeconds });
    }
    const codes: Readonly<Record<number, string>> = { 401: refused, 403: "forbidden", 404: "not_found" };
    return new CodedError(codes[status] ?? "network", "Discogs-Abfrage fehlgeschlagen.");
  }

  function assertOpen(): void {
    if (isClosed) throw new CodedError("closed", "Discogs-Zugriff beendet.");
  }

  return {
    async api(path, token) {
      assertOpen();
      // A path that is itself a full address, or starts with two slashes, replaces the base.
      // Comparing origins keeps the token from being sent there.
      const { origin, href } = new URL(path, DISCOGS.api);
      if (origin !== DISCOGS.api) throw new CodedError("bad_request", "Ungültige Discogs-Anfrage.");
      // A call that comes too early is refused, not delayed. With 1600 ms left the caller is told
      // 2 seconds, since rounding down would send it back too soon.
      const wait = nextCall - now();
      if (wait > 0) {
        throw new CodedError("rate_limit", "Discogs-Abfragen bitte langsamer wiederholen.", {
          retryAfterSeconds: Math.ceil(wait / 1000),
        });
      }
      // Set before the transfer and with no await since the check, so two callers can't both pass,
      // and a failed call uses up its turn as well.
      nextCall = now() + (token ? PACE_MS.known : PACE_MS.unknown);
      const bytes = await get({
        address: href,
        headers: { Accept: "application/json", ...(token && { Authorization: `Discogs token=${token}` }) },
        tooLarge: () => new CodedError("bad_response", "Antwort ist zu groß."),
        refused: token ? "invalid_token" : "auth_required",
      });
      return parseAnswer(bytes);
    },

    image(address) {
      assertOpen();
      // Pictures neither wait for nextCall nor move it, except that a 429 for one also holds up
      // the next api calls.
      return get({
        address,
        headers: { Accept: "image/jpeg,image/png,image/webp" },
        tooLarge: () => new CodedError("invalid_image", "Antwort ist zu groß."),
        refused: "auth_required",
      });
    },

    close() {
      // Only aborts here; each transfer takes itself out of the set when its own get ends.
      isClosed = true;
      for (const transfer of running) transfer.abort();
    },
  };
}

function parseAnswer(bytes: Uint8Array): Record<string, unknown> {
  try {
    // With fatal, bytes that aren't UTF-8 throw instead of turning into replacement characters
    // inside otherwise valid JSON.
    const answer: unknown = JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(bytes));
    // An array or a bare value is valid JSON, but falls through to the same failure as broken
    // text.
    if (isPlainRecord(answer)) return answer;
  } catch {
    // Told below, like any other answer of a wrong form.
  }
  throw new CodedError("bad_response", "Ungültige Discogs-Antwort.");
}
