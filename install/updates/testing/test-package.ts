/** Small update packages, whole or with one thing wrong. */
import { readFileSync } from "node:fs";
import { resolve } from "node:path";
import { sha256Hex } from "../../../host/files/sha256";
import { APP, MANIFEST, REQUIRED, STARTUP, WEB } from "../../package-contract";
import { archive } from "../../testing/test-archive";
import { PACKAGE_IDENTITY, packageRoot } from "../unpack-package";

export const release = {
  version: "3.0.1",
  versionCode: 71,
  build: "A2027010101",
  label: "DIZ-3.0.1-R1",
  revision: 1,
  internalId: "DIZ-0000000071",
};
const own = { edition: "demo", product: "KF", role: "APP", platform: "windows", beta: false };
/** A file of the page as the program carries it. */
export const web = (name: string) => readFileSync(resolve(import.meta.dirname, "../../../web", name), "utf8");

function programFiles(): Map<string, string> {
  const files = new Map(REQUIRED.map((path) => [path, path]));
  files.set("Klangfach/Klangfach.exe", "MZ");
  files.set(`${APP}build-edition.json`, JSON.stringify({ ...own, ...release }));
  files.set(`${APP}package.json`, '{"name":"klangfach","version":"3.0.1","main":"main.js"}');
  files.set(`${APP}main.js`, 'import "./data-backup.js"; var BUILD_EDITION = "demo";');
  for (const path of REQUIRED.filter((path) => path.startsWith(`${WEB}data/`))) {
    files.set(path, web(path.slice(WEB.length)));
  }
  files.set(`${WEB}index.html`, web("index.html"));
  files.set(STARTUP, web("startup-config1501.js"));
  return files;
}

export interface Change {
  manifest?: object;
  files?: Readonly<Record<string, string | undefined>>;
  /** What lies in the archive otherwise than the manifest says. */
  forged?: Readonly<Record<string, string>>;
}

export function packed({ manifest, files = {}, forged = {} }: Change = {}): Buffer {
  const contents = programFiles();
  for (const [path, content] of Object.entries(files)) {
    if (content === undefined) contents.delete(path);
    else contents.set(path, content);
  }
  const rows = [...contents].map(([path, content]) => {
    const sha256 = sha256Hex(content);
    return [path, { bytes: Buffer.byteLength(content), sha256 }];
  });
  const meta = { ...PACKAGE_IDENTITY, ...release, files: Object.fromEntries(rows), ...manifest };
  const root = packageRoot(meta.version);
  const entries = [
    [MANIFEST, JSON.stringify(meta)],
    ...Object.entries({ ...Object.fromEntries(contents), ...forged }),
  ];
  return archive(entries.map(([path, data = ""]) => ({ name: root + path, data, packed: true })));
}
