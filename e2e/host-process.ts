/** The program's process, with a channel for the test. */
import { fork } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { headlessChromiumPath } from "../desktop/chromium/chromium-path.mjs";
import type { TestCommand, TestReport } from "../desktop/chromium/test-control";

export interface HostProcess {
  /** The exit code, once nothing writes into the program's folder any more. */
  readonly ended: Promise<number | null>;
  hear(listener: (report: TestReport) => void): void;
  send(command: TestCommand): void;
  /** Ends it without a question, and a second time without waiting for it. */
  stop(): void;
  /** The program that an installer opened in place of this one, which has ended. */
  readonly successor?: () => HostProcess;
  /** What it wrote on its error stream. */
  errors(): string;
}

/** Documents, music and settings of the person who runs the tests stay out of it. */
export function testEnvironment(home: string): NodeJS.ProcessEnv {
  return {
    HOME: home,
    XDG_CONFIG_HOME: join(home, ".config"),
    XDG_CACHE_HOME: join(home, ".cache"),
    KLANGFACH_HEADLESS: "1",
    KLANGFACH_TEST: "1",
  };
}

export function forkHost(program: string, home: string): HostProcess {
  const child = fork(program, {
    env: { ...process.env, ...testEnvironment(home), KLANGFACH_CHROMIUM: headlessChromiumPath() },
    stdio: ["ignore", "inherit", "pipe", "ipc"],
  });
  let errors = "";
  child.stderr?.setEncoding("utf8").on("data", (text: string) => {
    errors += text;
  });
  const ended = once(child, "close").then(([code]) => code as number | null);
  return {
    ended,
    hear: (listener) => void child.on("message", listener),
    send: (command) => void child.send(command),
    stop: () => void child.kill(child.killed ? "SIGKILL" : "SIGTERM"),
    errors: () => errors,
  };
}
