import type { Stats } from "node:fs";
import type { MusicMetadata1500 } from "../../audio/record";
import type { MusicRoot3000 } from "../../shared/music";
import type { SourceContext } from "../library";

export interface SafeFile {
  /** The resolved path. */
  readonly path: string;
  readonly stat: Stats;
}

export interface FileAccess {
  /** Finds a file below a music folder, unless anything on the way is a link. */
  safeFile(
    root: Pick<MusicRoot3000, "id" | "path" | "approved"> | undefined,
    relativePath: string,
    context?: SourceContext,
  ): Promise<SafeFile>;
  /** Reads tags and digests within the time that a source has. */
  metadata(
    file: string,
    options?: {
      signal?: AbortSignal | undefined;
      context?: SourceContext | undefined;
      sourceName1990?: string;
    },
  ): Promise<MusicMetadata1500>;
}
