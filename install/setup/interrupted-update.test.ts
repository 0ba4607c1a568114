import { cpSync, readdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { undoInterruptedUpdate } from "./interrupted-update";
import { status as programStates } from "./program-history3000";
import { pending } from "./program-transaction3000";
import { copyInstallation, cutEverywhere, dataOf, isWhole, prepare, programOf } from "./testing/installation";
import { canInstall, runSetup } from "./testing/program-package";

/** Starts the program again after each interruption, and gives whether it is the old or the new one by then. */
function expectWhole({ older, newer, target }: ReturnType<typeof prepare>) {
  const [program, data] = [programOf(target), dataOf(target)];
  return async (tried: string, step: number): Promise<"old" | "new"> => {
    if (pending(tried)) {
      await undoInterruptedUpdate(tried);
      expect(programOf(tried), `step ${step}`).toEqual(program);
    }
    const isOld = isWhole(tried, older);
    expect(isOld || isWhole(tried, newer), `step ${step}`).toBe(true);
    expect(dataOf(tried), `step ${step}`).toEqual(data);
    expect((await programStates(tried)).current.versionCode).toBe(isOld ? 70 : 71);
    return isOld ? "old" : "new";
  };
}

test.runIf(canInstall)(
  "wherever the power fails during an update, the next start finds one whole program and all data",
  async () => {
    const installation = prepare();
    const startAgain = expectWhole(installation);
    const outcomes = new Set<string>();
    const tried = copyInstallation(installation.target, "tried");
    for await (const step of cutEverywhere(installation.newer, tried)) {
      outcomes.add(await startAgain(tried, step));
    }
    expect(outcomes).toEqual(new Set(["old", "new"]));
  },
);

test.runIf(canInstall)(
  "wherever the power fails once more, while an interruption is undone and the update repeated, nothing is lost",
  async () => {
    const installation = prepare();
    const { newer, older, target } = installation;
    const startAgain = expectWhole(installation);
    const tried = copyInstallation(target, "tried");
    for await (const _ of cutEverywhere(newer, tried)) if (pending(tried) && !isWhole(tried, older)) break;
    const interrupted = copyInstallation(tried, "interrupted");
    for await (const step of cutEverywhere(newer, interrupted)) await startAgain(interrupted, step);
  },
);

test.runIf(canInstall)(
  "whatever else is damaged after a power cut, the set-up program makes a whole program of it",
  () => {
    const { newer, target } = prepare();
    const data = dataOf(target);
    const damages = [
      ["Updatesicherung/DIZ-PENDING-PROGRAM-3000.json"],
      ["Updatesicherung/DIZ-PROGRAM-HISTORY-3000.json", "resources/app/main.js"],
      ["resources/app/build-edition.json", "*/Klangfach/icudtl.dat"],
    ];
    for (const [number, paths] of damages.entries()) {
      const tried = join(dirname(target), `damaged-${number}`, "Klangfach");
      cpSync(target, tried, { recursive: true });
      runSetup(newer, tried, {
        nodeWords: ["--require", join(import.meta.dirname, "testing/stop-at.cjs")],
        env: { STOP_BELOW: tried, STOP_HELD: join(tried, "LICENSE.txt") },
      });
      expect(pending(tried)).toBe(true);
      for (const path of paths) {
        const history = join(tried, "Updatesicherung");
        const states = readdirSync(history).filter((name) => name.startsWith("DIZ-Stand-"));
        const files = path.startsWith("*")
          ? states.map((state) => join(history, state, path.slice(2)))
          : [join(tried, path)];
        for (const file of files) writeFileSync(file, "damaged");
      }
      expect(runSetup(newer, tried).failure, String(paths)).toBe("");
      expect([isWhole(tried, newer), dataOf(tried)]).toEqual([true, data]);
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

    // With half of the desktop shell its program would not open: what stands in for it stays.
    refuse({ STOP_HELD: join(target, "Updatesicherung/DIZ-PROGRAM-HISTORY-3000.json"), STOP_WITH: "" });
    expect(refuse({ STOP_HELD: join(target, "LICENSE.txt") }).result).toContain("LICENSE.txt");
    const { "Klangfach.exe": opened, "resources/app/windows-tools/DIZ-Resume.exe": standIn } =
      programOf(target);
    expect(opened).toBe(standIn);
    await undoInterruptedUpdate(target);
    expect([programOf(target), dataOf(target)]).toEqual([program, data]);
    expect(runSetup(newer, target).failure).toBe("");
    expect(dataOf(target)).toEqual(data);
  },
);
