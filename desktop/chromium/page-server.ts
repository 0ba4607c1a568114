/**
 * The loopback server behind the pages' addresses. Its port is open to every program and every web page on this
 * computer, so it answers only requests that carry the token of a session, under a name of ours and from a page
 * of ours.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import { toProgramAddress } from "./addresses";

export const TOKEN_COOKIE = "desktop";

/** Begins the addresses of the page with which a window opens. */
export const EMPTY_PAGE = "http://klangfach.localhost/.desktop/window";
const EMPTY_HTML =
  '<!doctype html><meta name="color-scheme" content="light dark"><title>Klangfach</title><link rel="icon" href="data:,">';

export type AnswerRequest = (request: Request) => Response | Promise<Response>;

export interface PageServer {
  readonly port: number;
  close(): void;
}

/** `answerOf` gives what answers the holder of a token. */
export async function startPageServer(
  answerOf: (token: string) => AnswerRequest | undefined,
): Promise<PageServer> {
  const server = createServer((incoming, outgoing) => {
    const answer = isOurs(incoming) ? answerOf(tokenOf(incoming)) : undefined;
    // The window has no token yet, and nobody learns anything here.
    if (addressOf(incoming).startsWith(EMPTY_PAGE))
      outgoing.setHeader("Content-Type", "text/html").end(EMPTY_HTML);
    else if (answer) void respond(incoming, outgoing, answer);
    else outgoing.writeHead(403).end();
  });
  await new Promise<void>((resolve, reject) => {
    server.on("error", reject);
    server.listen(0, "127.0.0.1", resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}

function isOurs({ headers: { host = "", origin } }: IncomingMessage): boolean {
  return /^[a-z.]+\.localhost$/.test(host) && (origin === undefined || origin === `http://${host}`);
}

const addressOf = ({ headers, url = "/" }: IncomingMessage) => `http://${headers.host}${url}`;

function tokenOf({ headers: { cookie = "" } }: IncomingMessage): string {
  const start = `${TOKEN_COOKIE}=`;
  return (
    cookie
      .split("; ")
      .find((part) => part.startsWith(start))
      ?.slice(start.length) ?? ""
  );
}

async function respond(
  incoming: IncomingMessage,
  outgoing: ServerResponse,
  answer: AnswerRequest,
): Promise<void> {
  const abort = new AbortController();
  outgoing.on("close", () => abort.abort());
  try {
    const response = await answer(toRequest(incoming, abort.signal));
    outgoing.writeHead(response.status, Object.fromEntries(response.headers));
    if (response.body) await pipeline(Readable.fromWeb(response.body as ReadableStream), outgoing);
    else outgoing.end();
  } catch {
    // The page left, or the answer broke off: a cut connection tells the page, a tidy end would hide it.
    outgoing.destroy();
  }
}

function toRequest(incoming: IncomingMessage, signal: AbortSignal): Request {
  const { method = "GET" } = incoming;
  const headers = new Headers();
  for (const [name, value] of Object.entries(incoming.headers)) {
    if (name !== "cookie") headers.set(name, String(value));
  }
  const hasBody = method !== "GET" && method !== "HEAD";
  return new Request(toProgramAddress(addressOf(incoming)), {
    method,
    headers,
    signal,
    ...(hasBody && { body: Readable.toWeb(incoming) as RequestInit["body"], duplex: "half" }),
  });
}
