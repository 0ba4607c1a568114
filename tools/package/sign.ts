/** Signs the programs of a release with the command of whoever releases it. The certificate stays with them. */
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { copyFileSync, existsSync, mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { repository } from "../build";

/** What Windows loads as code, and asks who made it. */
export const isProgram = (path: string) => /\.(exe|dll|node)$/i.test(path);

/**
 * Runs the command with each file as its last word. A signature holds its time, and an installed program takes no other
 * files for the same release, so what was signed once is kept.
 */
export function signPrograms(
  files: readonly string[],
  command: string,
  keptFolder = join(repository, "out/signed"),
): void {
  mkdirSync(keptFolder, { recursive: true });
  const digestOf = (file: string) =>
    createHash("sha256").update(command).update(readFileSync(file)).digest("hex");
  for (const file of files) {
    const unsigned = digestOf(file);
    const kept = join(keptFolder, unsigned);
    if (existsSync(kept)) {
      copyFileSync(kept, file);
      continue;
    }
    const { status } = spawnSync("sh", ["-c", `${command} "$0"`, file], { stdio: "inherit" });
    if (status !== 0 || digestOf(file) === unsigned) throw new Error(`${file} was not signed by: ${command}`);
    copyFileSync(file, kept);
  }
}
