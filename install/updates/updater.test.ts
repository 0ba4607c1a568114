import { createHash, randomUUID } from "node:crypto";
import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { testFolder } from "../../host/files/test-folder";
import { CATALOG_URL1200, checkedDownloadURL1501, PROGRAM_PATH1501, PROGRAM_URL1501 } from "./addresses";
import { validateMetadata1200 } from "./catalogue";
import { download } from "./download";
import { createUpdater1020 } from "./updater";

const entry = {
  ...{ id: "diz_program1501", available: true, product: "KF", build: "A2027010101", platform: "windows" },
  ...{ edition: "demo", path: PROGRAM_PATH1501, package_format: "DI-Z-PROGRAM-UPDATE-1501" },
  ...{
    metadata_status: "current",
    version_code: 71,
    bytes: 20_000,
    sha256: "A".repeat(64),
    version: "3.0.1",
  },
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
  vi.unstubAllGlobals();
});

function createTestUpdater({ bytes = Buffer.alloc(20_000), versionCode = 70, changes = {} } = {}) {
  const folder = testFolder();
  const sha256 = createHash("sha256").update(bytes).digest("hex");
  const answer = Buffer.from(JSON.stringify(catalogue({ bytes: bytes.length, sha256, ...changes })));
  const quit = vi.fn();
  const updater = createUpdater1020({
    ...{ dataPath: folder, userDataPath: folder, versionCode, quit, stageParent: folder },
    executable: join(folder, "Klangfach.exe"),
    download: async ({ url }) => Buffer.from(url === CATALOG_URL1200 ? answer : bytes),
  });
  return { folder, quit, ask: (op: string, fields = {}) => updater.request({ ...fields, op }) };
}

test("nothing is staged that the catalogue doesn't promise or that is no package", async () => {
  const changed = createTestUpdater({ changes: { sha256: "0".repeat(64) } });
  await expect(changed.ask("install")).rejects.toThrow("Bitte zuerst ein neueres Update suchen");
  expect(await changed.ask("check")).toMatchObject({ available: true, installedVersionCode: 70 });
  await expect(changed.ask("install")).rejects.toThrow("Update wurde geändert; bitte erneut suchen");

  const foreign = createTestUpdater({ bytes: Buffer.from(randomUUID().repeat(500)) });
  await foreign.ask("check");
  await expect(foreign.ask("install")).rejects.toThrow("Keine vollständige einzelne ZIP-Datei");

  const older = createTestUpdater({ versionCode: 72 });
  expect(await older.ask("check")).toMatchObject({ available: false, status: "server_older" });
  await expect(older.ask("install")).rejects.toThrow("Bitte zuerst ein neueres Update suchen");
  for (const { folder, quit } of [changed, foreign, older]) {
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
