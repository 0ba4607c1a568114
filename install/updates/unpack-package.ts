/**
 * Reads a downloaded program package in memory and proves it, file by file, before anything of it reaches the disk.
 * Nothing signs a package: the update catalogue names its digest, and its manifest the digest of each file.
 */
import { sha256Hex } from "../../host/files/sha256";
import { isSha256Hex, isWholeNumber } from "../../shared/checks";
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import { CHANNEL, FORMAT, MANIFEST, type PackageManifest, REQUIRED } from "../package-contract";
import { forbidden, PACKAGE_FOLDER, safeRelative } from "../package-paths";
import { internalId1501, technicalCode1501, validReleaseLabel1501, versionParts } from "../versions";
import { type ZipEntry, zipEntries } from "../zip-entries";
import { checkProgramDocuments } from "./program-documents";

const MOST_MANIFEST_BYTES = 1024 * 1024;
const MOST_FILE_BYTES = 260 * 1024 * 1024;

/** What every package of this program says of itself. */
export const PACKAGE_IDENTITY = {
  format: FORMAT,
  product: "KF",
  role: "APP",
  platform: "windows",
  edition: "demo",
  publicChannel: CHANNEL,
  programOnly: true,
  userDataIncluded: false,
  privateDataIncluded: false,
  beta: false,
} as const;

export interface ReleaseManifest extends PackageManifest {
  readonly label: string;
  readonly revision?: number;
  readonly internalId?: string;
}

interface UnpackedPackage {
  /** All entries by their names in lower case, the manifest among them. */
  readonly files: ReadonlyMap<string, ZipEntry>;
  /** The program files by their paths in the manifest. */
  readonly byRelative: ReadonlyMap<string, ZipEntry>;
  readonly root: string;
  readonly meta: ReleaseManifest;
  readonly version: string;
}

export function packageRoot(version: string): string {
  return `DI-Z-${version}-Windows-x64-Programmupdate/`;
}

export function unPackProgramUpdate1501(bytes: Buffer): UnpackedPackage {
  const files = zipEntries(bytes);
  const manifests = [...files.values()].filter(({ name }) => name.endsWith(`/${MANIFEST}`));
  const [manifest] = manifests;
  if (!manifest || manifests.length > 1) {
    throw new CodedError("update_manifest", "Eindeutige Programm-Paketprüfung fehlt");
  }
  const meta = readManifest(manifest.data);
  const { version } = meta;
  const root = packageRoot(version);
  const rows = Object.entries(meta.files);
  if (manifest.name !== root + MANIFEST || files.size !== rows.length + 1) {
    throw new CodedError("update_manifest", "Ungeprüfte Zusatzdateien im Update");
  }

  const byRelative = new Map<string, ZipEntry>();
  for (const [path, row] of rows) byRelative.set(path, provenFile(files, root, path, row));
  const known = new Set([...byRelative.values(), manifest]);
  if ([...files.values()].some((entry) => !known.has(entry))) {
    throw new CodedError("update_manifest", "Unbekannte Paketdatei");
  }
  const missing = REQUIRED.find((path) => !byRelative.has(path));
  if (missing !== undefined) {
    throw new CodedError("update_dependency", `Pflichtdatei im Programmupdate fehlt: ${missing}`);
  }
  checkProgramDocuments(byRelative, meta);
  return { files, byRelative, root, meta, version };
}

function readManifest(bytes: Buffer): ReleaseManifest {
  if (bytes.length > MOST_MANIFEST_BYTES) throw new CodedError("update_manifest", "Paketprüfung zu groß");
  let meta: unknown;
  try {
    meta = JSON.parse(bytes.toString("utf8"));
  } catch {
    throw new CodedError("update_manifest", "Ungültige Paketprüfung");
  }
  if (!isPlainRecord(meta) || !isProgramPackage(meta)) {
    throw new CodedError("update_identity", "Falsches Programm-Updatepaket");
  }
  requireStartableVersion(meta.version);
  const code = technicalCode1501(meta.versionCode);
  if (meta.internalId !== undefined && meta.internalId !== internalId1501(code)) {
    throw new CodedError("update_identity", "Technische Programmkennung widerspricht der Paketprüfung");
  }
  return meta as unknown as ReleaseManifest;
}

function isProgramPackage(meta: Record<string, unknown>): boolean {
  return (
    Object.entries(PACKAGE_IDENTITY).every(([field, value]) => meta[field] === value) &&
    isWholeNumber(meta.versionCode, 1) &&
    /^A\d{10}$/.test(String(meta.build)) &&
    validReleaseLabel1501(meta) &&
    isPlainRecord(meta.files)
  );
}

/** A program whose version has fewer than three numbers would install, and then never start. */
function requireStartableVersion(version: unknown): void {
  versionParts(version);
  if (String(version).split(".").length < 3) {
    throw new CodedError("update_version", "Ungültige Updateversion");
  }
}

function provenFile(
  files: ReadonlyMap<string, ZipEntry>,
  root: string,
  path: string,
  row: unknown,
): ZipEntry {
  safeRelative(path);
  const valid =
    path.startsWith(PACKAGE_FOLDER) &&
    !forbidden(path) &&
    isPlainRecord(row) &&
    Object.keys(row).length === 2 &&
    isWholeNumber(row.bytes, 0, MOST_FILE_BYTES) &&
    isSha256Hex(row.sha256);
  if (!valid) {
    throw new CodedError("update_scope", "Persönliche oder unzulässige Datei im Programmupdate");
  }
  const entry = files.get((root + path).toLowerCase());
  const proven =
    entry?.name === root + path &&
    entry.data.length === row.bytes &&
    sha256Hex(entry.data) === row.sha256 &&
    !containsPrivateKey(entry.data);
  if (!proven) throw new CodedError("update_hash", `Dateiprüfung fehlgeschlagen: ${path}`);
  return entry;
}

const PEM_BEGIN = "-----BEGIN";
const LONGEST_PEM_LINE = 128;

/** Whether a file holds a private key, of any kind, in the text form in which keys are kept. */
export function containsPrivateKey(bytes: Buffer): boolean {
  for (let at = bytes.indexOf(PEM_BEGIN); at >= 0; at = bytes.indexOf(PEM_BEGIN, at + 1)) {
    const line = bytes.toString("latin1", at, at + LONGEST_PEM_LINE);
    if (/^-----BEGIN (?:[A-Z]+ )*PRIVATE KEY-----/.test(line)) return true;
  }
  return false;
}
