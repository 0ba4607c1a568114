import { setImmediate as turn } from "node:timers/promises";
import { expect, test } from "vitest";
import { createRadio1980, type RadioRelayOptions } from "./radio-relay";

interface Prepared {
  token: string;
  url: string;
}

/** A relay whose stations answer as the test says. */
function openRelay(station: () => Response, options: Partial<RadioRelayOptions> = {}) {
  const told: string[] = [];
  const asked: string[] = [];
  const relay = createRadio1980({
    emit: (name, detail) => {
      const { errorCode, playing, station } = detail as Record<string, unknown>;
      told.push(`${name} ${station} ${playing ? "plays" : errorCode || "closed"}`);
    },
    fetcher: async (address, { headers }) => {
      asked.push(new URL(address).hostname);
      // Stations keep out whoever doesn't say who it is.
      return new Headers(headers).get("User-Agent") ? station() : new Response("", { status: 403 });
    },
    ...options,
  });
  const ask = (action: string, station = "oldies", token?: string) =>
    relay.request({ action, station, token }) as Prepared;
  const load = (url: string, options?: RequestInit) => relay.handle(new Request(url, options));
  return { relay, told, asked, ask, load };
}

const music = (body: string | ReadableStream = "music", type = "audio/mpeg") =>
  new Response(body, { headers: { "Content-Type": type } });
const STATE = "kf-radio1980-state";

test("an address serves one stream, to nobody but who asks for exactly it", async () => {
  const { ask, asked, load, relay, told } = openRelay(() => music());
  const { token, url } = ask("prepare");
  expect(url).toBe(`app://klangfach/kf-radio1980/oldies/${token}`);
  expect(() => ask("commit", "oldies", token)).toThrow("radio_unavailable");
  const refused = [
    load(url.replace("oldies", "charts")),
    load(url.replace("klangfach", "klangfach:8080")),
    load(`${url}?again`),
    load(`${url}#again`),
    load(url, { method: "HEAD" }),
    load(url.slice(0, -1)),
  ];
  expect((await Promise.all(refused)).map(({ status }) => status)).toEqual(refused.map(() => 403));
  expect(asked).toEqual([]);

  const stream = await load(url);
  expect(Object.fromEntries(stream.headers)).toEqual({
    "cache-control": "no-store",
    "content-type": "audio/mpeg",
    "x-content-type-options": "nosniff",
  });
  expect((await load(url)).status).toBe(403);
  expect(ask("status")).toEqual({ station: "oldies", playing: false, loading: false });
  expect(() => ask("commit", "charts", token)).toThrow("radio_unavailable");
  ask("commit", "oldies", token);
  expect(ask("status")).toMatchObject({ playing: true });

  // The next station is prepared while this one plays; only one that still waits gives way.
  const first = ask("prepare", "charts");
  ask("prepare", "charts");
  expect((await load(first.url)).status).toBe(403);
  expect(told).toEqual([`${STATE} oldies plays`, `${STATE} charts closed`]);
  expect(await stream.text()).toBe("music");
  relay.stop();
  expect(told.slice(2)).toEqual([`${STATE} oldies radio_ended`, `${STATE} charts closed`]);
  expect(() => ask("pause")).toThrow("radio_request");
  expect(() => ask("toString")).toThrow("radio_request");
  expect(() => ask("pause", "jazz")).toThrow("radio_station");
});

test.each([
  ["AAC", () => music("music", "audio/aac"), 502, "radio_unavailable"],
  ["a refusal", () => new Response("", { status: 404 }), 502, "radio_unavailable"],
  ["MP3 with a parameter", () => music("music", "Audio/MPEG; rate=44100"), 200, "plays"],
  ["no answer", () => Promise.reject(new TypeError("fetch failed")) as never, 502, "radio_unavailable"],
])("a station answers with %s", async (_, station, status, outcome) => {
  const { ask, load, told } = openRelay(station);
  expect((await load(ask("prepare").url)).status).toBe(status);
  expect(told).toEqual([`${STATE} oldies ${outcome}`]);
});

test("a station that falls silent is given up, whether it sent something or not", async () => {
  const silent = () => music(new ReadableStream({ start: (body) => body.enqueue(new Uint8Array(3)) }));
  const { ask, load, told } = openRelay(silent, { patience: 300 });
  const { url } = ask("prepare");
  await expect((await load(url)).arrayBuffer()).rejects.toThrow("radio_timeout");
  const forgotten = ask("prepare", "charts");
  await expect
    .poll(() => told)
    .toEqual([`${STATE} oldies plays`, `${STATE} oldies radio_timeout`, `${STATE} charts radio_timeout`]);
  expect((await load(forgotten.url)).status).toBe(403);
});

test("a station that floods is read only as fast as its music plays, and left when nobody listens", async () => {
  let sent = 0;
  let isLeft = false;
  const flood = new ReadableStream(
    {
      pull(body) {
        sent += 1;
        body.enqueue(new Uint8Array(65_536));
      },
      cancel() {
        isLeft = true;
      },
    },
    { highWaterMark: 0 },
  );
  const { ask, load, told } = openRelay(() => music(flood));
  const reader = (await load(ask("prepare").url)).body?.getReader();
  for (let read = 0; read < 3; read++) await reader?.read();
  for (let turns = 0; turns < 100; turns++) await turn();
  expect(sent).toBeLessThanOrEqual(4);
  await reader?.cancel();
  expect(isLeft).toBe(true);
  expect(told).toEqual([`${STATE} oldies plays`, `${STATE} oldies closed`]);

  // Also when the request ends while the station is still thinking.
  const leaving = new AbortController();
  const answer = load(ask("prepare").url, { signal: leaving.signal });
  leaving.abort();
  expect((await answer).status).toBe(502);
  expect(told.at(-1)).toBe(`${STATE} oldies closed`);
});
