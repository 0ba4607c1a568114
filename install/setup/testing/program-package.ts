/** Small program packages with this program's own installer in them, and a way to run it. */
import { type SpawnOptions, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { buildSync } from "esbuild";
import { sha256Hex } from "../../../host/files/sha256";
import {
  APP,
  FORMAT,
  INSTALLER,
  MANIFEST,
  PROCESS_GUARD,
  REQUIRED,
  RESUME,
  STARTUP,
} from "../../package-contract";

const repository = resolve(import.meta.dirname, "../../..");

/** Only there where the tests run as Windows programs. */
const [processGuard, resume] = [PROCESS_GUARD, RESUME].map((path) =>
  join(repository, "windows-tools", basename(path)),
) as [string, string];
/** Windows asks the process guard before it installs anything. */
export const canInstall = process.platform !== "win32" || existsSync(processGuard);

let installerCode: string | undefined;
function installer(): string {
  installerCode ??= buildSync({
    absWorkingDir: repository,
    entryPoints: ["install/setup/installer2100.ts"],
    bundle: true,
    format: "esm",
    platform: "node",
    write: false,
  }).outputFiles[0]?.text;
  return installerCode ?? "";
}

export interface TestPackage {
  readonly base: string;
  readonly digest: string;
  /** The release's number, by which the folder of an installed program is told. */
  readonly versionCode: number;
}

interface PackageOptions {
  readonly versionCode: number;
  readonly electron?: string;
  /** Files of the program beside those that every package has, seen from the program folder. */
  readonly files?: Readonly<Record<string, string | Buffer>>;
}

/** Writes a package; most of its files are the same in each version. */
export function writePackage(
  base: string,
  { versionCode, electron, files = {} }: PackageOptions,
): TestPackage {
  const release = {
    product: "KF",
    role: "APP",
    platform: "windows",
    edition: "demo",
    beta: false,
    versionCode,
    version: `3.0.${versionCode}`,
    build: `A${String(versionCode).padStart(10, "0")}`,
    label: `DIZ-3.0.${versionCode}`,
    displayLabel: `DIZ-3.0.${versionCode}`,
    ...(electron && { electron }),
  };
  const contents = new Map<string, string | Buffer>(REQUIRED.map((path) => [path, `content of ${path}\n`]));
  if (existsSync(processGuard)) contents.set(PROCESS_GUARD, readFileSync(processGuard));
  contents.set(RESUME, existsSync(resume) ? readFileSync(resume) : "MZ in place of a program\n");
  contents.set(`${APP}package.json`, '{"type":"module"}\n');
  contents.set(
    `${APP}main.js`,
    `var DATA_LAYOUT = 2;\nvar BUILD_EDITION = "demo";\nfolder(dataPath, "Einstellungen"); // ${versionCode}\n`,
  );
  contents.set(INSTALLER, installer());
  contents.set(STARTUP, "__KF_PRIVATE_STARTUP_1501__ = null;\n");
  for (const [path, content] of Object.entries(files)) contents.set(`Klangfach/${path}`, content);
  contents.set("Klangfach/Klangfach.exe", `MZ ${versionCode}\n`);
  contents.set(`${APP}build-edition.json`, `${JSON.stringify(release, undefined, 2)}\n`);

  const rows: Record<string, { bytes: number; sha256: string }> = {};
  for (const [path, content] of contents) {
    mkdirSync(dirname(join(base, path)), { recursive: true });
    writeFileSync(join(base, path), content);
    rows[path] = { bytes: Buffer.byteLength(content), sha256: sha256Hex(content) };
  }
  const { version, build } = release;
  const manifest = JSON.stringify({
    format: FORMAT,
    edition: "demo",
    version,
    versionCode,
    build,
    programOnly: true,
    privateDataIncluded: false,
    userDataIncluded: false,
    files: rows,
  });
  writeFileSync(join(base, MANIFEST), manifest);
  return { base, digest: sha256Hex(manifest), versionCode };
}

interface RunOptions {
  /** Two folders that may hold another installation. */
  readonly candidates?: readonly string[];
  /** The digest of an owner's prepared music, which lies in the package. */
  readonly privateMusic?: string;
  readonly mode?: "--install" | "--install-private" | "--install-demo";
  /** Node's own words before the script, as for a module that is loaded first. */
  readonly nodeWords?: readonly string[];
  readonly env?: NodeJS.ProcessEnv;
}

interface SetupAnswer {
  /** What it said on its error stream; empty when all went well. */
  readonly failure: string;
  readonly status: number | null;
  /** The file that the set-up program reads. */
  readonly result: string;
}

/** Installs a package as the set-up program does. */
export function runSetup(from: TestPackage, target: string, options: RunOptions = {}): SetupAnswer {
  return runInstaller(
    from,
    dirname(from.base),
    (result) => setupWords(from, target, result, options),
    options,
  );
}

/** The same beside others of its kind: each keeps to the folder around its target. */
export async function runSetupBeside(
  from: TestPackage,
  target: string,
  options: RunOptions = {},
): Promise<SetupAnswer> {
  const words = (result: string) => setupWords(from, target, result, options);
  const run = prepareRun(from, dirname(target), words, options);
  const [status] = await once(spawn(process.execPath, run.words, run.options), "close");
  return run.answer(status);
}

function setupWords(from: TestPackage, target: string, result: string, options: RunOptions): string[] {
  const { candidates: [first = "", second = ""] = [], mode = "--install", privateMusic = "" } = options;
  return [mode, from.base, target, from.digest, result, first, second, privateMusic];
}

/** Asks a package's installer where an installation lies, as the set-up program does. */
export function detectSetup(from: TestPackage, ...candidates: string[]): SetupAnswer {
  return runInstaller(from, dirname(from.base), (result) => ["--detect", result, ...candidates]);
}

function runInstaller(...run: Parameters<typeof prepareRun>): SetupAnswer {
  const { answer, options, words } = prepareRun(...run);
  return answer(spawnSync(process.execPath, words, options).status);
}

/** What the installer says, and what Windows keeps of a user, lies in the given folder. */
function prepareRun(
  { base }: TestPackage,
  folder: string,
  words: (result: string) => string[],
  { nodeWords = [], env }: RunOptions = {},
) {
  const result = join(folder, "answer.ini");
  const errorFile = join(folder, "errors.txt");
  const home = join(folder, "home");
  // Into a file, because Wine can't hand a pipe on.
  const errors = openSync(errorFile, "w");
  const options: SpawnOptions = {
    env: {
      ...process.env,
      APPDATA: join(home, "Roaming"),
      LOCALAPPDATA: join(home, "Local"),
      // It does one thing after the other, so each further thread only costs time.
      UV_THREADPOOL_SIZE: "1",
      ...env,
    },
    stdio: ["ignore", "ignore", errors],
  };
  return {
    words: [...nodeWords, join(base, INSTALLER), ...words(result)],
    options,
    answer(status: number | null): SetupAnswer {
      closeSync(errors);
      return { failure: readFileSync(errorFile, "utf8").trim(), status, result: readText(result) };
    },
  };
}

function readText(file: string): string {
  try {
    return readFileSync(file, "utf16le").slice(1);
  } catch {
    return "";
  }
}

/** The digests of all files below a folder, but for folders that are left out. */
export function contentsOf(folder: string, leftOut: readonly string[] = []): Record<string, string> {
  const found: Record<string, string> = {};
  const walk = (prefix: string) => {
    for (const entry of readdirSync(join(folder, prefix), { withFileTypes: true })) {
      const path = prefix + entry.name;
      if (leftOut.includes(path)) continue;
      if (entry.isDirectory()) walk(`${path}/`);
      else found[path] = sha256Hex(readFileSync(join(folder, path)));
    }
  };
  walk("");
  return found;
}
