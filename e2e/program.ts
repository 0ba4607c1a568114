/**
 * Starts the built program and plays the person in front of it: its dialogs are answered as the test says, and its
 * page is used through Playwright.
 */
import { fork } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import type { DialogAnswer, ShownDialog, TestCommand, TestReport } from "../desktop/chromium/test-control";
// Tests call the bridge in the page, whose global object knows it from here.
import type {} from "../ui/shell/base/bridge";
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
}

/** Starts what people start on Windows, where a stand-in for Electron holds the program to Electron's rules. */
export function startProgram(folder: ProgramFolder, entry = "main.js"): Program {
  const host = fork(folder.host(entry), {
    env: {
      ...process.env,
      // Documents, music and settings of the person who runs the tests stay out of it.
      HOME: folder.path,
      XDG_CONFIG_HOME: join(folder.path, ".config"),
      XDG_CACHE_HOME: join(folder.path, ".cache"),
      KLANGFACH_HEADLESS: "1",
      KLANGFACH_TEST: "1",
    },
    stdio: ["ignore", "inherit", "pipe", "ipc"],
  });
  let errors = "";
  host.stderr?.setEncoding("utf8").on("data", (text: string) => {
    errors += text;
  });
  const ended = once(host, "close").then(([code]) => code as number | null);
  const dialogs: ShownDialog[] = [];
  const endpoint = new Promise<string>((resolve, reject) => {
    host.on("message", (report: TestReport) => {
      if (report.type === "ready") resolve(report.endpoint);
      if (report.type === "shown") dialogs.push(report);
    });
    ended.then((code) => reject(new Error(`The program ended with ${code} before it had a page. ${errors}`)));
    setTimeout(() => reject(new Error(`The program still has no page. ${errors}`)), 40_000).unref();
  });
  endpoint.catch(() => {});
  let browser: Browser | undefined;

  const tell = (command: TestCommand) => void host.send(command);
  return {
    async page() {
      browser ??= await chromium.connectOverCDP(await endpoint);
      const context = browser.contexts()[0];
      if (!context) throw new Error("The program has no window.");
      const isMain = (page: Page) => new URL(page.url()).pathname === "/index.html";
      const page = context.pages().find(isMain) ?? (await context.waitForEvent("page", isMain));
      await page.waitForLoadState();
      return page;
    },
    tell,
    answer: (answer) => tell({ type: "dialog", answer }),
    close() {
      tell({ type: "close-window" });
      return ended;
    },
    dialogs,
    ended,
    errors: () => errors,
    async [Symbol.asyncDispose]() {
      await browser?.close();
      if (host.exitCode === null && host.signalCode === null) host.kill("SIGTERM");
      const late = setTimeout(() => host.kill("SIGKILL"), 10_000);
      await ended;
      clearTimeout(late);
    },
  };
}

/** Clicks one button after the other, each time the first of that name. */
export async function click(page: Page, ...names: string[]): Promise<void> {
  for (const name of names) await page.getByRole("button", { name, exact: true }).first().click();
}
