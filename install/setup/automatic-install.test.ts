import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { dataPaths } from "../../host/data/data-folder";
import { testFolder } from "../../host/files/testing/test-folder";
import { runHistoryWorker3000 } from "./history-tasks";
import {
  type InstallOrder,
  type LaunchPlan,
  launchPlan1501,
  ORDER_FORMAT,
  verifyLaunchPlan1501,
} from "./launch-plan";
import { spawnInstaller1501 } from "./start-program";
import { runSetup, writePackage } from "./testing/program-package";

/** Notes beside the program that it was opened, in place of opening a window. */
const PROGRAM = `
import { appendFileSync } from "node:fs";
import { join } from "node:path";
appendFileSync(join(import.meta.dirname, "../../../opened.txt"), process.env.ELECTRON_RUN_AS_NODE ?? "as a program\\n");
`;

function prepare() {
  const folder = testFolder();
  const files = { "resources/app/main-chromium.js": PROGRAM };
  const older = writePackage(join(folder, "older"), { versionCode: 70, electron: "45.8.3", files });
  const newer = writePackage(join(folder, "stage/verified-package"), {
    versionCode: 71,
    electron: "46.0.0",
    files,
  });
  const target = join(folder, "Klangfach");
  expect(runSetup(older, target).failure).toBe("");
  const { dataPath, userDataPath } = dataPaths(target);
  writeFileSync(join(dataPath, "collection.txt"), "40 years of records");
  const versionCode = () =>
    JSON.parse(readFileSync(join(target, "resources/app/build-edition.json"), "utf8")).versionCode;
  const opened = () =>
    existsSync(join(folder, "opened.txt")) ? readFileSync(join(folder, "opened.txt"), "utf8") : "";
  return { folder, newer, target, userDataPath, versionCode, opened };
}

/** A process in the place of the running program. */
async function startProgram() {
  const program = spawn(process.execPath, ["-e", "setInterval(() => {}, 1000)"], { stdio: "ignore" });
  onTestFinished(() => void program.kill("SIGKILL"));
  await once(program, "spawn");
  const end = async () => {
    program.kill("SIGKILL");
    await once(program, "exit");
  };
  return { pid: program.pid ?? 0, end };
}

const stateOf = (plan: LaunchPlan) => () =>
  existsSync(plan.status) ? JSON.parse(readFileSync(plan.status, "utf8")) : undefined;

// There the program would have to be a real one to open it again.
test.runIf(process.platform !== "win32")(
  "an update and the way back wait for the program to end, keep its data and open it again",
  async () => {
    const { folder, newer, target, userDataPath, versionCode, opened } = prepare();
    const order = (pid: number): InstallOrder => ({
      format: ORDER_FORMAT,
      pid,
      target,
      base: newer.base,
      stage: join(folder, "stage"),
      userData: userDataPath,
      guardToken: randomUUID(),
      manifestSHA256: newer.digest,
    });

    let program = await startProgram();
    const cancelled = await launchPlan1501(order(program.pid));
    await spawnInstaller1501(cancelled);
    await expect
      .poll(stateOf(cancelled))
      .toMatchObject({ state: "ready", token: cancelled.order.guardToken });
    writeFileSync(cancelled.cancel, "cancel\n");
    await expect.poll(stateOf(cancelled)).toMatchObject({ state: "cancelled" });
    await expect.poll(() => readdirSync(userDataPath)).not.toContain("kf-update-in-progress.json");
    expect(versionCode()).toBe(70);

    const update = await launchPlan1501(order(program.pid));
    await verifyLaunchPlan1501(update);
    await spawnInstaller1501(update);
    await expect.poll(stateOf(update)).toMatchObject({ state: "ready" });
    expect(versionCode()).toBe(70);
    await program.end();
    await expect.poll(stateOf(update)).toMatchObject({ state: "complete", version: "3.0.71" });
    expect(versionCode()).toBe(71);
    await expect.poll(opened).toBe("as a program\n");

    const { available, states } = await runHistoryWorker3000({ op: "status", target });
    expect(available).toBe(true);
    expect(states.map(({ version, steps }) => [version, steps])).toEqual([
      ["3.0.70", -1],
      ["3.0.71", 0],
    ]);
    const [{ id = "", manifestSHA256 = "" } = {}] = states;
    program = await startProgram();
    const stageParent = join(folder, "temporary");
    mkdirSync(stageParent);
    const { plan, version } = await runHistoryWorker3000({
      op: "prepare",
      target,
      id,
      manifestSHA256,
      stageParent,
      userData: userDataPath,
      pid: program.pid,
    });
    expect(version).toBe("3.0.70");
    await runHistoryWorker3000({ op: "verify_launch", plan });
    await spawnInstaller1501(plan);
    await expect.poll(stateOf(plan)).toMatchObject({ state: "ready" });
    await program.end();
    await expect.poll(stateOf(plan)).toMatchObject({ state: "complete", version: "3.0.70" });
    expect(versionCode()).toBe(70);
    await expect.poll(opened).toBe("as a program\nas a program\n");
    expect(readFileSync(join(target, "Daten/collection.txt"), "utf8")).toBe("40 years of records");

    // The older state has an older browser engine, which may not understand what the newer one stored.
    const [backup = ""] = readdirSync(`${target}-Datensicherungen`);
    const kept = join(`${target}-Datensicherungen`, backup, "Daten/collection.txt");
    expect(readFileSync(kept, "utf8")).toBe("40 years of records");
  },
);

test.runIf(process.platform !== "win32")(
  "an order that was changed, and a saved state that was, are refused before the program ends",
  async () => {
    const { folder, newer, target, userDataPath } = prepare();
    expect(runSetup(newer, target).failure).toBe("");
    const { states } = await runHistoryWorker3000({ op: "status", target });
    const [{ id = "", manifestSHA256 = "" } = {}] = states;
    const program = await startProgram();
    const task = {
      op: "prepare",
      target,
      id,
      manifestSHA256,
      stageParent: folder,
      userData: userDataPath,
    } as const;
    const { plan } = await runHistoryWorker3000({ ...task, pid: program.pid });

    const history = join(target, "Updatesicherung");
    const index = JSON.parse(readFileSync(join(history, "DIZ-PROGRAM-HISTORY-3000.json"), "utf8"));
    const { directory } = index.entries.find((entry: { id: string }) => entry.id === id);
    writeFileSync(join(history, directory, "Klangfach/icudtl.dat"), "forged");
    const forged = "Programmstandsicherung unvollständig oder verändert: icudtl.dat";
    await expect(runHistoryWorker3000({ ...task, pid: program.pid })).rejects.toThrow(forged);
    await spawnInstaller1501(plan);
    await expect.poll(stateOf(plan)).toMatchObject({ state: "failed", error: forged });

    writeFileSync(plan.config.file, "{}");
    await expect(runHistoryWorker3000({ op: "verify_launch", plan })).rejects.toThrow(
      "Geprüfte Updatesteuerung wurde verändert",
    );
  },
);
