import { spawn } from "node:child_process";
import { once } from "node:events";
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { dataPaths } from "../../host/data/data-folder";
import { testFolder } from "../../host/files/test-folder";
import { DIRECTORY } from "../../music/private-music/package";
import { makePackage } from "../../music/private-music/testing/make-package";
import { PRIVATE_FILES, SIDECAR, startupScript1501 } from "../private-startup";
import { acquireGuard, UPDATE_GUARD_FILE } from "../update-guard";
import { pending, undoInterruptedUpdate } from "./interrupted-update";
import { status as programStates } from "./program-history3000";
import { begin } from "./program-transaction3000";
import { restoreHistory3000 } from "./restore-state";
import {
  canInstall,
  contentsOf,
  detectSetup,
  runSetup,
  runSetupBeside,
  type TestPackage,
  writePackage,
} from "./testing/program-package";

/** An installed program with something of its user's, and a newer package. */
function prepare() {
  const folder = testFolder();
  const older = writePackage(join(folder, "older"), {
    versionCode: 70,
    files: { "resources/app/web/gone.js": "only once", "LICENSE.txt": "old" },
  });
  const newer = writePackage(join(folder, "newer"), {
    versionCode: 71,
    files: { "resources/app/new/file.js": "new", "LICENSE.txt": "new" },
  });
  const target = join(folder, "Klangfach");
  expect(runSetup(older, target).failure).toBe("");
  writeFileSync(join(dataPaths(target).dataPath, "collection.txt"), "40 years of records");
  return { folder, older, newer, target };
}

function programOf(folder: string): Record<string, string> {
  return contentsOf(folder, ["Daten", "Updatesicherung"]);
}

function dataOf(target: string): Record<string, string> {
  return contentsOf(join(target, "Daten"), [`Einstellungen/${UPDATE_GUARD_FILE}`]);
}

function isWhole(target: string, { base }: TestPackage): boolean {
  const program = programOf(target);
  return Object.entries(programOf(join(base, "Klangfach"))).every(([path, sum]) => program[path] === sum);
}

/** Installers that run side by side, each on its own copy. */
const AT_ONCE = 4;

interface Stop {
  /** The copy of the installation that the installer was stopped in. */
  readonly tried: string;
  readonly failure: string;
  readonly step: number;
}

/** Installs a package over copies of an installation and stops it before each move of a file, until none is left. */
async function* stopEverywhere(
  target: string,
  newer: TestPackage,
  code = "",
  lookAtEnd?: (tried: string) => void,
): AsyncGenerator<Stop> {
  const tryStep = async (step: number) => {
    const tried = join(dirname(target), `try-${step}`, "Klangfach");
    cpSync(target, tried, { recursive: true });
    const { failure, status } = await runSetupBeside(newer, tried, {
      nodeWords: ["--require", join(import.meta.dirname, "testing/stop-at.cjs")],
      env: { STOP_AT: String(step), STOP_BELOW: tried, STOP_WITH: code },
    });
    return { tried, failure, step, isStopped: status !== 0 };
  };
  for (let first = 1, isOver = false; !isOver; first += AT_ONCE) {
    const steps = Array.from({ length: AT_ONCE }, (_, index) => tryStep(first + index));
    for (const { isStopped, tried, ...stop } of await Promise.all(steps)) {
      if (isStopped) yield { tried, ...stop };
      else {
        isOver = true;
        expect(isWhole(tried, newer)).toBe(true);
        lookAtEnd?.(tried);
      }
      rmSync(dirname(tried), { recursive: true });
    }
  }
}

test.runIf(canInstall)(
  "wherever the power fails during an update, the next start finds one whole program and all data",
  async () => {
    const { older, newer, target } = prepare();
    const [program, data] = [programOf(target), dataOf(target)];
    const outcomes = new Set<string>();
    let interrupted = "";

    async function startAgain({ tried, step }: Stop): Promise<void> {
      if (pending(tried)) {
        await undoInterruptedUpdate(tried);
        expect(programOf(tried), `step ${step}`).toEqual(program);
      }
      const isOld = isWhole(tried, older);
      expect(isOld || isWhole(tried, newer), `step ${step}`).toBe(true);
      expect(dataOf(tried), `step ${step}`).toEqual(data);
      expect((await programStates(tried)).current.versionCode).toBe(isOld ? 70 : 71);
      outcomes.add(isOld ? "old" : "new");
    }

    for await (const stop of stopEverywhere(target, newer)) {
      if (pending(stop.tried) && !isWhole(stop.tried, older) && !interrupted) {
        interrupted = join(dirname(target), "interrupted", "Klangfach");
        cpSync(stop.tried, interrupted, { recursive: true });
      }
      await startAgain(stop);
    }
    expect(outcomes).toEqual(new Set(["old", "new"]));

    // The power fails once more, while the first interruption is undone and the update repeated.
    for await (const stop of stopEverywhere(interrupted, newer)) await startAgain(stop);
  },
  // Some 70 installations, each of which takes seconds under Wine.
  1_200_000,
);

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
  "a folder that refuses the way back as well costs no data, and is mended as soon as it lets go",
  async () => {
    const { newer, target } = prepare();
    const [program, data] = [programOf(target), dataOf(target)];
    const refuse = (env: NodeJS.ProcessEnv) =>
      runSetup(newer, target, {
        nodeWords: ["--require", join(import.meta.dirname, "testing/stop-at.cjs")],
        env: { STOP_BELOW: target, STOP_WITH: "EPERM", DIZ_INSTALL_LANGUAGE3000: "1033", ...env },
      });

    // Some files are new by then, and none can be moved any more.
    expect(refuse({ STOP_AT: "5", STOP_LASTS: "1" }).result).toMatch(
      /\r\nerror=Die Wiederherstellung ist unvollständig\. .*\r\ntext=The update could not be undone .*restart the computer/s,
    );
    expect(dataOf(target)).toEqual(data);
    expect(programOf(target)).not.toEqual(program);

    // Another program holds a single one of them: only that one stays behind.
    const held = join(target, "resources/app/main.js");
    expect(refuse({ STOP_HELD: held }).result).toMatch(/\r\ntext=Another program is using .*main\.js/s);
    const leftOut = ({ "resources/app/main.js": _, ...others }: Record<string, string>) => others;
    expect(leftOut(programOf(target))).toEqual(leftOut(program));

    await undoInterruptedUpdate(target);
    expect([programOf(target), dataOf(target)]).toEqual([program, data]);
    expect(runSetup(newer, target).failure).toBe("");
    expect(dataOf(target)).toEqual(data);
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
  expect(runSetup(newer, target).failure).toBe("");
});

windowsTest("the new program puts the old one back while it runs itself", async () => {
  const { folder, target } = prepare();
  const program = programOf(target);
  const stage = join(folder, "stage");
  mkdirSync(stage);
  cpSync(process.execPath, join(stage, "Klangfach.exe"));
  await begin(target, stage, ["Klangfach.exe"]);
  const running = await runAs(join(target, "Klangfach.exe"));
  await undoInterruptedUpdate(target);
  expect([programOf(target), pending(target), running.exitCode]).toEqual([program, false, null]);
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
