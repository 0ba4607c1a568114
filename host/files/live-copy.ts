/** Copies a folder that a running program writes to. */
import { type BigIntStats, mkdirSync, rmSync } from "node:fs";
import { dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { CodedError, errorCode } from "../../shared/errors";
import { copyFileExclusively, type FileProof, fileRow, sameProof, walkFiles } from "./proven-copy";

/** What a file answers that is being written, replaced or removed at the moment. */
const PASSING_CODES = new Set(["data_changed", "ENOENT", "EBUSY", "EPERM", "EACCES"]);
const MOST_ATTEMPTS = 300;
const PAUSE_MS = 100;

interface CopiedFile {
  /** Tells at a glance whether the original was written to since. */
  readonly stamp: string;
  readonly proof: FileProof;
}

/**
 * The copy shows the folder as it was at one moment, as a power cut would have left it: after the last file is copied,
 * all others are found unchanged. What did change is copied again.
 *
 * Copying goes through the folder backwards and the look afterwards forwards. So the files at the front need to rest
 * for a moment only, however much lies behind them.
 */
export async function copyWhileInUse(
  source: string,
  target: string,
  isLeftOut: (path: string) => boolean,
  /** Hears from time to time which share of the work is done, from 0 to 1. */
  onProgress: (share: number) => void = () => {},
): Promise<void> {
  let [bytesToRead, bytesRead] = [0, 0];
  /** Each file is copied, and its original read once more. */
  function countBytes(): void {
    for (const [, status] of walkFiles(source, isLeftOut)) bytesToRead += 2 * Number(status.size);
  }
  function tellProgress(bytes: number): void {
    bytesRead += bytes;
    onProgress(Math.min(1, bytesRead / Math.max(1, bytesToRead)));
  }

  /** Nothing stands for a file whose copy isn't whole. */
  const copies = new Map<string, CopiedFile | undefined>();
  /** Copies whose original wasn't read a second time yet, in the order of copying. */
  const unproven = new Set<string>();

  function copyChanges(): void {
    const gone = new Set(copies.keys());
    for (const [path, status] of walkFiles(source, isLeftOut, true)) {
      gone.delete(path);
      const stamp = stampOf(status);
      if (copies.get(path)?.stamp === stamp) continue;
      copies.set(path, undefined);
      const copy = join(target, path);
      rmSync(copy, { force: true });
      mkdirSync(dirname(copy), { recursive: true });
      const proof = copyFileExclusively(join(source, path), copy, Number(status.mode & 0o777n));
      copies.set(path, { stamp, proof });
      tellProgress(proof.bytes);
      unproven.delete(path);
      unproven.add(path);
    }
    for (const path of gone) {
      rmSync(join(target, path), { force: true });
      copies.delete(path);
      unproven.delete(path);
    }
  }

  function proveCopies(): void {
    for (const path of [...unproven].reverse()) {
      const proof = copies.get(path)?.proof;
      tellProgress(proof?.bytes ?? 0);
      if (proof && sameProof(proof, fileRow(join(source, path)))) unproven.delete(path);
      else copies.set(path, undefined);
    }
  }

  function isUnchanged(): boolean {
    let files = 0;
    for (const [path, status] of walkFiles(source, isLeftOut)) {
      if (copies.get(path)?.stamp !== stampOf(status)) return false;
      files += 1;
    }
    return files === copies.size;
  }

  mkdirSync(target, { recursive: true });
  for (let attempt = 1; ; attempt++) {
    try {
      if (bytesToRead === 0) countBytes();
      copyChanges();
      proveCopies();
      if (isUnchanged()) return;
      throw new CodedError(
        "data_changed",
        "Die Datenkopie ist nicht vollständig oder das Original wurde verändert.",
      );
    } catch (error) {
      if (attempt === MOST_ATTEMPTS || !PASSING_CODES.has(errorCode(error) ?? "")) throw error;
    }
    await pause(PAUSE_MS);
  }
}

function stampOf({ ino, size, mtimeNs, ctimeNs }: BigIntStats): string {
  return `${ino} ${size} ${mtimeNs} ${ctimeNs}`;
}
