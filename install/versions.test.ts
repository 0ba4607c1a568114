import { expect, test } from "vitest";
import {
  assertInstallOrder1501,
  compareVersions,
  internalId1501,
  releaseState1501,
  technicalCode1501,
  validReleaseLabel1501,
  versionParts,
} from "./versions";

test("version texts are read and compared by their numbers", () => {
  expect(versionParts("3.0")).toEqual([3, 0, 0, 0]);
  expect(versionParts("1.2.3.2147483647")).toEqual([1, 2, 3, 2147483647]);
  for (const text of ["1.2.3.4.5", "3.0-beta", "", "2147483648", "3.", " 3", "3\n", 3]) {
    expect(() => versionParts(text)).toThrow("Ungültige Updateversion");
  }
  expect([
    compareVersions("3.0", "3.0.0.0"),
    compareVersions("3.10", "3.9"),
    compareVersions("2", "3"),
  ]).toEqual([0, 1, -1]);
});

test("technical codes have a fixed range", () => {
  for (const code of [0, 1.5, 10_000_000_000, "70", null, {}]) {
    expect(() => technicalCode1501(code)).toThrow("Ungültige technische Programmkennung");
  }
  expect(internalId1501({ versionCode: 70 })).toBe("DIZ-0000000070");
  expect(internalId1501(9_999_999_999)).toBe("DIZ-9999999999");
});

test("a label names its own version and revision", () => {
  const version = "3.0.0";
  const valid = ["DIZ Pro 3.0.0", "DIZ-3.0.0", "DIZ-3.0.0-R1"];
  expect(valid.every((label) => validReleaseLabel1501({ label, version, revision: 1 }))).toBe(true);
  expect(validReleaseLabel1501({ label: "DIZ-3.0.0-R1", version })).toBe(false);
  expect(validReleaseLabel1501({ label: "DIZ-3.0.0-R0", version, revision: 0 })).toBe(false);
  expect(validReleaseLabel1501({ label: "DIZ-3.0.0-R1-ID70F", version, revision: 1 })).toBe(false);
});

test("builds are ordered by code, and saved states are neighbours whatever the gap between their codes", () => {
  const newer = { available: true, repairAvailable: false, status: "available" };
  const same = { available: false, repairAvailable: true, status: "current" };
  const older = { available: false, repairAvailable: false, status: "server_older" };
  const state = (installed: number, incoming: number, ...acceptedVersionCodes: number[]) =>
    releaseState1501(installed, { versionCode: incoming }, { acceptedVersionCodes });

  expect(state(70, 71)).toEqual(newer);
  expect(state(70, 70)).toEqual(same);
  expect(state(70, 69, 60, 68, 70)).toEqual(older);
  expect(state(70, 68, 70, 69, 68)).toEqual({ ...older, historyAvailable: true, historySteps: -2 });
  expect(state(60, 70, 60, 68, 70)).toEqual({ ...newer, historyAvailable: true, historySteps: 2 });
  expect(state(70, 70, 70)).toEqual({ ...same, historyAvailable: false, historySteps: 0 });
  for (const codes of [
    [68, 68],
    [1, 2, 3, 4],
  ]) {
    expect(() => state(70, 71, ...codes)).toThrow("Ungültige geprüfte Programmstandfolge");
  }
});

test("an older build installs only when it is a saved neighbour", () => {
  expect(() => assertInstallOrder1501(70, 68)).toThrow(expect.objectContaining({ code: "update_downgrade" }));
  expect(assertInstallOrder1501(70, 68, { acceptedVersionCodes: [68, 70] }).historySteps).toBe(-1);
  expect(assertInstallOrder1501(70, 70).repairAvailable).toBe(true);
});
