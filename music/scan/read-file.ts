import { stat } from "node:fs/promises";
import type { MusicMetadata1500 } from "../../audio/record";
import { CodedError } from "../../shared/errors";
import type { Library } from "../library";
import type { SafeFile } from "../sources/file-access";
import type { FileStatus } from "./scan";
import type { FolderSource } from "./source-walk";

export interface FileReading {
  readonly metadata: MusicMetadata1500;
  readonly status: FileStatus;
}

export function sameStatus(first: FileStatus, second: FileStatus): boolean {
  return first.size === second.size && first.mtimeMs === second.mtimeMs;
}

/** Reads a file's tags; fails when the file changed meanwhile, or may no longer be used. */
export async function readFile(
  library: Library,
  source: FolderSource,
  file: SafeFile,
  signal: AbortSignal,
): Promise<FileReading> {
  const metadata = await library.files.metadata(file.path, { signal });
  signal.throwIfAborted();
  const { mtimeMs, size } = await library.deadline(source.path, () => stat(file.path));
  signal.throwIfAborted();
  library.sources.requireEnabled3000(source.id);
  const status = { size, mtimeMs };
  if (!sameStatus(status, file.stat)) {
    throw new CodedError("source_changed", "Audio changed during indexing");
  }
  return { metadata, status };
}
