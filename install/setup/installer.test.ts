import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { dataPaths } from "../../host/data/data-folder";
import { testFolder } from "../../host/files/testing/test-folder";
import { DIRECTORY } from "../../music/private-music/package";
import { makePackage } from "../../music/private-music/testing/make-package";
import { PRIVATE_FILES, SIDECAR, startupScript1501 } from "../private-startup";
import { acquireGuard } from "../update-guard";
import { status as programStates } from "./program-history3000";
import { restoreHistory3000 } from "./restore-state";
import { isWhole, prepare, programOf } from "./testing/installation";
import { canInstall, contentsOf, detectSetup, runSetup, writePackage } from "./testing/program-package";

test.runIf(canInstall)(
  "the installer refuses what it must not touch, and says why in the set-up program's file",
  () => {
    const { folder, older, newer, target } = prepare();
    const refuse = (to: string, message: string, from = newer) => {
      const before = existsSync(to) ? contentsOf(to) : undefined;
      const { failure, result } = runSetup(from, to);
      expect(failure).toBe(`DIZ: ${message}`);
      expect(result).toBe(`[Result]\r\nok=0\r\nerror=${message}\r\n`);
      if (before) expect(contentsOf(to)).toEqual(before);
    };

    const foreign = join(folder, "Other program");
    mkdirSync(foreign);
    writeFileSync(join(foreign, "other.exe"), "MZ");
    refuse(foreign, "Hier wurde kein vorhandenes Klangfach gefunden.");

    const { result } = runSetup(newer, foreign, { env: { DIZ_INSTALL_LANGUAGE3000: "1036" } });
    expect(result).toContain(
      "\r\nerror=Hier wurde kein vorhandenes Klangfach gefunden.\r\ntext=Klangfach ne peut",
    );

    const guard = acquireGuard(dataPaths(target).userDataPath);
    refuse(target, "Ein anderes Klangfach-Update läuft bereits.");
    guard.release();

    writeFileSync(join(newer.base, "Klangfach/extra.dll"), "");
    refuse(target, `Ungeprüfte Zusatzdatei im Programmordner: ${join(newer.base, "Klangfach", "extra.dll")}`);
    rmSync(join(newer.base, "Klangfach/extra.dll"));

    expect(runSetup(newer, target).result).toBe(`[Result]\r\nok=1\r\nversion=3.0.71\r\ntarget=${target}\r\n`);
    // The older one is a saved state, so its package may come again; one that was never here may not.
    expect(runSetup(older, target).failure).toBe("");
    expect(runSetup(newer, target).failure).toBe("");
    const unknown = writePackage(join(folder, "unknown"), { versionCode: 69 });
    refuse(target, "Dieser ältere Programmstand ist nicht als geprüfter Stand gespeichert.", unknown);

    // A repair brings back what is missing or changed.
    const program = programOf(target);
    for (const file of ["Klangfach.exe", "resources/app/main.js", "resources/app/preload.cjs"]) {
      rmSync(join(target, file));
    }
    writeFileSync(join(target, "icudtl.dat"), "broken");
    expect(runSetup(newer, target).failure).toBe("");
    expect(programOf(target)).toEqual(program);
    expect(readdirSync(folder).filter((name) => name.startsWith("."))).toEqual([]);
    expect(readFileSync(join(target, "Daten/collection.txt"), "utf8")).toBe("40 years of records");
  },
);

test.runIf(canInstall)("saved states that a virus scanner took apart are in nobody's way", async () => {
  const { folder, newer, target } = prepare();
  const history = join(target, "Updatesicherung");
  const copyOf = (versionCode: number) => {
    const { entries } = JSON.parse(readFileSync(join(history, "DIZ-PROGRAM-HISTORY-3000.json"), "utf8"));
    const folders = entries.map(({ directory }: { directory: string }) => join(history, directory));
    const metadata = (state: string) => join(state, "Klangfach/resources/app/build-edition.json");
    return folders.find(
      (state: string) => JSON.parse(readFileSync(metadata(state), "utf8")).versionCode === versionCode,
    );
  };
  const versions = async () => (await programStates(target)).states.map(({ version }) => version);
  expect(runSetup(newer, target).failure).toBe("");

  const lost = copyOf(70);
  rmSync(join(lost, "Klangfach/Klangfach.exe"));
  expect(await versions()).toEqual(["3.0.71"]);
  expect(runSetup(newer, target).failure).toBe("");
  rmSync(join(copyOf(71), "Klangfach/Klangfach.exe"));
  expect(await versions()).toEqual(["3.0.71"]);
  const update = (versionCode: number) => {
    const release = writePackage(join(folder, String(versionCode)), { versionCode });
    expect(runSetup(release, target).failure).toBe("");
    expect(isWhole(target, release)).toBe(true);
    return release;
  };
  update(72);
  expect(await versions()).toEqual(["3.0.71", "3.0.72"]);

  // The installed program goes together with its copy.
  for (const program of [target, join(copyOf(72), "Klangfach")]) rmSync(join(program, "Klangfach.exe"));
  const { base } = update(73);
  expect(await versions()).toEqual(["3.0.71", "3.0.73"]);
  expect(existsSync(lost)).toBe(true);

  const { states } = await programStates(target);
  await restoreHistory3000(target, base, states[0]?.id ?? "", states[0]?.manifestSHA256 ?? "");
  expect((await programStates(target)).current.versionCode).toBe(71);
});

