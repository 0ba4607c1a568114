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
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { dataPaths } from "../../host/data/data-folder";
import { acquireGuard } from "../update-guard";
import { undoInterruptedUpdate } from "./interrupted-update";
import { status as programStates } from "./program-history3000";
import { begin, pending } from "./program-transaction3000";
import { leaveToStandIn } from "./recover";
import { restoreHistory3000 } from "./restore-state";
import { prepare, programOf } from "./testing/installation";
import { canInstall, runSetup } from "./testing/program-package";

/** A process of a program file that does nothing but run. */
async function runAs(program: string) {
  cpSync(process.execPath, program);
  // Under the program's name it would open the program otherwise.
  const env = { ...process.env, ELECTRON_RUN_AS_NODE: "1" };
  const running = spawn(program, ["-e", "setInterval(() => {}, 1000)"], { env, stdio: "ignore" });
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
