/** Finds the file of a location and makes sure that it still is the recording. */
import type { AudioSource } from "../../audio/complete-cache";
import { CodedError } from "../../shared/errors";
import type { MusicLocation1500, MusicRecord1500, MusicRoot3000 } from "../../shared/music";
import type { Library, SourceContext } from "../library";
import { mayBeSame } from "../scan/same-recording";
import { isMissing } from "./failures";

export interface ResolvedSource1970 extends AudioSource {
  readonly location: MusicLocation1500;
  readonly root: Pick<MusicRoot3000, "id" | "role"> & Partial<Pick<MusicRoot3000, "kind">>;
  /** The tags are yet to be read, from the complete copy instead of a slow source. */
  readonly verifyCachedMetadata: boolean;
}

export const shareRoot = { id: "share1990", role: "onedrive", kind: "onedrive" } as const;

export function belowMinimum(): CodedError {
  return new CodedError("below_minimum", "MP3 bitrate is below the selected minimum");
}

export async function resolveLocation(
  library: Library,
  record: MusicRecord1500,
  location: MusicLocation1500,
  context: SourceContext,
): Promise<ResolvedSource1970> {
  const { files, options, records, sources } = library;
  sources.requireEnabled3000(location.rootId);
  if (location.rootId === "share1990") {
    if (!options.ownedCloud1990 || !(await sources.cloudEnabled3000())) {
      throw new CodedError("source_unavailable", "OneDrive nicht erreichbar");
    }
    const source = await options.ownedCloud1990.source(location);
    return { ...source, location, root: shareRoot, verifyCachedMetadata: false };
  }

  const root = sources.roots().find(({ id }) => id === location.rootId);
  if (!root) throw new CodedError("source_missing", "Music source unavailable");
  const { previousRelativePath1970: previous } = location;
  const file = await files.safeFile(root, location.relativePath, context).catch((error) => {
    if (previous === undefined || !isMissing(error)) throw error;
    return files.safeFile(root, previous, context);
  });

  const hasChanged = file.stat.size !== location.size || file.stat.mtimeMs !== location.mtimeMs;
  const hasDigest = location.sha256 !== undefined || location.audioHash !== undefined;
  const isUnread = hasChanged || !location.scanned || !location.bitrateMode;
  if (isUnread && (!hasChanged || !hasDigest)) return { ...file, location, root, verifyCachedMetadata: true };

  if (hasChanged) {
    const { signal } = context;
    const metadata = await files.metadata(file.path, { signal, context });
    if (!mayBeSame(location, metadata)) {
      throw new CodedError("source_changed", "Music source content changed; scan again");
    }
    records.applyMetadata(record, location, metadata, file.stat);
  }
  if (!library.isAllowed(record, location)) throw belowMinimum();
  return { ...file, location, root, verifyCachedMetadata: false };
}
