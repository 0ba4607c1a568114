/** One Chromium process, steered over two pipes: it ends when they close. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { realpath } from "node:fs/promises";
import { connect } from "node:net";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { text } from "node:stream/consumers";
import { linkPageStorage, prepareChromiumFolder } from "./profile-folder";

export interface ChromiumOptions {
  executable: string;
  /** Chromium's own folder. Only one Chromium at a time can use it. */
  folder: string;
  /** Where pages store their data, when it isn't to lie in that folder. */
  storageFolder?: string | undefined;
  headless: boolean;
  switches: readonly string[];
}

export interface ChromiumProcess {
  readonly commands: Writable;
  readonly answers: Readable;
  /** Gives the exit code. */
  readonly ended: Promise<number | null>;
  /** The end of what it wrote on its error stream. */
  errors(): string;
  kill(): void;
}

export type RunChromium = (options: ChromiumOptions) => ChromiumProcess;

/** What every Chromium on this folder is started with, also one that only hands over to the running one. */
export function folderSwitches({ folder, headless }: Pick<ChromiumOptions, "folder" | "headless">): string[] {
  return [
    `--user-data-dir=${folder}`,
    ...(headless ? ["--headless", "--screen-info={1920x1080}"] : []),
    // Chromium refuses to run as root otherwise.
    ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
  ];
}

export const runChromium: RunChromium = (options) => {
  prepareChromiumFolder(options.folder);
  if (options.storageFolder) linkPageStorage(options.folder, options.storageFolder);
  const chromium = spawn(options.executable, [...folderSwitches(options), ...options.switches], {
    // A Ctrl+C in the terminal is for the program, which ends Chromium last.
    detached: true,
    // Where the system names no language, its store would crash over a folder with umlauts, again and again.
    env: { ...process.env, LC_CTYPE: "C.UTF-8" },
    stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
  });
  let errors = "";
  chromium.stderr?.setEncoding("utf8").on("data", (text: string) => {
    errors = (errors + text).slice(-2000);
  });
  const ended = new Promise<number | null>((resolve, reject) => {
    chromium.on("error", reject);
    chromium.on("exit", resolve);
  });
  return {
    commands: chromium.stdio[3] as Writable,
    answers: chromium.stdio[4] as Readable,
    ended,
    errors: () => errors,
    kill: () => void chromium.kill("SIGKILL"),
  };
};

type SecondStart = Pick<ChromiumOptions, "executable" | "folder" | "switches">;

/** Starts Chromium once more on the folder of a running one. That one does what the switches say. */
export async function startAgain(start: SecondStart): Promise<void> {
  if (await tellRunning(start)) return;
  const second = spawn(start.executable, start.switches, { stdio: "ignore" });
  const [code] = await once(second, "exit");
  if (code !== 0) throw new Error(`Chromium did not start again (${code})`);
}

/** Says what a second process would say to the running one, without the half second that its start takes. */
async function tellRunning({ executable, folder, switches }: SecondStart): Promise<boolean> {
  try {
    // The link may be longer than the address of a socket can be.
    const running = connect(await realpath(join(folder, "SingletonSocket")));
    running.end(["START", folder, executable, ...switches].join("\0"));
    return (await text(running)) === "ACK";
  } catch {
    return false;
  }
}
