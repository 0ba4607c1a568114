import type { FileStatus } from "../../audio/file-status";
import { CodedError } from "../../shared/errors";
import type { MusicLocation1500 } from "../../shared/music";
import type { CataloguedLocation, Library } from "../library";
import { keyPath } from "../paths";
import type { ReadSong, SongReading } from "../reading/songs";
import { positive } from "../values";
import type { FolderSource, FoundFile } from "./walk";

/** Reads tags and digests of some files of one source, as long as it may be used. */
export async function readFiles(
  library: Library,
  { id, path }: FolderSource,
  files: readonly FoundFile[],
  signal: AbortSignal,
): Promise<SongReading[]> {
  library.sources.requireEnabled3000(id);
  const paths = files.map(({ relativePath }) => relativePath);
  const reading = (restart: () => void) =>
    library.readers.readSongs(path, paths, { onProgress: restart, signal });
  const songs = await library.deadline(path, reading, undefined, signal);
  signal.throwIfAborted();
  library.sources.requireEnabled3000(id);
  return songs;
}

/** What was read from a file; fails when something kept it. */
export function requireRead(reading: SongReading): ReadSong {
  if ("metadata" in reading) return reading;
  const { code, rootUnavailable1970 } = reading;
  throw Object.assign(new CodedError(code, "A music file can't be read"), { rootUnavailable1970 });
}

/** Whether a file still is what was read last. */
export function isUnchanged(location: MusicLocation1500, { mtimeMs, size }: FileStatus): boolean {
  return (
    location.scanned === true && location.size === positive(size) && location.mtimeMs === positive(mtimeMs)
  );
}

/** Lists a file whose content is away under its name. It is read once it has come. */
export function takeUnread(
  { catalogue, records }: Library,
  { location, record }: CataloguedLocation,
  { path }: FolderSource,
  status: FileStatus,
): void {
  const isNew = !location.size;
  const fields = {
    available: true,
    checkedRoot: keyPath(path),
    ...(!isUnchanged(location, status) && { ...status, scanned: false }),
  };
  if (Object.entries(fields).every(([name, value]) => location[name as keyof MusicLocation1500] === value)) {
    return;
  }
  Object.assign(location, fields);
  if (isNew) records.enrich6800(record, location);
  catalogue.touch();
}

/** Takes what was read from a file into its record, or into a new one when it holds another recording now. */
export function takeReading(
  { records }: Library,
  { location, record }: CataloguedLocation,
  reading: SongReading,
): CataloguedLocation {
  const { metadata, status } = requireRead(reading);
  const owner = records.recordForMetadata(record, location, metadata);
  records.applyMetadata(owner.record, owner.location, metadata, status);
  return owner;
}
