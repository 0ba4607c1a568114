/** An owner's package of prepared tags and covers: what is in its folder, and how it comes into the data folder. */
import { constants, existsSync, lstatSync } from "node:fs";
import { copyFile, mkdir, mkdtemp, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { plainPath1501 } from "../../host/files/plain-path";
import { readFileBounded } from "../../host/files/read-bounded";
import { sha256Hex } from "../../host/files/sha256";
import { fileRow1501 } from "../../install/file-proof";
import { isSha256Hex, isWholeNumber } from "../../shared/checks";
import { isPlainRecord } from "../../shared/json";

export const DIRECTORY = "Privat-Metadaten6800";
export const MANIFEST = "Metadaten.json";
export const INDEX = "music-index1990.jsonl.gz";
export const COVERS = "covers.json";

const MIB = 1024 * 1024;
const LARGEST_MANIFEST = MIB;
const LARGEST_INDEX = 96 * MIB;
export const LARGEST_PART = 8 * MIB;
const MOST_RECORDS = 250_000;
const MOST_FILES = 2048;
const COVER_FILE = /^covers\/[0-9a-f]{64}\.(?:jpg|png|webp)$/;

interface PackageInspection {
  /** The digest of the manifest, by which one package is told from another. */
  readonly hash: string;
  readonly records: number;
  /** The names of all other files, with "/" between their parts. */
  readonly files: readonly string[];
}

/** Proves every file of a package, and that it is the expected one where a digest is given. */
export async function inspection(base: string, expected?: string): Promise<PackageInspection> {
  const root = plainPath1501(base);
  const manifestFile = plainPath1501(join(root, MANIFEST), root);
  const bytes =
    lstatSync(manifestFile).size > LARGEST_MANIFEST
      ? undefined
      : await readFileBounded(manifestFile, LARGEST_MANIFEST);
  const hash = bytes && sha256Hex(bytes);
  if (!hash || (expected !== undefined && expected !== hash)) {
    throw new Error("Die Prüfsumme des privaten Musikindex stimmt nicht.");
  }
  const { files, records } = checkedManifest(bytes.toString());
  for (const [name, proof] of files) await requireFile(root, name, proof);
  return { hash, records, files: files.map(([name]) => name) };
}

function checkedManifest(text: string): { files: [name: string, proof: unknown][]; records: number } {
  const manifest = parsed(text);
  const isKnown =
    isPlainRecord(manifest) &&
    manifest.format === "DIZ-PRIVATE-METADATA-6800" &&
    isWholeNumber(manifest.records, 1, MOST_RECORDS) &&
    isPlainRecord(manifest.files) &&
    [INDEX, COVERS].every((name) => Object.hasOwn(manifest.files as object, name));
  if (!isKnown) throw new Error("Der private Musikindex hat ein unbekanntes Datenformat.");
  const files = Object.entries(manifest.files as object);
  if (files.length > MOST_FILES) throw new Error("Zu viele Dateien im privaten Musikindex.");
  return { files, records: manifest.records as number };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

async function requireFile(root: string, name: string, proof: unknown): Promise<void> {
  if (name !== INDEX && name !== COVERS && !COVER_FILE.test(name)) {
    throw new Error("Ungültiger Dateiname im privaten Musikindex.");
  }
  const damaged = () => new Error("Der private Musikindex ist unvollständig oder beschädigt.");
  if (!existsSync(join(root, name))) throw damaged();
  const file = plainPath1501(join(root, name), root);
  const { size } = lstatSync(file);
  // A file of another length needs no reading, however long it is.
  if (!isPlainRecord(proof) || size !== proof.bytes) throw damaged();
  if (size > (name === INDEX ? LARGEST_INDEX : LARGEST_PART)) throw damaged();
  const { bytes, sha256 } = await fileRow1501(file);
  if (bytes !== proof.bytes || sha256 !== proof.sha256) throw damaged();
}

/** Copies a package into a data folder, whole or not at all. One that is there already stays as it is. */
export async function installPrivateMusic6800(
  source: string,
  dataPath: string,
  manifestHash: string,
): Promise<void> {
  if (source === "") return;
  if (!isSha256Hex(manifestHash)) throw new Error("Die Prüfsumme des privaten Musikindex stimmt nicht.");
  const { files, hash } = await inspection(source, manifestHash);
  const folder = plainPath1501(dataPath);
  const target = join(folder, DIRECTORY);
  if (lstatSync(target, { throwIfNoEntry: false })) {
    await inspection(target, hash);
    return;
  }
  const temporary = await mkdtemp(join(folder, ".diz-metadata-"));
  try {
    await mkdir(join(temporary, "covers"));
    for (const name of [MANIFEST, ...files]) {
      await copyFile(join(source, name), join(temporary, name), constants.COPYFILE_EXCL);
    }
    await inspection(temporary, hash);
    await rename(temporary, target);
  } finally {
    await rm(temporary, { recursive: true, force: true });
  }
}
