/** Makes a staged program one owner's again: packages and saved states only ever hold the public form. */
import { constants, copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { plainPath1501 } from "../../host/files/plain-path";
import { fileRow1501 } from "../file-proof";
import { PRIVATE_FILES, readPrivateStartup1960, SIDECAR, startupScript1501 } from "../private-startup";
import {
  declaredEdition,
  declareEdition,
  MAIN_MODULE,
  METADATA_FILE,
  PUBLIC_STARTUP,
  STARTUP_FILE,
  withEdition,
} from "./program-identity";

/** Takes over from the owner's installation, if there is one. Answers the paths that it changed in the stage. */
export async function preparePrivate(
  source: string | undefined,
  stage: string,
  requested: boolean,
): Promise<string[]> {
  if (source === undefined && !requested) return [];
  const mainFile = join(stage, MAIN_MODULE);
  const mainModule = readFileSync(mainFile, "utf8");
  if (declaredEdition(mainModule) !== "demo") {
    throw new Error("Die private Klangfach-Ausgabe konnte nicht vorbereitet werden.");
  }
  writeFileSync(mainFile, declareEdition(mainModule, "demo", "private"));
  const metadataFile = join(stage, METADATA_FILE);
  writeFileSync(metadataFile, withEdition(readFileSync(metadataFile, "utf8"), "private"));
  const changed = [MAIN_MODULE, METADATA_FILE];
  if (source === undefined || !hasPrivateStartup(source)) return changed;

  const { config } = readPrivateStartup1960(source);
  writeFileSync(join(stage, STARTUP_FILE), startupScript1501(config));
  for (const path of PRIVATE_FILES) {
    const original = plainPath1501(join(source, path), source);
    const copy = join(stage, path);
    mkdirSync(dirname(copy), { recursive: true });
    copyFileSync(original, copy, constants.COPYFILE_EXCL);
    if ((await fileRow1501(copy)).sha256 !== (await fileRow1501(original)).sha256) {
      throw new Error("Die private Musiksammlung konnte nicht geprüft werden.");
    }
  }
  return [...changed, STARTUP_FILE, ...PRIVATE_FILES];
}

function hasPrivateStartup(program: string): boolean {
  if (existsSync(join(program, SIDECAR))) return true;
  const script = join(program, STARTUP_FILE);
  return existsSync(script) && !PUBLIC_STARTUP.test(readFileSync(script, "utf8"));
}
