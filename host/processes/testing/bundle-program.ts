import { writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { buildSync } from "esbuild";
import { hostWorkers } from "../../../tools/host-workers";

/**
 * Puts a program that shall run in a process of its own into a folder, and beside it the worker threads that it may
 * start. Gives the program's file.
 */
export function bundleProgram(source: string, folder: string): string {
  writeFileSync(join(folder, "package.json"), '{ "type": "module" }');
  buildSync({
    absWorkingDir: resolve(import.meta.dirname, "../../.."),
    entryPoints: { ...hostWorkers, program: source },
    outdir: folder,
    bundle: true,
    format: "esm",
    platform: "node",
  });
  return join(folder, "program.js");
}
