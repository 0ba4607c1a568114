import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { DesktopWindow } from "../desktop/desktop";
import { createPrinting } from "./printing";
import type { HostState } from "./services";
import { createFakeDesktop } from "./testing/fake-desktop";

const [PAPER, FILE, CANCEL] = [0, 1, 2];
const request = { html: "<p>Liste", title: "AC/DC?", orientation: "quer", requestId: "1" };
const started = (more = {}) => ["kf-print-started", { requestId: "1", title: "AC_DC_", ...more }];
/** While the file is written, and when it is there. */
const saved = [started({ saved: false }), started({ saved: true })];
const failed = (code: string, requestId = "1") => ["kf-print-error", { code, requestId }];

/** A person who answers all dialogs alike, in front of a printer that says how it went. */
function openPrinting(response: number | undefined, printed = "", file = "Liste.pdf") {
  const folder = mkdtempSync(join(tmpdir(), "klangfach-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const path = join(folder, file);
  const events: unknown[] = [];
  /** What the job's own window is given. */
  const loaded: string[] = [];
  const fake = createFakeDesktop({
    async load(url) {
      const answer = await fake.schemeHandlers.get("kfprint")?.(new Request(url));
      loaded.push(`${answer?.headers.get("Content-Security-Policy")} ${await answer?.text()}`);
    },
  });
  const { createWindow } = fake.desktop;
  const print = vi.fn((_setup, done: (success: boolean, reason: string) => void) => done(!printed, printed));
  const printToPDF = vi.fn(async () => Buffer.from("%PDF"));
  Object.assign(fake.desktop, {
    createWindow(options: Parameters<typeof createWindow>[0]) {
      const window = createWindow(options);
      Object.assign(window.webContents, { print, printToPDF });
      return window;
    },
  });
  const showMessageBox = vi.fn(async (_parent: unknown, options: Electron.MessageBoxOptions) => {
    const isQuestion = options.type === "question";
    return isQuestion && response === undefined ? new Promise<never>(() => {}) : { response: response ?? 0 };
  });
  const showSaveDialog = vi.fn(async () => ({ canceled: file === "", filePath: path }));
  Object.assign(fake.desktop.dialog, { showMessageBox, showSaveDialog });
  const mainWindow = createWindow({}) as DesktopWindow;
  const printing = createPrinting({
    desktop: fake.desktop,
    emit: (name, detail) => void events.push([name, detail]),
    services: {},
    state: { mainWindow, uiLanguage: "de" } as HostState,
  });
  const boxes = () => showMessageBox.mock.calls.map(([, { message }]) => message);
  return { ...printing, ...fake, events, loaded, folder, path, print, printToPDF, showSaveDialog, boxes };
}

test("a list becomes a PDF, from a window that is given nothing else", async () => {
  const { printDocument, events, loaded, path, printToPDF, requestFilters, showSaveDialog, windows } =
    openPrinting(FILE);
  await printDocument(request);
  expect(events).toEqual([started(), ...saved]);
  expect(readFileSync(path, "utf8")).toBe("%PDF");
  expect(loaded).toEqual([expect.stringMatching(/^default-src 'none'; .*script-src 'none'.* <p>Liste$/)]);
  expect(printToPDF).toBeCalledWith(expect.objectContaining({ landscape: false, preferCSSPageSize: true }));
  expect(showSaveDialog).toBeCalledWith(
    expect.anything(),
    expect.objectContaining({ defaultPath: join("/home/user/documents/AC_DC_.pdf") }),
  );
  const isRefused = (url: string) => {
    const answer = vi.fn();
    for (const filter of requestFilters) filter({ url }, answer);
    return answer.mock.calls[0]?.[0].cancel;
  };
  expect(
    ["data:image/png;base64,AAAA", "https://example.org/a.png", "file:///etc/passwd"].map(isRefused),
  ).toEqual([false, true, true]);
  expect(windows).toHaveLength(1);
});

test.each<
  [what: string, response: number, printed: string, file: string, events: unknown[], boxes: string[]]
>([
  ["paper", PAPER, "", "", [started(), started()], []],
  ["a printer's own dialog that is cancelled", PAPER, "Print job canceled", "", [started(), started()], []],
  [
    "a printer without paper",
    PAPER,
    "No paper",
    "",
    [started(), started()],
    ["Der Ausdruck konnte nicht abgeschlossen werden."],
  ],
  ["a cancelled question", CANCEL, "", "", [started(), failed("aborted")], []],
  ["a cancelled save dialog", FILE, "", "", [started(), failed("aborted")], []],
  [
    "a folder that can't be written",
    FILE,
    "",
    "missing/Liste.pdf",
    [started(), started({ saved: false }), failed("print")],
    ["Die Druckliste konnte nicht gedruckt oder als PDF gespeichert werden."],
  ],
])("%s ends the job and leaves nothing behind", async (_, response, printed, file, events, boxes) => {
  const printing = openPrinting(response, printed, file);
  await printing.printDocument(request);
  expect(printing.events).toEqual(events);
  expect(printing.boxes().slice(1)).toEqual(boxes);
  expect(readdirSync(printing.folder)).toEqual([]);
  expect(printing.windows).toHaveLength(1);
});

test("one job runs at a time, and a cancelled one says and prints nothing more", async () => {
  const { printDocument, cancelPrintDocument, events, windows } = openPrinting(undefined);
  void printDocument(request);
  await printDocument({ ...request, requestId: "2" });
  cancelPrintDocument("2");
  await printDocument({ ...request, requestId: "3" });
  cancelPrintDocument("1");
  void printDocument(request);
  expect(events).toEqual([started(), failed("print-busy", "2"), failed("print-busy", "3"), started()]);
  expect(windows).toHaveLength(1);
});

test("a document that crashes its window frees the printer for the next one", async () => {
  const { printDocument, events, printToPDF, windows } = openPrinting(FILE);
  printToPDF.mockImplementationOnce(async () => {
    windows.at(-1)?.webContents.emit("render-process-gone");
    return new Promise<never>(() => {});
  });
  await printDocument(request);
  await printDocument(request);
  expect(events).toEqual([started(), saved[0], failed("print"), started(), ...saved]);
});

test.each([undefined, { ...request, html: "x".repeat(16 * 1024 * 1024 + 1) }])(
  "a request that is none, or too large, is refused without a question",
  async (refused) => {
    const { printDocument, events, boxes } = openPrinting(PAPER);
    await printDocument(refused);
    expect([events, boxes()]).toEqual([
      [["kf-print-error", { code: "print", requestId: refused?.requestId }]],
      [],
    ]);
  },
);
