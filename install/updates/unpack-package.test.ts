import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { resolve } from "node:path";
import { expect, test } from "vitest";
import { APP, MANIFEST, REQUIRED, STARTUP, WEB } from "../package-contract";
import { archive } from "../test-archive";
import { PACKAGE_IDENTITY, packageRoot, unPackProgramUpdate1501 } from "./unpack-package";

const release = {
  ...{ version: "3.0.1", versionCode: 71, build: "A2027010101", label: "DIZ-3.0.1-R1", revision: 1 },
  internalId: "DIZ-0000000071",
};
const own = { edition: "demo", product: "KF", role: "APP", platform: "windows", beta: false };
const web = (name: string) => readFileSync(resolve(import.meta.dirname, "../../web", name), "utf8");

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

interface Change {
  manifest?: object;
  files?: Readonly<Record<string, string | undefined>>;
  /** What lies in the archive otherwise than the manifest says. */
  forged?: Readonly<Record<string, string>>;
}

function packed({ manifest, files = {}, forged = {} }: Change = {}): Buffer {
  const contents = programFiles();
  for (const [path, content] of Object.entries(files)) {
    if (content === undefined) contents.delete(path);
    else contents.set(path, content);
  }
  const rows = [...contents].map(([path, content]) => {
    const sha256 = createHash("sha256").update(content).digest("hex");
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

test("a whole package is unpacked with exactly the files of its manifest", () => {
  const { byRelative, files, version } = unPackProgramUpdate1501(packed());
  expect([...byRelative.keys()].sort()).toEqual([...REQUIRED].sort());
  expect(files.size).toBe(byRelative.size + 1);
  expect(version).toBe("3.0.1");
});

const key = "-----BEGIN RSA PRIVATE KEY-----";
const samples = JSON.parse(web("data/demo-examples.json"));
test.for<[string, Change, string]>([
  ["another product", { manifest: { product: "XY" } }, "Falsches Programm-Updatepaket"],
  ["a private edition", { manifest: { edition: "private" } }, "Falsches Programm-Updatepaket"],
  [
    "a version that never starts",
    { manifest: { version: "3.1", label: "DIZ-3.1" } },
    "Ungültige Updateversion",
  ],
  ["a forged file", { forged: { [`${APP}main.js`]: "other" } }, `Dateiprüfung fehlgeschlagen: ${APP}main.js`],
  ["an unknown file", { forged: { "Klangfach/more.dll": "more" } }, "Ungeprüfte Zusatzdateien im Update"],
  ["a private key", { files: { [`${APP}key.txt`]: key } }, `Dateiprüfung fehlgeschlagen: ${APP}key.txt`],
  [
    "user data",
    { files: { "Klangfach/Daten/x.json": "{}" } },
    "Persönliche oder unzulässige Datei im Programmupdate",
  ],
  [
    "a missing file",
    { files: { "Klangfach/icudtl.dat": undefined } },
    "Pflichtdatei im Programmupdate fehlt: Klangfach/icudtl.dat",
  ],
  [
    "another build inside",
    { manifest: { versionCode: 72, internalId: undefined } },
    "Programmidentität ist widersprüchlich",
  ],
  [
    "a private start",
    { files: { [STARTUP]: "__KF_PRIVATE_STARTUP_1501__ = {};" } },
    "Öffentliches Update enthält private Startvorgaben",
  ],
  [
    "a late start script",
    { files: { [`${WEB}index.html`]: web("index.html").replace("<script src", "<script defer src") } },
    "Neutrale Startvorgaben müssen vor dem Programm geladen werden",
  ],
  [
    "somebody's collection",
    { files: { [`${WEB}data/collection.json`]: "[{}]" } },
    "Private Sammlung im öffentlichen Update",
  ],
  [
    "too few samples",
    { files: { [`${WEB}data/demo-examples.json`]: JSON.stringify(samples.slice(1)) } },
    "Ungültige öffentliche Beispiele",
  ],
  [
    "a module that isn't there",
    { files: { [`${APP}preload.cjs`]: 'require("./gone")' } },
    "Programmabhängigkeit fehlt: ./gone",
  ],
])("%s is refused", ([, change, message]) => {
  expect(() => unPackProgramUpdate1501(packed(change))).toThrow(message);
});

test("a package that was cut is refused", () => {
  expect(() => unPackProgramUpdate1501(packed().subarray(0, -100))).toThrow(
    "Keine vollständige einzelne ZIP-Datei",
  );
});
