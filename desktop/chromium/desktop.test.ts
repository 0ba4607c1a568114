/** The desktop as the program meets it, on the real Chromium. */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { waitFor } from "../../shared/testing/wait";
import type { Desktop, DesktopSession, DesktopWindow } from "../desktop";
import { createChromiumDesktop } from "./desktop";
import { PART_LENGTH } from "./page-messages";
import type { ChromiumWindow } from "./window";

const PRELOAD = `
  const { contextBridge, ipcRenderer } = require("electron");
  contextBridge.exposeInMainWorld("host", {
    ask: (...values) => ipcRenderer.sendSync("ask", ...values),
    tell: (...values) => ipcRenderer.send("tell", ...values),
  });
  ipcRenderer.on("news", (_event, ...values) => window.dispatchEvent(new CustomEvent("news", { detail: values })));`;

let folder: string;
let desktop: Desktop;
let session: DesktopSession;
const exit = vi.spyOn(process, "exit").mockImplementation(() => undefined as never);

/** What the pages' addresses answer; every other one gives an empty page. */
const answers = new Map<string, (request: Request) => Response>();

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "desktop-"));
  vi.stubEnv("XDG_CACHE_HOME", join(folder, "cache"));
  mkdirSync(join(folder, "Profil"));
  writeFileSync(join(folder, "preload.cjs"), PRELOAD);
  desktop = await createChromiumDesktop({ programDirectory: folder, headless: true });
  session = desktop.sessionAt(join(folder, "Profil"));
  session.protocol.handle("app", (request) => {
    const answer = answers.get(new URL(request.url).pathname);
    return answer?.(request) ?? page("<title>Seite</title>");
  });
});
afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));

function page(html: string, headers = {}): Response {
  return new Response(html, { headers: { "content-type": "text/html; charset=utf-8", ...headers } });
}

async function openWindow(path = "/index.html"): Promise<DesktopWindow> {
  const webPreferences = { session, preload: join(folder, "preload.cjs") };
  const window = desktop.createWindow({ title: "Fenster", width: 700, height: 500, webPreferences });
  await window.loadURL(`app://klangfach${path}`);
  return window;
}

const run = (window: DesktopWindow, code: string) => window.webContents.executeJavaScript(code);

/** What a click on the window's close button comes to. */
async function clickClose(window: DesktopWindow): Promise<void> {
  const tools = await (window as ChromiumWindow).webContents.tools();
  // A page that closes has no answer.
  await tools.send("Page.close").catch(() => {});
}

test("a page has its constant origin, its policy, byte ranges and streams", async () => {
  answers.set("/strict.html", () =>
    page("<script>ran = true</script>", { "content-security-policy": "script-src 'self'" }),
  );
  answers.set("/sound", (request) => {
    const range = request.headers.get("range");
    return new Response("ll", {
      status: 206,
      headers: { "content-range": "bytes 2-3/5", "x-asked": `${range}` },
    });
  });
  const cancel = vi.fn();
  answers.set("/radio", () => {
    const pull = async (controller: ReadableStreamDefaultController) => {
      // A source that never waits would leave nobody else a turn.
      await nextTurn();
      controller.enqueue(new Uint8Array(1000));
    };
    return new Response(new ReadableStream({ pull, cancel }));
  });

  const window = await openWindow("/strict.html");
  expect(window.webContents.getURL()).toBe("app://klangfach/strict.html");
  expect(await run(window, "[origin, isSecureContext, 'ran' in window]")).toEqual([
    "http://klangfach.localhost",
    true,
    false,
  ]);
  const sound = `fetch("/sound", { headers: { range: "bytes=2-3" } })
    .then(async (answer) => [answer.status, answer.headers.get("x-asked"), await answer.text()])`;
  expect(await run(window, sound)).toEqual([206, "bytes=2-3", "ll"]);
  const radio = `fetch("/radio").then(async ({ body }) => {
    const reader = body.getReader();
    const { value } = await reader.read();
    await reader.cancel();
    return value.length > 0;
  })`;
  expect(await run(window, radio)).toBe(true);
  await waitFor(() => expect(cancel).toBeCalled());
  window.destroy();
});

