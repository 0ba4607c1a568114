/** Plays the services that the program asks outside. Without it the program of a test has no network. */
import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { gzipSync } from "node:zlib";
import { DISCOGS } from "../shared/service-addresses";

interface OutsideServices extends AsyncDisposable {
  /** Hosts and paths that were asked for, in their order. */
  readonly asked: string[];
}

/** Answers by host and path: pictures as bytes, all else as JSON. A function answers as it likes. */
export async function startServices(
  answers: Record<string, object | ((response: ServerResponse) => void)>,
): Promise<OutsideServices> {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    const address = request.url?.slice(1) ?? "";
    asked.push(address);
    const answer = answers[address.split("?")[0] ?? ""];
    if (typeof answer === "function") return answer(response);
    const refusal = refusalOf(new URL(`https://${address}`), request);
    send(response, refusal ?? (answer ? 200 : 404), refusal ? {} : (answer ?? {}), request.headers);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  process.env.KLANGFACH_SERVICES = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    asked,
    async [Symbol.asyncDispose]() {
      delete process.env.KLANGFACH_SERVICES;
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

/** Texts come packed, to whoever can unpack them. */
function send(response: ServerResponse, status: number, answer: object, headers: IncomingHttpHeaders): void {
  if (answer instanceof Uint8Array) return void response.writeHead(status).end(answer);
  const text = JSON.stringify(answer);
  const isPacked = headers["accept-encoding"]?.includes("gzip");
  response.writeHead(status, {
    "Content-Type": "application/json",
    ...(isPacked && { "Content-Encoding": "gzip" }),
  });
  response.end(isPacked ? gzipSync(text) : text);
}

const CATALOGUES = /(?:^|\.)(?:musicbrainz|coverartarchive|wikipedia|wikidata|wikimedia|openlibrary)\.org$/;

/** The services' own rules: the status for whoever breaks one. */
function refusalOf({ host, pathname, searchParams }: URL, { headers }: IncomingMessage): number | undefined {
  const { authorization, "user-agent": agent = "" } = headers;
  // Programs say whom one may write to.
  if (CATALOGUES.test(host) && !/^Mozilla\/|https?:|@/.test(agent)) return 403;
  if (host === new URL(DISCOGS.api).host) {
    if (!/^\w+\/[\d.]+/.test(agent)) return 403;
    if (pathname === "/database/search" && !authorization) return 401;
  }
  const query = host === "musicbrainz.org" && searchParams.get("query");
  return query && !isOrderly(query) ? 400 : undefined;
}

/** MusicBrainz's own language: a field and its words. Every other sign has a meaning there unless a stroke precedes it. */
function isOrderly(query: string): boolean {
  const words = query.replace(/\\./g, "").replace(/\b\w+:\(([^()]*)\)/g, "$1");
  return /^barcode:\d+$/.test(words) || !/[!(){}[\]^"~*?:\\/]/.test(words);
}
