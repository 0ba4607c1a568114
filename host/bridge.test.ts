import { setImmediate as allDone } from "node:timers/promises";
import { deflateRawSync } from "node:zlib";
import { expect, test, vi } from "vitest";
import {
  BRIDGE_OPERATIONS,
  type KFNative,
  REQUEST_CHANNELS,
  type RequestChannelName,
  type WindowMode,
  type WindowRole,
} from "../shared/bridge";
import { CodedError } from "../shared/errors";
import { joinText, type LongText, sendAhead } from "../shared/long-text";
import { waitFor } from "../shared/testing/wait";
import type { ServiceFactories } from "./services";
import { openPage } from "./testing/fake-page";
import type { FakeWindow } from "./testing/fake-window";
import { openPlayerProgram, openProgram } from "./testing/program";
import type { WindowLayout } from "./windows/layout";

/**
 * The `Record` type makes a new request channel a compile error here until its call is named, so
 * the loops over `CHANNELS` can't miss one.
 */
const CALLS: Record<RequestChannelName, keyof KFNative> = {
  music: "musicRequest1500",
  paths: "pathRequest1950",
  radio: "radioRequest1980",
  cover: "coverRequest1200",
  lan: "lanRequest1020",
  update: "updateRequest1020",
  cloud: "cloudRequest",
  discogs: "discogsRequest",
};
const CHANNELS = Object.keys(CALLS) as RequestChannelName[];

interface Content {
  name: string;
  content: LongText;
}

/** Every service of a request channel, answering with the same work. */
function services(request: (fields: unknown) => unknown): ServiceFactories {
  // The cast to `never` lets one small object pass as any of the services; only `request` and
  // `close` are there to be called.
  const service = () =>
    ({ request: async (fields: unknown) => request(fields), close: async () => {} }) as never;
  // There is no entry for `paths`, which is why the tests below either leave that channel out or
  // expect its own error.
  return {
    music: service,
    radio: service,
    cover: service,
    lan: service,
    update: service,
    cloud: service,
    discogs: service,
  };
}

/**
 * Without factories the program opens with its defaults, which the tests use for services that are
 * absent.
 */
async function openChannels(factories?: ServiceFactories) {
  const program = await openProgram(factories && { services: factories });
  return {
    ...program,
    /** Sends a request and gives its answer; undefined when none comes. */
    async ask(name: RequestChannelName, id: unknown, json: unknown) {
      const { native, events } = program.page;
      // Emptied in place, because the page keeps adding to this same array; a new array would stay
      // empty.
      events.length = 0;
      (native[CALLS[name]] as (id: unknown, json: unknown) => void)(id, json);
      // Waits one turn of the event loop, so that the promises of a service that answers at once
      // have settled.
      await allDone();
      // Allows no event or exactly one, and that one must carry the answer name of the channel
      // that was asked.
      expect(events.map((event) => event.name)).toEqual(events.length ? [REQUEST_CHANNELS[name].answer] : []);
      return events[0]?.detail;
    },
  };
}

test("every operation has its handler in the host", async () => {
  const { messages } = await openProgram();
  // Exactly one: with none a page that waits for its answer would get no value, and with two the
  // work would run twice.
  const missing = Object.values(BRIDGE_OPERATIONS).filter(
    ({ channel }) => messages.listenerCount(channel) !== 1,
  );
  expect(missing).toEqual([]);
});

test("the page knows the program once it is ready, and the host its language", async () => {
  const { page } = await openProgram({ locale: "fr-CA" });
  // Stands for the moment when the page's document has been read; only then does the page report
  // ready and the host send its first events.
  page.parsed();
  const info = {
    appId: "de.velquor.klangfach",
    version: "3.0.0",
    versionCode: 70,
    platform: "windows",
    nativeBridge: 4,
    displayVersion: "DIZ-3.0.0-R1-ID70F",
    languageBootstrap: { language: "fr", confirmed: false },
    cloudFolder: true,
    directCloudLogin: false,
  };
  // Nothing has been confirmed or opened yet, so each list is empty and the mode is the one the
  // program starts with.
  const windowState = {
    mode: "dj",
    confirmed: [],
    allowed: [],
    spectrum: false,
    preferred: {},
    open: [],
    layoutKey: "",
    positions: {},
  };
  // The language comes first, so the host already knows it when it answers the ready message.
  expect(page.channels).toEqual(["kf:locale", "kf:ready"]);
  expect(page.events).toEqual([
    { name: "kf-native-ready", detail: info },
    { name: "kf-window-state110", detail: windowState },
  ]);
  expect(JSON.parse(page.native.appInfo())).toEqual(info);
  expect(page.native.windowState110()).toEqual(windowState);
  // The request for "r2" changes nothing here: the answer is the current state, still in "dj", and
  // not an echo of the wish.
  expect(page.native.selectWindowMode110("r2")).toEqual(windowState);
  expect(JSON.parse(page.native.startupState())).toEqual({
    launchId: expect.any(String),
    foreground: false,
    shown: true,
  });
});

