/*
 * Starts the program with chosen services, platform and folders, and reads what it did from the
 * log, the windows, the message boxes and the events that reached the page. Tests that only need
 * the result await openProgram. Those that act during the start, or expect it to end early, use
 * startProgram, which returns at once with the pending start beside the windows and boxes. Service
 * factories handed in by a test either note their calls, keep the options they were given, or
 * throw.
 */
import { rmSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { SecretCodec } from "../catalogue/host/discogs";
import type { MusicLibraryOptions } from "../music/contract";
import { waitFor, waitUntil } from "../shared/testing/wait";
import { dataPaths } from "./data/data-folder";
import type { ServiceFactories } from "./services";
import { openProgram, programFolder, startProgram } from "./testing/program";

/** Every service that has a place in the start; each notes its creation. */
function notingServices(log: string[]): ServiceFactories {
  // The return type never fits every factory, so one function can stand for all of them. The
  // object has the methods that the start and the end of the program may call.
  const service = (name: string) => (): never => {
    log.push(name);
    return { start: () => log.push(`${name} start`), close: async () => {}, stop: () => {} } as never;
  };
  return {
    screenAwake: service("screenAwake"),
    // push returns the new length; void keeps that number from being taken for the sources.
    privateSources: async () => void log.push("privateSources"),
    ownerOneDrive: service("ownerOneDrive"),
    music: service("music"),
    cloud: service("cloud"),
    discogs: service("discogs"),
    radio: service("radio"),
    cover: service("cover"),
    lan: service("lan"),
    update: service("update"),
    windowRecovery: service("windowRecovery"),
  };
}

test("the program starts in its order", async () => {
  const log: string[] = [];
  // On Windows, because the app id and the graphics setting are only touched there.
  const { folder } = await openProgram({ log, services: notingServices(log), platform: "win32" });
  const { userDataPath } = dataPaths(folder.programDirectory);
  // The whole log is compared, so a step that is moved, added or lost fails here. The paths
  // precede the lock because Electron keeps the lock in the userData folder, and schemes can't be
  // registered once the platform is ready.
  expect(log).toEqual([
    "setName Klangfach",
    `setPath userData ${userDataPath}`,
    `setPath sessionData ${userDataPath}`,
    "setAppUserModelId de.velquor.klangfach",
    "disableHardwareAcceleration",
    "registerSchemes app kfprint",
    "lock",
    "whenReady",
    "screenAwake",
    "screenAwake start",
    "privateSources",
    "ownerOneDrive",
    "music",
    "cloud",
    "discogs",
    "radio",
    "handle app",
    "refusePermissions",
    "removeApplicationMenu",
    "cover",
    "lan",
    "update",
    "createWindow",
    "windowRecovery",
    "load app://klangfach/index.html",
  ]);
});

test("a window shows once its page is drawn, and also when it is never told so", async () => {
  // Only timeouts are held back; all else runs in real time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const { started, windows } = startProgram({ neverReady: true });
  // A pending timer shows that the start has made its window and now waits for the page to be
  // drawn.
  await waitUntil(() => vi.getTimerCount() > 0);
  expect(windows[0]?.visible).toBe(false);
  windows[0]?.emit("ready-to-show");
  expect(windows[0]?.visible).toBe(true);
  // Whoever wants it out of the way by then isn't disturbed.
  windows[0]?.minimize();
  await started;
  expect(windows[0]?.minimized).toBe(true);

  const late = startProgram({ neverReady: true });
  await waitUntil(() => vi.getTimerCount() > 0);
  // No ready-to-show comes this time, so the timer alone has to show the window.
  await vi.runAllTimersAsync();
  await late.started;
  expect(late.windows[0]?.visible).toBe(true);
});

test("secrets are sealed by Windows, and nowhere else", async () => {
  const codecs: SecretCodec[] = [];
  const services: ServiceFactories = {
    discogs({ codec }) {
      codecs.push(codec);
      return { request: async () => {}, cover: async () => undefined, close: () => {} };
    },
  };
  // One after the other, so codecs[0] is the one from Windows and codecs[1] the one from Linux.
  for (const platform of ["win32", "linux"] as const) await openProgram({ services, platform });
  expect(await Promise.all(codecs.map((codec) => codec.available()))).toEqual([true, false]);
  const sealed = await codecs[0]?.encrypt("token");
  // An encrypt that merely passed the text through would also survive the round trip below.
  expect(sealed?.toString()).not.toBe("token");
  expect(sealed && (await codecs[0]?.decrypt(sealed))).toBe("token");
});

test("the main window opens with the place, the title and the limits of the program", async () => {
  const { window, folder } = await openProgram();
  // Visible although its options say show: false: it is made hidden and shown later.
  expect(window.visible).toBe(true);
  // Compared exactly, apart from the session and the web preferences, where further entries are
  // allowed.
  expect(window.options).toEqual({
    width: 1200,
    height: 850,
    minWidth: 370,
    minHeight: 620,
    title: "DIZ-3.0.0-R1-ID70F",
    icon: join(folder.hostDirectory, "assets/klangfach.png"),
    show: false,
    autoHideMenuBar: true,
    webPreferences: expect.objectContaining({
      session: expect.objectContaining({ name: dataPaths(folder.programDirectory).sessionDataPath }),
      preload: join(folder.hostDirectory, "preload.cjs"),
      sandbox: true,
      contextIsolation: true,
      webSecurity: true,
    }),
  });
});

test("a program that isn't whole stops before it touches anything", async () => {
  const { started, log } = startProgram({ folder: programFolder({ build: { version: "3.0" } }) });
  // The metadata is read before the first call on the app and outside the try of startHost, so the
  // start rejects, shows no box and leaves the log empty.
  await expect(started).rejects.toThrow("Invalid build metadata");
  expect(log).toEqual([]);
});

test("missing data is told without a lock, so that it shows beside a running program", async () => {
  const folder = programFolder();
  rmSync(dataPaths(folder.programDirectory).sessionDataPath, { recursive: true });
  // With the lock asked for, the other instance would make this start quit without a word, and the
  // box would never appear.
  const { started, log, boxes } = startProgram({ folder, otherInstance: true });
  await started;
  expect(boxes).toEqual([expect.stringMatching(/^Klangfach konnte nicht starten: ENOENT.*Profil/)]);
  expect(log).not.toContain("lock");
  expect(log.at(-1)).toBe("ended");
});

test("a second start quits at once, and the first one comes forward", async () => {
  const second = startProgram({ otherInstance: true });
  await second.started;
  // Nothing follows the refused lock but the end: no wait for the platform, no service and no
  // window.
  expect(second.log.slice(-2)).toEqual(["lock", "ended"]);

  const first = startProgram();
  // The event may come before there is a window; the handler then passes it over.
  first.app.emit("second-instance");
  expect(first.windows).toEqual([]);
  await first.started;
  const [window] = first.windows;
  // Minimized and hidden at once, so that coming forward has to undo both.
  window?.minimize();
  window?.hide();
  first.app.emit("second-instance");
  expect(window).toMatchObject({ minimized: false, visible: true, focused: true });
});

test("a window in trouble comes forward with its question", async () => {
  const activate = vi.fn();
  const { app } = await openProgram({
    services: { windowRecovery: () => ({ activate, handleClose: () => false }) as never },
  });
  app.emit("second-instance");
  // The recovery takes the event in place of bringForward, so its question isn't passed over.
  expect(activate).toHaveBeenCalledOnce();
});

test("broken settings of some services don't keep the program from starting", async () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  const broken = () => {
    throw new Error("broken settings");
  };
  const { page } = await openProgram({
    services: { privateSources: broken, cloud: broken, discogs: broken },
  });
  // Only the private sources are logged. Cloud and discogs go through orAbsent, which drops the
  // error.
  expect(logged.mock.calls).toEqual([["private_sources_invalid"]]);
  // A request to an absent service is still answered, so the page doesn't wait for good.
  page.native.cloudRequest("a", "{}");
  page.native.discogsRequest("b", "{}");
  await waitFor(() => {
    expect(page.events.map(({ detail }) => detail)).toEqual([
      expect.objectContaining({ requestId: "a", code: "unavailable" }),
      expect.objectContaining({ requestId: "b", code: "unavailable" }),
    ]);
  });
  logged.mockRestore();
});

