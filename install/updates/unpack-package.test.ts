import { expect, test } from "vitest";
import { APP, REQUIRED, STARTUP, WEB } from "../package-contract";
import { type Change, packed, web } from "./testing/test-package";
import { unPackProgramUpdate1501 } from "./unpack-package";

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
    { files: { [`${WEB}index.html`]: web("index.html").replace('src="startup', 'defer src="startup') } },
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
