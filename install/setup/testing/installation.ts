/** An installed program to try packages on, and installers that break off. */
import { cpSync, readdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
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

const stopAt = ["--require", join(import.meta.dirname, "stop-at.cjs")];

/** A copy of an installation, with room beside it for what belongs to it. */
export function copyInstallation(target: string, name: string): string {
  const copy = join(dirname(target), name, "Klangfach");
  cpSync(target, copy, { recursive: true });
  return copy;
}

/**
 * Installs a package. Then the folder around the target holds, one after the other, what a power cut before each move
 * or removal of a file would have left there, and at last the new program.
 */
export async function* cutEverywhere(from: TestPackage, target: string): AsyncGenerator<number> {
  const folder = dirname(target);
  const kept = `${folder}-kept`;
  const env = { STOP_BELOW: folder, STOP_KEEPS: kept };
  expect((await runSetupBeside(from, target, { nodeWords: stopAt, env })).failure).toBe("");
  expect(isWhole(target, from)).toBe(true);
  const steps = readdirSync(kept).length + 1;
  renameSync(folder, join(kept, String(steps)));
  for (let step = 1; step <= steps; step++) {
    renameSync(join(kept, String(step)), folder);
    yield step;
    if (step < steps) rmSync(folder, { recursive: true });
  }
}

/** Installers that run side by side, each on its own copy. */
const AT_ONCE = 4;

interface Failure {
  /** The copy of the installation that the installer worked on. */
  readonly tried: string;
  readonly failure: string;
  readonly step: number;
}

/** Installs a package over copies of an installation. In each of them another move or removal of a file fails. */
export async function* failEverywhere(
  from: TestPackage,
  target: string,
  code: string,
): AsyncGenerator<Failure> {
  const tryStep = async (step: number) => {
    const tried = copyInstallation(target, `try-${step}`);
    const env = { STOP_AT: String(step), STOP_BELOW: tried, STOP_WITH: code };
    const { failure, status } = await runSetupBeside(from, tried, { nodeWords: stopAt, env });
    return { tried, failure, step, isStopped: status !== 0 };
  };
  for (let first = 1, isOver = false; !isOver; first += AT_ONCE) {
    const steps = Array.from({ length: AT_ONCE }, (_, index) => tryStep(first + index));
    for (const { isStopped, tried, ...stop } of await Promise.all(steps)) {
      if (isStopped) yield { tried, ...stop };
      else {
        isOver = true;
        expect(isWhole(tried, from)).toBe(true);
      }
      rmSync(dirname(tried), { recursive: true });
    }
  }
}
