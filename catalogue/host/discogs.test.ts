/*
 * Runs the whole Discogs client against a small local server, with a real folder, real pictures
 * and a clock that moves only when a test moves it. startService answers by path and notes every
 * request, so tests can check what was sent, where to, and with which token. open builds a client
 * on a folder; a second client on the same folder plays a restart, since it knows only what is on
 * the disk. Without a fetcher a client is offline, which proves that an answer came from the disk
 * or that a refusal came before sending.
 */
import { readFileSync, rmSync, symlinkSync, truncateSync, writeFileSync } from "node:fs";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import sharp from "sharp";
import { expect, onTestFinished, test } from "vitest";
import { coverKey } from "../../host/data/cover-index";
import { testFolder } from "../../host/files/testing/test-folder";
import type { Fetcher } from "../../host/http/read-body";
import { decodeImage } from "../../host/image/decode";
import { USER_AGENT } from "../../shared/service-addresses";
import { createDiscogs, type SecretCodec } from "./discogs";

const TOKEN = "aVerySecretToken";
const COVER = "https://i.discogs.com/a/cover.jpg";
const jpeg = (width = 60, height = 40) =>
  sharp({ create: { width, height, channels: 3, background: "teal" } })
    .jpeg()
    .toBuffer();

/** Turns texts round, which is enough to see who forgot to. */
const codec: SecretCodec = {
  available: async () => true,
  encrypt: async (text) => Buffer.from([...text].reverse().join("")),
  decrypt: async (bytes) => [...String(bytes)].reverse().join(""),
};
/**
 * Stands for a computer that can neither protect a token nor read a protected one, since available
 * is asked before either.
 */
const noCodec: SecretCodec = { ...codec, available: async () => false };

type Answer = (request: IncomingMessage, response: ServerResponse) => void;

/** Plays Discogs, and everybody else, behind a real connection. */
async function startService(answers: Record<string, Answer | object>) {
  const seen: { host: string; path: string; authorization: string | undefined }[] = [];
  const server = createServer((request, response) => {
    // The fetcher below puts the wanted host first in the path: "/api.discogs.com/releases/7"
    // gives the host "api.discogs.com" and the path "/releases/7".
    const [, host = "", path = ""] = /^\/([^/]+)(.*)$/.exec(request.url ?? "") ?? [];
    seen.push({ host, path, authorization: request.headers.authorization });
    const { authorization, "user-agent": agent } = request.headers;
    // Looked up without the query, while seen keeps it, so tests can compare the full path.
    const answer = answers[path.split("?")[0] ?? ""];
    // Discogs wants to know the program, and lets nobody search without a token.
    if (agent !== USER_AGENT) response.writeHead(403).end();
    else if (path.startsWith("/database/") && !authorization) response.writeHead(401).end();
    else if (typeof answer === "function") (answer as Answer)(request, response);
    else response.writeHead(answer ? 200 : 404).end(JSON.stringify(answer ?? {}));
  });
  // Port 0 lets the system pick a free one, so test files running side by side don't collide.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  // close() alone waits for open connections, and some tests leave a request unanswered, so these
  // are cut as well.
  onTestFinished(() => void server.close().closeAllConnections());
  const { port } = server.address() as AddressInfo;
  const fetcher: Fetcher = (address, options) =>
    fetch(address.replace("https:/", `http://127.0.0.1:${port}`), options);
  return { seen, fetcher, port };
}

const offline: Fetcher = async () => {
  throw new TypeError("fetch failed");
};

interface Options {
  folder?: string;
  fetcher?: Fetcher;
  codec?: SecretCodec;
}

/**
 * Settings lie in a folder below the data folder, so the two paths differ and the separate cover
 * index is written and read as well.
 */
function open({ folder = testFolder(), fetcher = offline, codec: protection = codec }: Options = {}) {
  const clock = { time: 1_000_000 };
  const client = createDiscogs({
    userDataPath: join(folder, "Einstellungen"),
    dataPath: folder,
    codec: protection,
    decodeImage,
    fetcher,
    now: () => clock.time,
  });
  onTestFinished(client.close);
  return {
    ...client,
    clock,
    folder,
    /** Comes after the pause that each call needs. */
    ask(op: string, fields: object = {}) {
      // The longer pause, the one without a token, so it is enough for either kind of call.
      clock.time += 2600;
      return client.request({ op, ...fields }) as Promise<Record<string, unknown>>;
    },
  };
}

