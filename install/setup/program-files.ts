/** Which files of a program folder are the program's. Everything else in it is the user's and never touched. */
import { chmodSync, lstatSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { CodedError } from "../../shared/errors";
import { type ContentProof, fileRow1501 } from "../file-proof";
import { forbidden, PACKAGE_FOLDER, safeRelative } from "../package-paths";

export const EXECUTABLE = "Klangfach.exe";
export const HISTORY_FOLDER = "Updatesicherung";

const PERSONAL_FOLDER = /^(daten|profil|appdata|updatesicherung)$/i;
const PRIVATE_SEED = /^\.?private-(collection-seed-1210|music-seed-1500)\.json(\.[a-z0-9]{6})*$/i;
const RUNTIME_FILE =
  /^(locales\/[^/]+\.pak|[^/]+\.(dll|pak|dat|bin|json)|LICENSE|LICENSE\.txt|LICENSES\.chromium\.html|version)$/;

function isProgramPlace(path: string): boolean {
  return path === EXECUTABLE || path.startsWith("resources/app/") || RUNTIME_FILE.test(path);
}

/** What belongs to the desktop shell, beside the program that people open. */
export function isShellFile(path: string): boolean {
  return path !== EXECUTABLE && RUNTIME_FILE.test(path);
}

/** Whether the installer may replace a file. The parts of a private build count too, but for its seeds. */
export function isInstalledFile(path: string): boolean {
  try {
    safeRelative(path);
  } catch {
    return false;
  }
  const parts = path.split("/");
  return (
    !parts.some((part) => PERSONAL_FOLDER.test(part)) &&
    !PRIVATE_SEED.test(parts.at(-1) ?? "") &&
    isProgramPlace(path)
  );
}

/** Whether a file belongs to a saved program state, which holds nothing that a package may not carry. */
export function allowed(path: string): boolean {
  const [first = ""] = safeRelative(path).split("/");
  return !forbidden(PACKAGE_FOLDER + path) && !PERSONAL_FOLDER.test(first) && isProgramPlace(path);
}

function findFiles(folder: string, isPart: (path: string) => boolean, linkMessage: string): string[] {
  const found: string[] = [];
  const walk = (prefix: string) => {
    for (const entry of readdirSync(join(folder, prefix), { withFileTypes: true })) {
      const path = prefix + entry.name;
      if (prefix === "" && PERSONAL_FOLDER.test(entry.name)) continue;
      if (entry.isSymbolicLink()) throw new CodedError("program_history", linkMessage);
      if (entry.isDirectory()) {
        if (prefix !== "" || entry.name === "resources" || entry.name === "locales") walk(`${path}/`);
      } else if (entry.isFile() && isPart(path)) found.push(path);
    }
  };
  walk("");
  return found.sort();
}

/** The files of a program folder that a saved state of it holds. */
export function sourceFiles(folder: string): string[] {
  return findFiles(
    folder,
    allowed,
    "Verknüpfte Programmdateien verhindern eine sichere Programmstandsicherung.",
  );
}

/** The proofs of all installed files, by which an unchanged program is told. */
export async function programFiles2100(folder: string): Promise<Map<string, ContentProof>> {
  const message = "Verknüpfte Programmdateien verhindern eine sichere Sicherung.";
  const files = new Map<string, ContentProof>();
  for (const path of findFiles(folder, isInstalledFile, message)) {
    files.set(path, await fileRow1501(join(folder, path)));
  }
  return files;
}

/** Windows replaces no file that is marked as read-only, as those of a program folder that came from a disc are. */
export function allowReplacing(file: string): void {
  const mode = lstatSync(file, { throwIfNoEntry: false })?.mode;
  if (mode !== undefined && (mode & 0o200) === 0) chmodSync(file, mode | 0o200);
}

export function sameContent(a: ContentProof | null, b: ContentProof | null): boolean {
  return a === null || b === null ? a === b : a.bytes === b.bytes && a.sha256 === b.sha256;
}
