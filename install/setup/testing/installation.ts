/** An installed program to try packages on, and installers that break off. */
import { cpSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect } from "vitest";
import { dataPaths } from "../../../host/data/data-folder";
import { testFolder } from "../../../host/files/testing/test-folder";
import { UPDATE_GUARD_FILE } from "../../update-guard";
import { contentsOf, runSetup, runSetupBeside, type TestPackage, writePackage } from "./program-package";

/** An installed program with something of its user's, and a newer package. */
export function prepare() {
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

export function programOf(folder: string): Record<string, string> {
  return contentsOf(folder, ["Daten", "Updatesicherung"]);
}

export function dataOf(target: string): Record<string, string> {
  return contentsOf(join(target, "Daten"), [`Einstellungen/${UPDATE_GUARD_FILE}`]);
}

export function isWhole(target: string, { base }: TestPackage): boolean {
  const program = programOf(target);
  return Object.entries(programOf(join(base, "Klangfach"))).every(([path, sum]) => program[path] === sum);
}

/** Installers that run side by side, each on its own copy. */
const AT_ONCE = 4;

export interface Stop {
  /** The copy of the installation that the installer was stopped in. */
  readonly tried: string;
  readonly failure: string;
  readonly step: number;
}

/** Installs a package over copies of an installation and stops it before each move of a file, until none is left. */
export async function* stopEverywhere(
  target: string,
  newer: TestPackage,
  code = "",
  lookAtEnd?: (tried: string) => void,
): AsyncGenerator<Stop> {
  const tryStep = async (step: number) => {
    const tried = join(dirname(target), `try-${step}`, "Klangfach");
    cpSync(target, tried, { recursive: true });
    const { failure, status } = await runSetupBeside(newer, tried, {
      nodeWords: ["--require", join(import.meta.dirname, "stop-at.cjs")],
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
