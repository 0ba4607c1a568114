import { createHash, randomBytes, randomUUID } from "node:crypto";
import {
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
export type Inventory = ReadonlyMap<string, FileProof>;

export function sameProof(a: FileProof, b: FileProof): boolean {
  return a.bytes === b.bytes && a.sha256 === b.sha256 && a.mode === b.mode;
}

export function fileRow(file: string): FileProof {
  const status = lstatSync(file);
  if (!status.isFile()) {
    throw new CodedError("data_path", `Die Datendatei ist kein reguläres Dokument: ${file}`);
  }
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

function requireFolder(folder: string): void {
  if (!lstatSync(folder).isDirectory()) {
    throw new CodedError("data_path", `Der Datenordner ist kein regulärer Ordner: ${folder}`);
  }
}

export function inventory(root: string, leaveOut: readonly string[] = []): Inventory {
  requireFolder(root);
  const rows = new Map<string, FileProof>();
  const walk = (folder: string, prefix: string) => {
    for (const name of readdirSync(folder).sort()) {
      const relative = prefix + name;
      if (leaveOut.includes(relative)) continue;
      const path = join(folder, name);
      const status = lstatSync(path);
      if (status.isSymbolicLink()) {
        throw new CodedError("data_path", "Verknüpfungen im Datenordner werden nicht übernommen.");
      }
      if (status.isDirectory()) {
        walk(path, `${relative}/`);
        continue;
      }
      if (rows.size === MOST_FILES) {
        throw new CodedError("data_limit", "Der Datenordner enthält zu viele Dateien.");
      }
      rows.set(relative, fileRow(path));
    }
  };
  walk(root, "");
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
