/** Builds the small Windows programs that work beside Klangfach. Debian's mingw compiles them on any Linux. */
import { execFileSync } from "node:child_process";
import { mkdirSync } from "node:fs";
import { basename, join, resolve } from "node:path";
import { PROCESS_GUARD, RESUME } from "../install/package-contract";

/** Puts them into the folder in which the program looks for them. */
export function buildWindowsTools(folder: string): void {
  mkdirSync(folder, { recursive: true });
  compile("process-guard.c", join(folder, basename(PROCESS_GUARD)));
  // People start this one, and a console would flash up.
  compile("resume.c", join(folder, basename(RESUME)), "-mwindows", "-lbcrypt");
}

function compile(source: string, file: string, ...more: string[]): void {
  // Without the time of the build in it, the same source always gives the same program.
  const options = ["-municode", "-Os", "-s", "-Wall", "-Wextra", "-Werror", "-Wl,--no-insert-timestamp"];
  const path = resolve(import.meta.dirname, "../windows-tools", source);
  execFileSync("x86_64-w64-mingw32-gcc", [...options, "-o", file, path, ...more], { stdio: "inherit" });
}
