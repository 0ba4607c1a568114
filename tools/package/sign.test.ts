/*
 * Checks signPrograms with shell commands: those that fail or leave the program as it was must
 * raise an error, and after a reset to the unsigned bytes the earlier signature must come back.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { linuxTest } from "../../host/testing/linux-test";
import { signPrograms } from "./sign";

linuxTest("a release built again gets the signatures that it had", () => {
  const folder = testFolder({ "a b.exe": "MZ" });
  const file = join(folder, "a b.exe");
  const sign = (command: string) => signPrograms([file], command, join(folder, "signed"));
  expect(() => sign("true")).toThrow("was not signed by: true");
  expect(() => sign("false")).toThrow("was not signed by: false");
  // The path follows as the last word, so this appends nanoseconds, which a second run would
  // hardly repeat.
  sign("date +%N >>");
  const signed = readFileSync(file, "utf8");
  expect(signed).toMatch(/^MZ\d+/);
  writeFileSync(file, "MZ");
  sign("date +%N >>");
  expect(readFileSync(file, "utf8")).toBe(signed);
});