test("messages arrive in their order with their sender, whatever their size", async () => {
  const window = await openWindow();
  // It travels in parts, one of which ends within a character, and begins with a mark that decoders like to drop.
  const makeLong = `"\\ufeff" + ("x".repeat(${PART_LENGTH - 2}) + "😀").repeat(5)`;
  const long = `\ufeff${`${"x".repeat(PART_LENGTH - 2)}😀`.repeat(5)}`;
  const heard: unknown[] = [];
  const note = (value: unknown) => (value === long ? "long" : value);
  desktop.messages.on("tell", ({ sender, senderFrame }, ...values) => {
    const isMain = sender === window.webContents && senderFrame === window.webContents.mainFrame;
    heard.push([isMain && senderFrame.url, ...values.map(note)]);
  });
  desktop.messages.on("ask", (event, ...values) => {
    event.returnValue = { heard: heard.length, values: values.map(note) };
  });
  await run(window, `long = ${makeLong}`);
  const speak = `host.tell("1"); host.tell(long, "2"); host.tell([long]); host.ask("ä", null, { a: [1] }, long)`;
  expect(await run(window, speak)).toEqual({ heard: 3, values: ["ä", null, { a: [1] }, "long"] });
  const url = "app://klangfach/index.html";
  expect(heard).toEqual([
    [url, "1"],
    [url, "long", "2"],
    [url, [long]],
  ]);
  // A question that comes while the text is on its way waits for all of it.
  await run(window, "host.tell(long)");
  await waitFor(async () => expect(await run(window, "host.ask()")).toMatchObject({ heard: 4 }));

  // Neither may a question wait for connections that music holds.
  answers.set(
    "/sound",
    () => new Response(new ReadableStream({ start: (it) => it.enqueue(new Uint8Array(9)) })),
  );
  const listen =
    'Promise.all([1, 2, 3, 4, 5, 6].map((sound) => fetch("/sound?" + sound))).then(() => host.ask(7))';
  expect(await run(window, listen)).toMatchObject({ values: [7] });

  const listener = "({ detail }) => news.push(...detail.map((text) => text === long || text))";
  await run(window, `news = []; addEventListener("news", ${listener})`);
  for (const texts of [["1"], [long, "2", long], ["3"]]) window.webContents.send("news", ...texts);
  await waitFor(async () => expect(await run(window, "news")).toEqual(["1", true, "2", true, "3"]));
  window.destroy();
});

test("the program decides on pop-ups, links and whatever else leaves the page", async () => {
  answers.set("/links.html", () =>
    page(`<a id="same" href="/manuals/a.html">a</a><a id="program" href="app://klangfach/b.pdf">b</a>
      <a id="other" href="https://example.org/c">c</a><a id="tab" target="_blank" href="https://example.org/d">d</a>`),
  );
  const window = await openWindow("/links.html");
  const wishes: string[] = [];
  let popUp: DesktopWindow | undefined;
  window.webContents.on("will-navigate", (event) => {
    event.preventDefault();
    wishes.push(event.url);
  });
  window.webContents.setWindowOpenHandler(({ url, frameName }) => {
    wishes.push(`${frameName} ${url}`);
    const place = { x: 40, y: 50, width: 400, height: 300 };
    return frameName !== "library"
      ? { action: "allow", overrideBrowserWindowOptions: { ...place, title: "Warteschlange" } }
      : { action: "deny" };
  });
  window.webContents.on("did-create-window", (created) => {
    popUp = created;
  });

  expect(await run(window, `open("about:blank", "library")`)).toBe(null);
  expect(popUp).toBe(undefined);
  await run(window, `news = []; addEventListener("news", ({ detail }) => news.push(...detail))`);
  const sent: number[] = [];
  const sending = setInterval(() => {
    window.webContents.send("news", sent.length);
    sent.push(sent.length);
  }, 1);
  const draw = `open("about:blank", "radio"); queue = open("about:blank", "queue");
    queue.document.body.append("drawn"); queue.closed`;
  expect(await run(window, draw)).toBe(false);
  clearInterval(sending);
  // Their opener stands still until they run, but misses nothing.
  await waitFor(async () => expect(await run(window, "news")).toEqual(sent));
  await waitFor(() => expect(popUp?.getBounds()).toEqual({ x: 40, y: 50, width: 400, height: 300 }));
  for (const id of ["same", "program", "other", "tab"]) await run(window, `${id}.click()`);
  await waitFor(() => expect(wishes).toHaveLength(7));
  expect(wishes.sort()).toEqual([
    "_blank https://example.org/d",
    "app://klangfach/b.pdf",
    "app://klangfach/manuals/a.html",
    "https://example.org/c",
    "library about:blank",
    "queue about:blank",
    "radio about:blank",
  ]);
  expect(window.webContents.getURL()).toBe("app://klangfach/links.html");
  const shown = "[queue.document.title, queue.document.body.textContent]";
  expect(await run(window, shown)).toEqual(["Warteschlange", "drawn"]);

  const closed = vi.fn();
  popUp?.on("closed", closed);
  window.destroy();
  expect(closed).toBeCalled();
});

