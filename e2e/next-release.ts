/** The next release of the built program, as its maker would publish it. */
import { cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type PackedProgram, packProgram } from "../tools/package/pack-program";
import { fillIn } from "../tools/package/runtime";
import type { ProgramFolder } from "./program-folder";

/** Makes a program folder look installed, so that an update finds all that it replaces. */
export function completeProgram(program: string): void {
  fillIn(program);
  // The installer opens the program at its end; here nobody would close it again.
  rmSync(join(program, "resources/app/main-chromium.js"), { force: true });
}

export async function packNextRelease(folder: ProgramFolder, version: string): Promise<PackedProgram> {
  const program = join(folder.path, "next");
  mkdirSync(program);
  cpSync(folder.host(), join(program, "resources/app"), { recursive: true });
  const change = (name: string, changes: (document: Record<string, unknown>) => object) => {
    const file = join(program, "resources/app", name);
    const document = JSON.parse(readFileSync(file, "utf8"));
    writeFileSync(file, JSON.stringify({ ...document, ...changes(document) }));
  };
  change("package.json", () => ({ version }));
  change("build-edition.json", ({ versionCode, revision }) => {
    const next = Number(versionCode) + 1;
    return {
      ...{ version, versionCode: next, label: `DIZ-${version}-R${revision}` },
      displayLabel: `DIZ-${version}`,
      internalId: `DIZ-${String(next).padStart(10, "0")}`,
    };
  });
  completeProgram(program);
  const packed = await packProgram(program);
  rmSync(program, { recursive: true });
  return packed;
}
