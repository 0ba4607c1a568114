import { expect, test, vi } from "vitest";
import type { MusicLibrary } from "../music/contract";
import { waitFor, waitUntil } from "../shared/testing/wait";
import type { ServiceFactories } from "./services";
import { openProgram, startProgram } from "./testing/program";

/** A music library whose last write ends when the test says so. */
function slowMusic() {
  let settle = { finish: () => {}, fail: (_error: Error) => {} };
  const closed = new Promise<void>((finish, fail) => {
    settle = { finish, fail };
  });
  const close = vi.fn(() => closed);
  const save = vi.fn(async () => {});
  const library: MusicLibrary = {
    request: async () => {},
    handleAudio: async () => undefined,
    artworkFile6800: async () => undefined,
    save,
    close,
  };
  return { ...settle, close, save, services: { music: () => library } satisfies ServiceFactories };
}

const closeQuestion = { name: "kf-window-close", detail: {} };

test("before the first language is known a close ends the program without a question", async () => {
  const { window, page, log } = await openProgram();
  window.close();
  expect(page.events).not.toContainEqual(closeQuestion);
  expect(log.at(-1)).toBe("ended");
});

test("the page is asked, and the music library's last write is awaited", async () => {
  const music = slowMusic();
  const { window, page, app, log } = await openProgram({ services: music.services });
  expect(page.native.confirmLanguage3000("de")).toBe(true);

  window.minimize();
  window.close();
  expect(page.events).toContainEqual(closeQuestion);
  expect(window).toMatchObject({ gone: false, minimized: false, focused: true });

  // The system's wish to end the program is the same question.
  page.events.length = 0;
  app.quit();
  expect(page.events).toContainEqual(closeQuestion);
  expect(music.close).not.toHaveBeenCalled();

  page.native.closeApp();
  page.events.length = 0;
  window.close();
  page.native.closeApp();
  app.quit();
  expect(page.events).not.toContainEqual(closeQuestion);
  expect(music.close).toHaveBeenCalledOnce();
  expect(log).not.toContain("ended");

  music.finish();
  await waitFor(() => expect(log.at(-1)).toBe("ended"));
});

test("a music library that fails to close is named, and the program ends", async () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  const music = slowMusic();
  const { window, log } = await openProgram({ services: music.services });
  window.close();
  music.fail(Object.assign(new Error("disk full"), { code: "ENOSPC" }));
  await waitFor(() => expect(log.at(-1)).toBe("ended"));
  expect(logged.mock.calls).toEqual([["DIZ music shutdown:", "ENOSPC"]]);
  logged.mockRestore();
});

test("a quit by the updater asks nobody but still waits for the music library", async () => {
  const music = slowMusic();
  let quit = () => {};
  const { page, log } = await openProgram({
    services: {
      ...music.services,
      update: (options) => {
        quit = options.quit;
        return { request: async () => {} };
      },
    },
  });
  page.native.confirmLanguage3000("en");
  quit();
  expect(log).not.toContain("ended");
  music.finish();
  await waitFor(() => expect(log.at(-1)).toBe("ended"));
  expect(page.events).not.toContainEqual(closeQuestion);
});

test("when Windows shuts down, everything is written before, and nothing is waited for", async () => {
  const music = slowMusic();
  const { window, page, log } = await openProgram({ services: music.services });
  page.native.confirmLanguage3000("en");
  window.emit("query-session-end");
  expect(music.save).toHaveBeenCalledOnce();
  expect(log.at(-1)).toBe("flushStorageData");
  // Another program may have stopped the shutdown.
  expect(window.gone).toBe(false);
  window.emit("session-end");
  expect(log.at(-1)).toBe("ended");
  expect(page.events).not.toContainEqual(closeQuestion);
});

test("a window in trouble takes the close over, and its restart is forced after 10 seconds", async () => {
  const music = slowMusic();
  let restart = () => {};
  const { window, page, log } = await openProgram({
    services: {
      ...music.services,
      windowRecovery: ({ onRestart = () => {} }) => {
        restart = onRestart;
        return { activate: () => {}, handleClose: () => true } as never;
      },
    },
  });
  page.native.confirmLanguage3000("de");
  window.close();
  expect(page.events).not.toContainEqual(closeQuestion);
  expect(window.gone).toBe(false);

  vi.useFakeTimers();
  restart();
  expect(log.at(-1)).toBe("relaunch");
  vi.advanceTimersByTime(10_000);
  expect(log.at(-1)).toBe("exit");
  vi.useRealTimers();
});

test("services end with the program", async () => {
  const ended: string[] = [];
  const stop = (name: string) => () => void ended.push(name);
  const { window } = await openProgram({
    services: {
      screenAwake: () => ({ start: () => {}, stop: stop("screenAwake") }),
      speech: () => ({
        isAvailable: () => true,
        voice: async () => {},
        stopVoice: (kind) => void ended.push(kind),
      }),
      cloud: () => ({ request: async () => {}, close: stop("cloud") }),
      discogs: () => ({ request: async () => {}, cover: async () => undefined, close: stop("discogs") }),
      lan: () => ({ request: async () => {}, close: stop("lan") }),
      radio: () => ({ request: () => {}, handle: async () => new Response(), stop: stop("radio") }),
    },
  });
  window.close();
  expect(ended).toEqual(["radio", "screenAwake", "listen", "speak", "cloud", "discogs", "lan"]);
});

test("a program that is ended while its page still loads tells of no failure", async () => {
  const music = slowMusic();
  let failLoad = (_error: Error) => {};
  const load = () => new Promise<void>((_, fail) => (failLoad = fail));
  const { app, boxes, log, started, windows } = startProgram({ load, services: music.services });
  await waitUntil(() => log.some((line) => line.startsWith("load")));
  windows[0]?.destroy();
  app.quit();
  failLoad(new Error("The window is closed"));
  await started;
  music.finish();
  await waitUntil(() => log.at(-1) === "ended");
  expect(boxes).toEqual([]);
});
