import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { dataPaths } from "../../host/data/data-folder";
import { testFolder } from "../../host/files/testing/test-folder";
import { undoInterruptedUpdate } from "./interrupted-update";
import { pending } from "./program-transaction3000";
import {
  copyInstallation,
  cutEverywhere,
  dataOf,
  failEverywhere,
  isWhole,
  prepare,
  programOf,
} from "./testing/installation";
import { canInstall, contentsOf, runSetupBeside, writePackage } from "./testing/program-package";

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
    const tried = copyInstallation(target, "tried");
    for await (const step of cutEverywhere(newer, tried)) {
      if (pending(tried)) {
        await undoInterruptedUpdate(tried);
        expect(programOf(tried), `step ${step}`).toEqual(program);
      }
      outcomes.add(hasNewData(tried));
      if (!hasNewData(tried)) {
        expect(dataOf(tried), `step ${step}`).toEqual(data);
        continue;
      }
      expect(dataOf(tried)["collection.txt"]).toBe(data["collection.txt"]);
      const backups = `${tried}-Datensicherungen`;
      const kept = readdirSync(backups).filter((name) => existsSync(join(backups, name, "Daten-vorher")));
      expect(kept.map((name) => contentsOf(join(backups, name, "Daten-vorher")))).toEqual([data]);
    }
    expect(outcomes).toEqual(new Set([true, false]));
  },
);

test.runIf(canInstall)(
  "a disk that is full in the middle of an update leaves the program as it was",
  async () => {
    const { newer, target } = prepare();
    const [program, data] = [programOf(target), dataOf(target)];
    for await (const { tried, failure, step } of failEverywhere(newer, target, "ENOSPC")) {
      expect(failure).toContain("ENOSPC");
      // A mark that can't be taken away afterwards is looked after at the next start.
      if (!pending(tried)) expect(programOf(tried), `step ${step}`).toEqual(program);
      expect(dataOf(tried)).toEqual(data);
    }
  },
);

test.runIf(canInstall)(
  "a first installation that breaks off leaves nothing in the way of the next one",
  async () => {
    const folder = testFolder();
    const release = writePackage(join(folder, "release"), { versionCode: 70 });
    const parent = join(folder, "Programme");
    mkdirSync(parent);
    const target = join(parent, "Klangfach");
    for await (const step of cutEverywhere(release, target)) {
      expect(existsSync(target) ? isWhole(target, release) : "nothing there", `step ${step}`).toBeTruthy();
      expect((await runSetupBeside(release, target)).failure).toBe("");
      expect(isWhole(target, release)).toBe(true);
      expect(readdirSync(parent).filter((name) => name.startsWith("."))).toEqual([]);
    }
  },
);