const settingsOf = (folder: string) => readFileSync(join(folder, "Einstellungen/kf-discogs-v1.json"), "utf8");

test("a token is checked, kept protected, used after a restart, and forgotten", async () => {
  const { seen, fetcher } = await startService({
    "/oauth/identity": { username: "Me" },
    "/releases/7": { id: 7 },
    "/database/search": { results: [] },
    "/users/Me/collection/folders/0/releases": { releases: [] },
  });
  const first = open({ fetcher });
  // The entered name is trimmed and matched without regard to case, but the spelling that Discogs
  // answers with is kept: " me " becomes "Me".
  expect(await first.ask("configure", { username: " me ", token: TOKEN, saveToken: true })).toEqual({
    username: "Me",
    tokenSaved: true,
    tokenActive: true,
    covers: {},
  });
  expect(settingsOf(first.folder)).not.toContain(TOKEN);

  // This client starts with an empty session, so the token in its requests must have come from the
  // file and through decrypt.
  const again = open({ fetcher, folder: first.folder });
  expect(await again.ask("release", { releaseId: 7 })).toEqual({ id: 7 });
  await again.ask("search", { query: " Ωδή & Söhne ", page: 2 });
  // A barcode takes the place of the text, so the address below has no q.
  await again.ask("search", { query: "4006381333931", barcode: "4006381333931", page: 1 });
  await again.ask("collection", { page: 3 });
  const authorization = `Discogs token=${TOKEN}`;
  expect(seen).toEqual(
    [
      "/oauth/identity",
      "/releases/7",
      "/database/search?type=release&per_page=25&q=%CE%A9%CE%B4%CE%AE%20%26%20S%C3%B6hne&page=2",
      "/database/search?type=release&per_page=25&barcode=4006381333931&page=1",
      "/users/Me/collection/folders/0/releases?per_page=50&sort=added&sort_order=desc&page=3",
    ].map((path) => ({ host: "api.discogs.com", path, authorization })),
  );

  // A token that can't be read counts as not saved in the status, but a release request fails
  // instead of going out without a token.
  const elsewhere = open({ folder: first.folder, codec: noCodec });
  expect(await elsewhere.ask("status")).toMatchObject({ tokenSaved: false, tokenActive: false });
  await expect(elsewhere.ask("release", { releaseId: 7 })).rejects.toMatchObject({ code: "invalid_token" });
  expect(await again.ask("forgetToken")).toMatchObject({ username: "Me", tokenActive: false });
  // Compared with the file itself: both the token and its user are gone, while name and covers
  // stay.
  expect(JSON.parse(settingsOf(first.folder))).toEqual({ version: 1, username: "Me", covers: {} });
});

test("a token stays with its user and, without protection, in the memory", async () => {
  const { fetcher } = await startService({ "/oauth/identity": { username: "Me" } });
  const { ask, folder } = open({ fetcher, codec: noCodec });
  const saved = ask("configure", { username: "me", token: TOKEN, saveToken: true });
  // Protecting fails before anything is saved, so the entry as a whole is refused instead of being
  // kept in memory unasked.
  await expect(saved).rejects.toMatchObject({ code: "cache_io" });
  // The service always answers "Me", so this token belongs to somebody other than the name
  // entered.
  await expect(ask("configure", { username: "you", token: TOKEN })).rejects.toMatchObject({
    code: "username_mismatch",
  });
  const active = { username: "Me", tokenSaved: false, tokenActive: true };
  expect(await ask("configure", { username: "me", token: TOKEN })).toMatchObject(active);
  expect(settingsOf(folder)).not.toContain(TOKEN);
  // No token is entered here: the same name in another case takes the new spelling and keeps the
  // token in memory.
  expect(await ask("configure", { username: "ME" })).toMatchObject({ ...active, username: "ME" });
  // Another name drops the token, and the restart below shows that nothing of it was stored.
  expect(await ask("configure", { username: "you" })).toMatchObject({ tokenActive: false });
  expect(await open({ folder }).ask("status")).toMatchObject({ username: "you", tokenActive: false });
});