test("the program starts without the user's own folders, which may lie on a drive that isn't connected", async () => {
  const music = vi.fn<NonNullable<ServiceFactories["music"]>>();
  const { page } = await openProgram({ lostFolders: ["documents", "music"], services: { music } });
  // A lost music folder reaches the library as an empty path and not as an error.
  expect(music).toBeCalledWith(expect.objectContaining({ windowsMusicPath1980: "" }));
  // Without a documents folder the start falls back to the home folder, which then appears as the
  // place for exports.
  page.native.pathRequest1950("a", JSON.stringify({ action: "status" }));
  await waitFor(() =>
    expect(page.events.at(-1)?.detail).toMatchObject({ result: { export: "/home/user/home" } }),
  );
});

test("any other failure is told in the user's language and ends the program", async () => {
  const { started, log, boxes } = startProgram({
    locale: "en-GB",
    services: {
      // Music isn't created through orAbsent, so unlike a broken cloud or discogs its error ends
      // the start.
      music: () => {
        throw new Error("Music catalog paths required");
      },
    },
  });
  await started;
  expect(boxes).toEqual(["Klangfach could not start: Music catalog paths required"]);
  expect(log.at(-1)).toBe("ended");
});

test("closing the window while its page loads is no failure", async () => {
  // load runs only after the start has waited for the platform, so program is assigned by the time
  // it is read.
  const program = startProgram({ load: async () => program.windows[0]?.close() });
  await program.started;
  expect(program.boxes).toEqual([]);
  expect(program.log.at(-1)).toBe("ended");
});