test.runIf(canInstall)("an owner's build stays theirs through updates and the way back", async () => {
  const { folder, older, newer } = prepare();
  const target = join(folder, "Own");
  const read = (path: string) => readFileSync(join(target, path), "utf8");
  const edition = () => [
    JSON.parse(read("resources/app/build-edition.json")).edition,
    /BUILD_EDITION = "(.*)"/.exec(read("resources/app/main.js"))?.[1],
  ];
  expect(runSetup(older, target, { mode: "--install-private" }).failure).toBe("");
  expect(edition()).toEqual(["private", "private"]);

  const startup = { id: "shelf-1", url: "data/prepared.json", albumCount: 2 };
  writeFileSync(join(target, SIDECAR), JSON.stringify(startup));
  for (const path of PRIVATE_FILES) {
    mkdirSync(dirname(join(target, path)), { recursive: true });
    writeFileSync(join(target, path), "prepared");
  }
  const isOwn = () => {
    expect(edition()).toEqual(["private", "private"]);
    expect(read("resources/app/web/startup-config1501.js")).toBe(startupScript1501(startup));
    expect(PRIVATE_FILES.map(read)).toEqual(PRIVATE_FILES.map(() => "prepared"));
  };
  expect(runSetup(newer, target).failure).toBe("");
  isOwn();
  const { states } = await programStates(target);
  await restoreHistory3000(target, newer.base, states[0]?.id ?? "", states[0]?.manifestSHA256 ?? "");
  expect((await programStates(target)).current.versionCode).toBe(70);
  isOwn();

  const saved = Object.keys(contentsOf(join(target, "Updatesicherung")));
  expect(saved.filter((path) => /private-/.test(path))).toEqual([]);
});

test.runIf(canInstall)("what a version without a data folder left in the user's profile comes along", () => {
  const folder = testFolder({
    "home/Roaming/Klangfach/IndexedDB/collection": "40 years of records",
    "home/Roaming/Klangfach/music-library-1500.json": '{"playlists":["Regen"],"records":[]}',
  });
  const profile = join(folder, "home/Roaming/Klangfach");
  const before = contentsOf(profile);
  const release = writePackage(join(folder, "release"), { versionCode: 70 });
  const target = join(folder, "Programme", "Klangfach");
  expect(detectSetup(release, "", "").result).toBe("[Result]\r\ntarget=\r\n");

  expect(runSetup(release, target).failure).toBe("");
  expect(readFileSync(join(target, "Daten/Profil/IndexedDB/collection"), "utf8")).toBe("40 years of records");
  expect(contentsOf(profile)).toEqual(before);
  expect(readdirSync(`${target}-Datensicherungen`)).toHaveLength(1);
  expect(detectSetup(release, "", target).result).toBe(`[Result]\r\ntarget=${target}\r\n`);

  // Whoever has a newer one doesn't get an older one beside it.
  const old = writePackage(join(folder, "old"), { versionCode: 69 });
  const beside = join(folder, "Programme", "Beside");
  const { failure } = runSetup(old, beside, { candidates: [target] });
  expect(failure).toContain("Dieser ältere Programmstand ist nicht in den zwei geprüften");
  expect(existsSync(beside)).toBe(false);
});

test.runIf(canInstall)("an owner's prepared music comes along, into a private installation only", () => {
  const folder = testFolder();
  const program = writePackage(join(folder, "package"), { versionCode: 70 });
  const { hash: privateMusic } = makePackage({}, program.base);
  const target = join(folder, "Klangfach");
  const mode = "--install-private" as const;
  const cases = [
    [{ privateMusic }, "Der private Musikindex gehört zur privaten Installation."],
    [{ mode, privateMusic: "0".repeat(64) }, "Die Prüfsumme des privaten Musikindex stimmt nicht."],
  ] as const;
  for (const [options, message] of cases) {
    expect(runSetup(program, target, options).failure).toBe(`DIZ: ${message}`);
    expect(existsSync(target)).toBe(false);
  }
  expect(runSetup(program, target, { mode, privateMusic }).failure).toBe("");
  const installed = join(dataPaths(target).dataPath, DIRECTORY);
  expect(contentsOf(installed)).toEqual(contentsOf(join(program.base, DIRECTORY)));
});
