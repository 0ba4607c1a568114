import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../files/testing/test-folder";
import { dataPaths } from "./data-folder";
import { ENGINE_FILE, keepNewerProfile } from "./newer-profile";

const COLLECTION = "IndexedDB/app_klangfach_0.indexeddb.leveldb/000003.log";

test("only an older browser engine copies the profile, once for each step back", async () => {
  const program = testFolder({
    "Daten/Einstellungen/a": "",
    [`Daten/Profil/${COLLECTION}`]: "records",
    "Daten/Profil/Cache/data_1": "picture",
  });
  const folders = dataPaths(program);
  const start = (engine: string) => keepNewerProfile(folders, engine);

  expect([await start("150.0.7871.46"), await start("156.0.8078.159")]).toEqual([undefined, undefined]);
  const copy = (await start("156.0.8078.20")) ?? "";
  expect(copy).toContain(join(folders.dataPath, "Profil 156.0.8078.159 "));
  expect(readFileSync(join(copy, COLLECTION), "utf8")).toBe("records");
  expect(readdirSync(copy)).toEqual(["IndexedDB"]);
  expect(await start("156.0.8078.20")).toBe(undefined);
  expect(await start("99.1.0.0")).toContain("Profil 156.0.8078.20 ");
});

test("an older engine opens nothing that could not be copied, and a damaged note stops no start", async () => {
  const folders = dataPaths(testFolder({ "Daten/Profil": "no folder", "Daten/Einstellungen/a": "" }));
  const note = join(folders.userDataPath, ENGINE_FILE);
  writeFileSync(note, '{"version":"156.0.0.0"}');
  await expect(keepNewerProfile(folders, "150.0.0.0")).rejects.toThrow("neueren Version");
  await expect(keepNewerProfile(folders, "150.0.0.0")).rejects.toThrow("neueren Version");
  writeFileSync(note, '{"vers');
  expect(await keepNewerProfile(folders, "150.0.0.0")).toBe(undefined);
});
