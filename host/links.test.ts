import { join } from "node:path";
import { setImmediate as allDone } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { waitFor } from "../shared/testing/wait";
import type { ServiceFactories } from "./services";
import { type FakeWindow, preventable } from "./testing/fake-window";
import { openPlayerProgram, openProgram, programFolder } from "./testing/program";

const FAILED = "Die Anleitung oder der Link konnte nicht geöffnet werden.";
const MANUALS = {
  "resources/app/web/manuals/Anleitung.html": "<h1>Anleitung</h1>",
  "resources/app/web/manuals/Flyer.PDF": "%PDF-",
  "resources/app/web/history/KF-Historie-1010-DE.txt": "3.0.0",
};

function openWithManuals(services?: ServiceFactories) {
  return openProgram({ services, folder: programFolder({ files: MANUALS }) });
}

/** Follows a link in a window's page and tells whether the page stayed. */
function follow(window: FakeWindow, url: string): boolean {
  const event = preventable({ url });
  window.webContents.emit("will-navigate", event);
  return event.defaultPrevented;
}

test("a manual opens in a window without scripts, which holds to its page as well", async () => {
  const { window, windows, log } = await openWithManuals();
  expect(follow(window, "app://klangfach/manuals/Anleitung.html?a=1#b")).toBe(true);
  await waitFor(() => expect(log.at(-1)).toBe("load app://klangfach/manuals/Anleitung.html"));
  const manual = windows[1];
  expect(manual?.options).toMatchObject({
    width: 1000,
    height: 820,
    title: "Klangfach – Anleitung",
    parent: window,
    webPreferences: { javascript: false, sandbox: true },
  });

  if (!manual) return;
  expect(follow(manual, "app://klangfach/history/KF-Historie-1010-DE.txt")).toBe(true);
  await waitFor(() => expect(windows[2]?.options.title).toBe("DI-Z – Historie"));
  expect(manual.webContents.openHandler({ url: "about:blank", frameName: "diz110-radio" })).toEqual({
    action: "deny",
  });
});

test.each([
  ["https://example.org/a?b=c", ["openExternal https://example.org/a?b=c"]],
  ["http://example.org/", []],
  ["file:///etc/passwd", []],
  ["app://klangfach/history/KF-Historie-1010-IT.txt", []],
  ["app://klangfach/data/collection.json", []],
])("a link to %s opens %j outside the program", async (url, opened) => {
  const { window, windows, boxes, log } = await openWithManuals();
  log.length = 0;
  expect(window.webContents.openHandler({ url, frameName: "" })).toEqual({ action: "deny" });
  await allDone();
  expect({ log, boxes, windows: windows.length }).toEqual({ log: opened, boxes: [], windows: 1 });
});

test("the page may load itself again", async () => {
  const { window } = await openWithManuals();
  expect(follow(window, "app://klangfach/index.html")).toBe(false);
});

test("a PDF is handed over to be saved, and a manual that isn't there is an error", async () => {
  const bundledPdf = vi.fn(async () => {});
  const { window, boxes, folder } = await openWithManuals({ bundledPdf });
  follow(window, "app://klangfach/manuals/Flyer.PDF");
  await waitFor(() => expect(bundledPdf).toHaveBeenCalled());
  expect(bundledPdf).toHaveBeenCalledWith(
    expect.objectContaining({
      file: join(folder.hostDirectory, "web/manuals/Flyer.PDF"),
      parent: window,
      documentsPath: "/home/user/documents",
      title: "Klangfach – PDF speichern",
    }),
  );
  expect(boxes).toEqual([]);
  follow(window, "app://klangfach/manuals/Missing.html");
  await waitFor(() => expect(boxes).toEqual([FAILED]));
});

test("only the main window's own page may open a player window, and only one that is awaited", async () => {
  const { window, desktop, windows } = await openPlayerProgram({ mode: "r2" });
  const page = window.webContents;
  const ask = (frameName: string) => page.openHandler({ url: "about:blank", frameName }).action;
  expect(["diz110-radio", "diz110-queue", "diz110-main", "radio"].map(ask)).toEqual([
    "allow",
    "deny",
    "deny",
    "deny",
  ]);

  const enter = (frameName: string) => {
    const popUp = desktop.createWindow({});
    page.emit("did-create-window", popUp, { url: "about:blank", frameName });
    return popUp.isDestroyed();
  };
  expect([enter("diz110-radio"), enter("diz110-radio"), enter("diz110-queue")]).toEqual([false, true, true]);
  expect(windows).toHaveLength(2);

  page.mainFrame.url = "app://klangfach/index.html?spectrum1605=1";
  expect(ask("diz110-radio")).toBe("deny");
});
