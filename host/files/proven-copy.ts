import { createHash, randomBytes, randomUUID } from "node:crypto";
import {
  type BigIntStats,
  chmodSync,
  closeSync,
  constants,
  copyFileSync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  renameSync,
  rmSync,
  type StatsBase,
} from "node:fs";
import { dirname, join } from "node:path";
import { CodedError } from "../../shared/errors";
import { writeNewFile } from "./atomic-write";

const BLOCK_BYTES = 1024 * 1024;
const MOST_FILES = 100_000;

/** What proves that a copied file is the same: its length, its content and its nine permission bits. */
export interface FileProof {
  readonly bytes: number;
  readonly sha256: string;
  readonly mode: number;
}

/** The proofs of all regular files below a folder, by their path with "/" between the names. */
type Inventory = ReadonlyMap<string, FileProof>;

export function sameProof(a: FileProof, b: FileProof): boolean {
  return a.bytes === b.bytes && a.sha256 === b.sha256 && a.mode === b.mode;
}

export function fileRow(file: string): FileProof {
  const status = lstatSync(file);
  requireFile(file, status);
  const hash = createHash("sha256");
  const block = Buffer.alloc(Math.min(BLOCK_BYTES, status.size + 1));
  let bytes = 0;
  const handle = openSync(file, "r");
  try {
    for (let read = readSync(handle, block); read > 0; read = readSync(handle, block)) {
      hash.update(block.subarray(0, read));
      bytes += read;
    }
  } finally {
    closeSync(handle);
  }
  if (bytes !== status.size) {
    throw new CodedError("data_changed", "Die Daten haben sich während der Prüfung verändert.");
  }
  return { bytes, sha256: hash.digest("hex"), mode: status.mode & 0o777 };
}

function requireFile(file: string, status: StatsBase<number | bigint>): void {
  if (!status.isFile()) {
    throw new CodedError("data_path", `Die Datendatei ist kein reguläres Dokument: ${file}`);
  }
}

function requireFolder(folder: string): void {
  if (!lstatSync(folder).isDirectory()) {
    throw new CodedError("data_path", `Der Datenordner ist kein regulärer Ordner: ${folder}`);
  }
}

/**
 * Every regular file below a folder, by its path, in the order of an inventory or in the opposite one. Each folder and
 * each file is looked at when its turn comes.
 */
export function* walkFiles(
  root: string,
  isLeftOut: (path: string) => boolean,
  backwards = false,
): Generator<[path: string, status: BigIntStats]> {
  let files = 0;
  function* walk(folder: string, prefix: string): ReturnType<typeof walkFiles> {
    const names = readdirSync(folder).sort();
    for (const name of backwards ? names.reverse() : names) {
      const relative = prefix + name;
      if (isLeftOut(relative)) continue;
      const path = join(folder, name);
      const status = lstatSync(path, { bigint: true });
      if (status.isSymbolicLink()) {
        throw new CodedError("data_path", "Verknüpfungen im Datenordner werden nicht übernommen.");
      }
      if (status.isDirectory()) {
        yield* walk(path, `${relative}/`);
        continue;
      }
      requireFile(path, status);
      files += 1;
      if (files > MOST_FILES) {
        throw new CodedError("data_limit", "Der Datenordner enthält zu viele Dateien.");
      }
      yield [relative, status];
    }
  }
  requireFolder(root);
  yield* walk(root, "");
}

export function inventory(root: string, leaveOut: readonly string[] = []): Inventory {
  const rows = new Map<string, FileProof>();
  for (const [path] of walkFiles(root, (relative) => leaveOut.includes(relative))) {
    rows.set(path, fileRow(join(root, path)));
  }
  return rows;
}

function sameInventory(a: Inventory, b: Inventory): boolean {
  if (a.size !== b.size) return false;
  const others = b.entries();
  for (const [path, proof] of a) {
    const other = others.next().value;
    if (!other || other[0] !== path || !sameProof(proof, other[1])) return false;
  }
  return true;
}

/** Copies one file to a new name and answers the proof of what was written. */
export function copyFileExclusively(source: string, target: string, mode: number): FileProof {
  copyFileSync(source, target, constants.COPYFILE_EXCL);
  chmodSync(target, mode);
  return fileRow(target);
}

/**
 * Copies a folder and proves that the copy is whole and that nobody changed the source meanwhile. After a failure
 * the target holds what was copied until then.
 */
export function copyChecked(source: string, target: string, leaveOut: readonly string[] = []): Inventory {
  const rows = inventory(source, leaveOut);
  mkdirSync(target, { recursive: true });
  for (const [relative, proof] of rows) {
    const destination = join(target, relative);
    mkdirSync(dirname(destination), { recursive: true });
    if (!sameProof(proof, copyFileExclusively(join(source, relative), destination, proof.mode))) {
      throw new CodedError("data_copy", "Eine kopierte Datendatei stimmt nicht mit dem Original überein.");
    }
  }
  if (!sameInventory(rows, inventory(source, leaveOut)) || !sameInventory(rows, inventory(target))) {
    throw new CodedError(
      "data_changed",
      "Die Datenkopie ist nicht vollständig oder das Original wurde verändert.",
    );
  }
  return rows;
}

/** Writes, renames and reads back a small file, as every later save in the folder will. */
export function probeWritable(folder: string): void {
  requireFolder(folder);
  const content = randomBytes(32);
  const written = join(folder, `.schreibprobe-${randomUUID()}`);
  const renamed = `${written}.geprueft`;
  try {
    writeNewFile(written, content);
    renameSync(written, renamed);
    if (!readFileSync(renamed).equals(content)) {
      throw new CodedError("data_write", "Die Schreibprüfung ist fehlgeschlagen.");
    }
  } finally {
    rmSync(written, { force: true });
    rmSync(renamed, { force: true });
  }
}
