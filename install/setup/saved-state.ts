/** A program state that was saved in the program folder: its files in their public form, and what proves them. */
import { randomUUID } from "node:crypto";
import { lstatSync, mkdirSync, readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { writeNewFile } from "../../host/files/atomic-write";
import { plainPath1501 } from "../../host/files/plain-path";
import { sha256Hex } from "../../host/files/sha256";
import { isSha256Hex, isWholeNumber } from "../../shared/checks";
import { isPlainRecord } from "../../shared/json";
import { type ContentProof, fileRow1501 } from "../file-proof";
import { allowed, HISTORY_FOLDER, sameContent, sourceFiles } from "./program-files";
import {
  canonical,
  historyError,
  IDENTITY_FILES,
  identity,
  idFor,
  labelOf,
  layout2Compatible,
  type ProgramIdentity,
  type ProgramRelease,
  verifyIdentity,
} from "./program-identity";

const FORMAT = "DIZ-PROGRAM-SNAPSHOT-3000";
const STATE_FOLDER = "DIZ-Stand-";
/** Where a state's program files lie in its folder. */
const PAYLOAD = "Klangfach";
const MOST_MANIFEST_BYTES = 2 * 1024 * 1024;
const MOST_FILES = 10_000;

export interface StateReference {
  readonly id: string;
  /** The name of the state's folder. */
  readonly directory: string;
  readonly manifestSHA256: string;
}

export interface StateManifest {
  readonly format: string;
  readonly id: string;
  readonly release: ProgramRelease;
  /** Of the package that the build came with, where that is known. */
  readonly originManifestSHA256: string | null;
  readonly files: Readonly<Record<string, ContentProof>>;
}

export interface SavedState extends StateReference {
  readonly folder: string;
  /** The folder of the state's program files. */
  readonly payload: string;
  readonly manifest: StateManifest;
  readonly identity: ProgramIdentity;
  /** Whether the state can work with the data as they lie now. */
  readonly compatible: boolean;
  readonly label: string;
}

export function referenceOf({ id, directory, manifestSHA256 }: StateReference): StateReference {
  return { id, directory, manifestSHA256 };
}

export function isProof(value: unknown): value is ContentProof {
  return isPlainRecord(value) && isWholeNumber(value.bytes, 0) && isSha256Hex(value.sha256);
}

/** The program files of all states on disk, also of those that left the list. */
export function savedPrograms(program: string): string[] {
  const history = join(program, HISTORY_FOLDER);
  return readdirSync(history)
    .filter((name) => name.startsWith(STATE_FOLDER))
    .map((name) => join(history, name, PAYLOAD));
}

export async function readEntry(
  program: string,
  reference: StateReference,
  verifyFiles: boolean,
): Promise<SavedState> {
  const { folder, manifest } = await readManifest(program, reference);
  const payload = join(folder, PAYLOAD);
  await proveFiles(payload, manifest.files, verifyFiles);
  const release = verifyIdentity(payload, manifest.release);
  if (release.edition !== "demo") {
    throw historyError("Eine Programmstandsicherung darf keine privaten Rechte festlegen.");
  }
  if (verifyFiles && sourceFiles(payload).length !== Object.keys(manifest.files).length) {
    throw historyError("Ungeprüfte Zusatzdatei in der Programmstandsicherung.");
  }
  return {
    ...referenceOf(reference),
    folder,
    payload,
    manifest,
    identity: identity(release),
    compatible: layout2Compatible(payload),
    label: labelOf(release),
  };
}

/** What a state consists of, whatever became of its files. */
export async function readManifest(
  program: string,
  { id, directory, manifestSHA256 }: StateReference,
): Promise<Pick<SavedState, "folder" | "manifest">> {
  if (!/^DIZ-Stand-[0-9a-f-]{36}$/.test(directory) || !isSha256Hex(manifestSHA256)) {
    throw historyError("Ungültiger Verweis auf einen Programmstand.");
  }
  const folder = plainPath1501(join(program, HISTORY_FOLDER, directory), program);
  const file = plainPath1501(join(folder, "manifest.json"), program);
  if ((await fileRow1501(file)).sha256 !== manifestSHA256) {
    throw historyError("Die Programmstandsicherung wurde verändert.");
  }
  const manifest = parseManifest(file);
  if (manifest?.id !== id || idFor(manifest.release) !== id) {
    throw historyError("Ungültige Programmstandsicherung.");
  }
  return { folder, manifest };
}

function parseManifest(file: string): StateManifest | undefined {
  if (lstatSync(file).size > MOST_MANIFEST_BYTES) return undefined;
  const manifest: StateManifest | null = JSON.parse(readFileSync(file, "utf8"));
  const valid =
    manifest?.format === FORMAT &&
    manifest.release?.edition === "demo" &&
    isPlainRecord(manifest.files) &&
    isWholeNumber(Object.keys(manifest.files).length, 4, MOST_FILES);
  return valid ? manifest : undefined;
}

async function proveFiles(
  payload: string,
  files: StateManifest["files"],
  verifyFiles: boolean,
): Promise<void> {
  const seen = new Set<string>();
  for (const [path, proof] of Object.entries(files)) {
    const isNew = !seen.has(path.toLowerCase());
    seen.add(path.toLowerCase());
    if (!allowed(path) || !isNew || !isProof(proof)) {
      throw historyError("Unzulässige Datei in der Programmstandsicherung.");
    }
    if (verifyFiles && !(await holds(payload, path, proof))) {
      throw historyError(`Programmstandsicherung unvollständig oder verändert: ${path}`);
    }
  }
  if (!IDENTITY_FILES.every((path) => Object.hasOwn(files, path))) {
    throw historyError("Die Programmstandsicherung ist unvollständig.");
  }
}

/** Whether a folder has exactly this file at a path, with no link on the way. */
export async function holds(folder: string, path: string, proof: ContentProof): Promise<boolean> {
  try {
    return sameContent(await fileRow1501(plainPath1501(join(folder, path), folder)), proof);
  } catch {
    return false;
  }
}

/** Saves the program of a folder as a new state of a program folder. The new folder is added to `created` at once. */
export async function createSnapshot(
  program: string,
  source: string,
  created: string[],
  originManifestSHA256: string | null,
  paths: readonly string[] = sourceFiles(source),
): Promise<StateReference> {
  const release = verifyIdentity(source);
  const states = join(program, HISTORY_FOLDER);
  mkdirSync(states, { recursive: true });
  plainPath1501(states, program);
  const directory = STATE_FOLDER + randomUUID();
  const folder = join(states, directory);
  mkdirSync(folder);
  created.push(folder);

  const files: Record<string, ContentProof> = {};
  for (const path of paths) {
    const file = join(source, path);
    const before = await fileRow1501(file);
    const read = readFileSync(file);
    const after = await fileRow1501(file);
    if (sha256Hex(read) !== before.sha256 || after.sha256 !== before.sha256) {
      throw historyError("Programmdateien wurden während der Sicherung verändert.");
    }
    const content = canonical(path, read);
    const copy = join(folder, PAYLOAD, path);
    mkdirSync(dirname(copy), { recursive: true });
    writeNewFile(copy, content);
    files[path] = { bytes: content.length, sha256: sha256Hex(content) };
  }
  const id = idFor(release);
  const manifest: StateManifest = {
    format: FORMAT,
    id,
    release: { ...release, edition: "demo" },
    originManifestSHA256,
    files,
  };
  const text = `${JSON.stringify(manifest)}\n`;
  writeNewFile(join(folder, "manifest.json"), text);
  return { id, directory, manifestSHA256: sha256Hex(text) };
}
