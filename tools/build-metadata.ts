/**
 * What a build says of itself. Version and release numbers stand once, in the repository's `package.json`; names and
 * labels follow from them.
 */
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { BUILD_EDITION } from "../host/build-edition";

/** Wherever Node finds them: tests under Wine have packages of their own. */
const packages = createRequire(import.meta.url);

interface Manifest {
  name: string;
  productName: string;
  version: string;
  release: { versionCode: number; revision: number; build: string; updateOrigin: string };
}

export function buildMetadata() {
  const { name, productName, version, release } = readJson("../package.json") as Manifest;
  const label = `DIZ-${version}-R${release.revision}`;
  const displayLabel = `${label}-ID${release.versionCode}F`;
  return {
    displayLabel,
    /** The server that the program asks for updates. */
    updateOrigin: release.updateOrigin,
    /** The program's `build-edition.json`. */
    edition: {
      edition: BUILD_EDITION,
      version,
      versionCode: release.versionCode,
      label,
      platform: "windows",
      electron: (packages("electron/package.json") as Manifest).version,
      product: "KF",
      role: "APP",
      build: release.build,
      beta: false,
      internalId: `DIZ-${String(release.versionCode).padStart(10, "0")}`,
      revision: release.revision,
      displayLabel,
    },
    /** The program's `package.json`. */
    manifest: {
      name,
      productName,
      version,
      description: `${displayLabel} für Windows`,
      type: "module",
      main: "main.js",
    },
  };
}

function readJson(path: string): unknown {
  return JSON.parse(readFileSync(new URL(path, import.meta.url), "utf8"));
}
