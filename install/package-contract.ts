/** What a program package is called and what it must carry. Paths are seen from the package's own folder. */
import { PACKAGE_FOLDER, WEB_FOLDER } from "./package-paths";

export const FORMAT = "DI-Z-PROGRAM-UPDATE-1501";
export const CHANNEL = "diz_program1501";
export const MANIFEST = "PROGRAM-UPDATE-MANIFEST.json";

/** The host's own files. */
export const APP = `${PACKAGE_FOLDER}resources/app/`;
/** The interface's files. */
export const WEB = `${PACKAGE_FOLDER}${WEB_FOLDER}`;
export const STARTUP = `${WEB}startup-config1501.js`;
export const PROCESS_GUARD = `${APP}windows-tools/DIZ-ProcessGuard.exe`;
/** Opens the program after an update that broke off. Packages of earlier versions have none. */
export const RESUME = `${APP}windows-tools/DIZ-Resume.exe`;
export const INSTALLER = `${APP}installer2100.js`;

const RUNTIME_FILES = [
  "LICENSE",
  "LICENSES.chromium.html",
  "chrome_100_percent.pak",
  "chrome_200_percent.pak",
  "d3dcompiler_47.dll",
  "dxcompiler.dll",
  "dxil.dll",
  "ffmpeg.dll",
  "icudtl.dat",
  "locales/en-US.pak",
  "resources.pak",
  "snapshot_blob.bin",
  "v8_context_snapshot.bin",
  "version",
  "vk_swiftshader.dll",
  "vk_swiftshader_icd.json",
  "vulkan-1.dll",
];
const HOST_FILES = [
  "aiff-worker1604.js",
  "alac-worker1601.js",
  "assets/tools/fpcalc.exe",
  "build-edition.json",
  "data-backup.js",
  "main.js",
  "music-index.js",
  "music-reader.js",
  "package.json",
  "preload.cjs",
  "program-history-worker3000.js",
  "program-update-worker1501.js",
  "spectrum-preload.cjs",
];
const PAGE_FILES = [
  "app.js",
  "data/collection.json",
  "data/demo-examples.json",
  "data/discogs-index.json",
  "data/excel-corrections.json",
  "data/release-ids.json",
  "data/status.json",
  "data/zodozuda-catalog1200.json",
  "index.html",
];

/** A package that lacks one of these would not start, or could not be updated again. */
export const REQUIRED: readonly string[] = [
  `${PACKAGE_FOLDER}Klangfach.exe`,
  ...RUNTIME_FILES.map((file) => PACKAGE_FOLDER + file),
  INSTALLER,
  PROCESS_GUARD,
  ...HOST_FILES.map((file) => APP + file),
  STARTUP,
  ...PAGE_FILES.map((file) => WEB + file),
];

/** The manifest of a package, as far as installing needs it. */
export interface PackageManifest {
  readonly format: string;
  readonly version: string;
  readonly versionCode: number;
  readonly build: string;
  readonly edition: string;
  readonly programOnly: boolean;
  readonly privateDataIncluded: boolean;
  readonly userDataIncluded: boolean;
  readonly files: Readonly<Record<string, { readonly bytes: number; readonly sha256: string }>>;
}
