/** The one earlier state that older builds kept. It is read once, when a program folder gets its history. */
import { lstatSync } from "node:fs";
import { join } from "node:path";
import { plainPath1501 } from "../../host/files/plain-path";
import { readFileBounded } from "../../host/files/read-bounded";
import { isSha256Hex } from "../../shared/checks";
import { objectOf } from "../../shared/json";
import { fileRow1501 } from "../file-proof";
import { safeRelative } from "../package-paths";
import { PRIVATE_FILES } from "../private-startup";
import { allowed, HISTORY_FOLDER, sourceFiles } from "./program-files";
import { historyError, IDENTITY_FILES, layout2Compatible, verifyIdentity } from "./program-identity";
import { createSnapshot, holds, isProof, type StateReference } from "./saved-state";

const POINTER = "DIZ-FALLBACK-2100.json";
const FORMAT = "DIZ-FALLBACK-2100";
const MOST_FILES = 10_000;

/** Saves the fallback as a state of its own. One that can't work with the data is only told of. */
export async function legacyEntry(
  program: string,
  created: string[],
): Promise<StateReference | "incompatible" | undefined> {
  const pointerFile = join(program, HISTORY_FOLDER, POINTER);
  if (!lstatSync(pointerFile, { throwIfNoEntry: false })) return undefined;
  const pointer = await readJson(pointerFile, program, 64 * 1024);
  const { directory, manifestSHA256, version } = pointer;
  const isName = typeof directory === "string" && /^DIZ-Vorversion-[A-Za-z0-9_-]+$/.test(directory);
  if (!isName || !isSha256Hex(manifestSHA256)) {
    throw historyError("Die alte Vorversionssicherung ist nicht eindeutig zugeordnet.");
  }
  const folder = join(program, HISTORY_FOLDER, directory);
  const manifestFile = plainPath1501(join(folder, "manifest.json"), program);
  if ((await fileRow1501(manifestFile)).sha256 !== manifestSHA256) {
    throw historyError("Die alte Vorversionssicherung wurde verändert.");
  }
  const manifest = await readJson(manifestFile, program, 8 * 1024 * 1024);
  const files = objectOf(manifest.files);
  const paths = Object.keys(files);
  if (manifest.format !== FORMAT || manifest.version !== version || paths.length > MOST_FILES) {
    throw historyError("Ungültige alte Vorversionssicherung.");
  }
  if (!IDENTITY_FILES.every((path) => Object.hasOwn(files, path))) {
    throw historyError("Die alte Vorversionssicherung enthält keine vollständig geprüfte Programmidentität.");
  }

  const payload = join(folder, "Klangfach");
  for (const [path, proof] of Object.entries(files)) {
    if (!PRIVATE_FILES.includes(safeRelative(path)) && !allowed(path)) {
      throw historyError("Unzulässige Datei in der alten Vorversionssicherung.");
    }
    if (!isProof(proof) || !(await holds(payload, path, proof))) {
      throw historyError("Die alte Vorversionssicherung ist unvollständig.");
    }
  }
  if (!sourceFiles(payload).every((path) => Object.hasOwn(files, path))) {
    throw historyError("Ungeprüfte Zusatzdatei in der alten Vorversionssicherung.");
  }
  const release = verifyIdentity(payload);
  const sameCode = manifest.versionCode === undefined || manifest.versionCode === release.versionCode;
  if (release.version !== version || !sameCode) {
    throw historyError("Widersprüchliche alte Programmkennung.");
  }
  return layout2Compatible(payload) ? createSnapshot(program, payload, created, null) : "incompatible";
}

async function readJson(file: string, program: string, limit: number): Promise<Record<string, unknown>> {
  return objectOf(JSON.parse(String(await readFileBounded(plainPath1501(file, program), limit))));
}
