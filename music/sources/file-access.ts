/** Opens files below music folders only where nothing leads out of them, and never waits for a drive that hangs. */
import { lstat, stat } from "node:fs/promises";
import { dirname } from "node:path";
import type { MusicMetadata1500 } from "../../audio/record";
import { realPath } from "../../host/files/real-path";
import { firstSignal } from "../../shared/async";
import { CodedError, errorCode } from "../../shared/errors";
import type { MusicRoot3000 } from "../../shared/music";
import type { Library, SourceContext } from "../library";
import { isInside } from "../paths";
import { findSafeFile, type SafeFile } from "./safe-file";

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

      const file = await findSafeFile(folder, relativePath, {
        lstat: (path) => step(() => lstat(path)),
        stat: (path) => step(() => stat(path)),
        realPath: (path) => step(() => realPath(path)),
      });
      resolvedFolders.set(file.resolvedFolder, folder);
      requireEnabled3000(id);
      return file;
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
