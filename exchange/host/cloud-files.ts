/** The files of a shared folder: listed by their content, read without following links, and never replaced. */
import { createHash, type Hash, randomUUID } from "node:crypto";
import { constants } from "node:fs";
import { link, lstat, open, opendir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setImmediate as answerOthers } from "node:timers/promises";
import { renameOver } from "../../host/files/atomic-write";
import type { CloudFileEntry, CloudFileList, CloudPurpose } from "../../shared/cloud-folder";
import { CodedError } from "../../shared/errors";
import { fromParts, type LongText } from "../../shared/long-text";

const MEBIBYTE = 1024 * 1024;
export const LARGEST_CLOUD_FILE = 256 * MEBIBYTE;
const MOST_BYTES = 1024 * MEBIBYTE;
const MOST_FILES = 2000;
const MOST_ENTRIES = 2100;
const BLOCK_BYTES = MEBIBYTE;
/** A file written to within this time of its reading may be written to again without its time showing it. */
const SETTLED_MS = 3000;

/** Fails once the service is closed, so that no long work outlives it. */
type CheckOpen = () => void;

interface KnownFile extends CloudFileEntry {
  /** Where it lies on the disk, and when it was last changed. */
  readonly mark: string;
}

/** The files of a folder that were read before, by path: such files never change, and they may have 40 MB each. */
export type KnownFiles = Map<string, KnownFile>;

export function isCloudFileName(name: unknown, purpose: unknown): name is string {
  const isPurpose = purpose === "sync" || purpose === "backup";
  if (!isPurpose || typeof name !== "string" || !name.startsWith(`kf-${purpose}-`)) return false;
  const rest = name.slice(`kf-${purpose}-`.length);
  return /^\d{8}T\d{9}-[0-9a-fA-F]{8}(?:-[0-9a-fA-F]{4}){3}-[0-9a-fA-F]{12}\.json$/.test(rest);
}

/** Passes on a regular file block by block; gives the number of its bytes. */
async function readBlocks(
  path: string,
  checkOpen: CheckOpen,
  take: (block: Buffer) => void,
): Promise<number> {
  const before = await lstat(path, { bigint: true });
  if (!before.isFile() || before.size > LARGEST_CLOUD_FILE) {
    throw new CodedError("limit", "Ungültige oder zu große Cloud-Datei.");
  }
  const file = await open(path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0));
  try {
    const status = await file.stat({ bigint: true });
    // Where links can't be refused on opening, the file itself tells that it is the one that was looked at.
    if (!status.isFile() || status.size > LARGEST_CLOUD_FILE || status.ino !== before.ino) {
      throw new CodedError("limit", "Ungültige Cloud-Datei.");
    }
    let bytes = 0;
    for (;;) {
      checkOpen();
      const { bytesRead, buffer } = await file.read(Buffer.allocUnsafe(BLOCK_BYTES), 0, BLOCK_BYTES);
      if (bytesRead === 0) return bytes;
      bytes += bytesRead;
      if (bytes > LARGEST_CLOUD_FILE) throw new CodedError("limit", "Cloud-Datei ist zu groß.");
      take(buffer.subarray(0, bytesRead));
    }
  } finally {
    await file.close();
  }
}

/** The text of a file; bytes that are no text fail. */
export async function readCloudFile(path: string, checkOpen: CheckOpen): Promise<LongText> {
  const decoder = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true });
  const parts: string[] = [];
  await readBlocks(path, checkOpen, (block) => parts.push(decoder.decode(block, { stream: true })));
  parts.push(decoder.decode());
  return fromParts(parts);
}

async function digestOf(path: string, checkOpen: CheckOpen): Promise<{ bytes: number; sha256: string }> {
  const hash: Hash = createHash("sha256");
  const bytes = await readBlocks(path, checkOpen, (block) => hash.update(block));
  return { bytes, sha256: hash.digest("hex") };
}

export async function listCloudFiles(
  folder: string,
  purpose: CloudPurpose,
  known: KnownFiles,
  checkOpen: CheckOpen,
): Promise<CloudFileList> {
  const names: string[] = [];
  let entries = 0;
  for await (const { name } of await opendir(folder)) {
    entries += 1;
    if (entries > MOST_ENTRIES) throw new CodedError("limit", "Der Datenordner enthält zu viele Dateien.");
    if (isCloudFileName(name, purpose)) names.push(name);
  }
  const files: CloudFileEntry[] = [];
  let total = 0;
  for (const name of names) {
    const { mark: _, ...entry } = await describeFile(folder, name, known, checkOpen);
    total += entry.bytes;
    if (total > MOST_BYTES) {
      const message = "Der Abgleich überschreitet 1 GiB. Bitte alte Sicherungen archivieren.";
      throw new CodedError("limit", message);
    }
    files.push(entry);
    if (files.length > MOST_FILES) throw new CodedError("limit", "Zu viele Datenstände.");
  }
  return { files, fingerprint: fingerprintOf(files) };
}