test("calls keep their pace, and wait as long as Discogs says", async () => {
  // Taken one by one by each 429. They should be told as 120, 60, 60, 1.5, 3600 and 60 seconds:
  // missing, zero and date fall back to 60, and 7200 is capped.
  const waits = ["120", undefined, "0", "1.5", "7200", "Fri, 31 Dec 2027 23:59:59 GMT"];
  const { fetcher } = await startService({
    "/releases/1": { id: 1 },
    "/releases/2": (_request, response) => {
      const wait = waits.shift();
      response.writeHead(429, wait === undefined ? {} : { "Retry-After": wait }).end();
    },
  });
  // Uses request directly, because ask would move the clock by itself.
  const { request, clock } = open({ fetcher });
  const ask = (releaseId: number) => request({ op: "release", releaseId });
  await ask(1);
  clock.time += 1000;
  // Of the 2600 ms without a token 1000 have passed; the remaining 1600 are told as 2 seconds.
  await expect(ask(1)).rejects.toMatchObject({ code: "rate_limit", retryAfterSeconds: 2 });
  clock.time += 1600;
  for (const seconds of [120, 60, 60, 1.5, 3600, 60]) {
    await expect(ask(2)).rejects.toMatchObject({ code: "rate_limit", retryAfterSeconds: seconds });
    // The later of both limits counts: 1.5 seconds end after 1500 ms, but the call's own pause
    // lasts 2600. One millisecond before the end the client must still refuse.
    clock.time += Math.max(seconds * 1000, 2600) - 1;
    await expect(ask(1)).rejects.toMatchObject({ code: "rate_limit", retryAfterSeconds: 1 });
    // The refused call hasn't moved the limit, so this last millisecond opens the way for the next
    // round.
    clock.time += 1;
  }
  expect(await ask(1)).toEqual({ id: 1 });
});

test("whatever goes wrong outside has its name, and the token goes nowhere else", async () => {
  const status =
    (code: number, headers = {}): Answer =>
    (_request, response) =>
      response.writeHead(code, headers).end("{}");
  const body =
    (content: string | Buffer, headers = {}): Answer =>
    (_request, response) =>
      response.writeHead(200, headers).end(content);
  // One byte more than an answer may have. It is sent once with its length told and once in
  // chunks, where the size shows only while reading.
  const huge = Buffer.alloc(8 * 1024 * 1024 + 1, " ");
  const faults: [code: string, answer: Answer][] = [
    ["invalid_token", status(401)],
    ["forbidden", status(403)],
    ["not_found", status(404)],
    ["network", status(500)],
    ["network", status(302, { Location: "/elsewhere.example/" })],
    ["network", (request) => request.socket.destroy()],
    [
      "network",
      (_request, response) => {
        // Promises 100 bytes and breaks off after a few, so the failure comes while the body is
        // read, after a good status.
        response.writeHead(200, { "Content-Length": 100 }).write('{"id":');
        // The delay lets the head arrive first; otherwise this would be the same case as the
        // destroyed socket above.
        setTimeout(() => response.destroy(), 20);
      },
    ],
    ["bad_response", body("[]")],
    ["bad_response", body("<html>")],
    ["bad_response", body('{"id":8}')],
    ["bad_response", body(Buffer.from([0x7b, 0x22, 0xff, 0x22, 0x3a, 0x31, 0x7d]))],
    ["bad_response", body(huge)],
    ["bad_response", body(huge, { "Transfer-Encoding": "chunked" })],
  ];
  // Exchanged in each round. The route reads it at the time of the request, so one server and one
  // client serve all faults.
  let answer: Answer = status(200);
  const { seen, fetcher } = await startService({
    "/oauth/identity": { username: "Me" },
    "/releases/7": (request, response) => answer(request, response),
  });
  const { ask } = open({ fetcher });
  await ask("configure", { username: "me", token: TOKEN });
  for (const [code, next] of faults) {
    answer = next;
    // Turns the failure into a value. Should the request succeed, the check for the code fails.
    const failure = await ask("release", { releaseId: 7 }).catch((error: Error) => error);
    expect(failure).toMatchObject({ code });
    // An error can carry the token in its message, its stack or its cause, so all of them are
    // searched.
    expect(String((failure as Error).stack) + (failure as Error).cause).not.toContain(TOKEN);
  }
  // A redirect that was followed would show up here as the host "elsewhere.example".
  expect(new Set(seen.map(({ host }) => host))).toEqual(new Set(["api.discogs.com"]));
  // Another name without a token empties the session. The same 401 then asks for a login instead
  // of calling a token invalid.
  await ask("configure", { username: "you" });
  answer = status(401);
  await expect(ask("release", { releaseId: 7 })).rejects.toMatchObject({ code: "auth_required" });
});

