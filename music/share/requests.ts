/** Every exchange with the service goes through here: only known hosts are asked, wherever a redirect leads. */
import { setTimeout as pause } from "node:timers/promises";
import { type Fetcher, readBody } from "../../host/http/read-body";
import { ONEDRIVE } from "../../shared/service-addresses";
import { createCookieJar } from "./cookies";
import { preservedError, sourceError3000 } from "./errors";

export interface ExchangeOptions {
  readonly method?: "GET" | "POST";
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string;
  /** What is asked for: a link that is gone has another reason than a folder. */
  readonly phase?: "link" | "folder";
}

export interface Exchange {
  readonly response: Response;
  /** Where the last redirect led. */
  readonly address: URL;
}

export interface ShareRequests {
  /** One request with its redirects. */
  fetchAllowed(address: string | URL, options: ExchangeOptions, signal: AbortSignal): Promise<Exchange>;
  /** The same with up to three attempts; what is read of the answer belongs to each. */
  request<Value>(
    address: string | URL,
    options: ExchangeOptions,
    signal: AbortSignal,
    read: (exchange: Exchange) => Promise<Value> | Value,
  ): Promise<Value>;
  /** The same for a text, within a time of its own; whoever asked says what an unreadable one means. */
  requestText(address: string | URL, options: ExchangeOptions, signal: AbortSignal): Promise<string>;
  /** A request that changes something, and whose answer is judged by its status: no redirect is followed. */
  send(address: string | URL, options: ExchangeOptions, signal: AbortSignal): Promise<Response>;
}

export const JSON_ANSWER = { Accept: "application/json;odata=nometadata" } as const;
/** The browser that the program runs on. One that has grown old is told to be updated. */
const [BROWSER_VERSION] = ((process.versions as { chrome?: string }).chrome ?? "150").split(".");
/** The service sends no one but a browser on to the folder. */
const BROWSER_AGENT = `Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${BROWSER_VERSION}.0.0.0 Safari/537.36`;
const MOST_ANSWERS = 12;
const REDIRECTS: readonly number[] = [301, 302, 303, 307, 308];
const REPEATING_REDIRECTS: readonly number[] = [307, 308];
const PAUSES_MS = [500, 1000];
/** For all attempts together. */
const REQUEST_MS = 30_000;
const LARGEST_ANSWER = 64 * 1024 * 1024;

/** An address that may be asked; fails for any other. */
export function approvedUrl(address: string | URL, base?: URL): URL {
  if (!URL.canParse(String(address), base?.href)) throw sourceError3000("onedrive_link_invalid");
  const url = new URL(address, base);
  const { hostname } = url;
  if ((ONEDRIVE.signIn as readonly string[]).includes(hostname)) {
    throw sourceError3000("onedrive_auth_required");
  }
  const isKnown = isLinkHost(hostname) || hostname.endsWith(`.${ONEDRIVE.files}`);
  if (!isKnown || !isPlainAddress(url)) throw sourceError3000("onedrive_link_invalid");
  return url;
}

/** The hosts that a link to a shared folder may name. */
export function isLinkHost(hostname: string): boolean {
  return (
    hostname === ONEDRIVE.shortLinks ||
    hostname === ONEDRIVE.web ||
    hostname.endsWith(`.${ONEDRIVE.sharePoint}`)
  );
}

export function isPlainAddress({ password, port, protocol, username }: URL): boolean {
  return protocol === "https:" && username === "" && password === "" && port === "";
}

export function statusError(status: number, phase: ExchangeOptions["phase"]) {
  switch (status) {
    case 401:
      return sourceError3000("onedrive_auth_required");
    case 403:
      return sourceError3000("onedrive_access");
    case 404:
    case 410:
      return sourceError3000(phase === "link" ? "onedrive_link_expired" : "onedrive_folder_missing");
    case 429:
    case 503:
      return sourceError3000("onedrive_busy");
    default:
      return sourceError3000();
  }
}

export function discard({ body }: Response): void {
  body?.cancel().catch(() => undefined);
}

