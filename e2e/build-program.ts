/** Builds the program as tests start it. */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { build as bundle } from "esbuild";
import { build, repository } from "../tools/build";
import { testsFolder } from "./program-folder";

export async function buildProgram(): Promise<void> {
  await Promise.all([build(), buildElectron()]);
}

/** Puts the stand-in for Electron where the programs of the tests find their packages. */
async function buildElectron(): Promise<void> {
  const folder = join(testsFolder, "node_modules/electron");
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "package.json"), '{ "type": "module", "main": "index.js" }');
  await bundle({
    absWorkingDir: repository,
    entryPoints: ["desktop/testing/electron.ts"],
    outfile: join(folder, "index.js"),
    bundle: true,
    format: "esm",
    logLevel: "warning",
    packages: "external",
    platform: "node",
    target: "node20",
  });
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildProgram();
