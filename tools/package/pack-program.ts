/** Puts a program folder into the one file in which an update travels, and describes it for the update catalogue. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { deflateRaw } from "node:zlib";
import { walkFiles } from "../../host/files/proven-copy";
import { sha256Hex } from "../../host/files/sha256";
import { CHANNEL, FORMAT, MANIFEST } from "../../install/package-contract";
import { PACKAGE_FOLDER } from "../../install/package-paths";
import { PROGRAM_PATH1501 } from "../../install/updates/addresses";
import { type CatalogueEntry, validateMetadata1200 } from "../../install/updates/catalogue";
import {
  PACKAGE_IDENTITY,
  packageRoot,
  type ReleaseManifest,
  unPackProgramUpdate1501,
} from "../../install/updates/unpack-package";
import {
  crc32,
  DEFLATED,
  directoryHeader,
  endRecord,
  HAS_UTF8_NAME,
  localHeader,
  STORED,
} from "../../shared/zip";

/** What the page of a running program still accepts. */
const MOST_BYTES = 300 * 1024 * 1024;
/** Whatever unpacks to more than a multiple of itself looks like a trap. */
const GREATEST_RATIO = 100;

export interface PackedProgram {
  readonly archive: Buffer;
  readonly manifest: Buffer;
  readonly catalogue: { readonly schema: 1; readonly snapshot: false; readonly files: [CatalogueEntry] };
}

/** Fails unless the program itself would take the package. */
export async function packProgram(program: string): Promise<PackedProgram> {
  const build = JSON.parse(readFileSync(join(program, "resources/app/build-edition.json"), "utf8"));
  const { version, versionCode, label, revision, internalId } = build;
  const contents = new Map(
    [...walkFiles(program, () => false)].map(([path]) => [
      PACKAGE_FOLDER + path,
      readFileSync(join(program, path)),
    ]),
  );
  const files = Object.fromEntries(
    [...contents].map(([path, data]) => [path, { bytes: data.length, sha256: sha256Hex(data) }]),
  );
  const description: ReleaseManifest = {
    ...PACKAGE_IDENTITY,
    version,
    versionCode,
    build: build.build,
    label,
    revision,
    internalId,
    files,
  };
  const manifest = Buffer.from(`${JSON.stringify(description, undefined, 1)}\n`);
  const archive = await writeArchive(packageRoot(version), new Map([[MANIFEST, manifest], ...contents]));
  if (archive.length > MOST_BYTES) {
    throw new Error(`The package has ${archive.length} bytes; the program takes ${MOST_BYTES} at most.`);
  }
  unPackProgramUpdate1501(archive);
  const entry: CatalogueEntry = {
    id: CHANNEL,
    available: true,
    product: "KF",
    platform: "windows",
    edition: "demo",
    path: PROGRAM_PATH1501,
    package_format: FORMAT,
    metadata_status: "current",
    version,
    version_code: versionCode,
    build: build.build,
    bytes: archive.length,
    sha256: sha256Hex(archive),
  };
  const catalogue = { schema: 1, snapshot: false, files: [entry] } satisfies PackedProgram["catalogue"];
  validateMetadata1200(catalogue);
  return { archive, manifest, catalogue };
}

async function writeArchive(root: string, contents: ReadonlyMap<string, Buffer>): Promise<Buffer> {
  const compress = promisify(deflateRaw);
  const packed = await Promise.all(
    [...contents].map(async ([path, data]) => {
      const small = await compress(data, { level: 9 });
      const isWorth = small.length < data.length && small.length * GREATEST_RATIO > data.length;
      return { path, data, stored: isWorth ? small : data, method: isWorth ? DEFLATED : STORED };
    }),
  );
  const parts: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let offset = 0;
  for (const { path, data, stored, method } of packed) {
    const entry = {
      name: Buffer.from(root + path),
      flags: HAS_UTF8_NAME,
      method,
      crc: crc32(data),
      packedBytes: stored.length,
      bytes: data.length,
    };
    const header = localHeader(entry);
    parts.push(header, stored);
    directory.push(directoryHeader(entry, offset));
    offset += header.length + stored.length;
  }
  const listing = Buffer.concat(directory);
  return Buffer.concat([...parts, listing, endRecord(contents.size, listing.length, offset)]);
}
