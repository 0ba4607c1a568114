/**
 * What a listener waits for before the screen: until the picture shows it. Where the player Strawberry is installed, it
 * does the same with the same songs in the same run. Needs a quiet machine more than all others.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, renameSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { chromium } from "playwright-core";
import type { Rectangle } from "../../desktop/desktop";
import { buildProgram } from "../../e2e/build-program";
import { askMusic, makeMusic } from "../../e2e/music";
import { startProgram } from "../../e2e/program";
import type { ProgramFolder } from "../../e2e/program-folder";
import { measureBareBrowser } from "./bare-browser";
import { generateSongs } from "./generate-songs";
import { median } from "./median";
import { measurePeer, PEER, PEER_TOOLS } from "./peer-player";
import { costsOf } from "./process-costs";
import { createMusicFolder } from "./program";
import type { Row } from "./run";
import { openScreen, type Screen } from "./screen";
import { measureWheel } from "./wheel";

/**
 * Unset, zero or not a number, the variable gives way to 100,000.
 */
const SONGS = Number(process.env.BENCH_SONGS) || 100_000;
const SONGS_OF_ALBUM = 5;
const RUNS = 3;
const PLAYING_SECONDS = 30;
const TOOLS_PORT = "9333";
/** Nothing lights up under the mouse there. */
const AWAY = "mousemove 5 840";

export async function* bench(): AsyncIterable<Row> {
  await buildProgram();
  using folder = await createMusicFolder();
  await fillLibrary(folder);
  await using screen = await openScreen(1200, 850);
  // Replaced at each restart below, so that whoever ends or measures the program gets the one that
  // runs now.
  let program = openProgram(folder, screen);
  const { field, list, play } = await findPlaces();
  screen.act(AWAY);
  // The library looks through its folders a while after the start.
  await pause(30_000);

  yield {
    what: "start until the list shows",
    milliseconds: await median(RUNS, async () => {
      // The old program must be gone before the watch begins, or its vanishing window would count
      // as a change of the list. The time from here to the start of the watch is not part of the
      // figure.
      await end(program);
      const milliseconds = await screen.measureChange(list, () => {
        program = openProgram(folder, screen);
      });
      await pause(5000);
      return milliseconds;
    }),
    goal: 800,
  };
  await pause(30_000);

  // Gives only the time from Return to the last change of the list. The two seconds before let the
  // typing come to rest. A search that leaves the picture as it was makes `measureChange` throw
  // after a minute, so each text has to change the list.
  const search = async (text: string) => {
    // The click gives the field the keys, and ctrl+a lets the new text replace the old. The text
    // stands last because xdotool types whatever follows `type`.
    screen.act(`mousemove ${field.x} ${field.y} click 1 ${AWAY} key ctrl+a type --delay 30 ${text}`);
    await pause(2000);
    return screen.measureChange(list, () => screen.act("key Return"));
  };
  // Does not click, so it relies on the field still having the keys from `search`. It brings back
  // the full list from which the next search starts.
  const clear = async () => {
    screen.act("key ctrl+a");
    await pause(500);
    return screen.measureChange(list, () => screen.act("key BackSpace"));
  };
  const cleared: number[] = [];
  const searchAndClear = async (text: string) => {
    const milliseconds = await search(text);
    cleared.push(await clear());
    return milliseconds;
  };
  // Counts on through both rows: 12345, 12346 and 12347, then quxqu12348 and so on. No run can
  // gain from an answer kept for an earlier text.
  let number = 12_345;
  yield {
    what: "Enter until the one title shows",
    milliseconds: await median(RUNS, () => searchAndClear(`${number++}`)),
    goal: 50,
  };
  yield {
    what: 'Enter until "nothing found" shows',
    milliseconds: await median(RUNS, () => searchAndClear(`quxqu${number++}`)),
    goal: 50,
  };
  // Each search of the two rows above left one time here, so this row must come after them. The
  // length is read before the first `pop` shortens the list.
  yield {
    what: "search emptied, until all titles show",
    milliseconds: await median(cleared.length, () => cleared.pop() ?? 0),
    goal: 70,
  };

  const [often, longest] = await measureWheel(screen, list);
  yield { what: "19 of 20 pictures while the wheel turns", milliseconds: often, goal: 17 };
  yield { what: "the longest wait for a picture meanwhile", milliseconds: longest, goal: 50 };

  // A fresh start, so that the memory holds nothing that the searches and the wheel left behind.
  await end(program);
  program = openProgram(folder, screen);
  screen.act(AWAY);
  await pause(60_000);
  yield { what: "memory at rest, all processes", megabytes: costsOf(program).megabytes, goal: 450 };
  screen.act(`mousemove ${play.x} ${play.y} click 1 ${AWAY}`);
  await pause(5000);
  const before = costsOf(program).seconds;
  await pause(PLAYING_SECONDS * 1000);
  // Processor time of the whole family of processes, spread over the seconds of playing: 1.5 s
  // used within 30 s gives 50 ms. The five seconds before keep the start of the title out of it,
  // and its 200 s outlast both waits.
  yield {
    what: "processor for a second of a title that plays in view",
    milliseconds: ((costsOf(program).seconds - before) * 1000) / PLAYING_SECONDS,
    goal: 70,
  };
  await end(program);

  yield* measureBareBrowser(screen, folder.path, list);
  if (existsSync(PEER) && PEER_TOOLS.every((tool) => existsSync(tool))) {
    yield* measurePeer(screen, folder.path, SONGS);
  }
}

