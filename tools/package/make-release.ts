/** Makes the parts of a release from the built program, and proves them with the program's own checks. */
import { execFileSync } from "node:child_process";
import { appendFileSync, cpSync, mkdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join, relative } from "node:path";
import { walkFiles } from "../../host/files/proven-copy";
import { sha256Hex } from "../../host/files/sha256";
import { MANIFEST } from "../../install/package-contract";
import { PROGRAM_PATH1501 } from "../../install/updates/addresses";
import { LANGUAGES } from "../../shared/languages";
import { failureInWords, ON_NETWORK_DRIVE } from "../../shared/program-failures";
import { hostFolder, writeHost } from "../build";
import { buildMetadata } from "../build-metadata";
import { LICENCES, licenceText, photoReaderLicences } from "../licences";
import { buildWindowsTools } from "../windows-tools";
import type { FingerprintTool } from "./fingerprint-tool";
import { packProgram } from "./pack-program";
import { usePictureModule, writePictureModule } from "./picture-library";
import { fillIn, finishExecutable, missingFiles, placeRuntime } from "./runtime";
import { setupPicture } from "./setup-picture";
import { isProgram, signPrograms } from "./sign";

/** Only another desktop than Windows' needs them. */
const LEFT_OUT = ["main-chromium.js", "assets/tools/fpcalc.exe"];

interface ReleaseOptions {
  readonly folder: string;
  readonly runtime: string;
  /** The fingerprint tool; nothing for a trial, in which whatever is missing is made up. */
  readonly fingerprints: FingerprintTool | undefined;
  /** The command that signs a program. */
  readonly signing?: string | undefined;
}

export interface Release {
  readonly program: string;
  /** What lies on the update server. */
  readonly server: string;
  readonly setup: string;
  readonly packageBytes: number;
  readonly madeUp: readonly string[];
}

export async function makeRelease(options: ReleaseOptions): Promise<Release> {
  const { folder, runtime, fingerprints, signing } = options;
  const program = join(folder, "program/Klangfach");
  const host = join(program, "resources/app");
  rmSync(join(folder, "program"), { recursive: true, force: true });
  cpSync(hostFolder, host, {
    recursive: true,
    filter: (source) => !LEFT_OUT.includes(relative(hostFolder, source).replaceAll("\\", "/")),
  });
  await writeHost({ outdir: host, plugins: [usePictureModule] });
  rmSync(join(host, "main-chromium.js"));
  const licences = [
    ...(await writePictureModule(host)),
    ...photoReaderLicences(),
    ...(fingerprints ? [fingerprints.licence] : []),
  ];
  appendFileSync(join(host, LICENCES), licenceText(licences));
  buildWindowsTools(join(host, "windows-tools"));
  placeRuntime(runtime, program);
  const madeUp = fingerprints ? [] : fillIn(program);
  if (fingerprints) {
    writeFileSync(join(host, "assets/tools/fpcalc.exe"), fingerprints.program);
    const missing = missingFiles(program);
    if (missing.length > 0) throw new Error(`The program lacks ${missing.join(", ")}.`);
    await finishExecutable(program);
  }
  if (signing) {
    // Before their digests are taken.
    const programs = [...walkFiles(program, () => false)].map(([path]) => path).filter(isProgram);
    const real = programs.filter((path) => !madeUp.includes(path));
    signPrograms(
      real.map((path) => join(program, path)),
      signing,
    );
  }

  const { archive, catalogue, manifest } = await packProgram(program);
  const server = join(folder, "server");
  mkdirSync(join(server, "v-software/updates"), { recursive: true });
  writeFileSync(join(server, PROGRAM_PATH1501), archive);
  writeFileSync(join(server, "catalog.json"), `${JSON.stringify(catalogue, undefined, 2)}\n`);
  writeFileSync(join(folder, "program", MANIFEST), manifest);
  const setup = await writeSetup(folder, manifest, fingerprints ? "/SOLID lzma" : "zlib");
  if (signing) signPrograms([setup], signing);
  return { program, server, setup, packageBytes: archive.length, madeUp };
}

/** What the set-up program itself says of a chosen folder. */
const refusals = {
  FOREIGN_FOLDER: "Hier wurde kein vorhandenes Klangfach gefunden.",
  CLOSED_FOLDER: "EACCES: permission denied, mkdtemp",
  NETWORK_FOLDER: ON_NETWORK_DRIVE,
};

function sizeOf(folder: string): number {
  return [...walkFiles(folder, () => false)].reduce(
    (sum, [path]) => sum + statSync(join(folder, path)).size,
    0,
  );
}

async function writeSetup(folder: string, manifest: Buffer, compressor: string): Promise<string> {
  const { version } = buildMetadata().edition;
  const setup = join(folder, `Klangfach-${version}-Setup.exe`);
  const picture = join(folder, "setup.bmp");
  writeFileSync(picture, await setupPicture(join(hostFolder, "assets/klangfach.png")));
  const values = {
    OUTPUT: setup,
    PACKAGE: join(folder, "program"),
    PICTURE: picture,
    ICON: join(hostFolder, "assets/klangfach-desktop.ico"),
    VERSION: version,
    DIGEST: sha256Hex(manifest),
    COMPRESSOR: compressor,
    KILOBYTES: Math.ceil((4 * sizeOf(join(folder, "program"))) / 1024),
    ...Object.fromEntries(
      Object.entries(refusals).flatMap(([name, message]) =>
        LANGUAGES.map((language) => [
          `${name}_${language}`,
          failureInWords(language, message).replace("\n", " "),
        ]),
      ),
    ),
  };
  const words = Object.entries(values).map(([name, value]) => `-D${name}=${value}`);
  execFileSync("makensis", ["-V2", ...words, join(import.meta.dirname, "setup.nsi")], {
    // It reads the words of eight languages only where the system's own can be written in Unicode.
    env: { ...process.env, LC_ALL: "C.UTF-8" },
    stdio: "inherit",
  });
  rmSync(picture);
  return setup;
}
