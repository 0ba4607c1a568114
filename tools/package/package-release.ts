/**
 * Makes a Windows release: the program folder, the package and the catalogue entry by which installed programs update
 * themselves, and the set-up program. The result is proved with the program's own checks.
 */
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { cpSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join, relative, resolve } from "node:path";
import { MANIFEST, PROCESS_GUARD } from "../../install/package-contract";
import { PACKAGE_FOLDER } from "../../install/package-paths";
import { PROGRAM_PATH1501 } from "../../install/updates/addresses";
import { build, hostFolder, repository, writeHost } from "../build";
import { buildMetadata } from "../build-metadata";
import { buildProcessGuard, COMPILER_PACKAGE } from "../process-guard";
import { installDebianPackages } from "../setup.mjs";
import { fingerprintTool } from "./fingerprint-tool";
import { packProgram } from "./pack-program";
import { usePictureModule, writePictureModule } from "./picture-library";
import { fetchRuntime, fillIn, finishExecutable, missingFiles, placeRuntime } from "./runtime";

/** Only another desktop than Windows' needs them. */
const LEFT_OUT = ["main-chromium.js", "assets/tools/fpcalc.exe"];

export async function packageRelease(words: readonly string[]): Promise<void> {
  const [option, trialRuntime, ...others] = words;
  if (others.length > 0 || (option !== undefined && (option !== "--runtime" || !trialRuntime))) {
    throw new Error("npm run package, or npm run package -- --runtime FOLDER");
  }
  installDebianPackages(["nsis", COMPILER_PACKAGE]);
  // A trial never lies where a release is looked for.
  const folder = join(repository, trialRuntime ? "out/release-trial" : "out/release");
  const program = join(folder, "program/Klangfach");
  const host = join(program, "resources/app");
  rmSync(join(folder, "program"), { recursive: true, force: true });

  await build();
  cpSync(hostFolder, host, {
    recursive: true,
    filter: (source) => !LEFT_OUT.includes(relative(hostFolder, source).replaceAll("\\", "/")),
  });
  await writeHost({ outdir: host, plugins: [usePictureModule] });
  rmSync(join(host, "main-chromium.js"));
  await writePictureModule(host);
  buildProcessGuard(join(program, PROCESS_GUARD.slice(PACKAGE_FOLDER.length)));

  placeRuntime(trialRuntime ? resolve(trialRuntime) : fetchRuntime(), program);
  const madeUp = trialRuntime ? fillIn(program) : [];
  if (!trialRuntime) {
    writeFileSync(join(host, "assets/tools/fpcalc.exe"), await fingerprintTool());
    const missing = missingFiles(program);
    if (missing.length > 0) throw new Error(`The program lacks ${missing.join(", ")}.`);
    await finishExecutable(program);
  }

  const { archive, catalogue, manifest } = await packProgram(program);
  const server = join(folder, "server");
  mkdirSync(join(server, "v-software/updates"), { recursive: true });
  writeFileSync(join(server, PROGRAM_PATH1501), archive);
  writeFileSync(join(server, "catalog.json"), `${JSON.stringify(catalogue, undefined, 2)}\n`);
  writeFileSync(join(folder, "program", MANIFEST), manifest);
  const setup = writeSetup(folder, manifest);

  const megabytes = (archive.length / 1e6).toFixed(1);
  console.log(`
${buildMetadata().displayLabel}, proved with the program's own check (${megabytes} MB)
  program        ${program}
  update server  ${server}
  set-up         ${setup}`);
  if (trialRuntime) {
    console.log(`
NOT FOR RELEASE: ${resolve(trialRuntime)} stands in for Electron's runtime.
Files made up in its place (${madeUp.length}): ${madeUp.join(", ")}`);
  }
}

function writeSetup(folder: string, manifest: Buffer): string {
  const { edition } = buildMetadata();
  const setup = join(folder, `Klangfach-${edition.version}-Setup.exe`);
  const values = {
    OUTPUT: setup,
    PACKAGE: join(folder, "program"),
    ICON: join(hostFolder, "assets/klangfach-desktop.ico"),
    VERSION: edition.version,
    DIGEST: createHash("sha256").update(manifest).digest("hex"),
  };
  const words = Object.entries(values).map(([name, value]) => `-D${name}=${value}`);
  execFileSync("makensis", ["-V2", ...words, join(import.meta.dirname, "setup.nsi")], { stdio: "inherit" });
  return setup;
}
