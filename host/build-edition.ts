/** What the build says of itself. */
import { readFileSync } from "node:fs";
import { join } from "node:path";

export type BuildEdition = "demo" | "private";

/**
 * The edition that this program was built for. An installer that makes a private installation looks for this one
 * line in the built module and switches it there.
 */
export const BUILD_EDITION: BuildEdition = "demo";

export interface BuildMetadata {
  privateEdition: boolean;
  version: string;
  versionCode: number;
  mainWindowTitle: string;
}

/** Refuses a description that belongs to another program than this one. */
export function readBuildMetadata(hostDirectory: string, edition: BuildEdition): BuildMetadata {
  const build = parse(join(hostDirectory, "build-edition.json"));
  if (build?.edition !== edition || !isVersion(build.version)) {
    throw new Error("Invalid build metadata");
  }
  const { version, versionCode, label, displayLabel } = build;
  return {
    privateEdition: edition === "private",
    version,
    versionCode,
    mainWindowTitle: displayLabel || `${label || `DIZ-${version}`} · ID${versionCode}`,
  };
}

/** Three or four numbers with dots between them. */
function isVersion(value: unknown): boolean {
  return typeof value === "string" && /^\d+(\.\d+){2,3}$/.test(value);
}

interface BuildFile {
  edition: string;
  version: string;
  versionCode: number;
  label?: string;
  displayLabel?: string;
}

function parse(file: string): BuildFile | null {
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch (error) {
    throw new Error("Invalid build metadata", { cause: error });
  }
}
