/** The next release of the built program, as its maker would publish it. */
import { appendFileSync, copyFileSync, cpSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { EXECUTABLE } from "../install/setup/program-files";
import { type PackedProgram, packProgram } from "../tools/package/pack-program";
import { fillIn } from "../tools/package/runtime";
import { windowsNode } from "../tools/windows/wine";
import { buildWindowsTools } from "../tools/windows-tools";
import { bulkyFolders, type ProgramFolder } from "./program-folder";

/** Makes a program folder look installed, so that an update finds all that it replaces. */
export function completeProgram(program: string): void {
  if (process.env.KLANGFACH_TEST_WINDOWS) {
    copyFileSync(windowsNode, join(program, EXECUTABLE));
    buildWindowsTools(join(program, "resources/app/windows-tools"));
  }
  for (const folder of bulkyFolders) rmSync(join(program, folder), { recursive: true });
  fillIn(program);
  // The installer opens the program at its end; here nobody would close it again.
  rmSync(join(program, "resources/app/main-chromium.js"));
}

/** Packs a copy of a complete program that nobody has started yet. */
export async function packNextRelease(folder: ProgramFolder, version: string): Promise<PackedProgram> {
  const program = `${folder.path}-next`;
  cpSync(folder.path, program, { recursive: true, filter: (source) => source !== folder.data() });
  const change = (name: string, changes: (document: Record<string, unknown>) => object) => {
    const file = join(program, "resources/app", name);
    const document = JSON.parse(readFileSync(file, "utf8"));
    writeFileSync(file, JSON.stringify({ ...document, ...changes(document) }));
  };
  change("package.json", () => ({ version }));
  change("build-edition.json", ({ versionCode, revision }) => {
    const next = Number(versionCode) + 1;
    return {
      version,
      versionCode: next,
      label: `DIZ-${version}-R${revision}`,
      displayLabel: `DIZ-${version}`,
      internalId: `DIZ-${String(next).padStart(10, "0")}`,
    };
  });
  // It comes with a new desktop shell, whose files are exchanged in a way of their own.
  for (const file of [EXECUTABLE, "version"]) appendFileSync(join(program, file), version);
  const packed = await packProgram(program);
  rmSync(program, { recursive: true });
  return packed;
}
