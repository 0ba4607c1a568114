import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  closeSync,
  cpSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { dataPaths } from "../../host/data/data-folder";
import { testFolder } from "../../host/files/testing/test-folder";
import { DIRECTORY } from "../../music/private-music/package";
import { makePackage } from "../../music/private-music/testing/make-package";
import { PRIVATE_FILES, SIDECAR, startupScript1501 } from "../private-startup";
import { acquireGuard } from "../update-guard";
import { undoInterruptedUpdate } from "./interrupted-update";
import { status as programStates } from "./program-history3000";
import { begin, pending } from "./program-transaction3000";
import { leaveToStandIn } from "./recover";
import { restoreHistory3000 } from "./restore-state";
import { dataOf, isWhole, prepare, programOf, stopEverywhere } from "./testing/installation";
import { canInstall, contentsOf, detectSetup, runSetup, writePackage } from "./testing/program-package";

test.runIf(canInstall)(
  "data of an earlier layout are taken over, kept beside them, and never lost when the power fails",
  async () => {
    const { newer, target } = prepare();
    const { dataPath, userDataPath } = dataPaths(target);
    const marker = join(dataPath, "Datenstand.json");
    const { layout: _, ...earlier } = JSON.parse(readFileSync(marker, "utf8"));
    writeFileSync(marker, JSON.stringify(earlier));
    writeFileSync(join(dataPath, "music-history-1601.json"), "[]");
    rmSync(userDataPath, { recursive: true });
    const [program, data] = [programOf(target), dataOf(target)];
    const hasNewData = (tried: string) =>
      JSON.parse(readFileSync(join(tried, "Daten/Datenstand.json"), "utf8")).layout === 2;

    const outcomes = new Set<boolean>();
    const lookAt = (tried: string) => {
      outcomes.add(hasNewData(tried));
      if (!hasNewData(tried)) return expect(dataOf(tried)).toEqual(data);
      expect(dataOf(tried)["collection.txt"]).toBe(data["collection.txt"]);
      const backups = `${tried}-Datensicherungen`;
      const kept = readdirSync(backups).filter((name) => existsSync(join(backups, name, "Daten-vorher")));
      expect(kept.map((name) => contentsOf(join(backups, name, "Daten-vorher")))).toEqual([data]);
    };
    for await (const { tried, step } of stopEverywhere(target, newer, "", lookAt)) {
      if (pending(tried)) {
        await undoInterruptedUpdate(tried);
        expect(programOf(tried), `step ${step}`).toEqual(program);
      }
      lookAt(tried);
    }
    expect(outcomes).toEqual(new Set([true, false]));
  },
  1_200_000,
);

test.runIf(canInstall)(
  "a disk that is full in the middle of an update leaves the program as it was",
  async () => {
    const { newer, target } = prepare();
    const [program, data] = [programOf(target), dataOf(target)];
    for await (const { tried, failure, step } of stopEverywhere(target, newer, "ENOSPC")) {
      expect(failure).toContain("ENOSPC");
      // A mark that can't be taken away afterwards is looked after at the next start.
      if (!pending(tried)) expect(programOf(tried), `step ${step}`).toEqual(program);
      expect(dataOf(tried)).toEqual(data);
    }
  },
);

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

/** A process of a program file that does nothing but run. */
async function runAs(program: string) {
  cpSync(process.execPath, program);
  const running = spawn(program, ["-e", "setInterval(() => {}, 1000)"], { stdio: "ignore" });
  onTestFinished(() => void running.kill());
  await once(running, "spawn");
  return running;
}

const windowsTest = test.runIf(canInstall && process.platform === "win32");

windowsTest("a running program is never replaced", async () => {
  const { folder, newer, target } = prepare();
  const running = await runAs(join(target, "Klangfach.exe"));
  expect(runSetup(newer, target).failure).toBe(
    "DIZ: Bitte alle laufenden Klangfach-Fenster schließen und das Setup erneut starten.",
  );
  running.kill();
  await once(running, "exit");

  // One of the same name in another folder is none of this installation's.
  await runAs(join(folder, "Klangfach.exe"));
  // And another program has the number of an installer that ended long ago.
  const { pid } = await runAs(join(folder, "Other.exe"));
  const guard = { format: "DIZ-UPDATE-GUARD-1", pid, token: "old" };
  writeFileSync(join(target, "Daten/Einstellungen/kf-update-in-progress.json"), JSON.stringify(guard));
  expect(runSetup(newer, target).failure).toBe("");

  // Who only looks in while the program is changed by itself doesn't end that.
  const held = acquireGuard(dataPaths(target).userDataPath);
  const early = await runAs(join(target, "Klangfach.exe"));
  setTimeout(() => early.kill(), 3000);
  const [{ id, manifestSHA256 } = { id: "", manifestSHA256: "" }] = (await programStates(target)).states;
  await restoreHistory3000(target, newer.base, id, manifestSHA256, held);
  held.release();
  expect((await programStates(target)).current.versionCode).toBe(70);
});