// What may open depends on the windows already in place. In "dj" the library alone adds nothing,
// but once the spectrum is confirmed as well, library and queue are allowed too.
test.each<[WindowMode, WindowRole[], WindowRole[]]>([
  ["r2", ["main"], ["spectrum", "radio"]],
  ["dj", ["main"], ["spectrum"]],
  ["dj", ["main", "library"], ["spectrum"]],
  ["dj", ["main", "spectrum", "library"], ["spectrum", "library", "queue"]],
])("in mode %s with %j in place, %j may open", async (mode, confirmed, allowed) => {
  const { page } = await openProgram({
    services: {
      windowLayout: () => {
        // Only the methods that this test needs are given; the cast further down hides the rest
        // from the type check.
        const layout: Partial<WindowLayout> = {
          restore: () => ({
            options: { x: 0, y: 0, width: 800, height: 600 },
            fullscreen: false,
            maximized: false,
          }),
          attach: () => {},
          getMode: () => mode,
          confirmedRoles: () => confirmed,
          preferred: () => ({ spectrum: true }),
          positionStatus: () => ({ main: "confirmed" }),
          displayLayout: () => "0:0:1920:1080:1:0",
        };
        return layout as WindowLayout;
      },
    },
  });
  expect(page.native.windowState110()).toEqual({
    mode,
    confirmed,
    allowed,
    spectrum: false,
    preferred: { spectrum: true },
    open: [],
    layoutKey: "0:0:1920:1080:1:0",
    positions: { main: "confirmed" },
  });
});

test("only a known language is confirmed, and it opens the music library's start", async () => {
  const opened = vi.fn();
  const { page } = await openProgram({
    services: {
      // The factory gets the promise that holds back the library's start, so the spy is attached
      // to the real thing that `confirmLanguage3000` opens.
      music: ({ startupReady3000 }) => {
        void startupReady3000.then(opened);
        return services(() => {}).music?.({} as never) as never;
      },
    },
  });
  expect(page.native.confirmLanguage3000("de-DE")).toBe(false);
  // Gives callbacks of an already settled promise the chance to run; without it the next check
  // would pass even if the refused language had opened the start.
  await Promise.resolve();
  expect(opened).not.toHaveBeenCalled();
  expect(page.native.confirmLanguage3000("el")).toBe(true);
  await waitFor(() => expect(opened).toHaveBeenCalledOnce());
});

test("a workbook's member comes back inflated, and a broken one is an error in the page", async () => {
  const { page } = await openProgram();
  // The text has six characters, so 6 is the right inflated size, and 5 below makes the same data
  // fail.
  const member = deflateRawSync("<row/>").toString("base64");
  expect(atob(page.native.inflateXlsx1010(member, 6))).toBe("<row/>");
  // The host answers a failure with a value and the page's side turns that into an exception, so
  // the message is checked there.
  expect(() => page.native.inflateXlsx1010(member, 5)).toThrow("Invalid XLSX compression");
});