// The limits are tried just beyond their edge, such as release 2147483648 and page 10001. A blank
// query is refused even with a valid barcode, and a collection needs a configured name.
test.each<[op: string, fields: object, code: string]>([
  ["release", { releaseId: "5" }, "invalid_release"],
  ["release", { releaseId: 2_147_483_648 }, "invalid_release"],
  ["search", { query: " ", page: 1, barcode: "12345678" }, "bad_request"],
  ["search", { query: "a", page: 1, barcode: "123" }, "bad_request"],
  ["search", { query: "a", page: 10_001 }, "bad_request"],
  ["collection", { page: 1 }, "bad_request"],
  ["configure", { username: "a b" }, "bad_request"],
  ["configure", { username: "me", token: "a\nHost: b" }, "invalid_token"],
  ["configure", { username: "me", token: "ü" }, "invalid_token"],
  ["downloadCover", { url: "https://i.discogs.com.example/a.jpg" }, "invalid_url"],
  ["downloadCover", { url: "https://i.discogs.com:444/a.jpg" }, "invalid_url"],
  ["unknown", { page: 1 }, "bad_request"],
])("%s with %j is refused before anything is sent", async (op, fields, code) => {
  // The client is offline, so a request that did get out would fail with "network" and not with
  // the expected code.
  await expect(open().ask(op, fields)).rejects.toMatchObject({ code });
});

test("eight requests may wait, and the end of the program ends them", async () => {
  // Never answers, so the first request keeps running until the client is closed.
  const { fetcher } = await startService({ "/releases/1": () => {} });
  const { request, close } = open({ fetcher });
  const ask = () => request({ op: "release", releaseId: 1 }).catch(({ code }) => code);
  // Asked in one go: one runs, seven wait behind it, and the ninth finds no room.
  const asked = Array.from({ length: 9 }, ask);
  expect(await asked[8]).toBe("busy");
  setTimeout(close, 50);
  // The running transfer is aborted, which is told as "timeout". The seven others get their turn
  // only after the end and find the client closed.
  expect(await Promise.all(asked)).toEqual(["timeout", ...Array(7).fill("closed"), "busy"]);
});

test("a cover is kept for the time without a network, and loaded anew only when its copy was changed", async () => {
  const picture = await jpeg();
  const { seen, fetcher } = await startService({
    "/a/cover.jpg": (_request, response) => response.end(picture),
  });
  const { ask, folder } = open({ fetcher });
  const key = coverKey(COVER);
  const localUri = `app://klangfach/kf-cover/${key}`;
  expect(await ask("downloadCover", { url: COVER })).toEqual({ url: COVER, localUri });
  // Finds the copy on the disk, so the service still has seen just one request.
  await ask("downloadCover", { url: COVER });
  expect(seen).toEqual([{ host: "i.discogs.com", path: "/a/cover.jpg", authorization: undefined }]);

  // Offline from here on: list and picture can come only from the folder.
  const later = open({ folder });
  expect(await later.ask("status")).toMatchObject({ covers: { [COVER]: localUri } });
  expect(await later.cover(key)).toEqual({ bytes: picture, mime: "image/jpeg" });

  const file = join(folder, "kf-covers", key);
  // An added byte, a size of 9 MiB, a lost file, and a link to another file: none of them may be
  // served.
  const tamper: (() => void)[] = [
    () => writeFileSync(file, Buffer.concat([picture, Buffer.of(0)])),
    () => truncateSync(file, 9 * 1024 * 1024),
    () => rmSync(file),
    () => {
      rmSync(file);
      symlinkSync(join(folder, "kf-discogs-cache-v1.json"), file);
    },
  ];
  for (const change of tamper) {
    change();
    expect(await later.ask("status")).toMatchObject({ covers: {} });
    expect(await later.cover(key)).toBeUndefined();
    // The client with a network repairs the shared folder. The offline one serves the cover again
    // with its old entry, because the same picture came back.
    await ask("downloadCover", { url: COVER });
    expect(await later.cover(key)).toEqual({ bytes: picture, mime: "image/jpeg" });
  }
  // One load at first and one for each of the four changes, so five.
  expect(seen).toHaveLength(1 + tamper.length);
});

