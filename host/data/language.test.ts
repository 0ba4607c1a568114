import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { readLanguageBootstrap3000, recordInstallerLanguage3000 } from "./language";

let program: string;
let userDataPath: string;
let file: string;

beforeEach(() => {
  program = mkdtempSync(join(tmpdir(), "language-"));
  userDataPath = join(program, "Daten", "Einstellungen");
  file = join(userDataPath, "kf-language3000.json");
  mkdirSync(userDataPath, { recursive: true });
});
afterEach(() => rmSync(program, { recursive: true }));

test("the installer's language is recorded once and settles the first start", () => {
  expect(recordInstallerLanguage3000(program, "2070")).toEqual({
    saved: true,
    language: "pt",
    confirmed: true,
  });
  expect(readFileSync(file, "utf8")).toBe(
    '{"format":"DIZ-LANGUAGE-3000","language":"pt","confirmed":true}\n',
  );
  expect(recordInstallerLanguage3000(program, "1031")).toEqual({
    saved: false,
    reason: "existing-choice",
    language: "pt",
    confirmed: true,
  });
  expect(readLanguageBootstrap3000({ userDataPath, locale: "de-DE" })).toEqual({
    language: "pt",
    confirmed: true,
  });
});

test.each([
  ["de-CH", false, "de"],
  ["1040", false, undefined],
  [undefined, false, undefined],
  ["1033", true, "de"],
])("setup language %s, private installation %s: records %s", (setupLanguage, privateEdition, language) => {
  const result = recordInstallerLanguage3000(program, setupLanguage, { privateEdition });
  expect(result).toEqual(
    language === undefined
      ? { saved: false, reason: "no-confirmed-language" }
      : { saved: true, language, confirmed: true },
  );
});

const valid = { format: "DIZ-LANGUAGE-3000", language: "fr", confirmed: true };
test.each([
  ["unconfirmed", JSON.stringify({ ...valid, confirmed: false })],
  ["of another format", JSON.stringify({ ...valid, format: "DIZ-LANGUAGE-2" })],
  ["with a language of its own", JSON.stringify({ ...valid, language: "fr-CA" })],
  ["too large", JSON.stringify(valid).padEnd(4097)],
  ["cut off", '{"format":'],
  ["without an object", "null"],
])("a language file %s is ignored and never replaced", (_, content) => {
  writeFileSync(file, content);
  expect(readLanguageBootstrap3000({ userDataPath })).toEqual({ language: "de", confirmed: false });
  expect(recordInstallerLanguage3000(program, "1033")).toEqual({ saved: false, reason: "existing-state" });
  expect(readFileSync(file, "utf8")).toBe(content);
});

test("links count neither as language file nor as settings folder", () => {
  const elsewhere = join(program, "other.json");
  writeFileSync(elsewhere, JSON.stringify(valid));
  symlinkSync(elsewhere, file);
  expect(readLanguageBootstrap3000({ userDataPath }).confirmed).toBe(false);

  rmSync(userDataPath, { recursive: true });
  mkdirSync(join(program, "moved"));
  symlinkSync(join(program, "moved"), userDataPath);
  expect(recordInstallerLanguage3000(program, "1033")).toEqual({ saved: false, reason: "unavailable" });
});

test("a settings folder that is missing or a file takes no language", () => {
  rmSync(userDataPath, { recursive: true });
  expect(recordInstallerLanguage3000(program, "1033")).toEqual({ saved: false, reason: "unavailable" });
  writeFileSync(userDataPath, "");
  expect(recordInstallerLanguage3000(program, "1033")).toEqual({ saved: false, reason: "missing-profile" });
});

test.each([
  [{ locale: "fr-CA" }, { language: "fr", confirmed: false }],
  [{ locale: "it-IT" }, { language: "de", confirmed: false }],
  [
    { locale: "fr-CA", privateEdition: true },
    { language: "de", confirmed: true },
  ],
  [{}, { language: "de", confirmed: false }],
])("without a language file %j gives %j", (options, bootstrap) => {
  expect(readLanguageBootstrap3000(options)).toEqual(bootstrap);
});