test("each channel hears the ids and sizes that it takes, and no others", async () => {
  const { ask } = await openChannels(services((fields) => fields));
  for (const name of CHANNELS.filter((channel) => channel !== "paths")) {
    // Taken from the shared table, so the test follows the limits when they change there.
    const { strictId, limit } = REQUEST_CHANNELS[name];
    // On the channels that aren't strict, 180 letters "ä" take 360 bytes in UTF-8, which shows
    // that the id's length is counted in characters and not in bytes.
    const longest = (strictId ? "a" : "ä").repeat(strictId ? 128 : 180);
    // One character too many and a number are refused everywhere; the strict channels also refuse
    // an empty id, a dot and a line break.
    for (const id of [`${longest}a`, 7, ...(strictId ? ["", "a.b", "a\n"] : [])]) {
      // A bad id gets no answer at all, not even an error.
      expect(await ask(name, id, "{}"), `${name} ${id}`).toBeUndefined();
    }
    expect(await ask(name, longest, "{}")).toMatchObject({ requestId: longest, success: true });

    // Above 1 MiB the text would get needlessly large; the test for texts that are too long covers
    // the music channel.
    if (limit > 1024 * 1024) continue;
    // The frame `{"a":""}` takes 8 bytes and each "ä" takes 2, so the text has exactly `limit`
    // bytes but only about half as many characters. A limit of 16384 would give 8188 letters: 8188
    // × 2 + 8 = 16384.
    const json = `{"a":"${"ä".repeat((limit - 8) / 2)}"}`;
    expect(Buffer.byteLength(json)).toBe(limit);
    expect(await ask(name, "id", json)).toEqual({ requestId: "id", success: true, result: JSON.parse(json) });
    // The added space leaves the JSON valid, so only its size can be the reason for the failure.
    expect(await ask(name, "id", `${json} `)).toMatchObject({ requestId: "id", success: false });
  }
});

test("long texts travel in pieces, between which others are heard", async () => {
  const { page } = await openChannels(services((fields) => fields));
  // Each note takes two UTF-16 units, so the first part has 1.4 million of them, and a cut in the
  // wrong place would split a character.
  const parts = ["\u{1f3b5}".repeat(700_000), "ä"];
  // The pieces go ahead of the request, and what comes back is only a name, which the request
  // carries in place of the text.
  const name = page.tellText(sendAhead(parts));
  page.native.cloudRequest("first", '{"content":"short"}');
  page.native.cloudRequest("second", JSON.stringify({ name: "a", content: name }));
  // The long answer needs many turns of the event loop, so a single wait as in `ask` wouldn't do.
  await waitFor(() => expect(page.events).toHaveLength(2));
  const [first, second] = page.events.map(({ detail }) => detail as { requestId: string; result: Content });
  expect(first).toMatchObject({ requestId: "first", result: { content: "short" } });
  expect(second?.result.name).toBe("a");
  expect(second?.result.content.length).toBeGreaterThan(2);
  // Compared outside `expect`, so that a failure doesn't print millions of characters.
  expect(joinText(second?.result.content ?? "") === parts.join("")).toBe(true);
  // Each is given once, and a new page doesn't get what the one before it had begun.
  const late = page.tellText(sendAhead(parts));
  // Reading the document again makes the page report ready, and the host then drops the texts it
  // still holds. The name in the third request therefore stands for nothing and comes back as
  // plain text.
  page.parsed();
  page.native.cloudRequest("third", JSON.stringify({ content: late }));
  await waitFor(() => expect(page.events.at(-1)?.detail).toMatchObject({ result: { content: late } }));
});

test("a music request is served under its channel's id", async () => {
  const { ask } = await openChannels(services((fields) => fields));
  // The id inside the request is overwritten by the channel's, so a page can't have its work filed
  // under one id and answered under another.
  expect(await ask("music", "own", '{"action":"query","requestId1970":"other"}')).toEqual({
    requestId: "own",
    success: true,
    result: { action: "query", requestId1970: "own" },
  });
});

/**
 * These two channels show fixed sentences whatever the service said; only the code and the waiting
 * time tell the failures apart.
 */
const CLOUD = "Der Ordnerzugriff ist fehlgeschlagen. Bitte die Verbindung und die Vorschau prüfen.";
const DISCOGS = "Die Discogs-Abfrage ist fehlgeschlagen.";

