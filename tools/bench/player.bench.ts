/** What a listener waits for: titles that sound, and a library of 100,000 tracks that answers. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { buildProgram } from "../../e2e/build-program";
import { hearSilences, makeCutTone } from "../../e2e/heard-silences";
import { askMusic, makeMusic } from "../../e2e/music";
import { startProgram } from "../../e2e/program";
import { median } from "./median";
import { createMusicFolder } from "./program";
import type { BenchOptions, Row } from "./run";

const TYPED = ["blaue", "wilde 3", "ufer"];
const SONGS = ["Abendrot", "Bergsee", "Echo", "Fernweh", "Insel"];

export async function* bench({ catalogue }: BenchOptions): AsyncIterable<Row> {
  await buildProgram();
  yield await measurePlaying();
  yield await measureSilence();
  yield await measureSpectrum();
  using folder = await createMusicFolder("player", "scrolling");
  writeFileSync(folder.data("music-library-1500.json"), catalogue);
  await using program = startProgram(folder);
  const page = await program.page();
  await page.locator(".music-row").first().waitFor({ timeout: 60_000 });

  // The quick search stands where the player has one window.
  await page.evaluate(() => window.KFNative?.selectWindowMode110?.("r2"));
  await page.locator(".quick-search").waitFor();

  const searches: number[] = [];
  for (const text of TYPED) {
    searches.push(
      await page.evaluate(async (text) => {
        const path = "/player-bench.js";
        const { searchQuickly }: typeof import("./page/player") = await import(path);
        return searchQuickly(text);
      }, text),
    );
  }
  yield {
    what: "slowest quick search, from the end of the typing pause until its titles show",
    milliseconds: Math.max(...searches),
    goal: 300,
  };

  const frames = await page.evaluate(async () => {
    const path = "/scrolling-bench.js";
    const { loadWholeList, scrollList }: typeof import("./page/scrolling") = await import(path);
    await loadWholeList();
    return scrollList(150, 100);
  });
  yield {
    what: "19 of 20 frames while scrolling through a list of 100,000 titles",
    milliseconds: frames[Math.floor(frames.length * 0.95)] ?? 0,
    goal: 34,
  };
}

async function measureSilence(): Promise<Row> {
  using folder = await createMusicFolder("player", "scrolling");
  const parts = makeCutTone(join(folder.path, "Musik"), 3);
  await using program = startProgram(folder);
  const page = await program.page();
  const silences = await hearSilences(page, folder);
  await askMusic(page, { action: "scan" });
  await page
    .locator(".music-row")
    .nth(parts - 1)
    .waitFor({ timeout: 60_000 });
  await page.locator(".selection-bar input").check();
  await page.locator("[data-field-id1988='3581']").click();
  await page.locator(".now-playing-title .title", { hasText: `Teil ${parts}` }).waitFor({ timeout: 60_000 });
  const milliseconds = Math.max(...(await silences()));
  return {
    what: "longest silence from one title to the next, over files of all formats",
    milliseconds,
    goal: 20,
  };
}

/** What the spectrum costs the player's page while somebody looks at the display window. */
async function measureSpectrum(): Promise<Row> {
  using folder = await createMusicFolder("player", "scrolling");
  makeMusic(join(folder.path, "Musik"), [{ title: "Abendrot", artist: "Mira Tal", seconds: 100 }]);
  await using program = startProgram(folder);
  const page = await program.page();
  await askMusic(page, { action: "scan" });
  const [display] = await Promise.all([
    page.context().waitForEvent("page"),
    page.evaluate(() => {
      window.KFNative?.selectWindowMode110?.("r2");
      window.KFNative?.openSpectrum1605?.();
    }),
  ]);
  await page.locator("[data-field-id1988='3592']").first().click();
  await display.locator("[data-status='live']").waitFor();
  const tools = await page.context().newCDPSession(page);
  // The thread's own time, whatever else the machine does.
  await tools.send("Performance.enable", { timeDomain: "threadTicks" });
  const scriptSeconds = async () => {
    const { metrics } = await tools.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "ScriptDuration")?.value ?? 0;
  };
  const before = await scriptSeconds();
  await display.waitForTimeout(60_000);
  return {
    what: "script of the player's page for each of 25 pictures a second, a minute with the display window",
    milliseconds: ((await scriptSeconds()) - before) * (1000 / (60 * 25)),
    goal: 2,
  };
}

async function measurePlaying(): Promise<Row> {
  using folder = await createMusicFolder("player", "scrolling");
  makeMusic(
    join(folder.path, "Musik"),
    SONGS.map((title, index) => ({ title, artist: "Mira Tal", seconds: 200 + index })),
  );
  await using program = startProgram(folder);
  const page = await program.page();
  await askMusic(page, { action: "scan" });
  await page
    .locator(".music-row")
    .nth(SONGS.length - 1)
    .waitFor({ timeout: 60_000 });
  let place = 0;
  const milliseconds = await median(SONGS.length, () =>
    page.evaluate(async (place) => {
      const path = "/player-bench.js";
      const { playTitle }: typeof import("./page/player") = await import(path);
      return playTitle(place);
    }, place++),
  );
  return { what: "from the click on a local MP3 until it sounds", milliseconds, goal: 500 };
}
