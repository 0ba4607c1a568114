/** Checks a downloaded package and lays its files out for the installer, far from the program folder. */
import { mkdirSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { plainPath1501 } from "../../host/files/plain-path";
import { sha256Hex } from "../../host/files/sha256";
import { fileRow1501 } from "../file-proof";
import { MANIFEST } from "../package-contract";
import { assertInstallOrder1501 } from "../versions";
import { createWorkFolder, removeFolder } from "../work-folder";
import type { Release } from "./catalogue";
import { unPackProgramUpdate1501 } from "./unpack-package";

export interface StageRequest {
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** What the catalogue promised. */
  readonly release: Release;
  readonly installedCode: number;
  readonly parent: string | undefined;
}

export interface StagedPackage {
  readonly stage: string;
  /** The package's own folder. */
  readonly base: string;
  /** The digest of each file by its path in the package, the manifest's too. */
  readonly files: Readonly<Record<string, string>>;
  readonly version: string;
  readonly manifestSHA256: string;
}

export function stagePackage(request: StageRequest): StagedPackage {
  const { release, installedCode, parent = tmpdir() } = request;
  const { buffer, byteOffset, length } = request.bytes;
  const bytes = Buffer.from(buffer, byteOffset, length);
  if (bytes.length !== release.bytes || sha256Hex(bytes) !== release.sha256) {
    throw new Error("Update wurde geändert; bitte erneut suchen");
  }
  const { byRelative, files, meta, root, version } = unPackProgramUpdate1501(bytes);
  const isOffered =
    version === release.version && meta.versionCode === release.versionCode && meta.build === release.build;
  if (!isOffered) throw new Error("Versionsprüfung fehlgeschlagen");
  assertInstallOrder1501(installedCode, meta.versionCode);

  const stage = createWorkFolder(parent, "diz-verified-update-");
  try {
    const base = join(stage, "verified-package");
    const manifest = files.get((root + MANIFEST).toLowerCase())?.data ?? Buffer.alloc(0);
    const digests: Record<string, string> = {};
    const write = (path: string, content: Buffer) => {
      const file = join(base, path);
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, content, { flag: "wx", mode: 0o600 });
      digests[path] = sha256Hex(content);
      return digests[path];
    };
    for (const [path, { data }] of byRelative) write(path, data);
    const manifestSHA256 = write(MANIFEST, manifest);
    return { stage, base, files: digests, version, manifestSHA256 };
  } catch (error) {
    removeFolder(stage);
    throw error;
  }
}

/** Between two attempts to install the files lie open to everybody who works on this computer. */
export async function verifyStaged1501({ base, files }: StagedPackage): Promise<void> {
  for (const [path, sha256] of Object.entries(files)) {
    const row = await Promise.resolve()
      .then(() => fileRow1501(plainPath1501(join(base, path), base)))
      .catch(() => undefined);
    if (row?.sha256 !== sha256) throw new Error("Update wurde nach der Prüfung verändert");
  }
}
