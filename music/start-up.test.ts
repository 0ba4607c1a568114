import { mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { dirname, join, normalize } from "node:path";
import { expect, test, vi } from "vitest";
import { testFolder } from "../host/files/testing/test-folder";
import { errorCode } from "../shared/errors";
import { waitFor } from "../shared/testing/wait";
import type { PreparedIndexRecord1990 } from "./extensions";
import type { Library, MusicLibraryOptions } from "./library";
import { keyPath } from "./paths";
import { createFileRecords } from "./scan/file-records";
import { createMerging } from "./scan/merging";
import { createStartUp } from "./start-up";
import { neutralExtensions } from "./testing/extensions";
import { testLibrary } from "./testing/library";

const CATALOGUE = "music-library-1500.json";
const DEVICE = "Einstellungen/music-device-1500.json";

/** Starts a library on the folder and gives the code of its failure, if there was one. */
async function start(library: Library): Promise<string | undefined> {
  createStartUp(library).begin();
  return library.ready.then(() => undefined, errorCode);
}

async function startOn(dataPath: string, options: Partial<MusicLibraryOptions> = {}): Promise<Library> {
  const library = testLibrary({ dataPath, userDataPath: join(dataPath, "Einstellungen"), ...options });
  expect(await start(library)).toBeUndefined();
  return library;
}

function writeJson(file: string, value: unknown): void {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(value));
}

function song(id: string, fields: object = {}) {
  return { id, title: id, locations: [{ id: `${id}-file`, relativePath: `${id}.mp3`, ...fields }] };
}

test("a damaged catalogue ends the start and stays as it is; once repaired, the next start succeeds", async () => {
  for (const damaged of ['{"records":[{"id":', '{"records":[{"id":}]}', "[1,2", "7", ""]) {
    const dataPath = testFolder({ [CATALOGUE]: damaged });
    const library = testLibrary({ dataPath });
    expect(await start(library)).toBe("index_unreadable");
    expect(library).toMatchObject({
      initialized: false,
      initializationFailure: { phase: "seed", exceptionType: "CodedError", code: "index_unreadable" },
      progress: { running: false, phase: "failed", errors: 1 },
    });
    expect(readFileSync(join(dataPath, CATALOGUE), "utf8")).toBe(damaged);
    writeJson(join(dataPath, CATALOGUE), [song("a")]);
    expect(await start(library)).toBeUndefined();
    expect([library.initialized, library.catalogue.records.size]).toEqual([true, 1]);
  }
});

test("a start that changes nothing leaves nothing to save", async () => {
  const dataPath = testFolder({ [CATALOGUE]: JSON.stringify([song("a")]) });
  const { catalogue } = await startOn(dataPath);
  const written = statSync(join(dataPath, CATALOGUE)).ino;
  await catalogue.save();
  expect(statSync(join(dataPath, CATALOGUE)).ino).toBe(written);
});

test("a full disk doesn't keep the library from starting, and the next save catches up", async () => {
  const dataPath = testFolder({ [CATALOGUE]: JSON.stringify([song("a"), song("b")]) });
  const library = testLibrary(
    { dataPath, userDataPath: join(dataPath, "Einstellungen") },
    {
      extensions: ({ catalogue }) => ({
        ...neutralExtensions,
        async applyPreparedRoutes1970() {
          catalogue.records.delete("b");
          return { digest: "new", changed: 1, matched: 1 };
        },
      }),
    },
  );
  const full = Object.assign(new Error("No space left on device"), { code: "ENOSPC" });
  vi.spyOn(library.catalogue, "save").mockRejectedValueOnce(full);
  expect(await start(library)).toBeUndefined();
  await library.catalogue.save();
  expect([...(await startOn(dataPath)).catalogue.records.keys()]).toEqual(["a"]);
});

