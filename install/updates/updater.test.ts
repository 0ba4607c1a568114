import { spawnSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { existsSync, readdirSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { sha256Hex } from "../../host/files/sha256";
import { testFolder } from "../../host/files/testing/test-folder";
import { waitFor } from "../../shared/testing/wait";
import type { LaunchPlan } from "../setup/launch-plan";
import { UPDATE_GUARD_FILE } from "../update-guard";
import { createWorkFolder } from "../work-folder";
import { CATALOG_URL1200, checkedDownloadURL1501, PROGRAM_PATH1501, PROGRAM_URL1501 } from "./addresses";
import { validateMetadata1200 } from "./catalogue";
import { type Download, download } from "./download";
import { packed, release } from "./testing/test-package";
import { createUpdater1020, type UpdaterOptions } from "./updater";

const entry = {
  id: "diz_program1501",
  available: true,
  product: "KF",
  build: "A2027010101",
  platform: "windows",
  edition: "demo",
  path: PROGRAM_PATH1501,
  package_format: "DI-Z-PROGRAM-UPDATE-1501",
  metadata_status: "current",
  version_code: 71,
  bytes: 20_000,
  sha256: "A".repeat(64),
  version: "3.0.1",
};
const catalogue = (changes: object = {}) => ({
  schema: 1,
  files: [null, { id: "other" }, { ...entry, ...changes }],
});

test("only a current catalogue with one sound program entry names a release", () => {
  expect(validateMetadata1200(catalogue())).toMatchObject({ versionCode: 71, sha256: "a".repeat(64) });
  const notFound = "Keine eindeutigen DIZ-Programmupdate-Metadaten gefunden";
  const unclear = "Die veröffentlichte DIZ-Programmversion ist nicht zuverlässig bestimmbar";
  const cases: [unknown, string][] = [
    [{ ...catalogue(), snapshot: true }, "Keine aktuellen Update-Metadaten verfügbar"],
    [{ schema: 1, files: [entry, entry] }, notFound],
    [catalogue({ path: `/${PROGRAM_PATH1501}` }), unclear],
    [catalogue({ bytes: 9999 }), unclear],
    [catalogue({ version: "neu" }), "Ungültige Updateversion"],
  ];
  for (const [answer, message] of cases) expect(() => validateMetadata1200(answer)).toThrow(message);
});

test("a download stays at its address and within its size", async () => {
  for (const address of [
    `${PROGRAM_URL1501}?a`,
    "http://updates.example.invalid/",
    "https://elsewhere.invalid/",
  ]) {
    expect(() => checkedDownloadURL1501(address)).toThrow("Unzulässige Programmupdateadresse");
  }
  const redirect = (to: string) => new Response(null, { status: 302, headers: { Location: to } });
  const answers = vi.fn<typeof fetch>();
  vi.stubGlobal("fetch", answers);
  const get = (max = 10) => download({ url: CATALOG_URL1200, max });

  answers.mockResolvedValueOnce(redirect(CATALOG_URL1200)).mockResolvedValueOnce(new Response("whole"));
  expect((await get()).toString()).toBe("whole");
  answers.mockResolvedValueOnce(redirect(PROGRAM_URL1501));
  await expect(get()).rejects.toThrow("Unzulässige Programmupdateadresse");
  answers.mockImplementation(async () => redirect(CATALOG_URL1200));
  await expect(get()).rejects.toThrow("Ungültige Weiterleitung");
  answers.mockRejectedValueOnce(new Error("connect ECONNREFUSED 192.0.2.1:443"));
  await expect(get()).rejects.toThrow("Updateserver nicht erreichbar");
  answers.mockImplementation(async () => new Response("eleven chars"));
  await expect(get()).rejects.toThrow("Update zu groß");
  answers.mockImplementation(async () => new Response(null, { status: 503 }));
  await expect(get()).rejects.toThrow("Updateserver antwortet mit HTTP 503");
  const broken = new ReadableStream({ pull: (controller) => controller.error(new TypeError("terminated")) });
  answers.mockImplementation(async () => new Response(broken));
  await expect(get()).rejects.toThrow("Unvollständiger Updatedownload");
  answers.mockImplementation(
    (_, options) =>
      new Promise((_, fail) =>
        options?.signal?.addEventListener("abort", () => fail(options.signal?.reason)),
      ),
  );
  await expect(download({ url: CATALOG_URL1200, idleMs: 10 })).rejects.toThrow(
    "Updatesuche dauerte zu lange",
  );
  // One byte now and then is no silence.
  answers.mockImplementation(async (_, options) => {
    const trickle = new ReadableStream({
      start(controller) {
        const sending = setInterval(() => controller.enqueue(new Uint8Array(1)), 10);
        options?.signal?.addEventListener("abort", () => {
          clearInterval(sending);
          controller.error(options.signal?.reason);
        });
      },
    });
    return new Response(trickle);
  });
  await expect(download({ url: CATALOG_URL1200, longestMs: 100 })).rejects.toThrow(
    "Updatesuche dauerte zu lange",
  );
  vi.unstubAllGlobals();
});

test("a program that an update opened takes away what was unpacked for that", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const { folder } = createTestUpdater();
  const { pid } = spawnSync(process.execPath, ["--version"], { stdio: "ignore" });
  const own = createWorkFolder(folder, "diz-verified-update-");
  renameSync(own, own.replace(`-${process.pid}-`, `-${pid}-`));
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  await waitFor(() => expect(readdirSync(folder)).toEqual([]));
});

type Launch = NonNullable<UpdaterOptions["launch"]>;

function createTestUpdater({
  bytes = Buffer.alloc(20_000) as Buffer,
  versionCode = 70,
  changes = {},
  launch = undefined as Launch | undefined,
  now = (): number => 0,
} = {}) {
  const folder = testFolder();
  const sha256 = sha256Hex(bytes);
  const answer = Buffer.from(JSON.stringify(catalogue({ bytes: bytes.length, sha256, ...changes })));
  const quit = vi.fn();
  const download = vi.fn<Download>(async ({ url }) => Buffer.from(url === CATALOG_URL1200 ? answer : bytes));
  const updater = createUpdater1020({
    dataPath: folder,
    userDataPath: folder,
    versionCode,
    quit,
    stageParent: folder,
    download,
    executable: join(folder, "Klangfach.exe"),
    readyTimeoutMs: 1000,
    now,
    ...(launch && { launch }),
  });
  return { folder, quit, download, ask: (op: string, fields = {}) => updater.request({ ...fields, op }) };
}

test("nothing is staged that the catalogue doesn't promise or that is no package", async () => {
  const changed = createTestUpdater({ changes: { sha256: "0".repeat(64) } });
  await expect(changed.ask("install")).rejects.toThrow("Bitte zuerst ein neueres Update suchen");
  expect(await changed.ask("check")).toMatchObject({ available: true, installedVersionCode: 70 });
  await expect(changed.ask("install")).rejects.toThrow("Update wurde geändert; bitte erneut suchen");

  const foreign = createTestUpdater({ bytes: Buffer.from(randomUUID().repeat(500)) });
  await foreign.ask("check");
  await expect(foreign.ask("install")).rejects.toThrow("Keine vollständige einzelne ZIP-Datei");

  const other = createTestUpdater({ bytes: packed(), changes: { version_code: 72 } });
  await other.ask("check");
  await expect(other.ask("install")).rejects.toThrow("Versionsprüfung fehlgeschlagen");

  const older = createTestUpdater({ versionCode: 72 });
  expect(await older.ask("check")).toMatchObject({ available: false, status: "server_older" });
  await expect(older.ask("install")).rejects.toThrow("Bitte zuerst ein neueres Update suchen");
  for (const { folder, quit } of [changed, foreign, other, older]) {
    expect(readdirSync(folder)).toEqual([]);
    expect(quit).not.toHaveBeenCalled();
  }
});

test("the preference answers while something else runs, and only one other task does", async () => {
  const { ask, folder } = createTestUpdater();
  const first = ask("check");
  await expect(ask("check")).rejects.toThrow("Updatesuche läuft bereits");
  expect(await ask("preferences")).toEqual({ automatic: true });
  expect(await ask("set_automatic", { enabled: false })).toEqual({ automatic: false });
  await first;
  await expect(ask("other")).rejects.toThrow("Unbekannter Updatevorgang");
  writeFileSync(join(folder, "kf-update-1200.json"), '{"automatic":"no"}');
  await expect(ask("preferences")).rejects.toThrow("Ungültige Update-Einstellung");
});

/** An installer that does as it is told, in place of a process. */
function installer(act: (plan: LaunchPlan) => { status?: object; guard?: object; code?: number }) {
  const kill = vi.fn();
  const launch = vi.fn<Launch>(async (plan) => {
    const { guardToken: token, userData } = plan.order;
    const { status, guard, code } = act(plan);
    writeFileSync(plan.log, "no room on the disk\n");
    if (guard) {
      const content = { format: "DIZ-UPDATE-GUARD-1", pid: 7, token, ...guard };
      writeFileSync(join(userData, UPDATE_GUARD_FILE), JSON.stringify(content));
    }
    if (status) writeFileSync(plan.status, JSON.stringify({ pid: 7, token, ...status }));
    return { pid: 7, ended: () => (code === undefined ? undefined : { code }), kill };
  });
  return { kill, launch };
}

test("a package that came too late to be waited for is kept, and the program stays open", async () => {
  const { launch } = installer(() => ({ status: { state: "ready" }, guard: {} }));
  const { ask, download, quit } = createTestUpdater({
    bytes: packed(),
    changes: { build: release.build },
    launch,
    // The package takes five minutes.
    now: () => (download.mock.calls.length > 1 ? 300_000 : 0),
  });
  await ask("check");
  await expect(ask("install")).rejects.toThrow("Update ist geladen und geprüft. Bitte erneut installieren.");
  expect(launch).not.toHaveBeenCalled();
  expect(quit).not.toHaveBeenCalled();
  expect(await ask("install")).toMatchObject({ state: "restarting" });
  expect(download).toHaveBeenCalledTimes(2);
});

test("the program ends only for an installer that is ready and holds the guard", async () => {
  let behaviour: Parameters<typeof installer>[0] = () => ({});
  const { kill, launch } = installer((plan) => behaviour(plan));
  const { ask, download, folder, quit } = createTestUpdater({
    bytes: packed(),
    changes: { build: release.build },
    launch,
  });
  await ask("check");
  const late = "Der Installationshelfer hat nicht rechtzeitig geantwortet. Klangfach bleibt geöffnet.";
  const cases: [typeof behaviour, string][] = [
    [() => ({}), late],
    [() => ({ status: { state: "failed", error: "Kein Platz" }, code: 1 }), "Kein Platz"],
    [() => ({ status: { state: "ready", token: "other" }, code: 0 }), "Status gehört nicht zu diesem Update"],
    [() => ({ code: 3 }), "Der Installationshelfer wurde vorzeitig beendet (Code 3). no room on the disk"],
    [
      () => ({ status: { state: "ready" }, guard: { pid: 8 }, code: 0 }),
      "Die Bereitschaft des Installationshelfers stimmt nicht mit der Updatesperre überein.",
    ],
  ];
  for (const [act, message] of cases) {
    behaviour = act;
    await expect(ask("install")).rejects.toThrow(message);
    const plan = launch.mock.lastCall?.[0];
    expect(existsSync(plan?.cancel ?? "")).toBe(true);
  }
  expect(kill).toHaveBeenCalledTimes(1);
  expect(quit).not.toHaveBeenCalled();

  behaviour = () => ({ status: { state: "ready" }, guard: {} });
  expect(await ask("install")).toEqual({ state: "restarting", version: "3.0.1" });
  await expect.poll(() => quit.mock.calls.length).toBe(1);
  // The catalogue and the package, once each.
  expect(download).toHaveBeenCalledTimes(2);

  const [stage = ""] = readdirSync(folder).filter((name) => name.startsWith("diz-verified-update-"));
  writeFileSync(join(folder, stage, "verified-package/Klangfach/icudtl.dat"), "forged");
  await expect(ask("install")).rejects.toThrow("Update wurde nach der Prüfung verändert");
});
