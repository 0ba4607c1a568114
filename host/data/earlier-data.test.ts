import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../files/testing/test-folder";
import { legacyPointer, legacyPrograms, selectData } from "./earlier-data";

const FORMAT = "DIZ-PORTABLE-DATA-1";
const FIRST_ID = "0a1b2c3d-0000-4000-8000-000000000001";
const SECOND_ID = "0a1b2c3d-0000-4000-8000-000000000002";

function program(dataId: string, layout: number, folder = "Daten"): string {
  const marker = JSON.stringify({ format: FORMAT, dataId, profile: "Profil", layout });
  return testFolder({ [`${folder}/Datenstand.json`]: marker });
}

function profile(path: string, dataId: string): string {
  return testFolder({ "kf-portable-data-v1.json": JSON.stringify({ format: FORMAT, dataId, path }) });
}

test("the target's own current data stays, whatever else there is", () => {
  const target = program(FIRST_ID, 2);
  const broken = testFolder({ "kf-portable-data-v1.json": "{}" });
  expect(selectData(target, broken, [])).toEqual({ source: join(target, "Daten"), current: true });
});

test("older data comes from where the old profile points, then from the target, then from old programs", () => {
  const target = program(FIRST_ID, 1);
  const active = join(program(FIRST_ID, 1, "daten"), "daten");
  expect(selectData(target, profile(active, FIRST_ID), [])).toEqual({ source: active, current: false });
  expect(selectData(target, undefined, [])).toEqual({ source: join(target, "Daten"), current: false });

  const empty = testFolder();
  const old = program(SECOND_ID, 2);
  expect(selectData(empty, undefined, [empty, old])).toEqual({ source: join(old, "Daten"), current: false });
  expect(selectData(empty, undefined, [empty])).toEqual({ source: undefined, current: false });
});

test("two different collections are never mixed up", () => {
  const active = join(program(SECOND_ID, 1), "Daten");
  expect(() => selectData(program(FIRST_ID, 1), profile(active, SECOND_ID), [])).toThrow(
    "Am Ziel liegen andere Klangfach-Daten.",
  );
  expect(() => legacyPointer(profile(active, FIRST_ID))).toThrow(
    "Die Kennung des bisherigen Datenordners stimmt nicht.",
  );
  for (const path of ["Daten", "/x/Daten-alt"]) {
    expect(() => legacyPointer(profile(path, SECOND_ID))).toThrow("nicht eindeutig bestimmt");
  }
});

test("the old launcher's folders are listed newest first, without unreadable files", () => {
  const newer = { format: "DIZ-VERSIONEN-2", dataOwner: "/a", current: "/b", previous: 7, original: "c" };
  const local = testFolder({
    "Velquor-Software/DIZ-Startauswahl-R3/Versionen.json": JSON.stringify(newer),
    "Velquor-Software/DIZ-Startauswahl/Versionen.json": "{",
  });
  const maker = join(local, "Velquor-Software");
  const known = [join(maker, "Klangfach-1.2.0-R3"), join(maker, "Klangfach-1.1.0")];
  expect(legacyPrograms(local)).toEqual(["/a", "/b", ...known]);
  expect(legacyPrograms(undefined)).toEqual([]);
});
