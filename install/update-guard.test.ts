import { spawnSync } from "node:child_process";
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../host/files/testing/test-folder";
import { linuxTest, PRIVATE_MODE } from "../host/testing/linux-test";
import { acquireGuard, checkUpdateGuard, UPDATE_GUARD_FILE } from "./update-guard";

const FORMAT = "DIZ-UPDATE-GUARD-1";

function guardText(pid: number, token = "other"): string {
  return `${JSON.stringify({ format: FORMAT, pid, token })}\n`;
}

function endedProcess(): number {
  return spawnSync(process.execPath, ["--version"], { stdio: "ignore" }).pid;
}

test("the guard marks a folder until its owner lets go, and only one owner gets it", () => {
  const folder = join(testFolder(), "new", "Einstellungen");
  const guard = acquireGuard(folder, "my-token");
  expect(readFileSync(guard.file, "utf8")).toBe(guardText(process.pid, "my-token"));
  expect(statSync(guard.file).mode & 0o777).toBe(PRIVATE_MODE);
  expect(() => acquireGuard(folder)).toThrow("Ein anderes Klangfach-Update läuft bereits.");
  expect(() => checkUpdateGuard(folder)).toThrow(expect.objectContaining({ code: "update_busy" }));

  expect(guard.release()).toBe(true);
  expect(existsSync(guard.file)).toBe(false);
  expect(guard.release()).toBe(false);
});

test("the guard of an ended installer, or one from before the system's start, is removed", () => {
  const folder = testFolder();
  const file = join(folder, UPDATE_GUARD_FILE);
  const leaveBehind = [
    () => writeFileSync(file, guardText(endedProcess())),
    ...[guardText(process.pid), "", '{"format":"DIZ\0\0'].map((text) => () => {
      writeFileSync(file, text);
      utimesSync(file, 1e9, 1e9);
    }),
  ];
  for (const leave of leaveBehind) {
    leave();
    checkUpdateGuard(folder);
    expect(existsSync(file)).toBe(false);

    leave();
    expect(acquireGuard(folder).release()).toBe(true);
  }
});

test("an owner leaves a guard alone that another process has put in its place", () => {
  const folder = testFolder();
  const guard = acquireGuard(folder, "same");
  copyFileSync(guard.file, join(folder, "other"));
  renameSync(join(folder, "other"), guard.file);
  expect(guard.release()).toBe(false);
  expect(existsSync(guard.file)).toBe(true);
});

test.each<[string, string, (file: string) => void]>([
  ["a folder", "muss zuerst geprüft werden", (file) => mkdirSync(file)],
  ["4097 bytes", "muss zuerst geprüft werden", (file) => writeFileSync(file, " ".repeat(4097))],
  ["pid 0", "ist ungültig", (file) => writeFileSync(file, guardText(0))],
  ["no token", "ist ungültig", (file) => writeFileSync(file, guardText(1, ""))],
  ["no JSON", "ist ungültig", (file) => writeFileSync(file, "")],
])("%s in the guard's place stops the installer", (_name, message, place) => {
  const folder = testFolder();
  place(join(folder, UPDATE_GUARD_FILE));
  expect(() => acquireGuard(folder)).toThrow(`Die vorhandene Updatesperre ${message}`);
});

linuxTest("a guard needs a real folder and place of its own", () => {
  const folder = testFolder({ file: "" });
  symlinkSync(folder, join(folder, "link"));
  for (const name of ["file", "link"]) {
    expect(() => acquireGuard(join(folder, name))).toThrow("Verknüpfter oder ungültiger Updateordner: ");
  }
  expect(() => acquireGuard("Einstellungen")).toThrow("konnte nicht bestimmt werden");
  symlinkSync("elsewhere", join(folder, UPDATE_GUARD_FILE));
  expect(() => acquireGuard(folder)).toThrow("muss zuerst geprüft werden");
});
