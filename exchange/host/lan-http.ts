/** Reads and answers the requests of a phone: small JSON objects, and payloads up to a limit. */
import { constants } from "node:buffer";
import type { IncomingMessage, ServerResponse } from "node:http";
import { isPlainRecord } from "../../shared/json";

/** A refusal with its HTTP status. */
export class RequestFault extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

const TOO_LARGE = "Datenpaket ist zu groß.";

export async function readJsonBody(
  request: IncomingMessage,
  limit: number,
  members: readonly string[],
): Promise<Record<string, unknown>> {
  const { "content-type": type = "", "content-length": length } = request.headers;
  if (type.split(";")[0]?.trim().toLowerCase() !== "application/json")
    throw new Error("JSON-Daten erwartet.");
  const mostBytes = Math.min(limit, constants.MAX_STRING_LENGTH);
  if (length !== undefined && !(/^\d+$/.test(length) && Number(length) <= mostBytes))
    throw new Error(TOO_LARGE);
  const body = parse(await readText(request, mostBytes));
  if (!isPlainRecord(body)) throw new Error("JSON-Objekt erwartet.");
  if (!Object.keys(body).every((member) => members.includes(member))) {
    throw new Error("Unbekannte Transportfelder.");
  }
  return body;
}

/** Listens by hand: leaving an iteration would close the connection before the phone hears why. */
function readText(request: IncomingMessage, limit: number): Promise<string> {
  return new Promise((resolve, reject) => {
    const blocks: Buffer[] = [];
    let bytes = 0;
    request.on("data", (block: Buffer) => {
      bytes += block.length;
      if (bytes <= limit) return void blocks.push(block);
      request.pause();
      blocks.length = 0;
      reject(new Error(TOO_LARGE));
    });
    request.on("end", () => resolve(Buffer.concat(blocks).toString()));
    request.on("error", reject);
  });
}

/** The parser's own message would repeat a part of the text. */
function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error("Ungültiges Paket.");
  }
}

export function sendJson(
  request: IncomingMessage,
  response: ServerResponse,
  status: number,
  body: object,
): void {
  if (response.headersSent || response.destroyed) return;
  const bytes = Buffer.from(JSON.stringify(body));
  response.writeHead(status, {
    "Content-Type": "application/json; charset=utf-8",
    "Content-Length": bytes.length,
    "Cache-Control": "no-store",
    "X-Content-Type-Options": "nosniff",
    ...(!request.complete && { Connection: "close" }),
  });
  // Whoever still sends what was refused is cut off.
  response.end(bytes, () => {
    if (!request.complete) request.socket.destroySoon();
  });
}
