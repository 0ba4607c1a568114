import { vi } from "vitest";
import type { Extensions } from "../../extensions";
import type { Library, MusicLibraryOptions } from "../../library";
import { neutralExtensions } from "../../testing/extensions";
import { testLibrary } from "../../testing/library";
import { createSourceDiscovery1980 } from "../discovery";
import { createFileAccess } from "../file-access";
import { createSources } from "../sources";

/** A library whose sources are the real ones, on a computer with a network drive and a OneDrive account. */
export function sourceLibrary(
  options: Partial<MusicLibraryOptions> = {},
  extensions: Partial<Extensions> = {},
): Library {
  return testLibrary(
    {
      sourceDiscovery1980: createSourceDiscovery1980({
        env: {},
        driveReader: async () => [{ path: "Z:\\", kind: "Network" }],
        accountReader: async () => [{ root: "C:\\Users\\a\\OneDrive" }],
      }),
      ...options,
    },
    {
      sources: createSources,
      files: createFileAccess,
      extensions: () => ({ ...neutralExtensions, ...extensions }),
      scan: () => ({ startScan: vi.fn(async () => ({ jobId: "scan" })) }),
      playback: () => ({ forgetRootFailures: () => {} }),
      statistics: () => ({ forgetLastStats: () => {} }),
    },
  );
}
