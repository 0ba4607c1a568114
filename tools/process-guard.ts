/** Builds the small Windows program that looks whether Klangfach runs. Debian's mingw compiles it on any Linux. */
import { execFileSync } from "node:child_process";
import { mkdirSync } from "node:fs";
import { dirname, resolve } from "node:path";

export const COMPILER_PACKAGE = "gcc-mingw-w64-x86-64-win32";

export function buildProcessGuard(file: string): void {
  mkdirSync(dirname(file), { recursive: true });
  const source = resolve(import.meta.dirname, "../windows-tools/process-guard.c");
  // Without the time of the build in it, the same source always gives the same program.
  const options = ["-municode", "-Os", "-s", "-Wall", "-Wextra", "-Werror", "-Wl,--no-insert-timestamp"];
  execFileSync("x86_64-w64-mingw32-gcc", [...options, "-o", file, source], { stdio: "inherit" });
}
