import { closeSync, fstatSync, lstatSync, openSync, readSync, realpathSync, statSync } from "node:fs";
import { type FileStatus, sameStatus } from "../../audio/file-status";
import { type MusicFile, readMusicMetadata1500 } from "../../audio/metadata";
import type { MusicMetadata1500 } from "../../audio/record";
import { realPath } from "../../host/files/real-path";
import { CodedError, errorCode } from "../../shared/errors";
import { type FileQuestions, findSafeFile, isRootUnavailable } from "../sources/safe-file";

/** Tags and digests of a file. */
export interface ReadSong {
  readonly status: FileStatus;
  readonly metadata: MusicMetadata1500;
}

interface UnreadSong {
  /** Nothing when the file could not even be opened. */
  readonly status?: FileStatus;
  readonly code: string;
  readonly rootUnavailable1970: boolean;
}

export type SongReading = ReadSong | UnreadSong;

/** In a thread of its own, waiting costs nobody anything, and every detour through other threads costs time. */
const atOnce: FileQuestions = {
  lstat: (path) => lstatSync(path),
  stat: (path) => statSync(path),
  realPath: (path) => realPath(path, async (path) => realpathSync.native(path)),
};

/** Size and time of a file below a music folder; no numbers when nothing leads to it safely. */
export async function findFile(root: string, relativePath: string): Promise<[size: number, mtimeMs: number]> {
  try {
    const { stat } = await findSafeFile(root, relativePath, atOnce);
    return [stat.size, stat.mtimeMs];
  } catch {
    return [Number.NaN, Number.NaN];
  }
}

/** Reads a file below a music folder. */
export async function readSong(root: string, relativePath: string, onRead: () => void): Promise<SongReading> {
  let status: FileStatus | undefined;
  try {
    const { path, stat } = await findSafeFile(root, relativePath, atOnce);
    status = { size: stat.size, mtimeMs: stat.mtimeMs };
    const metadata = await readMusicMetadata1500(path, { lenient: true, onRead, open: openAtOnce });
    if (!sameStatus(statSync(path), status)) {
      throw new CodedError("source_changed", "Audio changed during indexing");
    }
    return { status, metadata };
  } catch (error) {
    const code = errorCode(error) ?? "metadata_failed";
    return { code, rootUnavailable1970: isRootUnavailable(error), ...(status && { status }) };
  }
}

async function openAtOnce(path: string): Promise<MusicFile> {
  const file = openSync(path, "r");
  return {
    read: async (target, offset, length, position) => ({
      bytesRead: readSync(file, target, offset, length, position),
    }),
    stat: async () => fstatSync(file),
    close: async () => closeSync(file),
  };
}
