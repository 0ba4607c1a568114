/**
 * The files of the desktop shell only work together. While an update exchanges them, a small program stands in for the
 * shell's own: whoever opens it after a power cut gets the old shell back, and with that the program.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { constants, copyFileSync, existsSync } from "node:fs";
import { basename, join, toNamespacedPath } from "node:path";
import { setupLanguage3000 } from "../../host/data/language";
import { renameOver, writeNewFile } from "../../host/files/atomic-write";
import { flushFiles } from "../../host/files/flush";
import { failureInWords, PROGRAM_DAMAGED } from "../../shared/program-failures";
import { type ContentProof, fileRow1501 } from "../file-proof";
import { APP, RESUME } from "../package-contract";
import { EXECUTABLE, isShellFile } from "./program-files";
import { holds } from "./saved-state";

/** It comes with the installer. */
const PROGRAM = join(import.meta.dirname, RESUME.slice(APP.length));
/** The names that it knows itself and its list by. */
const [OWN_NAME, LIST] = ["resume.exe", "shell.txt"];

interface OldFile {
  readonly path: string;
  readonly before: ContentProof | null;
}

export interface StandIn {
  readonly program: ContentProof;
  readonly list: ContentProof;
}

/** Leaves it, and all that it has to know, in a transaction's folder. Nothing where the shell stays as it is. */
export async function prepareStandIn(
  base: string,
  records: readonly OldFile[],
): Promise<StandIn | undefined> {
  const old = records.filter(({ path, before }) => before && isShellFile(path));
  const executable = records.find(({ path }) => path === EXECUTABLE);
  if (old.length === 0 || !executable?.before || !existsSync(PROGRAM)) return undefined;
  const [program, list] = [join(base, OWN_NAME), join(base, LIST)];
  copyFileSync(PROGRAM, program, constants.COPYFILE_EXCL);
  await flushFiles([program]);
  const language = setupLanguage3000(process.env.DIZ_INSTALL_LANGUAGE3000) ?? "de";
  const lines = [
    process.pid,
    basename(process.execPath),
    ...[...old, executable].map(({ path, before }) => `${before?.sha256} ${path.replaceAll("/", "\\")}`),
    "",
    failureInWords(language, PROGRAM_DAMAGED),
  ];
  writeNewFile(list, Buffer.from(lines.join("\n"), "utf16le"));
  return { program: await fileRow1501(program), list: await fileRow1501(list) };
}

/** Whether nothing became of it and its list since then. */
export async function isStandInWhole(base: string, { program, list }: StandIn): Promise<boolean> {
  return (await holds(base, OWN_NAME, program)) && (await holds(base, LIST, list));
}

export async function placeStandIn(target: string, base: string): Promise<void> {
  const copy = join(base, "stand-in.exe");
  copyFileSync(join(base, OWN_NAME), copy);
  await flushFiles([copy]);
  await renameOver(copy, join(target, EXECUTABLE));
}

/** Lets it put the old shell back once this program has ended. */
export async function startStandIn(target: string, base: string): Promise<void> {
  const program = toNamespacedPath(join(base, OWN_NAME));
  const child = spawn(program, { cwd: target, detached: true, stdio: "ignore" });
  await once(child, "spawn");
  child.unref();
}
