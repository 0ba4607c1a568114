import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { DiscogsClient } from "../catalogue/host/discogs";
import type { RadioRelay } from "../extras/host/radio-relay";
import type { MusicLibrary } from "../music/contract";
import { isTrustedAppUrl } from "./addresses";
import { createAppSchemeHandler } from "./app-scheme";

/**
 * Sixteen hex digits four times over give the 64 lower-case digits that the cover addresses
 * demand.
 */
const KEY = "0123456789abcdef".repeat(4);
/**
 * `replace` with a string changes the first match only, so this key starts with 2123 and is
 * otherwise the same: still valid, but a different cover.
 */
const PICTURE = KEY.replace("0", "2");
let hostFolder: string;
let handle: (request: Request) => Promise<Response>;
let handlePrivate: typeof handle;

beforeAll(async () => {
  hostFolder = mkdtempSync(join(tmpdir(), "scheme-"));
  const interfaceFolder = join(hostFolder, "web");
  mkdirSync(join(interfaceFolder, "data"), { recursive: true });
  // The name in capitals shows that the type, and with it the policy, doesn't depend on the case
  // of the ending.
  for (const name of ["index.html", "OLD.HTML"]) {
    writeFileSync(join(interfaceFolder, name), "<title>Klangfach</title>");
  }
  writeFileSync(join(interfaceFolder, "data", "Größe 1.json"), "{}");
  writeFileSync(join(hostFolder, "main.js"), "secret");
  // Its path starts with the same characters as the interface folder's, "web", so a check that
  // compares bare prefixes without a separator would let it through.
  writeFileSync(join(hostFolder, "web-secret.js"), "secret");
  // The link itself lies inside the folder and only its target is outside, so comparing the
  // address's path alone can't catch it.
  symlinkSync(join(hostFolder, "main.js"), join(interfaceFolder, "link.js"));
  const artwork = join(hostFolder, "artwork");
  writeFileSync(artwork, "art");

  const music: Partial<MusicLibrary> = {
    artworkFile6800: async (name) => (name === `${KEY}.webp` ? artwork : undefined),
    // The status depends on the method, which proves that the handler passes on the whole request
    // and not just its address.
    handleAudio: async ({ method, url }) =>
      url.endsWith("/gone") ? undefined : new Response("audio", { status: method === "GET" ? 206 : 405 }),
  };
  const radio: Partial<RadioRelay> = { handle: async () => new Response("", { status: 502 }) };
  const picture = await sharp({ create: { width: 600, height: 300, channels: 3, background: "teal" } })
    .png()
    .toBuffer();
  // Two bytes are no image, so scaling `KEY` fails, while `PICTURE` holds a real PNG that can be
  // scaled.
  const covers = new Map([
    [KEY, Uint8Array.of(1, 2)],
    [PICTURE, new Uint8Array(picture)],
  ]);
  const discogs: Partial<DiscogsClient> = {
    async cover(key) {
      const bytes = covers.get(key);
      return bytes && { bytes, mime: "image/png" };
    },
  };
  const options = {
    interfaceFolder,
    music: () => music as MusicLibrary,
    radio: () => radio as RadioRelay,
    discogs: () => discogs as DiscogsClient,
  };
  handle = createAppSchemeHandler({ ...options, privateEdition: false });
  handlePrivate = createAppSchemeHandler({ ...options, privateEdition: true });
});
afterAll(() => rmSync(hostFolder, { recursive: true }));

test("the page comes with its policy, other files with their type", async () => {
  for (const address of ["app://klangfach/", "app://klangfach/OLD.HTML?spectrum1605=1#top"]) {
    const page = await handle(new Request(address));
    expect(await page.text()).toBe("<title>Klangfach</title>");
    // Comparing the whole set of headers also proves that the page has no cache header, even when
    // its address has a query as the second one does.
    expect(Object.fromEntries(page.headers)).toEqual({
      "content-type": "text/html; charset=utf-8",
      "x-content-type-options": "nosniff",
      "content-security-policy":
        "default-src 'self'; script-src 'self' 'wasm-unsafe-eval'; worker-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data: blob: https:; font-src 'self' data:; media-src 'self' data: blob:; connect-src 'self'; frame-src 'none'; object-src 'none'; base-uri 'none'; form-action 'none'",
    });
  }
  const address = "app://klangfach/data/Größe%201.json";
  const data = await handle(new Request(address));
  expect([await data.text(), data.headers.get("content-type")]).toEqual([
    "{}",
    "application/json; charset=utf-8",
  ]);
  // Only what the address names by its content may be kept over an update.
  expect(data.headers.has("cache-control")).toBe(false);
  // The same file gets the lasting cache header once its address has a query, because the query is
  // taken to change with the content.
  expect((await handle(new Request(`${address}?0f1e`))).headers.get("cache-control")).toContain("immutable");
});

