/**
 * Starts the built program and plays the person in front of it: its dialogs are answered as the test says, and its
 * page is used through Playwright.
 */
import { type Browser, chromium, type Page } from "playwright-core";
import type { DialogAnswer, ShownDialog, TestCommand } from "../desktop/chromium/test-control";
import { toWindowsPath } from "../tools/windows/wine";
// Tests call the bridge in the page, whose global object knows it from here.
import type {} from "../ui/shell/base/bridge";
import { forkHost, type HostProcess } from "./host-process";
import type { ProgramFolder } from "./program-folder";

export interface Program extends AsyncDisposable {
  /** The main window's page. */
  page(): Promise<Page>;
  /** Tells the desktop what the person does; answers wait for the dialogs that are yet to come. */
  tell(command: TestCommand): void;
  answer(answer: DialogAnswer): void;
  /** Closes the main window and gives the exit code, for when nothing is left to ask. */
  close(): Promise<number | null>;
  /** What was shown so far, in its order. */
  readonly dialogs: readonly ShownDialog[];
  /** The exit code, once the program has ended. */
  readonly ended: Promise<number | null>;
  /** What the program wrote on its error stream. */
  errors(): string;
  /** The program that came in place of this one, where an installer can open it as people do. */
  readonly successor?: () => Program;
}

const isWindows = process.env.KLANGFACH_TEST_WINDOWS !== undefined;
/** A path of this system as the program knows it. */
export const programPath = (path: string) => (isWindows ? toWindowsPath(path) : path);

const startHost = isWindows ? (await import("./windows/host-process")).startWindowsHost : forkHost;

/** Starts what people start on Windows, where a stand-in for Electron holds the program to Electron's rules. */
export function startProgram(folder: ProgramFolder, entry = "main.js"): Program {
  return steerProgram(startHost(folder.host(entry), folder.path));
}

export function steerProgram({ ended, errors, hear, send, stop, successor }: HostProcess): Program {
  const dialogs: ShownDialog[] = [];
  const endpoint = new Promise<string>((resolve, reject) => {
    hear((report) => {
      if (report.type === "ready") resolve(report.endpoint);
      if (report.type === "shown") dialogs.push(report);
    });
    ended.then((code) => {
      const said = JSON.stringify(dialogs);
      reject(new Error(`The program ended with ${code} before it had a page. ${said} ${errors()}`));
    });
    const late = setTimeout(() => reject(new Error(`The program still has no page. ${errors()}`)), 40_000);
    // What it said is gone with its folder.
    ended.finally(() => clearTimeout(late));
  });
  endpoint.catch(() => {});
  let browser: Browser | undefined;

  return {
    async page() {
      browser ??= await chromium.connectOverCDP(await endpoint);
      const context = browser.contexts()[0];
      if (!context) throw new Error("The program has no window.");
      const isMain = (page: Page) => new URL(page.url()).pathname === "/index.html";
      const page = context.pages().find(isMain) ?? (await context.waitForEvent("page", isMain));
      await page.waitForLoadState();
      // The picture of the last time stands there first.
      await page.locator("#root > [inert]").waitFor({ state: "detached" });
      return page;
    },
    tell: send,
    answer: (answer) => send({ type: "dialog", answer }),
    close() {
      send({ type: "close-window" });
      return ended;
    },
    dialogs,
    ended,
    errors,
    ...(successor && { successor: () => steerProgram(successor()) }),
    async [Symbol.asyncDispose]() {
      await browser?.close();
      stop();
      const late = setTimeout(stop, 10_000);
      await ended;
      clearTimeout(late);
    },
  };
}

/** Clicks one button after the other, each time the first of that name. */
export async function click(page: Page, ...names: string[]): Promise<void> {
  for (const name of names) await page.getByRole("button", { name, exact: true }).first().click();
}

/** Starts a backup of the data folder as the backup page does, and gives its answer. */
export function backUpData(page: Page): Promise<unknown> {
  return page.evaluate(
    () =>
      new Promise((resolve) => {
        window.addEventListener("kf-paths1950-result", ({ detail }) => resolve(detail), { once: true });
        window.KFNative?.pathRequest1950?.("paths-test", JSON.stringify({ action: "saveDataBackup" }));
      }),
  );
}

/** Whether the settings lie in the page's database, too. The browser may take seconds to write those that it holds itself. */
export function hasKeptSettings(page: Page): Promise<boolean> {
  return page.evaluate(
    () =>
      new Promise<boolean>((resolve, reject) => {
        const opening = indexedDB.open("klangfach-public-demo");
        opening.onerror = () => reject(opening.error);
        opening.onsuccess = () => {
          const reading = opening.result.transaction("state").objectStore("state").get("stored-texts");
          reading.onsuccess = () => {
            opening.result.close();
            resolve("kf-preferences" in (reading.result ?? {}));
          };
        };
      }),
  );
}