export async function readText({ response }: Exchange): Promise<string> {
  return (await readBody(response, { mostBytes: LARGEST_ANSWER, tooLarge: sourceError3000 })).toString();
}

export function createShareRequests(fetcher: Fetcher): ShareRequests {
  const cookies = createCookieJar();

  async function send(
    address: string | URL,
    { body, headers, method = "GET" }: ExchangeOptions,
    signal: AbortSignal,
  ): Promise<Response> {
    const url = approvedUrl(address);
    const cookie = cookies.headerFor(url);
    const response = await fetcher(url.href, {
      method,
      // A packed answer would have another length than the file.
      headers: {
        "User-Agent": BROWSER_AGENT,
        "Accept-Encoding": "identity",
        ...headers,
        ...(cookie && { cookie }),
      },
      ...(body !== undefined && { body }),
      redirect: "manual",
      signal,
    });
    cookies.take(url, response.headers);
    return response;
  }

  async function fetchAllowed(
    start: string | URL,
    options: ExchangeOptions,
    signal: AbortSignal,
  ): Promise<Exchange> {
    let address = approvedUrl(start);
    let current = options;
    for (let answers = 0; answers < MOST_ANSWERS; answers++) {
      const response = await send(address, current, signal);
      const { ok, status } = response;
      if (ok) return { response, address };
      discard(response);
      if (!REDIRECTS.includes(status)) throw statusError(status, options.phase);
      const target = response.headers.get("Location");
      if (!target) throw sourceError3000();
      address = approvedUrl(target, address);
      if (!REPEATING_REDIRECTS.includes(status)) {
        const { body: _body, method: _method, ...rest } = current;
        current = rest;
      }
    }
    throw sourceError3000();
  }

  async function request<Value>(
    address: string | URL,
    options: ExchangeOptions,
    signal: AbortSignal,
    read: (exchange: Exchange) => Promise<Value> | Value,
  ): Promise<Value> {
    for (const wait of [...PAUSES_MS, undefined]) {
      try {
        return await read(await fetchAllowed(address, options, signal));
      } catch (error) {
        if (signal.aborted) throw abortError(signal);
        const failure = preservedError(error);
        const mayPass = ["onedrive_unavailable", "onedrive_busy"].includes(failure.code);
        if (wait === undefined || !mayPass) throw failure;
      }
      await pause(wait, undefined, { signal }).catch(() => {
        throw abortError(signal);
      });
    }
    throw sourceError3000();
  }

  /**
   * The platform keeps the signals of each request, and those that were joined, until the garbage collector comes. Then
   * it lets go of thousands at once, while the host stands still: so there is one, and it fires at the end.
   */
  async function requestText(
    address: string | URL,
    options: ExchangeOptions,
    signal: AbortSignal,
  ): Promise<string> {
    const reading = new AbortController();
    const end = () => reading.abort(signal.reason);
    const late = () => reading.abort(new DOMException("The time is over", "TimeoutError"));
    if (signal.aborted) end();
    signal.addEventListener("abort", end);
    const timer = setTimeout(late, REQUEST_MS).unref();
    try {
      return await request(address, options, reading.signal, readText);
    } finally {
      clearTimeout(timer);
      signal.removeEventListener("abort", end);
      reading.abort();
    }
  }

  return { fetchAllowed, request, requestText, send };
}

/** Time that ran out means that the service didn't answer; all else was somebody's wish. */
export function abortError({ reason }: AbortSignal) {
  const isLate = (reason as { name?: unknown } | undefined)?.name === "TimeoutError";
  return sourceError3000(isLate ? "onedrive_unavailable" : "source_cancelled");
}

/** Parameters as forms write them, and a path as the service quotes it. */
export function withQuery(address: string, parameters: Readonly<Record<string, string>>): string {
  return `${address}?${new URLSearchParams(parameters)}`;
}

export function quoted(path: string): string {
  return `'${path.replaceAll("'", "''")}'`;
}
