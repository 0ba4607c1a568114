/** Builds the program folder `out/Klangfach` from the sources. What lies in its `Daten` is never touched. */
import { createHash } from "node:crypto";
import { chmod, copyFile, mkdir, readdir, readFile, rm, stat, utimes, writeFile } from "node:fs/promises";
import { dirname, join, relative, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { type BuildOptions, build as bundle, type Metafile } from "esbuild";
import { buildMetadata } from "./build-metadata";
import { writeHistory } from "./history";
import { hostWorkers } from "./host-workers";
import { LICENCES, licencesOf, licenceText } from "./licences";
import { writeManuals } from "./manuals/write-manuals";
import { writePetSheets } from "./pet/sheets";
import { drawPictures } from "./pictures";
import { writeRecognition } from "./recognition";

export const repository = resolve(import.meta.dirname, "..");
export const programFolder = join(repository, "out/Klangfach");
/** The host's own files, and in them the interface's. */
export const hostFolder = join(programFolder, "resources/app");
const interfaceFolder = join(hostFolder, "web");

/** What is started or loaded by its file name: programs, processes and workers, each with all that it needs. */
const HOST_PROGRAMS = {
  ...hostWorkers,
  "data-backup": "host/data-backup.ts",
  installer2100: "install/setup/installer2100.ts",
  main: "host/main-electron.ts",
  "main-chromium": "host/main-chromium.ts",
};
const PRELOAD_SCRIPTS = { preload: "host/preload.ts", "spectrum-preload": "host/spectrum-preload.ts" };
/** Ordinary scripts, see `ui/shell/frame/load-app.ts`. */
const PAGE_SCRIPTS = { app: "ui/shell/frame/main.tsx", "last-picture": "ui/shell/frame/last-picture.ts" };
const PAGE_PROGRAMS = {
  backupWorker: "ui/shell/store/backup-worker.ts",
  importWorker: "ui/shell/base/import-worker.ts",
  "load-app": "ui/shell/frame/load-app.ts",
  jsonWorker: "ui/shell/base/json-worker.ts",
  loudnessWorker1950: "ui/player/loudness/loudness-worker.ts",
  mergeWorker: "exchange/sync/merge-worker.ts",
};
const PHOTO_READER = { "ocr/recognitionWorker": "catalogue/photos/recognition-worker.ts" };

const commonOptions: BuildOptions = {
  absWorkingDir: repository,
  bundle: true,
  charset: "utf8",
  logLevel: "warning",
};
const hostOptions: BuildOptions = {
  ...commonOptions,
  define: { "process.env.KLANGFACH_UPDATE_ORIGIN": JSON.stringify(buildMetadata().updateOrigin) },
  outdir: hostFolder,
  // Node finds them itself, and some hold native code.
  packages: "external",
  platform: "node",
  target: "node20",
};
const pageOptions: BuildOptions = {
  ...commonOptions,
  define: { "process.env.NODE_ENV": '"production"' },
  format: "esm",
  jsx: "automatic",
  // Whoever has the developer tools open wants to read the names; for all others the page is there sooner.
  minifyIdentifiers: !process.env.KLANGFACH_TOOLS,
  minifySyntax: true,
  minifyWhitespace: true,
  outdir: interfaceFolder,
  target: "chrome140",
};

export async function build(): Promise<void> {
  const { displayLabel, edition, manifest } = buildMetadata();
  const page = writePage();
  const bundles = Promise.all([
    writeHost(),
    writeBundles({
      ...hostOptions,
      entryPoints: PRELOAD_SCRIPTS,
      format: "cjs",
      outExtension: { ".js": ".cjs" },
    }),
    // It would ask Node's modules only outside of a page.
    writeBundles({ ...pageOptions, entryPoints: PHOTO_READER, external: ["crypto", "fs"] }),
  ]).then(async (others) => [...others, ...(await page).metafiles]);
  const written = await Promise.all([
    bundles.then((metafiles) => metafiles.flatMap(outputsOf)),
    bundles.then(writeLicences),
    page.then(({ files }) => files),
    drawPictures(join(repository, "assets"), hostFolder),
    writePetSheets(join(interfaceFolder, "effects")),
    writeManuals({
      assets: join(repository, "assets"),
      target: join(interfaceFolder, "manuals"),
      prints: join(repository, "out/manuals"),
      release: displayLabel,
    }),
    writeHistory(join(interfaceFolder, "history")),
    placeFingerprintTool(),
    writeRecognition(join(interfaceFolder, "ocr")),
    writeJson(join(hostFolder, "build-edition.json"), edition),
    writeJson(join(hostFolder, "package.json"), manifest),
  ]);
  await removeOthers(new Set(written.flat()));
}

/** The page's programs, and the files that it reads as they are. */
export async function writePage(): Promise<{ metafiles: Metafile[]; files: string[] }> {
  const [script, programs, files] = await Promise.all([
    writeBundles({ ...pageOptions, entryPoints: PAGE_SCRIPTS, format: "iife" }),
    writeBundles({ ...pageOptions, entryPoints: PAGE_PROGRAMS }),
    copyFolder(join(repository, "web"), interfaceFolder),
  ]);
  await labelPage(join(interfaceFolder, "index.html"), buildMetadata().displayLabel);
  return { metafiles: [script, programs], files };
}

/** The host's programs; a release writes them once more, for another system. */
export function writeHost(options: BuildOptions = {}): Promise<Metafile> {
  return writeBundles({ ...hostOptions, entryPoints: HOST_PROGRAMS, format: "esm", ...options });
}

async function writeBundles(options: BuildOptions): Promise<Metafile> {
  return (await bundle({ ...options, metafile: true })).metafile;
}

function outputsOf({ outputs }: Metafile): string[] {
  return Object.keys(outputs).map((file) => join(repository, file));
}

async function writeLicences(bundles: readonly Metafile[]): Promise<string[]> {
  const file = join(hostFolder, LICENCES);
  await mkdir(hostFolder, { recursive: true });
  await writeFile(file, licenceText(licencesOf(bundles, repository)));
  return [file];
}

/** Copies what is new or changed, which a file's time tells. */
async function copyFolder(source: string, target: string): Promise<string[]> {
  const written: string[] = [];
  for (const file of await filesIn(source)) {
    const copy = join(target, relative(source, file));
    const [from, to] = await Promise.all([stat(file), stat(copy).catch(() => undefined)]);
    if (to?.size !== from.size || to.mtimeMs !== from.mtimeMs) {
      await mkdir(dirname(copy), { recursive: true });
      await copyFile(file, copy);
      await utimes(copy, from.atime, from.mtime);
    }
    written.push(copy);
  }
  return written;
}

/** Under the name that it has on Windows, where the real one stays as it was put there. */
async function placeFingerprintTool(): Promise<string[]> {
  const tool = join(hostFolder, "assets/tools/fpcalc.exe");
  if (process.platform === "win32") return [tool];
  await mkdir(dirname(tool), { recursive: true });
  await copyFile(join(repository, "tools/fpcalc.sh"), tool);
  await chmod(tool, 0o755);
  return [tool];
}

/** Gives the page its title, and names its script and its styles by their content, so that they can be kept. */
async function labelPage(file: string, label: string): Promise<void> {
  let page = (await readFile(file, "utf8")).replace(/<title>.*<\/title>/, `<title>${label}</title>`);
  for (const name of ["app.js", "last-picture.js", "load-app.js", "app.css"]) {
    const digest = createHash("sha256").update(await readFile(join(dirname(file), name)));
    page = page.replace(`"${name}"`, `"${name}?${digest.digest("hex").slice(0, 16)}"`);
  }
  await writeFile(file, page);
}

async function writeJson(file: string, value: unknown): Promise<string[]> {
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, `${JSON.stringify(value, undefined, 2)}\n`);
  return [file];
}

/** Takes away what an earlier build left behind. */
async function removeOthers(written: ReadonlySet<string>): Promise<void> {
  const others = (await filesIn(hostFolder)).filter((file) => !written.has(file));
  await Promise.all(others.map((file) => rm(file)));
}

async function filesIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await build();