// Each row gives a kind of failure, the services that cause it, and the fields each channel adds
// to `requestId` and `success`. A channel that a row doesn't name isn't asked.
test.each<[string, ServiceFactories | undefined, Partial<Record<RequestChannelName, object>>]>([
  [
    "an absent service",
    undefined,
    {
      music: { error: "Music library unavailable", code: "unavailable" },
      radio: { code: "unavailable" },
      cover: { error: "unavailable" },
      lan: { error: "unavailable", code: "unavailable" },
      update: { error: "unavailable" },
      cloud: { error: CLOUD, code: "unavailable", retryAfterSeconds: 0 },
      discogs: { error: DISCOGS, code: "unavailable", retryAfterSeconds: 0 },
    },
  ],
  [
    "a failure with a code",
    services(() => {
      // The capitals in the code are deliberate input: cloud and discogs answer in lower case,
      // while music, radio and lan pass it on as it is.
      throw new CodedError("Rate_Limit", "the service's own words", { retryAfterSeconds: 7 });
    }),
    {
      music: { error: "the service's own words", code: "Rate_Limit" },
      paths: { error: "Unsupported path request" },
      radio: { code: "Rate_Limit" },
      cover: { error: "the service's own words" },
      lan: { error: "the service's own words", code: "Rate_Limit" },
      update: { error: "the service's own words" },
      cloud: { error: CLOUD, code: "rate_limit", retryAfterSeconds: 7 },
      discogs: { error: DISCOGS, code: "rate_limit", retryAfterSeconds: 7 },
    },
  ],
  [
    "a failure without a word",
    services(() => {
      // With an empty message and no code, each channel has to fall back on words or a code of its
      // own.
      throw new Error();
    }),
    {
      music: { error: "Music request failed", code: "failed" },
      radio: { code: "radio_unavailable" },
      cloud: { error: CLOUD, code: "failed", retryAfterSeconds: 0 },
    },
  ],
])("%s is answered as each channel's page expects it", async (_name, factories, failures) => {
  const { ask } = await openChannels(factories);
  for (const [name, failure] of Object.entries(failures)) {
    // `toEqual` also fails on extra fields, so a channel that leaks the service's message where it
    // shouldn't is noticed.
    expect(await ask(name as RequestChannelName, "id", "{}"), name).toEqual({
      requestId: "id",
      success: false,
      ...failure,
    });
  }
});

test("what is too long or no JSON never reaches a service", async () => {
  const request = vi.fn();
  const { ask } = await openChannels(services(request));
  // One more than 16 KiB. Repeated 1024 times it has 16,778,240 characters, which is 1024 more
  // than 16 MiB and so too much for the music channel as well.
  const tooLong = " ".repeat(16385);
  expect(await ask("music", "id", tooLong.repeat(1024))).toMatchObject({
    error: "Data exceeds limit",
    code: "failed",
  });
  expect(await ask("radio", "id", tooLong)).toMatchObject({ code: "radio_unavailable" });
  expect(await ask("update", "id", tooLong)).toMatchObject({ error: "Data exceeds limit" });
  expect(await ask("discogs", "id", tooLong)).toMatchObject({ code: "failed", retryAfterSeconds: 0 });
  expect(await ask("cover", "id", "{")).toMatchObject({ error: expect.stringContaining("JSON") });
  // Something other than a string is refused with the same words as a text that is too long.
  expect(await ask("lan", "id", 7)).toMatchObject({ error: "Data exceeds limit" });
  expect(request).not.toHaveBeenCalled();
});

// The page waits for an event after each of these calls, so an absent service must still produce
// one, with the id of the request where there was one.
test("without their services, speech and printing say so at once", async () => {
  const { page } = await openProgram();
  page.native.startListening("de-DE");
  page.native.speakRequest("Hallo", "de-DE", "s1");
  page.native.printDocument("<p>", "Liste", "portrait", "p1");
  expect(page.events).toEqual([
    { name: "kf-speech-error", detail: { code: "unavailable", source: "recognition", requestId: "" } },
    { name: "kf-speech-error", detail: { code: "tts-unavailable", source: "tts", requestId: "s1" } },
    { name: "kf-print-error", detail: { code: "print", requestId: "p1" } },
  ]);
});

test("events that aren't meant for the page never reach it", async () => {
  const { page } = await openProgram({
    services: {
      // The service emits two events, but only one of them has a name on the list for the page;
      // the other is dropped without an error.
      lan: ({ emit }) => ({
        request: async () => {
          emit("kf-lan1020-acknowledged", { id: "1" });
          emit("kf-lan1020-incoming", { id: "1", payload: {} });
        },
        close: () => {},
      }),
    },
  });
  page.native.lanRequest1020("", "{}");
  await allDone();
  expect(page.events.map(({ name }) => name)).toEqual(["kf-lan1020-incoming", "kf-lan1020-result"]);
});

