import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { prepareDirectData } from "../host/data/prepare-data";
import { programFolder, repository } from "../tools/build";
import { windowsFolder } from "../tools/windows/wine";

export interface ProgramFolder extends Disposable {
  readonly path: string;
  /** A path in the program's data folder. */
  data(...names: string[]): string;
  /** A path in the host's own files. */
  host(...names: string[]): string;
}

/** In the repository, where Node finds the packages: those of this system, or the ones for Windows. */
export const testsFolder = process.env.KLANGFACH_TEST_WINDOWS
  ? join(windowsFolder, "programs")
  : join(repository, "out/tests");

/** Holds the exit code of the build, once it has ended. */
export const buildNote = join(testsFolder, "build.txt");

/** Three quarters of the program's bytes, which installers would pack, prove and copy like all the others. */
export const bulkyFolders = ["manuals", "ocr"].map((name) => join("resources/app/web", name));

/** A copy of the built program with data of its own. */
export function createProgramFolder(): ProgramFolder {
  mkdirSync(testsFolder, { recursive: true });
  const path = mkdtempSync(join(testsFolder, "Jörgs Klangfach "));
  cpSync(join(programFolder, "resources"), join(path, "resources"), { recursive: true });
  prepareDirectData({ target: path, stage: path });
  const folder = programFolderAt(path);
  if (process.env.KLANGFACH_LATE) makeLate(folder.host("web"));
  return folder;
}

function makeLate(web: string): void {
  cpSync(join(repository, "e2e/page/late.js"), join(web, "late.js"));
  const page = join(web, "index.html");
  writeFileSync(
    page,
    readFileSync(page, "utf8").replace("<script", '<script src="late.js"></script><script'),
  );
}

export function programFolderAt(path: string): ProgramFolder {
  return {
    path,
    data: (...names) => join(path, "Daten", ...names),
    host: (...names) => join(path, "resources/app", ...names),
    [Symbol.dispose]: () => rmSync(path, { recursive: true, force: true, maxRetries: 10 }),
  };
}
