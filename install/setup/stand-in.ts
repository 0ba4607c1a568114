/**
 * The files of the desktop shell only work together. While an update exchanges them, a small program stands in for the
 * shell's own: whoever opens it after a power cut gets the old shell back, and with that the program.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { constants, copyFileSync, existsSync } from "node:fs";
import { join } from "node:path";
import { setupLanguage3000 } from "../../host/data/language";
import { renameOver, writeNewFile } from "../../host/files/atomic-write";
import { flushFiles } from "../../host/files/flush";
import { failureInWords, PROGRAM_DAMAGED } from "../../shared/program-failures";
import { type ContentProof, fileRow1501 } from "../file-proof";
import { APP, RESUME } from "../package-contract";
import { EXECUTABLE, isShellFile } from "./program-files";

/** It comes with the installer. */
const PROGRAM = join(import.meta.dirname, RESUME.slice(APP.length));
/** The names that it knows itself and its list by. */
const [OWN_NAME, LIST] = ["resume.exe", "shell.txt"];

interface OldFile {
  readonly path: string;
  readonly before: ContentProof | null;
}

/** Leaves it, and all that it has to know, in a transaction's folder. Nothing where the shell stays as it is. */
export async function prepareStandIn(
  base: string,
  records: readonly OldFile[],
): Promise<ContentProof | undefined> {
  const old = records.filter(({ path, before }) => before && isShellFile(path));
  const executable = records.find(({ path }) => path === EXECUTABLE);
  if (old.length === 0 || !executable?.before || !existsSync(PROGRAM)) return undefined;
  copyFileSync(PROGRAM, join(base, OWN_NAME), constants.COPYFILE_EXCL);
  await flushFiles([join(base, OWN_NAME)]);
  const language = setupLanguage3000(process.env.DIZ_INSTALL_LANGUAGE3000) ?? "de";
  const lines = [
    process.pid,
    process.execPath,
    ...[...old, executable].map(({ path, before }) => `${before?.bytes} ${path.replaceAll("/", "\\")}`),
    "",
    failureInWords(language, PROGRAM_DAMAGED),
  ];
  writeNewFile(join(base, LIST), Buffer.from(lines.join("\n"), "utf16le"));
  return fileRow1501(join(base, OWN_NAME));
}

export async function placeStandIn(target: string, base: string): Promise<void> {
  const copy = join(base, "stand-in.exe");
  copyFileSync(join(base, OWN_NAME), copy);
  await flushFiles([copy]);
  await renameOver(copy, join(target, EXECUTABLE));
}

/** Lets it put the old shell back once this program has ended. */
export async function startStandIn(target: string, base: string): Promise<void> {
  const options = { cwd: target, detached: true, stdio: "ignore" } as const;
  const child = spawn(join(base, OWN_NAME), [target], options);
  await once(child, "spawn");
  child.unref();
}