test("only pictures of a possible size are kept, as long as there is room", async () => {
  // The first two fail for different reasons: 8193 × 1 is too long with few pixels, while 4001 ×
  // 4001 has shorter sides but 16,008,001 pixels. The cut one begins like a real JPEG and breaks
  // off after 900 bytes.
  const pictures: Record<string, Buffer> = {
    "/wide": await jpeg(8193, 1),
    "/many-pixels": await jpeg(4001, 4001),
    "/page": Buffer.from("<html>"),
    "/cut": (await jpeg(500, 500)).subarray(0, 900),
    "/good": await jpeg(),
  };
  const answers = Object.entries(pictures).map(([path, picture]): [string, Answer] => [
    path,
    (_request, response) => response.end(picture),
  ]);
  const { fetcher, seen } = await startService(Object.fromEntries(answers));
  const { ask, folder } = open({ fetcher });
  const load = (path: string) => ask("downloadCover", { url: `https://img.discogs.com${path}` });
  for (const path of ["/wide", "/many-pixels", "/page", "/cut"]) {
    await expect(load(path)).rejects.toMatchObject({ code: "invalid_image" });
  }
  // Shows that the refusals above are due to the pictures and not to the way they were loaded.
  await load("/good");

  const entryOf = (url: string) => [coverKey(url), { url, sha256: "0".repeat(64), mime: "image/png" }];
  const urls = Array.from({ length: 5000 }, (_, number) => `https://i.discogs.com/${number}`);
  const format = "DIZ-PORTABLE-COVERS-1";
  const writeIndex = (count: number) =>
    writeFileSync(
      join(folder, "kf-discogs-cache-v1.json"),
      JSON.stringify({ format, version: 1, covers: Object.fromEntries(urls.slice(0, count).map(entryOf)) }),
    );
  // As many entries as the list may hold: it still opens, but takes no further one.
  writeIndex(5000);
  const loaded = seen.length;
  const full = open({ folder, fetcher });
  // The service doesn't know this path and would answer 404, so the code "cache_io" shows that the
  // refusal came before the request.
  const more = full.ask("downloadCover", { url: "https://i.discogs.com/more" });
  await expect(more).rejects.toMatchObject({ code: "cache_io" });

  writeIndex(128);
  for (const url of urls.slice(0, 128)) {
    const file = join(folder, "kf-covers", coverKey(url));
    writeFileSync(file, "");
    // Lengthens the empty file without writing its content. 128 files of 8 MiB make exactly 1 GiB.
    truncateSync(file, 8 * 1024 * 1024);
  }
  const large = open({ folder, fetcher });
  const last = large.ask("downloadCover", { url: "https://img.discogs.com/good" });
  await expect(last).rejects.toThrow("voll (1 GiB)");
  // The one further request is for "/good": whether there is room for a picture shows only once it
  // has been loaded.
  expect(seen).toHaveLength(loaded + 1);
});

test.each([
  ["Einstellungen/kf-discogs-v1.json", { version: 2, username: "", covers: {} }],
  ["kf-discogs-cache-v1.json", { format: "DIZ-PORTABLE-COVERS-1", version: 2, covers: {} }],
])("an unknown %s is left alone", (file, content) => {
  const text = JSON.stringify(content);
  const folder = testFolder({ [file]: text });
  // Thrown while the client is being created, before any request. The settings file is missing in
  // the second case, which is fine, so only the index can be what fails there.
  expect(() => open({ folder })).toThrow("Ungültige");
  expect(readFileSync(join(folder, file), "utf8")).toBe(text);
});