// `%2f` matters in the first rows: the URL parser resolves a plain `../` before the handler sees
// it, but leaves the encoded slash for the handler to deal with.
test.each([
  ["an encoded step out of the folder", "app://klangfach/..%2fmain.js"],
  ["a step into a folder with the same beginning", "app://klangfach/..%2fweb-secret.js"],
  ["a link that leads out", "app://klangfach/link.js"],
  ["an encoded backslash", "app://klangfach/data%5cGr%C3%B6%C3%9Fe%201.json"],
  ["a broken escape", "app://klangfach/%zz"],
  ["a NUL character", "app://klangfach/index.html%00"],
  ["a folder", "app://klangfach/data"],
  ["another host", "app://other/index.html"],
  ["a port", "app://klangfach:80/index.html"],
  ["a missing file", "app://klangfach/missing.js"],
  ["a cover key in capitals", `app://klangfach/kf-cover/${KEY.toUpperCase()}`],
  ["a cover that is not there", `app://klangfach/kf-cover/${KEY.replace("0", "1")}`],
  ["a cover with a query", `app://klangfach/kf-cover/${KEY}?a`],
  ["owner artwork in the public build", `app://klangfach/kf-cover6800/${KEY}.webp`],
  ["audio that is not there", "app://klangfach/kf-audio/gone"],
])("%s is not found", async (_, address) => {
  const response = await handle(new Request(address));
  // Refusals and missing files look alike, so the answer doesn't tell the page whether something
  // exists outside the folder.
  expect([response.status, await response.text()]).toEqual([404, "Not found"]);
});

test("services answer their own addresses", async () => {
  const cover = await handle(new Request(`app://klangfach/kf-cover/${KEY}`));
  expect([...new Uint8Array(await cover.arrayBuffer())]).toEqual([1, 2]);
  expect(Object.fromEntries(cover.headers)).toEqual({
    "content-type": "image/png",
    "cache-control": "private, max-age=31536000, immutable",
    "x-content-type-options": "nosniff",
  });
  expect((await handle(new Request("app://klangfach/kf-audio/token"))).status).toBe(206);
  // The service's own 405, like the 502 below, must arrive unchanged: only an absent answer or a
  // failure becomes 404.
  expect((await handle(new Request("app://klangfach/kf-audio/token", { method: "POST" }))).status).toBe(405);
  expect((await handle(new Request("app://klangfach/kf-radio1980/token"))).status).toBe(502);

  const artwork = await handlePrivate(new Request(`app://klangfach/kf-cover6800/${KEY}.webp`));
  expect([await artwork.text(), artwork.headers.get("content-type")]).toEqual(["art", "image/webp"]);
  // The address is well formed, but the library has no such file, so the private edition answers
  // 404 as well.
  expect((await handlePrivate(new Request(`app://klangfach/kf-cover6800/${KEY}.png`))).status).toBe(404);
});

test("rows get small covers, and the whole one where it can't be scaled", async () => {
  const small = await handle(new Request(`app://klangfach/kf-cover/${PICTURE}?small`));
  expect(small.headers.get("content-type")).toBe("image/jpeg");
  // The longer side shrinks from 600 to 128 and the other keeps the proportion: 300 × 128 / 600 =
  // 64.
  expect(await sharp(await small.arrayBuffer()).metadata()).toMatchObject({ width: 128, height: 64 });
  // The two bytes can't be scaled, so they come back as they are, under their original type.
  const whole = await handle(new Request(`app://klangfach/kf-cover/${KEY}?small`));
  expect([whole.headers.get("content-type"), (await whole.arrayBuffer()).byteLength]).toEqual([
    "image/png",
    2,
  ]);
});

test("a service that is absent or fails is not found", async () => {
  const failing = createAppSchemeHandler({
    interfaceFolder: hostFolder,
    privateEdition: true,
    music: () => undefined,
    // This getter throws before there is any promise, which must end in a 404 just like a rejected
    // one.
    radio: () => {
      throw new Error("not ready");
    },
    discogs: () => undefined,
  });
  for (const path of [`kf-cover6800/${KEY}.png`, "kf-audio/a", "kf-radio1980/a", `kf-cover/${KEY}`]) {
    expect((await failing(new Request(`app://klangfach/${path}`))).status, path).toBe(404);
  }
});

// A fragment is accepted, since it can change without loading another page. A query is not,
// because the spectrum window's page has the same path and differs only by its query.
test.each([
  ["app://klangfach/index.html", true],
  ["app://klangfach/index.html#player", true],
  ["app://klangfach/index.html?spectrum1605=1", false],
  ["app://klangfach/", false],
  ["app://klangfach:80/index.html", false],
  ["app://user@klangfach/index.html", false],
  ["app://klangfach.example/index.html", false],
  ["https://klangfach/index.html", false],
  ["about:blank", false],
  ["", false],
])("the bridge trusts %s: %s", (address, trusted) => {
  expect(isTrustedAppUrl(address)).toBe(trusted);
});