async function describeFile(
  folder: string,
  name: string,
  known: KnownFiles,
  checkOpen: CheckOpen,
): Promise<KnownFile> {
  checkOpen();
  const path = join(folder, name);
  // The folder's own entry would call a file that the cloud client hasn't fetched yet a link.
  const status = await lstat(path, { bigint: true });
  if (!status.isFile()) throw new CodedError("path", "Cloud-Datei ist kein reguläres Dokument.");
  const mark = [status.ino, status.size, status.mtimeNs, status.ctimeNs].join();
  const before = known.get(path);
  if (before?.mark === mark) return before;
  const entry = { name, ...(await digestOf(path, checkOpen)), mark };
  if (Date.now() - Number(status.mtimeMs) > SETTLED_MS) known.set(path, entry);
  return entry;
}

function fingerprintOf(files: readonly CloudFileEntry[]): string {
  const hash = createHash("sha256");
  const sorted = [...files].sort((a, b) => (a.name < b.name ? -1 : 1));
  for (const { name, sha256 } of sorted) hash.update(`${name}\n${sha256}\n`);
  return hash.digest("hex");
}

/** Proves that files can be written, renamed and read in a folder. */
export async function tryFolder(folder: string): Promise<void> {
  const first = join(folder, `.kf-test-${randomUUID()}.tmp`);
  const second = `${first}.renamed`;
  const bytes = crypto.getRandomValues(Buffer.alloc(32));
  try {
    await writeFile(first, bytes, { flag: "wx", mode: 0o600 });
    await renameOver(first, second);
    if (!bytes.equals(await readFile(second)))
      throw new CodedError("readback", "Ordnerprüfung fehlgeschlagen.");
  } finally {
    await removeFile(first);
    await removeFile(second);
  }
}

/** The cloud client and virus scanners hold a new file for a moment. One that is gone already counts as removed. */
function removeFile(path: string): Promise<void> {
  return rm(path, { force: true, recursive: true, maxRetries: 8, retryDelay: 100 });
}

interface Publication {
  readonly folder: string;
  readonly name: string;
  readonly content: readonly Uint8Array[];
  readonly checkOpen: CheckOpen;
  /** Runs once the content is safely in the folder, and fails when it may not get its name any more. */
  readonly confirm: () => Promise<void>;
}

/** Gives a new file its name only when it is whole, and never takes a name from another file. */
export async function publishCloudFile(publication: Publication): Promise<void> {
  const { folder, name, content, checkOpen, confirm } = publication;
  const hash = createHash("sha256");
  for (const block of content) {
    hash.update(block);
    await answerOthers();
  }
  const sha256 = hash.digest("hex");
  const staged = join(folder, `.kf-pending-${randomUUID()}.tmp`);
  const target = join(folder, name);
  const isWritten = async (path: string, check: CheckOpen) => (await digestOf(path, check)).sha256 === sha256;
  try {
    await writeWhole(staged, content);
    if (!(await isWritten(staged, checkOpen))) {
      throw new CodedError("readback", "Schreibprüfung fehlgeschlagen.");
    }
    await confirm();
    await link(staged, target).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== "EEXIST") throw error;
      throw new CodedError("stale", "Vorhandene Cloud-Dateien werden nicht überschrieben.");
    });
    try {
      await removeFile(staged);
      checkOpen();
      if (!(await isWritten(target, checkOpen))) {
        throw new CodedError("readback", "Gespeicherte Datei konnte nicht bestätigt werden.");
      }
    } catch (error) {
      // What nobody confirmed must not reach the other devices; a file that somebody else put there stays.
      const isOwn = await isWritten(target, () => undefined).catch(() => false);
      if (isOwn) await removeFile(target).catch(() => undefined);
      throw error;
    }
  } finally {
    await removeFile(staged);
  }
}

async function writeWhole(path: string, content: readonly Uint8Array[]): Promise<void> {
  const file = await open(path, "wx", 0o600);
  try {
    await writeFile(file, content);
    await file.sync();
  } finally {
    await file.close();
  }
}
