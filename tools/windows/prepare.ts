/** Brings everything into `out/windows` that Windows programs need here. What is there already stays. */
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import {
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { repository } from "../build";
import { buildWindowsTools } from "../windows-tools";
import { driveC, endWine, pressButtons, startWine, toolsFolder, windowsFolder } from "./wine";

const NOT_SOURCES = new Set([".git", "node_modules", "out"]);

/** The sources lie beside the packages for Windows, where Node finds them first. */
export const sourcesFolder = join(windowsFolder, "sources");

/** Gives a digest of the sources that will be tested. */
export async function prepareWindows(): Promise<string> {
  installPackages(repository, windowsFolder);
  installPackages(join(repository, "tools/windows"), toolsFolder);
  if (!isDriveReady()) await makeDrive();
  execFileSync("x86_64-w64-mingw32-gcc", [
    "-municode",
    "-o",
    pressButtons,
    join(repository, "tools/windows/press-buttons.c"),
  ]);
  copySources();
  const digest = digestSources();
  buildWindowsTools(join(sourcesFolder, "windows-tools"));
  return digest;
}

/** All packages for Windows, in another folder than those of this system. */
export function installPackages(from: string, folder: string): void {
  mkdirSync(folder, { recursive: true });
  const done = join(folder, "node_modules/installed-lock.json");
  const lock = join(from, "package-lock.json");
  if (existsSync(done) && readFileSync(done, "utf8") === readFileSync(lock, "utf8")) return;
  for (const name of ["package.json", "package-lock.json"])
    copyFileSync(join(from, name), join(folder, name));
  // Their scripts would fetch or build what belongs to this system.
  const words = ["ci", "--os=win32", "--cpu=x64", "--ignore-scripts", "--loglevel=error"];
  execFileSync("npm", words, { cwd: folder, stdio: ["ignore", "inherit", "inherit"] });
  copyFileSync(lock, done);
}

/** What Wine itself lacks; it comes last. */
const randomBytes = join(driveC, "windows/system32/bcryptprimitives.dll");

function isDriveReady(): boolean {
  const settings = join(driveC, "../user.reg");
  return existsSync(randomBytes) && readFileSync(settings, "utf8").includes('"Graphics"="null"');
}

async function makeDrive(): Promise<void> {
  mkdirSync(dirname(dirname(driveC)), { recursive: true });
  await runWine("wineboot", "--init");
  await runWine("reg", "add", "HKCU\\Software\\Wine", "/v", "Version", "/d", "win10", "/f");
  // Without this, programs have windows only where there is a display, and then in the middle of somebody's work.
  await runWine("reg", "add", "HKCU\\Software\\Wine\\Drivers", "/v", "Graphics", "/d", "null", "/f");
  // Wine writes its settings when it ends, and looks at these only when it begins.
  await endWine();
  execFileSync("x86_64-w64-mingw32-gcc", [
    "-shared",
    "-o",
    randomBytes,
    join(repository, "tools/windows/process-prng.c"),
    "-ladvapi32",
  ]);
}

async function runWine(...words: string[]): Promise<void> {
  const [code] = await once(startWine(words), "close");
  if (code !== 0) throw new Error(`wine ${words[0]} ended with ${code}`);
}

function copySources(): void {
  mkdirSync(sourcesFolder, { recursive: true });
  for (const name of readdirSync(sourcesFolder)) {
    // There the test runner notes what took long, to begin with that.
    if (name !== "node_modules") rmSync(join(sourcesFolder, name), { recursive: true });
  }
  for (const name of readdirSync(repository)) {
    if (!NOT_SOURCES.has(name)) {
      cpSync(join(repository, name), join(sourcesFolder, name), { recursive: true });
    }
  }
}

function digestSources(): string {
  const digest = createHash("sha256");
  for (const path of readdirSync(sourcesFolder, { encoding: "utf8", recursive: true }).sort()) {
    const file = join(sourcesFolder, path);
    if (!path.startsWith("node_modules") && statSync(file).isFile()) {
      digest.update(path).update(readFileSync(file));
    }
  }
  return digest.digest("hex");
}
