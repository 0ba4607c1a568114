import { spawn } from "node:child_process";
import type { DesktopApp } from "../desktop";

/**
 * Starts the program again once this process has ended. A waiting shell reads from a pipe that nobody writes
 * to: the read ends when this process is gone, however it went, so the two never run side by side.
 */
export const relaunch: DesktopApp["relaunch"] = (options) => {
  const [command, runtimeArguments] = options?.execPath
    ? [options.execPath, []]
    : [process.execPath, process.execArgv];
  const programArguments = options?.args ?? process.argv.slice(1);
  const waiting = spawn(
    "/bin/sh",
    ["-c", 'read -r _; exec "$0" "$@" </dev/null', command, ...runtimeArguments, ...programArguments],
    { detached: true, stdio: ["pipe", "inherit", "inherit"] },
  );
  waiting.unref();
  (waiting.stdin as unknown as { unref(): void }).unref();
};
