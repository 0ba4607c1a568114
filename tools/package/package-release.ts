/**
 * `npm run package`: the program folder, the package and the catalogue entry by which installed programs update
 * themselves, and the set-up program.
 */
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { build, repository } from "../build";
import { buildMetadata } from "../build-metadata";
import { fingerprintTool } from "./fingerprint-tool";
import { makeRelease } from "./make-release";
import { fetchRuntime } from "./runtime";

export async function packageRelease(words: readonly string[]): Promise<void> {
  const [option, trialRuntime, ...others] = words;
  if (others.length > 0 || (option !== undefined && (option !== "--runtime" || !trialRuntime))) {
    throw new Error("npm run package, or npm run package -- --runtime FOLDER");
  }
  if (!trialRuntime) requireServer(buildMetadata().updateOrigin);
  const signing = process.env.KLANGFACH_SIGN;
  // What has to be fetched comes first: without it the rest would be done in vain.
  const runtime = trialRuntime ? resolve(trialRuntime) : fetchRuntime();
  const fingerprints = trialRuntime ? undefined : await fingerprintTool();
  await build();
  // A trial never lies where a release is looked for.
  const folder = join(repository, trialRuntime ? "out/release-trial" : "out/release");
  const { madeUp, packageBytes, program, server, setup } = await makeRelease({
    folder,
    runtime,
    fingerprints,
    signing,
  });

  console.log(`
${buildMetadata().displayLabel}, proved with the program's own check (${(packageBytes / 1e6).toFixed(1)} MB)
  program        ${program}
  update server  ${server}
  set-up         ${setup}`);
  if (!signing) {
    console.log(`
NOT SIGNED: Windows warns of such a program, or refuses it. KLANGFACH_SIGN names the command that signs a file.`);
  }
  if (trialRuntime) {
    console.log(`
NOT FOR RELEASE: ${runtime} stands in for Electron's runtime.
Files made up in its place (${madeUp.length}): ${madeUp.join(", ")}`);
  }
}

/** Whoever installed a program that asks nobody would never get another one. */
export function requireServer(origin: string): void {
  if (new URL(origin).hostname.endsWith(".invalid")) {
    throw new Error(`${origin} is no server. Name yours in package.json, as "updateOrigin" of the release.`);
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await packageRelease(process.argv.slice(2)).catch((error: Error) => {
    console.error(error.message);
    process.exitCode = 1;
  });
}
