/** Keeps display and screensaver from interrupting whoever listens, as long as the program runs. */
import { type ChildProcess, spawn } from "node:child_process";
import { join } from "node:path";
import type { Desktop } from "../../desktop/desktop";
import { settingsNames } from "../../shared/data-names";
import { errorMessage } from "../../shared/errors";
import { powerShellProgram } from "../processes/powershell";
import { screenAwakeScript } from "./screen-awake-script";

export interface ScreenAwake {
  start(): void;
  stop(): void;
}

export interface ScreenAwakeOptions {
  power: Desktop["power"];
  /** Where the helper notes what it has to put back. */
  userDataPath: string;
  /** Hears of one failure at most. */
  onError?: (message: string) => void;
  platform?: NodeJS.Platform;
  env?: NodeJS.ProcessEnv;
}

const MOST_STARTS = 3;
const RETRY_STEP_MS = 500;
const KEPT_OUTPUT = 8192;

export function createScreenAwake1800(options: ScreenAwakeOptions): ScreenAwake {
  const { env = process.env, onError = () => {}, platform = process.platform, power, userDataPath } = options;
  let isStarted = false;
  let hasReported = false;
  let blocker: number | undefined;
  let helper: ChildProcess | undefined;
  let retry: NodeJS.Timeout | undefined;
  let starts = 0;

  function report(message: string): void {
    if (hasReported) return;
    hasReported = true;
    onError(message);
  }

  function tryAgain(message: string): void {
    if (!isStarted) return;
    if (starts >= MOST_STARTS) report(message);
    else retry = setTimeout(startHelper, RETRY_STEP_MS * starts).unref();
  }

  function startHelper(): void {
    if (!isStarted) return;
    starts += 1;
    try {
      const script = Buffer.from(screenAwakeScript, "utf16le").toString("base64");
      const started = spawn(
        powerShellProgram(env),
        // Otherwise the shell takes the input for itself.
        ["-NoLogo", "-NoProfile", "-NonInteractive", "-InputFormat", "None", "-EncodedCommand", script],
        { env, stdio: "pipe", windowsHide: true },
      );
      helper = started;
      let output = "";
      let failure = "";
      started.stdin.on("error", () => {});
      started.stderr.resume();
      started.stdout.setEncoding("utf8").on("data", (text: string) => {
        output = (output + text).slice(-KEPT_OUTPUT);
      });
      started.on("error", (error) => {
        failure = errorMessage(error);
      });
      started.on("close", (code) => {
        if (helper !== started) return;
        helper = undefined;
        tryAgain(failure || output.trim() || `Windows screensaver helper exited (${code}).`);
      });
      const recoveryPath = join(userDataPath, settingsNames.screenAwake);
      started.stdin.write(`${JSON.stringify({ parentPid: process.pid, recoveryPath })}\n`);
    } catch (error) {
      tryAgain(errorMessage(error));
    }
  }

  return {
    start() {
      if (isStarted) return;
      isStarted = true;
      try {
        blocker = power.start("prevent-display-sleep");
      } catch (error) {
        report(errorMessage(error));
      }
      starts = 0;
      if (platform === "win32") startHelper();
    },

    stop() {
      if (!isStarted) return;
      isStarted = false;
      clearTimeout(retry);
      try {
        if (blocker !== undefined) power.stop(blocker);
      } catch {
        // The program ends, and the blocker with it.
      }
      blocker = undefined;
      // The end of its input tells the helper to put Windows back in order.
      helper?.stdin?.end();
      helper = undefined;
    },
  };
}
