import { lstat, stat } from "node:fs/promises";
import { type FileStatus, sameStatus } from "../../audio/file-status";
import type { MusicMetadata1500 } from "../../audio/record";
import { CodedError } from "../../shared/errors";
import type { MusicLocation1500 } from "../../shared/music";
import type { CataloguedLocation, Library } from "../library";
import { joinPath } from "../paths";
import type { SafeFile } from "../sources/file-access";
import { positive } from "../values";
import type { FolderSource, FoundFile } from "./source-walk";

export interface FileReading {
  readonly metadata: MusicMetadata1500;
  readonly status: FileStatus;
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

/** Nothing is opened for that, so the status of what the listing showed as an ordinary file is enough. */
export async function readStatus(
  library: Library,
  { relativePath, source: { path } }: Pick<FoundFile, "relativePath" | "source">,
): Promise<FileStatus> {
  const status = await library.deadline(path, () => lstat(joinPath(path, relativePath)));
  if (!status.isFile()) throw new CodedError("not_file", "Not an audio file");
  return status;
}

/** Whether a file still is what was read last. */
export function isUnchanged(location: MusicLocation1500, { mtimeMs, size }: FileStatus): boolean {
  return (
    location.scanned === true && location.size === positive(size) && location.mtimeMs === positive(mtimeMs)
  );
}

/** Reads a file into its record, or into a new one when it holds another recording now. */
export async function readIntoRecord(
  library: Library,
  source: FolderSource,
  file: SafeFile,
  { location, record }: CataloguedLocation,
  signal: AbortSignal,
): Promise<CataloguedLocation> {
  const { metadata, status } = await readFile(library, source, file, signal);
  const owner = library.records.recordForMetadata(record, location, metadata);
  library.records.applyMetadata(owner.record, owner.location, metadata, status);
  return owner;
}
