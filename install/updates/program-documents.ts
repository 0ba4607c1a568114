/** What the files of a program say together: whose program it is, that it is whole, and that nobody's data is in it. */
import { posix } from "node:path";
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import { APP, STARTUP, WEB } from "../package-contract";
import { PACKAGE_FOLDER } from "../package-paths";
import { declaredEdition } from "../setup/program-identity";
import type { ZipEntry } from "../zip-entries";
import type { ReleaseManifest } from "./unpack-package";

type ProgramFiles = ReadonlyMap<string, ZipEntry>;

/** The host's module that starts the program. */
const MAIN_MODULE = "main.js";
const SAMPLES = 100;

export function checkProgramDocuments(files: ProgramFiles, meta: ReleaseManifest): void {
  const bytes = (path: string) => files.get(path)?.data ?? Buffer.alloc(0);
  const text = (path: string) => bytes(path).toString("utf8");
  const document = (path: string): unknown => {
    try {
      return JSON.parse(text(path));
    } catch {
      throw new CodedError("update_identity", `Ungültiges Programmdokument: ${path}`);
    }
  };
  const data = (name: string) => document(`${WEB}data/${name}.json`);

  const isProgram = bytes(`${PACKAGE_FOLDER}Klangfach.exe`).subarray(0, 2).toString("latin1") === "MZ";
  const agrees =
    isSameBuild(document(`${APP}build-edition.json`), meta) &&
    isOwnDescriptor(document(`${APP}package.json`), meta) &&
    declaredEdition(text(APP + MAIN_MODULE)) === "demo" &&
    isProgram;
  if (!agrees) throw new CodedError("update_identity", "Programmidentität ist widersprüchlich");

  if (!/^\s*__KF_PRIVATE_STARTUP_1501__\s*=\s*null;\s*$/.test(text(STARTUP))) {
    throw new CodedError("update_private", "Öffentliches Update enthält private Startvorgaben");
  }
  const page = text(`${WEB}index.html`);
  if (!loadsStartupFirst(page)) {
    const message = "Neutrale Startvorgaben müssen vor dem Programm geladen werden";
    throw new CodedError("update_dependency", message);
  }
  if (!["collection", "discogs-index", "release-ids"].map(data).every(isEmptyList)) {
    throw new CodedError("update_private", "Private Sammlung im öffentlichen Update");
  }
  const corrections = data("excel-corrections");
  const isNeutral =
    isPlainRecord(corrections) &&
    corrections.format === "KlangfachExcelCorrections" &&
    corrections.version === 1 &&
    isEmptyList(corrections.patches);
  if (!isNeutral) throw new CodedError("update_private", "Private Korrekturdaten im Update");
  const samples = data("demo-examples");
  if (!Array.isArray(samples) || samples.length !== SAMPLES || !samples.every(isPublicSample)) {
    throw new CodedError("update_private", "Ungültige öffentliche Beispiele");
  }
  checkReferences(files, page);
}

function isSameBuild(build: unknown, meta: ReleaseManifest): boolean {
  const { version, versionCode, label, internalId, revision } = meta;
  const expected = {
    edition: "demo",
    product: "KF",
    role: "APP",
    platform: "windows",
    beta: false,
    version,
    versionCode,
    build: meta.build,
    label,
    ...(internalId !== undefined && { internalId }),
    ...(revision !== undefined && { revision }),
  };
  return isPlainRecord(build) && Object.entries(expected).every(([field, value]) => build[field] === value);
}

function isOwnDescriptor(descriptor: unknown, { version }: ReleaseManifest): boolean {
  return (
    isPlainRecord(descriptor) &&
    descriptor.version === version &&
    descriptor.name === "klangfach" &&
    descriptor.main === MAIN_MODULE
  );
}

function isEmptyList(value: unknown): boolean {
  return Array.isArray(value) && value.length === 0;
}

function isPublicSample(sample: unknown): boolean {
  return (
    isPlainRecord(sample) &&
    sample.demoDataset === "klangfach-public-demo" &&
    sample.cover === "" &&
    sample.discogs_id === null
  );
}

/** Whatever the page's program finds there later would be somebody's own settings. */
function loadsStartupFirst(page: string): boolean {
  const name = "startup-config1501.js";
  const isOwnScript = [...page.matchAll(/<script\b([^>]*)>\s*<\/script\s*>/gi)].some(
    ([, attributes = ""]) =>
      /\ssrc\s*=\s*(["'])(?:\.?\/)?startup-config1501\.js\1/i.test(attributes) &&
      !/\s(?:async|defer)\b/i.test(attributes) &&
      !/\stype\s*=\s*["']?module\b/i.test(attributes),
  );
  const program = page.search(/<script\b[^>]*\stype\s*=\s*["']?module\b/i);
  return isOwnScript && program >= 0 && page.indexOf(name) < program;
}

const HOST_MODULE = /\.(?:js|cjs|mjs)$/;
const MODULE_REFERENCE = /(?:\bfrom|\bimport|\bimport\s*\(|\brequire\s*\()\s*(["'])(\.{1,2}\/[^"'\n]*)\1/g;
const FOUND_AS = ["", ".js", ".cjs", ".mjs", ".json", "/index.js", "/index.cjs", "/index.mjs"];

function checkReferences(files: ProgramFiles, page: string): void {
  for (const [path, { data }] of files) {
    if (!path.startsWith(APP) || path.startsWith(WEB) || !HOST_MODULE.test(path)) continue;
    for (const [, , reference = ""] of data.toString("utf8").matchAll(MODULE_REFERENCE)) {
      const target = posix.join(posix.dirname(path), reference);
      if (!target.startsWith(APP) || !FOUND_AS.some((ending) => files.has(target + ending))) {
        throw new CodedError("update_dependency", `Programmabhängigkeit fehlt: ${reference}`);
      }
    }
  }
  for (const [, , file = ""] of page.matchAll(/\s(?:src|href)\s*=\s*(["'])(?:\.?\/)?(assets\/[^"']*)\1/gi)) {
    if (!files.has(WEB + file)) {
      throw new CodedError("update_dependency", `Web-Programmdatei fehlt: ${file}`);
    }
  }
}
