import { fetchOutside } from "../../host/http/fetch-outside";
import { MAX_ZIP_BYTES } from "../zip-entries";
import { CATALOG_URL1200, checkedDownloadURL1501, PROGRAM_URL1501 } from "./addresses";

const MOST_REDIRECTS = 4;
const IDLE_MS = 45_000;

interface DownloadOptions {
  readonly url?: string;
  readonly redirects?: number;
  readonly max?: number;
  /** The address first asked for: a redirect may only lead back to it. */
  readonly expected?: string;
  /** How much has come so far. */
  readonly onBytes?: (received: number) => void;
  readonly idleMs?: number;
  /** For what has to come at once, however a server goes on sending. */
  readonly longestMs?: number;
}

export type Download = (options: DownloadOptions) => Promise<Buffer<ArrayBuffer>>;

/** Fetches a whole file into memory, and never more than it may be long. */
export async function download({
  url = PROGRAM_URL1501,
  redirects = 0,
  max = MAX_ZIP_BYTES,
  expected = url,
  onBytes,
  idleMs = IDLE_MS,
  longestMs,
}: DownloadOptions = {}): Promise<Buffer<ArrayBuffer>> {
  const address = checkedDownloadURL1501(url, expected);
  const idle = new AbortController();
  const giveUp = () => idle.abort(new Error("Updatesuche dauerte zu lange"));
  const timer = setTimeout(giveUp, idleMs);
  const end = longestMs === undefined ? undefined : setTimeout(giveUp, longestMs);
  try {
    const response = await reach(address, {
      headers: {
        Accept: url === CATALOG_URL1200 ? "application/json" : "application/zip",
        "Cache-Control": "no-cache, no-store, max-age=0",
        Pragma: "no-cache",
      },
      redirect: "manual",
      signal: idle.signal,
    });
    const { status } = response;
    if (status === 200) return await readWhole(response, { max, onBytes, onPart: () => timer.refresh() });
    await response.body?.cancel();
    if (status < 300 || status > 399) throw new Error(`Updateserver antwortet mit HTTP ${status}`);
    const location = response.headers.get("Location");
    if (redirects >= MOST_REDIRECTS || !location) throw new Error("Ungültige Weiterleitung");
    const next = URL.canParse(location, address.href) ? new URL(location, address).href : location;
    return await download({ url: next, redirects: redirects + 1, max, expected, onBytes, idleMs, longestMs });
  } catch (error) {
    if (idle.signal.aborted) throw idle.signal.reason;
    throw error;
  } finally {
    clearTimeout(timer);
    clearTimeout(end);
  }
}

/** What the system says of a failed connection tells nobody what to do. */
async function reach(address: URL, options: RequestInit): Promise<Response> {
  try {
    return await fetchOutside(address.href, options);
  } catch (error) {
    throw new Error("Updateserver nicht erreichbar. Bitte die Internetverbindung prüfen.", { cause: error });
  }
}

interface ReadOptions {
  readonly max: number;
  readonly onBytes: ((received: number) => void) | undefined;
  readonly onPart: () => void;
}

/** Hundreds of megabytes go straight to their place: joining them at the end would hold up the music. */
async function readWhole(response: Response, { max, onBytes, onPart }: ReadOptions) {
  const promised = Number(response.headers.get("Content-Length"));
  const tooLarge = () => new Error("Update zu groß");
  const reader = response.body?.getReader();
  try {
    if (promised > max) throw tooLarge();
    let bytes = Buffer.from(new ArrayBuffer(promised > 0 ? promised : 64 * 1024));
    let length = 0;
    for (;;) {
      const part = await readPart(reader);
      if (!part) break;
      onPart();
      if (length + part.length > max) throw tooLarge();
      if (length + part.length > bytes.length) {
        const longer = Buffer.from(new ArrayBuffer(Math.min(max, (length + part.length) * 2)));
        bytes.copy(longer, 0, 0, length);
        bytes = longer;
      }
      bytes.set(part, length);
      length += part.length;
      onBytes?.(length);
    }
    return bytes.subarray(0, length);
  } finally {
    await reader?.cancel().catch(() => undefined);
  }
}

async function readPart(
  reader: ReadableStreamDefaultReader<Uint8Array> | undefined,
): Promise<Uint8Array | undefined> {
  try {
    return (await reader?.read())?.value;
  } catch (error) {
    throw new Error("Unvollständiger Updatedownload", { cause: error });
  }
}