/** With one title that lasts, which stands first. */
async function fillLibrary(folder: ProgramFolder): Promise<void> {
  const music = join(folder.path, "Musik");
  makeMusic(join(folder.path, "Lang"), [{ title: "Aal", artist: "Aal", seconds: 200 }]);
  generateSongs(music, SONGS, SONGS_OF_ALBUM);
  // Moved in before the program starts, so that the one scan finds it together with the generated
  // songs.
  renameSync(join(folder.path, "Lang"), join(music, "Aal"));
  await using program = startProgram(folder);
  const page = await program.page();
  await askMusic(page, { action: "scan" });
  // Waits for a count with a point before its last three digits, such as "100.000 ". With fewer
  // than 1,000 songs none would appear, and the wait would fail after ten minutes.
  await page.locator(".result-count", { hasText: /\d\.\d{3} / }).waitFor({ timeout: 600_000 });
  await program.close();
}

function openProgram(folder: ProgramFolder, { display }: Screen): ChildProcess {
  // Nobody looks at that port once the places are known.
  const env = { ...process.env, DISPLAY: display, KLANGFACH_TOOLS: TOOLS_PORT };
  return spawn(process.execPath, [folder.host("main-chromium.js")], { env, stdio: "ignore" });
}

/**
 * Listens before it sends the signal, so that a quick exit is not missed. The program must still
 * run: for one that has already ended, the event would not come again.
 */
async function end(program: ChildProcess): Promise<void> {
  const ended = once(program, "exit");
  program.kill("SIGTERM");
  await ended;
}

/** Where the search, the list and its first button stand on the screen. */
async function findPlaces() {
  const address = `http://127.0.0.1:${TOOLS_PORT}`;
  // The port refuses connections until the program has opened it; each refusal becomes undefined
  // and leads to another try.
  while (!(await fetch(`${address}/json/version`).catch(() => undefined))) await pause(200);
  const browser = await chromium.connectOverCDP(address);
  const [context] = browser.contexts();
  const isMain = () => context?.pages().find((page) => page.url().endsWith("/index.html"));
  while (!isMain()) await pause(200);
  const page = isMain();
  if (!page) throw new Error("The program has no window");
  await page.locator(".music-row").first().waitFor({ timeout: 60_000 });
  // Takes all that the window has beyond its page as lying to the left and above. With the window
  // at 0,0, 850 high outside and 820 inside, the page begins at 30, and an element at 100 in the
  // page stands at 130 on the screen.
  const [left = 0, top = 0] = await page.evaluate(() => [
    window.screenX + window.outerWidth - window.innerWidth,
    window.screenY + window.outerHeight - window.innerHeight,
  ]);
  const placeOf = async (selector: string): Promise<Rectangle> => {
    const { height, width, x, y } = (await page.locator(selector).first().boundingBox()) as Rectangle;
    return {
      x: Math.round(left + x),
      y: Math.round(top + y),
      width: Math.floor(width),
      height: Math.floor(height),
    };
  };
  const middleOf = async (selector: string) => {
    const { height, width, x, y } = await placeOf(selector);
    return { x: x + Math.floor(width / 2), y: y + Math.floor(height / 2) };
  };
  const places = {
    field: await middleOf("[data-field-id1988='3551']"),
    list: await placeOf(".music-scroller"),
    play: await middleOf(".row-play"),
  };
  // Playwright only disconnects from a browser that it joined in this way, so the program runs on.
  await browser.close();
  return places;
}