test("nobody but the main window's own page is heard", async () => {
  const request = vi.fn();
  const program = await openProgram({ services: services(request) });
  const { window, windows, desktop, page: trusted, log } = program;
  // Shows that this page is heard at first, so its silence later can only come from its changed
  // address.
  trusted.native.confirmLanguage3000("de");
  const trustedFrame = window.webContents.mainFrame;
  const other = desktop.createWindow({});
  await other.loadURL(trustedFrame.url);
  const otherWindow = windows.at(-1);
  if (!otherWindow) throw new Error("No other window");

  // Each has one thing wrong: the right address in another window, another frame in the right
  // window with the same address, and a message without a frame.
  const strangers = [
    openPage(program, otherWindow),
    openPage(program, window, { url: trustedFrame.url }),
    openPage(program, window, null),
  ];
  for (const { native, parsed } of strangers) expectNoAnswer(native, parsed);
  // The frame object stays the same and only its address changes, so the host must look at the
  // address with each message and not remember an earlier verdict.
  trustedFrame.url = "app://klangfach/index.html?spectrum1605=1";
  expectNoAnswer(trusted.native, trusted.parsed);
  await allDone();

  expect(request).not.toHaveBeenCalled();
  // The strangers also call `closeApp`; had one been heard, the program's end would stand in the
  // log.
  expect(log).not.toContain("ended");
  expect(otherWindow.webContents.sent).toEqual([]);
  // The program sends `kf-app-state` of its own accord, so that event says nothing about an
  // answer.
  expect(trusted.events.filter(({ name }) => name !== "kf-app-state")).toEqual([]);
});

/**
 * Calls that return a value must give the neutral one at once. Those at the end return nothing, so
 * the caller checks their effects after a wait.
 */
function expectNoAnswer(native: KFNative, parsed: () => void): void {
  expect([native.appInfo(), native.startupState()]).toEqual(["{}", "{}"]);
  expect([
    native.windowState110(),
    native.selectWindowMode110("r2"),
    native.confirmWindow120("main"),
  ]).toEqual([{}, {}, {}]);
  expect(native.petWindows2000()).toEqual([]);
  expect(native.confirmLanguage3000("en")).toBe(false);
  expect(() => native.inflateXlsx1010(deflateRawSync("a").toString("base64"), 1)).toThrow();
  parsed();
  native.musicRequest1500("id", "{}");
  native.importFile();
  native.speak("Hallo", "de-DE");
  native.closeApp();
}

test("the spectrum window's page may only switch full screen and close its window", async () => {
  const program = await openPlayerProgram({ mode: "r2" });
  const { messages, page, windows } = program;
  page.native.openSpectrum1605();
  await waitFor(() => expect(windows).toHaveLength(2));
  const [main, spectrum] = windows;
  if (!spectrum || !main) throw new Error("Missing window");
  const address = "app://klangfach/index.html?spectrum1605=1&lang=de";
  // Builds the message by hand, because the fake page would send from its own frame and address.
  // The address stays on the frame after the call, so each call sets the one it needs.
  function send(channel: string, { webContents }: FakeWindow, url: string, action?: string): unknown {
    webContents.mainFrame.url = url;
    const message = { sender: webContents, senderFrame: webContents.mainFrame, returnValue: undefined };
    messages.emit(channel, message, action);
    return message.returnValue;
  }
  // Asking is also a check of access: a refused sender gets `false` whatever the window's state.
  const isFullScreen = () => send("kf:spectrum-state1605", spectrum, address);

  send("kf:spectrum-control1605", spectrum, address, "fullscreen");
  expect(isFullScreen()).toBe(true);
  // One character more, another parameter, the main page's address and another scheme: the
  // spectrum's address has to match as a whole.
  for (const url of [
    `${address}x`,
    `${address}&more=1`,
    "app://klangfach/index.html",
    "https://klangfach/",
  ]) {
    // The window is in full screen here, so `false` means refused and not merely windowed.
    expect(send("kf:spectrum-state1605", spectrum, url)).toBe(false);
    send("kf:spectrum-control1605", spectrum, url, "close");
  }
  // The right address doesn't help in the wrong window.
  expect(send("kf:spectrum-state1605", main, address)).toBe(false);
  // Still true, so none of the refused "close" messages reached the window.
  expect(isFullScreen()).toBe(true);
  // The same action switches back, as it is a toggle and not a command to enter full screen.
  send("kf:spectrum-control1605", spectrum, address, "fullscreen");
  expect(isFullScreen()).toBe(false);
  send("kf:spectrum-control1605", spectrum, address, "close");
  expect(spectrum.gone).toBe(true);
});
