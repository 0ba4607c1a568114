import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createPaths1950 } from "./output-paths";

let folder: string;
let documentsPath: string;
let settingsFile: string;
let picked: string | undefined;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "paths-"));
  documentsPath = join(folder, "Dokumente");
  mkdirSync(documentsPath);
  settingsFile = join(folder, "kf-output-paths1950.json");
});
afterEach(() => rmSync(folder, { recursive: true }));

function start(more: Partial<Parameters<typeof createPaths1950>[0]> = {}) {
  return createPaths1950({
    dataPath: folder,
    userDataPath: folder,
    documentsPath,
    pickFolder: async () => picked,
    ...more,
  });
}

test("folders that the user picked and saved stay after a restart", async () => {
  const paths = start();
  const backup = join(folder, "Sicherungen");
  picked = backup;
  expect(await paths.request({ action: "choose", kind: "backup" })).toEqual({ path: backup });
  expect(paths.outputFolder("Klangfach-Teilsicherung.json")).toBe(documentsPath);
  expect(await paths.request({ action: "save", backup })).toEqual({
    dataPath: folder,
    backup,
    export: documentsPath,
  });
  expect(readFileSync(settingsFile, "utf8")).toBe(`${JSON.stringify({ backup, export: documentsPath })}\n`);

  const later = start();
  expect(await later.request({ action: "status" })).toEqual({
    dataPath: folder,
    backup,
    export: documentsPath,
  });
  for (const name of ["Klangfach-Teilsicherung.json", "my BACKUP.json"]) {
    expect(later.outputFolder(name)).toBe(backup);
  }
  expect([later.outputFolder("Liste.csv"), later.outputFolder()]).toEqual([documentsPath, documentsPath]);
  await later.request({ action: "save", backup: documentsPath, export: backup });
  expect(later.outputFolder()).toBe(backup);
});

test("a folder that nobody picked in this run is refused and changes nothing", async () => {
  picked = join(folder, "Exporte");
  await start().request({ action: "choose", kind: "export" });
  const paths = start();
  for (const fields of [
    { export: picked },
    { backup: documentsPath, export: null },
    { backup: [documentsPath] },
  ]) {
    for (const action of ["save", "check"]) {
      await expect(paths.request({ action, ...fields })).rejects.toThrow("Choose the output folder first");
    }
  }
  expect(() => readFileSync(settingsFile)).toThrow("ENOENT");
});

test("two saves at the same time both count", async () => {
  const paths = start();
  picked = "/picked";
  await paths.request({ action: "choose", kind: "export" });
  await Promise.all([
    paths.request({ action: "save", backup: picked }),
    paths.request({ action: "save", export: picked }),
  ]);
  expect(JSON.parse(readFileSync(settingsFile, "utf8"))).toEqual({ backup: picked, export: picked });
});

test("a save that can't be written keeps the folders as they were", async () => {
  const paths = start({ userDataPath: join(folder, "missing") });
  picked = "/picked";
  await paths.request({ action: "choose", kind: "export" });
  await expect(paths.request({ action: "save", export: picked })).rejects.toThrow("ENOENT");
  expect(paths.outputFolder()).toBe(documentsPath);
});

test.each([["null"], ["{"], ['{"backup":"relative","export":7}']])(
  "the settings file %s is ignored",
  async (content) => {
    writeFileSync(settingsFile, content);
    expect(await start().request({ action: "status" })).toEqual({
      dataPath: folder,
      backup: documentsPath,
      export: documentsPath,
    });
  },
);

test("only existing folders are available", async () => {
  const file = join(folder, "file");
  writeFileSync(file, "");
  writeFileSync(settingsFile, JSON.stringify({ backup: file, export: join(folder, "missing") }));
  const paths = start();
  expect(await paths.request({ action: "check" })).toEqual({
    availability: { dataPath: true, backup: false, export: false },
  });
  expect(await paths.request({ action: "check", backup: documentsPath })).toEqual({
    availability: { dataPath: true, backup: true, export: false },
  });
});

test("a drive that doesn't answer is given up after four seconds and not asked again meanwhile", async () => {
  vi.useFakeTimers();
  try {
    const probeFolder = vi.fn((probed: string) =>
      probed === documentsPath ? new Promise<void>(() => undefined) : Promise.resolve(),
    );
    const paths = start({ probeFolder });
    const answers: unknown[] = [];
    for (let round = 0; round < 2; round++) {
      paths.request({ action: "check" }).then((answer) => answers.push(answer));
    }
    await vi.advanceTimersByTimeAsync(3999);
    expect(answers).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    const availability = { dataPath: true, backup: false, export: false };
    expect(answers).toEqual([{ availability }, { availability }]);
    expect(probeFolder.mock.calls.filter(([probed]) => probed === documentsPath)).toHaveLength(1);
  } finally {
    vi.useRealTimers();
  }
});

test("the data backup goes into a folder of its own below the picked one", async () => {
  const destinations: string[] = [];
  const paths = start({
    saveDataBackup: async (destination) => {
      destinations.push(destination);
      return { path: "/done", time: "2026-01-01T00:00:00.000Z" };
    },
  });
  picked = undefined;
  expect(await paths.request({ action: "saveDataBackup" })).toEqual({ cancelled: true });
  picked = folder;
  expect(await paths.request({ action: "saveDataBackup" })).toEqual({
    path: "/done",
    time: "2026-01-01T00:00:00.000Z",
  });
  expect(destinations).toEqual([join(folder, "Klangfach-Datensicherungen")]);
  await expect(start().request({ action: "saveDataBackup" })).rejects.toThrow(
    "Datensicherung ist nicht verfügbar.",
  );
});

test("a data backup tells how far it is, and can be stopped", async () => {
  const paths = start({
    saveDataBackup: (_, { signal, onProgress }) =>
      new Promise((_resolve, reject) => {
        onProgress(42);
        signal.addEventListener("abort", () => reject(new Error("aborted")));
      }),
  });
  picked = folder;
  const progress = () => paths.request({ action: "dataBackupProgress" });
  expect(await progress()).toEqual({});
  const backup = paths.request({ action: "saveDataBackup" });
  await expect.poll(progress).toEqual({ percent: 42 });
  await paths.request({ action: "stopDataBackup" });
  expect([await backup, await progress()]).toEqual([{ cancelled: true }, {}]);
});

test.each([
  [null, "Invalid path request"],
  ["status", "Invalid path request"],
  [{ action: "delete" }, "Unsupported path request"],
  [{ action: "choose", kind: "data" }, "Invalid output folder"],
  [{ action: "choose", kind: "export" }, "Invalid output folder"],
])("the request %j is refused", async (request, message) => {
  picked = "relative";
  await expect(start().request(request)).rejects.toThrow(message);
});