test("what an interrupted scan left twice is one record soon after the start, also in the file", async () => {
  const file = { size: 5, sha256: "a".repeat(64), available: true };
  const dataPath = testFolder({ [CATALOGUE]: JSON.stringify([song("a", file), song("b", file)]) });
  const library = testLibrary({ dataPath }, { merging: createMerging, records: createFileRecords });
  expect(await start(library)).toBeUndefined();
  const stored = () => JSON.parse(readFileSync(join(dataPath, CATALOGUE), "utf8"));
  await waitFor(() => expect(stored()).toMatchObject({ records: [{ id: "a" }], aliases: { b: "a" } }));
});

test("the start waits for the host, and a close ends the wait without reading anything", async () => {
  const dataPath = testFolder({ [CATALOGUE]: JSON.stringify([song("a")]) });
  const library = testLibrary({ dataPath, startupReady3000: new Promise(() => {}) });
  const startUp = createStartUp(library);
  startUp.begin();
  expect(library.progress).toMatchObject({ running: true, phase: "seed" });
  library.closed = true;
  startUp.release();
  await library.ready;
  expect([library.initialized, library.catalogue.records.size]).toEqual([false, 0]);
});

test("the very first start takes the user's music folder", async () => {
  const dataPath = testFolder();
  const { device } = await startOn(dataPath, { windowsMusicPath1980: "C:\\Users\\a\\Music\\" });
  expect(device.settings).toMatchObject({ primaryRoot: "C:\\Users\\a\\Music", fallbackRoot: null });
  const later = await startOn(dataPath, { windowsMusicPath1980: "C:\\Users\\b" });
  expect(later.device.settings).toEqual({ ...device.settings, indexed1990Root: undefined });
  expect([...later.device.approved]).toContain(keyPath("C:\\Users\\a\\Music"));
});

test("settings are taken as far as they are sound", async () => {
  const approvedRoots = ["D:\\Musik", "D:\\Andere", "M:\\", 5];
  const cases: [stored: object, settings: object][] = [
    [{ primaryRoot: "D:\\Geheim", approvedRoots }, { primaryRoot: "M:\\!!-Klangfach" }],
    [
      { primaryRoot: "D:\\Musik", fallbackRoot: null, approvedRoots },
      { primaryRoot: "D:\\Musik", fallbackRoot: null },
    ],
    [{ primaryRoot: "M:", approvedRoots }, { primaryRoot: "M:\\" }],
    [
      { scanIntervalMinutes: 5000, autoScan: false },
      { scanIntervalMinutes: 1440, autoScan: false },
    ],
    [
      { scanIntervalMinutes: 0, autoScan: 0 },
      { scanIntervalMinutes: 15, autoScan: true },
    ],
    [
      { minimumBitrate: 192_000, oldiesCutoffYear: 9999 },
      { minimumBitrate: 192_000, oldiesCutoffYear: new Date().getFullYear() },
    ],
    [
      { minimumBitrate: 1, oldiesCutoffYear: 1899 },
      { minimumBitrate: 128_000, oldiesCutoffYear: null },
    ],
    [
      { primaryRoot: "D:\\Musik", additionalRoot: "relative", approvedRoots, autoScan: false },
      { primaryRoot: "D:\\Musik", autoScan: true },
    ],
  ];
  for (const [stored, settings] of cases) {
    const { device } = await startOn(testFolder({ [DEVICE]: JSON.stringify(stored) }));
    expect(device.settings).toMatchObject(settings);
  }
});

test("music in the program's folder is found again after the folder moved", async () => {
  const dataPath = testFolder();
  const before = normalize("/old/program/Musik");
  const after = normalize("/new/program/Musik");
  writeJson(join(dataPath, DEVICE), {
    primaryRoot: before,
    portableRoots: { primaryRoot: "Musik" },
    approvedRoots: [before],
    rootIdentities: { primary: { volumeId: "v", relative: "" } },
  });
  writeJson(join(dataPath, CATALOGUE), [
    song("a", { checkedRoot: keyPath(before) }),
    song("b", { checkedRoot: "/elsewhere" }),
  ]);
  const { catalogue, device } = await startOn(dataPath, { programDirectory: "/new/program" });
  expect(device.settings.primaryRoot).toBe(after);
  expect(device.rootIdentities.size).toBe(0);
  expect([...catalogue.locations.values()].map(({ location }) => location.checkedRoot)).toEqual([
    keyPath(after),
    "/elsewhere",
  ]);
  expect(readFileSync(join(dataPath, CATALOGUE), "utf8")).toContain(JSON.stringify(keyPath(after)));
});

