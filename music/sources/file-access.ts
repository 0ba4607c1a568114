/** Opens files below music folders only where nothing leads out of them, and never waits for a drive that hangs. */
import type { Stats } from "node:fs";
import { lstat, stat } from "node:fs/promises";
import { dirname } from "node:path";
import type { MusicMetadata1500 } from "../../audio/record";
import { realPath } from "../../host/files/real-path";
import { firstSignal } from "../../shared/async";
import { CodedError, errorCode } from "../../shared/errors";
import type { MusicRoot3000 } from "../../shared/music";
import type { Library, SourceContext } from "../library";
import { isInside, joinPath, pathRules } from "../paths";

export interface SafeFile {
  /** The resolved path. */
  readonly path: string;
  readonly stat: Stats;
}

export interface FileAccess {
  /**
   * Finds a file below a music folder, unless anything on the way is a link. When the folder itself can't be reached,
   * the failure carries `rootUnavailable1970`.
   */
  safeFile(
    root: Pick<MusicRoot3000, "id" | "path" | "approved"> | undefined,
    relativePath: string,
    context?: SourceContext,
  ): Promise<SafeFile>;
  /**
   * Reads tags and digests. Without a context a slow source has its whole time again for each block; with one, the
   * reading ends with the budget.
   */
  metadata(
    file: string,
    options?: {
      signal?: AbortSignal | undefined;
      context?: SourceContext | undefined;
      sourceName1990?: string;
    },
  ): Promise<MusicMetadata1500>;
}

/** Whether a file failed only because its whole music folder can't be reached, which says nothing about the file. */
export function isRootUnavailable(error: unknown): boolean {
  return (error as { rootUnavailable1970?: boolean }).rootUnavailable1970 === true;
}

function sourceTimeout(): CodedError {
  return new CodedError("source_timeout", "Music source resolution timed out");
}

export function createFileAccess(library: Library): FileAccess {
  /** The music folders by the paths that they resolve to, which tell where a resolved file lies. */
  const resolvedFolders = new Map<string, string>();

  function folderOf(file: string): string {
    for (const [resolved, folder] of resolvedFolders) if (isInside(resolved, file)) return folder;
    return dirname(file);
  }

  return {
    async safeFile(root, relativePath, context) {
      if (!root) throw new CodedError("source_missing", "Music source unavailable");
      const { approved, id, path: folder } = root;
      const { requireEnabled3000 } = library.sources;
      requireEnabled3000(id);
      if (!approved) throw new CodedError("unapproved", "Music folder is not approved");
      library.sourceMs(context);

      async function step<Value>(operation: () => Promise<Value>): Promise<Value> {
        requireEnabled3000(id);
        const signal = context?.signal;
        try {
          return await library.deadline(folder, operation, library.sourceMs(context), signal);
        } catch (error) {
          if (!signal?.aborted || error !== signal.reason) throw error;
          requireEnabled3000(id);
          throw sourceTimeout();
        }
      }

      const file = joinPath(folder, relativePath);
      if (!isInside(folder, file)) throw new CodedError("outside_root", "Music path is outside its source");
      const entry = await step(() => lstat(folder)).catch((error) => {
        throw Object.assign(error, { rootUnavailable1970: true });
      });
      if (!entry.isDirectory()) throw new CodedError("unsafe_source", "Unsafe music source");

      let way = folder;
      for (const part of relativePath.split(/[\\/]/)) {
        way = pathRules(folder).join(way, part);
        const entry = await step(() => lstat(way));
        if (entry.isSymbolicLink()) {
          throw new CodedError("unsafe_source", "Symbolic music paths are not followed");
        }
      }

      const [resolved, path] = await step(() => Promise.all([realPath(folder), realPath(file)]));
      if (!isInside(resolved, path)) {
        throw new CodedError("outside_root", "Music source escaped its approved folder");
      }
      resolvedFolders.set(resolved, folder);
      const status = await step(() => stat(path));
      if (!status.isFile()) throw new CodedError("not_file", "Not an audio file");
      requireEnabled3000(id);
      return { path, stat: status };
    },

    async metadata(file, { context, signal, sourceName1990 = file } = {}) {
      const milliseconds = library.sourceMs(context);
      let isAwaited = true;
      /** A reading that went on by itself would make its folder count as one that hangs. */
      const endUnawaited = () => {
        if (!isAwaited) throw sourceTimeout();
      };
      try {
        return await library.deadline(
          folderOf(file),
          (restart) =>
            library.options.metadataReader(file, {
              hash: true,
              lenient: true,
              signal: firstSignal(signal, context?.signal),
              sourceName1990,
              onRead: context ? endUnawaited : restart,
            }),
          milliseconds,
        );
      } catch (error) {
        if (context?.signal?.aborted && errorCode(error) !== "io_timeout") throw sourceTimeout();
        throw error;
      } finally {
        isAwaited = false;
      }
    },
  };
}