test("a private build hands its owner's sources to the music library", async () => {
  vi.stubEnv("OneDrive", "C:\\OneDrive");
  // Left unset among the three, to show that a missing variable leaves no gap: the roots expected
  // below are the other two.
  vi.stubEnv("OneDriveConsumer", undefined);
  vi.stubEnv("OneDriveCommercial", "C:\\Work");
  const given: MusicLibraryOptions[] = [];
  const services: ServiceFactories = {
    ownerSeed: {
      key: "",
      iv: "",
      ciphertext: "",
      revision: "1",
      index: { file: "elsewhere", root: "M:\\Musik" },
    },
    music: (options) => {
      given.push(options);
      return {
        request: async () => {},
        handleAudio: async () => undefined,
        artworkFile6800: async () => undefined,
        save: async () => {},
        close: async () => {},
      };
    },
  };
  // Both starts get the same seed; the edition decides what becomes of it. The stubbed variables
  // have to last until both are over.
  const { folder } = await openProgram({ services, edition: "private", platform: "win32" });
  await openProgram({ services, folder: programFolder() });
  vi.unstubAllEnvs();
  // The private edition gets the OneDrive folders, the recycling and the seed, but no index. The
  // other gets only the index: its root is passed on as it stands, while its file comes out under
  // resources/app and not as "elsewhere".
  expect(given).toEqual([
    expect.objectContaining({
      personalHome6800: true,
      ownerIndex1990: undefined,
      privateOneDriveRoots: ["C:\\OneDrive", "C:\\Work"],
      recycleOneDriveFile: expect.any(Function),
      seedPath: join(folder.hostDirectory, "web/data/private-music-seed-1500.json"),
    }),
    expect.objectContaining({
      personalHome6800: false,
      ownerIndex1990: {
        file: expect.stringContaining(join("resources/app/music-index1990.jsonl.gz")),
        root: "M:\\Musik",
      },
      privateOneDriveRoots: undefined,
      recycleOneDriveFile: undefined,
      seedPath: undefined,
    }),
  ]);
});

test("a program whose interrupted update could not be undone says so before it opens", async () => {
  const { boxes } = await openProgram({ hasMixedFiles: true });
  // A box reads as its title, a colon and its text. The lookahead catches a title without a
  // translation, which would read "undefined".
  expect(boxes).toEqual([expect.stringMatching(/^(?!undefined).+: .*Klangfach/)]);
  expect((await openProgram()).boxes).toEqual([]);
});