windowsTest("the new program puts the old one back while it runs itself", async () => {
  const { folder, target } = prepare();
  const program = programOf(target);
  const stage = join(folder, "stage");
  const language = "locales/en-US.pak";
  mkdirSync(join(stage, "locales"), { recursive: true });
  cpSync(process.execPath, join(stage, "Klangfach.exe"));
  writeFileSync(join(stage, language), "new");
  await begin(target, stage, ["Klangfach.exe", language]);
  const running = await runAs(join(target, "Klangfach.exe"));
  cpSync(join(stage, language), join(target, language));
  const open = openSync(join(target, language), "r");
  onTestFinished(() => closeSync(open));
  await undoInterruptedUpdate(target);
  expect([programOf(target), pending(target), running.exitCode]).toEqual([program, false, null]);
});

windowsTest("whoever opens the program while its shell is half exchanged gets the old one back", async () => {
  const { folder, newer, target } = prepare();
  const program = join(target, "Klangfach.exe");
  cpSync(process.execPath, program);
  const before = programOf(target);
  const opened = join(folder, "opened.txt");
  const note = join(folder, "note.cjs");
  writeFileSync(note, `require("node:fs").writeFileSync(${JSON.stringify(opened)}, process.execPath)`);
  const words = `${process.env.NODE_OPTIONS ?? ""} --require ${note.replaceAll("\\", "/")}`;

  const openFrom = async (held: string, open: () => unknown) => {
    runSetup(newer, target, {
      nodeWords: ["--require", join(import.meta.dirname, "testing/stop-at.cjs")],
      env: { STOP_BELOW: target, STOP_HELD: join(target, held) },
    });
    expect(programOf(target)["Klangfach.exe"]).not.toBe(before["Klangfach.exe"]);
    vi.stubEnv("NODE_OPTIONS", words);
    await open();
    vi.unstubAllEnvs();
    await expect.poll(() => existsSync(opened) && readFileSync(opened, "utf8")).toBe(program);
    // An earlier version undoes the rest only while no copy is missing.
    const history = join(target, "Updatesicherung");
    const transaction = readdirSync(history).find((name) => name.startsWith("DIZ-Transaktion-")) ?? "";
    expect(readdirSync(join(history, transaction, "before"))).toEqual(
      expect.arrayContaining(["Klangfach.exe", "LICENSE.txt"]),
    );
    await undoInterruptedUpdate(target);
    expect(programOf(target)).toEqual(before);
    rmSync(opened);
  };
  await openFrom("LICENSE.txt", () => spawn(program, [], { stdio: "ignore" }));
  // By then the new one is there, which can't replace its own files.
  await openFrom("Updatesicherung/DIZ-PROGRAM-HISTORY-3000.json", async () => {
    expect(await leaveToStandIn(target)).toBe(true);
  });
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

test.runIf(canInstall)(
  "a first installation that breaks off leaves nothing in the way of the next one",
  () => {
    const folder = testFolder();
    const release = writePackage(join(folder, "release"), { versionCode: 70 });
    const parent = join(folder, "Programme");
    for (let step = 1; ; step++) {
      const target = join(parent, `Klangfach ${step}`);
      const { status } = runSetup(release, target, {
        nodeWords: ["--require", join(import.meta.dirname, "testing/stop-at.cjs")],
        env: { STOP_AT: String(step), STOP_BELOW: parent, STOP_WITH: "" },
      });
      expect(existsSync(target) ? isWhole(target, release) : "nothing there").toBeTruthy();
      expect(runSetup(release, target).failure).toBe("");
      expect(isWhole(target, release)).toBe(true);
      expect(readdirSync(parent).filter((name) => name.startsWith("."))).toEqual([]);
      if (status === 0) break;
    }
  },
);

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
