/** Builds the program beside the tests of pages and host. Those that start it wait for that in `built-program.ts`. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { repository } from "../tools/build";
import { buildNote } from "./program-folder";

export default function buildBeside(): () => Promise<void> {
  mkdirSync(dirname(buildNote), { recursive: true });
  rmSync(buildNote, { force: true });
  const build = spawn(process.execPath, ["--import", "tsx", "e2e/build-program.ts"], {
    cwd: repository,
    stdio: ["ignore", "inherit", "inherit"],
  });
  const ended = once(build, "close").then(([code]) => writeFileSync(buildNote, `${code}`));
  return () => ended;
}