test("the home layout always has its two network folders", async () => {
  const dataPath = testFolder();
  const primaryRoot = "M:\\!!-Klangfach";
  writeJson(join(dataPath, DEVICE), { primaryRoot, approvedRoots: [primaryRoot], sourceMode6800: "travel" });
  writeJson(join(dataPath, CATALOGUE), [song("a", { checkedRoot: keyPath("M:\\!!-Klangfach") })]);
  const { catalogue, device, schedule } = await startOn(dataPath, { personalHome6800: true });
  schedule.stopProbing();
  expect(device.settings).toMatchObject({
    primaryRoot: "M:\\Klangfach",
    fallbackRoot: "N:\\Klangfach",
    sourceMode6800: "travel",
  });
  expect(catalogue.locations.get("a-file")?.location.checkedRoot).toBe(keyPath("M:\\Klangfach"));
});

function indexRow(number: number, fields: Partial<PreparedIndexRecord1990> = {}): PreparedIndexRecord1990 {
  return {
    sourceFileId: `${number}`.repeat(64),
    source: { relativePath: `Pop\\${number}.mp3`, bytes: number },
    metadataStatus: "OK",
    audio: { bitrateBps: 192_000, durationSeconds: 200 },
    title: `Title ${number}`,
    artist: "Artist",
    album: "Album",
    genre: "Pop",
    year: 1990,
    language: { code: "deu", source: "Datei-Tag" },
    track: number,
    ...fields,
  };
}

test("a prepared index adds what the catalogue lacks, once", async () => {
  const file = "KF-Musikindex-1990.jsonl.gz";
  const dataPath = testFolder({ [file]: "first" });
  const known = { relativePath: "Pop/1.mp3", size: 1, rootId: "fallback" };
  writeJson(join(dataPath, CATALOGUE), [{ ...song("known", known), album: "Own album" }]);
  writeJson(join(dataPath, DEVICE), {
    fallbackRoot: "/music",
    indexed1990Root: "/music",
    approvedRoots: ["/music"],
  });
  let walks = 0;
  const preparedIndex = {
    stage: async () => ({ records: 0, issues: 0 }),
    walk: async (_file: string, visit: (row: PreparedIndexRecord1990) => unknown) => {
      walks++;
      await visit(indexRow(1));
      await visit(indexRow(2, { title: "", language: null }));
      return { records: 2, issues: 0 };
    },
  };
  const userDataPath = join(dataPath, "Einstellungen");
  const extensions = () => ({ ...neutralExtensions, preparedIndex });
  for (const content of ["first", "first", "second"]) {
    writeFileSync(join(dataPath, file), content);
    const library = testLibrary({ dataPath, userDataPath }, { extensions });
    expect(await start(library)).toBeUndefined();
    expect([...library.catalogue.records.values()]).toMatchObject([
      {
        id: "known",
        album: "Own album",
        year: 1990,
        genres: ["Pop"],
        languages: ["de"],
        index1990: { tagTitle3000: "Title 1" },
      },
      {
        id: `idx1990-${"2".repeat(64)}`,
        title: "2.mp3",
        languages: ["unknown"],
        originalLanguages: [],
        locations: [
          { rootId: "fallback", relativePath: "Pop\\2.mp3", size: 2, bitrate: 192_000, available: null },
        ],
      },
    ]);
  }
  expect(walks).toBe(2);
});
