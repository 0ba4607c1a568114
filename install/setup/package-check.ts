/** Proves an unpacked package, file by file, against its manifest. */
import { lstatSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { plainPath1501 } from "../../host/files/plain-path";
import { isSha256Hex } from "../../shared/checks";
import { type ContentProof, fileRow1501 } from "../file-proof";
import { FORMAT, MANIFEST, type PackageManifest, REQUIRED } from "../package-contract";
import { forbidden, PACKAGE_FOLDER, safeRelative } from "../package-paths";
import { sameContent } from "./program-files";
import { type ProgramIdentity, same } from "./program-identity";

interface CheckedPackage {
  readonly manifest: PackageManifest;
  /** The folder of the program files. */
  readonly payload: string;
}

/** The package has to be the release of the installer that checks it. */
export async function validatePackage(
  base: string,
  manifestSHA256: string,
  own: ProgramIdentity & { readonly label?: string },
): Promise<CheckedPackage> {
  plainPath1501(base);
  const manifestFile = plainPath1501(join(base, MANIFEST), base);
  if (!isSha256Hex(manifestSHA256) || (await fileRow1501(manifestFile)).sha256 !== manifestSHA256) {
    throw new Error("Die Paketprüfung stimmt nicht mit der geprüften Installation überein.");
  }
  const manifest: PackageManifest | null = JSON.parse(readFileSync(manifestFile, "utf8"));
  const payload = plainPath1501(join(base, PACKAGE_FOLDER), base);
  const fits =
    manifest?.format === FORMAT &&
    same(manifest, own) &&
    manifest.edition === "demo" &&
    manifest.programOnly === true &&
    manifest.privateDataIncluded === false &&
    manifest.userDataIncluded === false;
  if (!fits) throw new Error(`Kein passendes ${own.label ?? own.version}-Programmupdate.`);

  const files = new Map<string, ContentProof>(Object.entries(manifest.files ?? {}));
  const seen = new Set<string>();
  for (const [path, proof] of files) {
    const key = safeRelative(path).toLowerCase();
    if (!path.startsWith(PACKAGE_FOLDER) || forbidden(path) || seen.has(key)) {
      throw new Error(`Ungültige Programmdatei: ${path}`);
    }
    seen.add(key);
    if (!sameContent(await fileRow1501(plainPath1501(join(base, path), base)), proof)) {
      throw new Error(`Die Update-Dateiprüfung ist fehlgeschlagen: ${path}`);
    }
  }
  refuseOthers(base, PACKAGE_FOLDER, files);
  const missing = REQUIRED.find((path) => !files.has(path));
  if (missing !== undefined) throw new Error(`Pflichtdatei fehlt: ${missing}`);
  return { manifest, payload };
}

function refuseOthers(base: string, prefix: string, files: ReadonlyMap<string, unknown>): void {
  for (const name of readdirSync(join(base, prefix))) {
    const path = prefix + name;
    const status = lstatSync(join(base, path));
    if (status.isSymbolicLink()) throw new Error("Verknüpfung in den Update-Programmdateien.");
    if (status.isDirectory()) refuseOthers(base, `${path}/`, files);
    else if (!status.isFile() || !files.has(path)) {
      throw new Error(`Ungeprüfte Zusatzdatei im Programmordner: ${join(base, path)}`);
    }
  }
}
