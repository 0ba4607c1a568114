import { request } from "node:http";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { waitFor } from "../../shared/testing/wait";
import { type PageServer, startPageServer } from "./page-server";

const OURS = { host: "klangfach.localhost", cookie: "other=1; desktop=token" };
let server: PageServer;
let answer: (request: Request) => Response | Promise<Response>;

beforeEach(async () => {
  server = await startPageServer((token) => (token === "token" ? (request) => answer(request) : undefined));
});
afterEach(() => server.close());

function ask(headers: Record<string, string>, path = "/", method = "GET", body?: string) {
  return new Promise<{ status: number | undefined; text: string; isWhole: boolean }>((resolve, reject) => {
    request({ host: "127.0.0.1", port: server.port, path, method, headers }, async (response) => {
      let text = "";
      response.setEncoding("utf8").on("data", (part) => {
        text += part;
      });
      response.on("error", () => {});
      response.on("close", () => resolve({ status: response.statusCode, text, isWhole: response.complete }));
    })
      .on("error", reject)
      .end(body);
  });
}

test("only a request with a token, under our name and from our page is answered", async () => {
  answer = () => new Response("secret");
  const strangers = {
    "no token": { host: OURS.host },
    "a guessed token": { ...OURS, cookie: "desktop=token0" },
    "a name that leads here": { ...OURS, host: `attacker.example:${server.port}` },
    "the bare address": { ...OURS, host: `127.0.0.1:${server.port}` },
    "another page": { ...OURS, origin: "http://attacker.example" },
    "a page without origin": { ...OURS, origin: "null" },
  };
  for (const [who, headers] of Object.entries(strangers)) {
    expect(await ask(headers), who).toEqual({ status: 403, text: "", isWhole: true });
  }
  expect((await ask({ ...OURS, origin: "http://klangfach.localhost" })).text).toBe("secret");
});

test("handlers see the program's own addresses and never the token", async () => {
  answer = async (request) =>
    Response.json([request.method, request.url, request.headers.get("cookie"), await request.text()]);
  expect(JSON.parse((await ask(OURS, "/a%20b?c=1", "POST", "Grüße")).text)).toEqual([
    "POST",
    "app://klangfach/a%20b?c=1",
    null,
    "Grüße",
  ]);
});

test("an answer that breaks off is cut, and a reader who leaves ends the source", async () => {
  answer = () =>
    new Response(
      new ReadableStream({
        start: (controller) => controller.enqueue(new TextEncoder().encode("half")),
        pull: (controller) => void setTimeout(() => controller.error(new Error("broken")), 50),
      }),
    );
  expect(await ask(OURS)).toEqual({ status: 200, text: "half", isWhole: false });

  const cancel = vi.fn();
  let signal: AbortSignal | undefined;
  answer = (request) => {
    signal = request.signal;
    return new Response(
      new ReadableStream({ pull: (controller) => controller.enqueue(new Uint8Array(65536)), cancel }),
    );
  };
  request({ host: "127.0.0.1", port: server.port, headers: OURS }, (response) => response.destroy()).end();
  await waitFor(() => expect(cancel).toBeCalled());
  await waitFor(() => expect(signal?.aborted).toBe(true));
});
