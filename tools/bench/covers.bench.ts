/** The covers that are kept for the time without a network: proven at each start, then shown by the page. */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { createDiscogs } from "../../catalogue/host/discogs";
import { buildProgram } from "../../e2e/build-program";
import { startProgram } from "../../e2e/program";
import type { ProgramFolder } from "../../e2e/program-folder";
import { coverKey, createCoverIndex } from "../../host/data/cover-index";
import { sha256Hex } from "../../host/files/sha256";
import { decodeImage } from "../../host/image/decode";
import { median } from "./median";
import { createBenchFolder } from "./program";
import type { Row } from "./run";

const COVERS = 5000;
const SHOWN = 100;
const IN_SIGHT = 15;
const RUNS = 5;
const TIMER_MS = 2;

export async function* bench(): AsyncIterable<Row> {
  await buildProgram();
  using folder = await createBenchFolder();
  const keys = await writeCovers(folder);
  yield* proveCovers(folder);

  await using program = startProgram(folder);
  const page = await program.page();
  // None shows before all are proven.
  await page.evaluate(async () => {
    const proven = new Promise((resolve) => addEventListener("kf-discogs-result", resolve, { once: true }));
    window.KFNative?.discogsRequest?.("covers", '{"op":"status"}');
    await proven;
  });
  let shown = 0;
  const firsts: number[] = [];
  const lasts: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    const [first, all] = await showCovers(page, keys.slice(shown, shown + SHOWN));
    shown += SHOWN;
    firsts.push(first);
    lasts.push(all);
  }
  yield {
    what: `the first ${IN_SIGHT} of ${SHOWN} covers show`,
    milliseconds: await median(RUNS, () => firsts.pop() ?? 0),
    goal: 100,
  };
  yield { what: `${SHOWN} covers show`, milliseconds: await median(RUNS, () => lasts.pop() ?? 0), goal: 300 };
}

/** How long the first and all of them take, as small as a list shows them. */
function showCovers(page: Page, keys: readonly string[]): Promise<[first: number, all: number]> {
  return page.evaluate(
    async ([keys, inSight]) => {
      const start = performance.now();
      const images = keys.map((key) => Object.assign(new Image(44, 44), { src: `/kf-cover/${key}?small` }));
      document.body.append(...images);
      const shown = images.map((image) => image.decode());
      await Promise.all(shown.slice(0, inSight));
      const first = performance.now() - start;
      await Promise.all(shown);
      const all = performance.now() - start;
      for (const image of images) image.remove();
      return [first, all];
    },
    [keys, IN_SIGHT] as const,
  );
}

async function* proveCovers(folder: ProgramFolder): AsyncIterable<Row> {
  const secrets = {
    available: async () => false,
    encrypt: () => Promise.reject(new Error("None")),
    decrypt: () => Promise.reject(new Error("None")),
  };
  const client = createDiscogs({
    userDataPath: folder.data("Einstellungen"),
    dataPath: folder.data(),
    codec: secrets,
    decodeImage,
  });
  const delays = monitorEventLoopDelay({ resolution: TIMER_MS });
  delays.enable();
  const start = performance.now();
  await client.request({ op: "status" });
  const what = `${COVERS.toLocaleString("en")} covers are proven`;
  yield { what, milliseconds: performance.now() - start };
  yield { what: `${what}: longest stop`, milliseconds: delays.max / 1e6 - TIMER_MS, goal: 50 };
  client.close();
}

/** Covers as large as those of Discogs. What follows a picture's end makes each file another one. */
async function writeCovers(folder: ProgramFolder): Promise<string[]> {
  const noise = { type: "gaussian", mean: 128, sigma: 40 } as const;
  const small = await sharp({ create: { width: 75, height: 75, channels: 3, background: "teal", noise } })
    .png()
    .toBuffer();
  const picture = await sharp(small).resize(600, 600).jpeg({ quality: 90 }).toBuffer();
  mkdirSync(folder.data("kf-covers"), { recursive: true });
  const entries = Array.from({ length: COVERS }, (_, number) => {
    const url = `https://i.discogs.com/${number}.jpg`;
    const bytes = Buffer.concat([picture, Buffer.from(String(number))]);
    writeFileSync(join(folder.data("kf-covers"), coverKey(url)), bytes);
    const sha256 = sha256Hex(bytes);
    return [coverKey(url), { url, sha256, mime: "image/jpeg" }] as const;
  });
  const index = createCoverIndex(Object.fromEntries(entries));
  writeFileSync(folder.data("kf-discogs-cache-v1.json"), JSON.stringify(index));
  return entries.map(([key]) => key);
}
