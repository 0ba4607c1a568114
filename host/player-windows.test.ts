import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { PlayerWindowRole } from "../shared/bridge";
import { waitFor } from "../shared/testing/wait";
import { openPlayerProgram } from "./testing/program";

const display = "0:0:1920:1080:1:0";
const place = {
  bounds: { x: 40, y: 50, width: 700, height: 600 },
  displayId: 1,
  displayBounds: { x: 0, y: 0, width: 1920, height: 1080 },
  fullscreen: false,
  maximized: false,
};
const allPlaced = {
  mode: "dj",
  confirmedPositions: { [display]: { main: place, spectrum: place, library: place, queue: place } },
};

async function open(layout: object) {
  const program = await openPlayerProgram(layout);
  const { desktop, folder, page, window, windows } = program;
  function popUp(role: PlayerWindowRole) {
    const frameName = `diz110-${role}`;
    const answer = window.webContents.openHandler({ url: "about:blank", frameName }) as {
      action: string;
      overrideBrowserWindowOptions?: object;
    };
    if (answer.action === "deny") return undefined;
    const created = desktop.createWindow(answer.overrideBrowserWindowOptions ?? {});
    window.webContents.emit("did-create-window", created, { url: "about:blank", frameName });
    return windows.at(-1);
  }
  const left = () => {
    const file = join(folder.programDirectory, "Daten/Einstellungen/window-layout110.json");
    return JSON.parse(readFileSync(file, "utf8")).open?.r2;
  };
  /** What the page heard last. */
  const state = () => page.events.findLast(({ name }) => name === "kf-window-state110")?.detail;
  return { ...program, popUp, left, state };
}

test("the spectrum takes the radio's place, and is left open unless the user closes it", async () => {
  const { left, page, popUp, state, windows } = await open({ mode: "r2" });
  const radio = popUp("radio");
  expect(state()).toMatchObject({ open: ["radio"], spectrum: false });
  page.native.openSpectrum1605();
  await waitFor(() => expect(state()).toMatchObject({ open: [], spectrum: true }));
  expect([radio?.gone, popUp("radio"), left()]).toEqual([
    true,
    undefined,
    { spectrum: true, library: false },
  ]);
  const spectrum = windows.at(-1);
  expect(spectrum?.options).toMatchObject({ minWidth: 360, minHeight: 290, title: "Frequenzanzeige" });
  // On the only display it leaves the player's menu and buttons free.
  expect(spectrum?.getBounds()).toEqual({ x: 0, y: 680, width: 650, height: 400 });

  spectrum?.minimize();
  page.native.openSpectrum1605();
  await waitFor(() => expect(spectrum?.minimized).toBe(false));
  page.native.hidePlayerWindows120();
  await waitFor(() => expect(spectrum?.gone).toBe(true));
  expect(left()).toMatchObject({ spectrum: true });
  page.native.openSpectrum1605();
  await waitFor(() => expect(windows).toHaveLength(2));
  windows.at(-1)?.close();
  expect([left().spectrum, state()]).toMatchObject([false, { spectrum: false }]);
});

test("a window of its own opens where it was confirmed, once for each role", async () => {
  const { page, popUp, state, windows } = await open(allPlaced);
  const library = popUp("library");
  expect(library?.options).toMatchObject({ ...place.bounds, minWidth: 320, title: "Musik-Bibliothek" });
  const queue = popUp("queue");
  expect(popUp("queue")).not.toBe(queue);
  expect(queue?.gone).toBe(true);
  expect(state()).toMatchObject({ open: ["library", "queue"], preferred: { library: true, queue: true } });
  expect(page.native.petWindows2000().map(({ role }) => role)).toEqual(["main", "library", "queue"]);

  expect(page.native.selectWindowMode110("r2")).toMatchObject({
    mode: "r2",
    open: [],
    allowed: ["spectrum", "radio"],
  });
  expect(windows).toHaveLength(1);
  expect(popUp("library")).toBeUndefined();
  expect(page.native.selectWindowMode110("dj")).toMatchObject({
    preferred: { spectrum: true, library: true, queue: true },
  });
});

test("each place opens the way to the next one", async () => {
  const { page, popUp } = await open({});
  expect([page.native.windowState110().allowed, popUp("library")]).toEqual([[], undefined]);
  expect(page.native.confirmWindow120("main")).toMatchObject({ confirmed: ["main"], allowed: ["spectrum"] });
  expect(page.native.confirmWindow120("library")).toMatchObject({ confirmed: ["main"] });
});

test("the display window makes room while the main one hangs", async () => {
  const { page, window, windows } = await open({ mode: "r2" });
  page.native.openSpectrum1605();
  await waitFor(() => expect(windows[1]?.visible).toBe(true));
  window.emit("unresponsive");
  window.close();
  await waitFor(() => expect(windows[1]?.visible).toBe(false));
  window.emit("responsive");
  expect(windows[1]?.visible).toBe(true);

  // One that is out of the way already is left alone.
  windows[1]?.minimize();
  window.emit("unresponsive");
  window.close();
  window.emit("responsive");
  expect(windows[1]).toMatchObject({ minimized: true, visible: true });
});

test("the display window leaves with the main one", async () => {
  const { app, page, window, windows } = await open({ mode: "r2" });
  page.native.openSpectrum1605();
  await waitFor(() => expect(windows).toHaveLength(2));
  window.destroy();
  expect(windows).toEqual([]);
  app.quit();
});