test("a person's close can be held back, also after a reload, a refused link and a crash", async () => {
  const window = await openWindow();
  let mayClose = false;
  const asked = vi.fn();
  window.on("close", (event) => {
    asked();
    if (!mayClose) event.preventDefault();
  });
  const tools = await (window as ChromiumWindow).webContents.tools();
  const reloads = [() => run(window, "location.reload()"), () => tools.send("Page.reload")];
  for (const reload of reloads) {
    // The page that leaves is complete too, so a mark tells it from the next one.
    await run(window, "isFormer = true");
    await reload();
    const state = "['isFormer' in window, document.readyState]";
    await waitFor(async () => expect(await run(window, state)).toEqual([false, "complete"]));
  }
  expect(asked).not.toBeCalled();
  const refused = new Promise<void>((resolve) => {
    window.webContents.on("will-navigate", (event) => {
      event.preventDefault();
      resolve();
    });
  });
  await run(window, "location.href = 'https://elsewhere.example/'");
  await refused;
  await clickClose(window);
  await waitFor(() => expect(asked).toBeCalledTimes(1));

  const crashed = new Promise((resolve) => window.webContents.on("render-process-gone", resolve));
  await Promise.race([crashed, tools.send("Page.crash")]);
  await clickClose(window);
  await waitFor(() => expect(asked).toBeCalledTimes(2));
  await waitFor(async () => expect(await run(window, "'host' in window")).toBe(true));

  mayClose = true;
  await clickClose(window);
  await waitFor(() => expect(window.isDestroyed()).toBe(true));
});

test("a document in memory prints without scripts and without the outside", async () => {
  const printing = desktop.sessionInMemory("printing");
  const wanted: string[] = [];
  printing.webRequest.onBeforeRequest(({ url }, callback) => {
    wanted.push(url);
    callback({ cancel: !url.startsWith("kfprint:") });
  });
  printing.protocol.handle("kfprint", () =>
    page(`<img src="http://192.0.2.1/a.png"><script>close()</script>Liste`),
  );
  const webPreferences = { session: printing, javascript: false };
  const window = desktop.createWindow({ show: false, webPreferences });
  await window.loadURL("kfprint://document/1");
  const pdf = await window.webContents.printToPDF({ pageSize: "A4", landscape: true });
  // A4, lying.
  expect(pdf.toString("latin1")).toMatch(/\/MediaBox \[0 0 84\d[.\d]* 59\d[.\d]*\]/);
  expect(wanted.slice(0, 2)).toEqual(["kfprint://document/1", "http://192.0.2.1/a.png"]);
  window.destroy();
});

test("quitting asks the program, then its windows, and clears up at the end", async () => {
  const order: string[] = [];
  const holds = new Set(["before-quit", "close"]);
  const note = (name: string) => (event?: { preventDefault(): void }) => {
    order.push(name);
    if (holds.delete(name)) event?.preventDefault();
  };
  const window = await openWindow();
  window.on("close", note("close"));
  window.on("closed", note("closed"));
  desktop.app.on("before-quit", note("before-quit"));
  desktop.app.on("window-all-closed", note("window-all-closed"));
  desktop.app.on("will-quit", note("will-quit"));
  for (let tries = 0; tries < 3; tries += 1) desktop.app.quit();
  expect(order).toEqual([
    "before-quit",
    "before-quit",
    "close",
    "before-quit",
    "close",
    "closed",
    "will-quit",
  ]);
  await waitFor(() => expect(exit).toBeCalledWith(0));
});
