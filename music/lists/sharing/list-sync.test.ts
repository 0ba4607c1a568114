import { cpSync, existsSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import fc from "fast-check";
import { expect, test } from "vitest";
import { testFolder } from "../../../host/files/testing/test-folder";
import { linuxCases } from "../../../host/testing/linux-test";
import type { FavouriteStage } from "../../../shared/music";
import { randomCases } from "../../../shared/testing/random-cases";
import type { ListSync } from "../../extensions";
import { createOneDriveListSync } from "./list-sync";
import type { SharedRows } from "./shared-lists";
import type { SongNews } from "./song-news";
import { createSyncedFolders, type SyncedFolder } from "./testing/synced-folders";

/** A computer whose library has every song of the folder. */
interface Computer {
  readonly folder: string;
  sync: ListSync;
  readonly stages: Map<string, FavouriteStage>;
  readonly playlists: Map<string, string[]>;
  /** Happens whenever the lists are brought into the library. */
  meanwhile: () => void | Promise<void>;
  /** Better names that the library has for songs since their files were read. */
  named: SongNews["named"];
  restart(): Promise<void>;
  rate(path: string, stage: FavouriteStage): Promise<void>;
  savePlaylist(id: string, tracks: string[]): Promise<void>;
}

function createComputer(folder: string, settings = testFolder()): Computer {
  function start(): ListSync {
    return createOneDriveListSync({
      userDataPath: settings,
      ignoreExistingPlaylists: true,
      // Nothing here is out of reach, however busy the machine is.
      timeoutMs: 120_000,
      async collect() {
        return {
          favorites: [...computer.stages].map(([path, stage]) => ({ path, stage })),
          playlists: [...computer.playlists].map(([id, tracks]) => listOf(id, tracks)),
          localOnlyPlaylists: [],
        };
      },
      async apply(_folder, rows) {
        for (const { path, stage } of rows.favorites) {
          computer.stages.set(path === READ_SONG ? "a.mp3" : path, stage);
        }
        for (const row of rows.playlists) {
          if ("deleted" in row) computer.playlists.delete(row.id);
          else computer.playlists.set(row.id, row.tracks);
        }
        await computer.meanwhile();
        return { unresolved: 0, news: { named: computer.named, moved: new Map(), met: new Set() } };
      },
    });
  }
  const computer: Computer = {
    folder,
    stages: new Map(),
    playlists: new Map(),
    meanwhile: () => {},
    named: new Map(),
    sync: undefined as unknown as ListSync,
    async restart() {
      computer.sync = start();
      await computer.sync.initialize();
    },
    async rate(path, stage) {
      computer.stages.set(path, stage);
      await computer.sync.remember({ favoritePaths: [path], stage });
    },
    async savePlaylist(id, tracks) {
      computer.playlists.set(id, tracks);
      await computer.sync.remember({ playlist: listOf(id, tracks) });
    },
  };
  computer.sync = start();
  return computer;
}

/** What a song is called once somebody has read its file. */
const READ_SONG = `klangfach-listen.json/${"a1".repeat(12)}`;
const listOf = (id: string, tracks: string[]) => ({ id, name: id, albumMode: false, tracks });
const listFile = (folder: string) => join(folder, "Klangfach-Listen.json");
const readLists = (folder: string) =>
  JSON.parse(readFileSync(listFile(folder), "utf8")) as SharedRows & { revision: number; libraryId: string };
const writeLists = (folder: string, changes: object) =>
  writeFileSync(listFile(folder), `\uFEFF${JSON.stringify({ ...emptyLists, ...changes })}\n`);
const emptyLists = {
  format: "Klangfach-Listen",
  version: 1,
  libraryId: "3f0c8a52-9d1e-4b77-a6c4-0e5d2b19f8aa",
  revision: 4,
  favorites: [],
  playlists: [],
};
const stateOf = ({ playlists, stages }: Computer) => ({
  stages: Object.fromEntries([...stages].filter(([, stage]) => stage > 0).sort()),
  playlists: Object.fromEntries([...playlists].sort()),
});

/** Lets everything arrive everywhere. */
async function settle(computers: readonly Computer[], folders: readonly SyncedFolder[]): Promise<void> {
  for (let round = 0; round < 6; round++) {
    for (const [index, computer] of computers.entries()) {
      folders[index]?.carry();
      await computer.sync.flush();
      folders[index]?.carry();
    }
  }
}

const songs = ["a.mp3", "b.mp3", "c.mp3"];
const anyStep = fc.oneof(
  fc.record({ what: fc.constant("rate"), at: fc.nat(1), song: fc.nat(2), stage: fc.nat(2) }),
  fc.record({ what: fc.constant("add"), at: fc.nat(1), song: fc.nat(1), stage: fc.nat(0) }),
  fc.record({
    what: fc.constantFrom("sync", "interrupted sync", "carry", "restart", "sudden end"),
    at: fc.nat(1),
    song: fc.nat(0),
    stage: fc.nat(0),
  }),
);

test("whatever two computers change in whatever order, nothing is lost and both agree at the end", async () => {
  await fc.assert(
    fc.asyncProperty(
      fc.boolean(),
      fc.boolean(),
      fc.array(anyStep, { maxLength: 30 }),
      async (sharesDisk, isCopied, steps) => {
        const paths = [testFolder(), testFolder()];
        const folders = sharesDisk ? [] : createSyncedFolders(paths);
        const settings = [testFolder(), testFolder()] as const;
        const computers = paths.map((path, at) =>
          createComputer(sharesDisk ? (paths[0] as string) : path, settings[at]),
        );
        const [first, second] = computers as [Computer, Computer];
        await first.sync.enable(first.folder);
        if (isCopied) {
          cpSync(settings[0], settings[1], { recursive: true });
          await second.restart();
        }
        await second.sync.enable(second.folder);
        const added = new Map<string, string[]>();
        /** What only one computer rates is as it left it. */
        const ownStages = new Map<string, number>();
        for (const [number, { at, song, stage, what }] of steps.entries()) {
          const computer = computers[at] as Computer;
          if (what === "rate") {
            const isShared = song === 2;
            const path = isShared ? "both.mp3" : `${at}-${songs[song]}`;
            await computer.rate(path, stage as FavouriteStage);
            if (!isShared) ownStages.set(path, stage);
          } else if (what === "add") {
            // The first list is everybody's, the other one the computer's own, which also loses songs.
            const id = song === 0 ? "diz60-both" : `diz60-own-${at}`;
            const before = computer.playlists.get(id) ?? [];
            const tracks = [...(song === 0 ? before : before.slice(-2)), `${number}.mp3`];
            await computer.savePlaylist(id, tracks);
            added.set(id, song === 0 ? [...(added.get(id) ?? []), `${number}.mp3`] : tracks);
          } else if (what === "sync") await computer.sync.flush();
          else if (what === "interrupted sync") {
            computer.meanwhile = () => {
              computer.meanwhile = () => {};
              return computers[1 - at]?.sync.flush();
            };
            await computer.sync.flush();
          } else if (what === "sudden end") {
            // The shared file is written by then, and the notes aren't.
            const notes = testFolder();
            cpSync(settings[at] as string, notes, { recursive: true });
            await computer.sync.flush();
            cpSync(notes, settings[at] as string, { recursive: true });
            await computer.restart();
          } else if (what === "restart") await computer.restart();
          else folders[at]?.carry();
        }
        await settle(computers, folders);

        const [one, other] = computers.map(stateOf);
        expect(one).toEqual(other);
        for (const [path, stage] of ownStages) expect([path, one?.stages[path] ?? 0]).toEqual([path, stage]);
        for (const [id, tracks] of added) {
          if (id === "diz60-both") expect([...(one?.playlists[id] ?? [])].sort()).toEqual([...tracks].sort());
          else expect(one?.playlists[id]).toEqual(tracks);
        }
        for (const { sync } of computers) expect(sync.status()).toMatchObject({ pending: 0, error: null });
      },
    ),
    randomCases(60),
  );
});

test.each([
  ["put back", (settings: string) => settings],
  ["brought to another computer", () => testFolder()],
])("older notes that are %s undo nothing that was chosen since", async (_, placeFor) => {
  const [folder, settings, backup] = [testFolder(), testFolder(), testFolder()];
  const [one, other] = [createComputer(folder, settings), createComputer(folder)];
  for (const { sync } of [one, other]) await sync.enable(folder);
  await one.rate("a.mp3", 1);
  await one.savePlaylist("diz60-list", ["a.mp3"]);
  await one.sync.flush();
  await one.rate("a.mp3", 2);
  await one.rate("b.mp3", 2);
  await one.savePlaylist("diz60-list", ["a.mp3", "b.mp3"]);
  cpSync(settings, backup, { recursive: true });
  await one.sync.flush();
  await other.sync.flush();
  await other.rate("a.mp3", 0);
  await other.rate("b.mp3", 1);
  await other.savePlaylist("diz60-list", ["c.mp3"]);
  await other.sync.flush();

  const place = placeFor(settings);
  cpSync(backup, place, { recursive: true });
  const late = createComputer(folder, place);
  await late.restart();
  await late.rate("d.mp3", 1);
  for (const { sync } of [late, other]) await sync.flush();
  for (const computer of [late, other]) {
    expect(stateOf(computer)).toEqual({
      stages: { "b.mp3": 1, "d.mp3": 1 },
      playlists: { "diz60-list": ["c.mp3"] },
    });
  }
});

test("what was shared just before a sudden end outlives a file that another computer wrote meanwhile", async () => {
  const [settings, backup] = [testFolder(), testFolder()];
  const paths = [testFolder(), testFolder()] as const;
  const folders = createSyncedFolders(paths);
  const [one, other] = [createComputer(paths[0], settings), createComputer(paths[1])];
  for (const computer of [one, other]) await computer.sync.enable(computer.folder);
  const list = "diz60-list";
  const songs = ["1.mp3", "2.mp3", "3.mp3", "4.mp3"];
  for (const added of [songs.slice(0, 2), songs.slice(2)]) {
    for (const [at, computer] of [one, other].entries()) {
      await computer.savePlaylist(list, [...(computer.playlists.get(list) ?? []), added[at] ?? ""]);
    }
    cpSync(settings, backup, { recursive: true });
    await one.sync.flush();
    cpSync(backup, settings, { recursive: true });
    await one.restart();
    await settle([other, one], folders.toReversed());
  }
  for (const { playlists } of [one, other]) expect(playlists.get(list)?.toSorted()).toEqual(songs);
});

test("what a library holds is offered once, and what others shared before stays as they have it", async () => {
  const folder = testFolder();
  const first = createComputer(folder);
  first.stages.set("a.mp3", 1).set("b.mp3", 2);
  await first.sync.enable(folder);
  expect(first.sync.status()).toMatchObject({ enabled: true, folder, pending: 2, error: null });
  expect(existsSync(listFile(folder))).toBe(false);
  await first.sync.flush();
  expect(readLists(folder)).toMatchObject({ revision: 1, favorites: [{ path: "a.mp3" }, { path: "b.mp3" }] });

  const second = createComputer(folder);
  second.stages.set("B.mp3", 1);
  await second.sync.enable(folder);
  expect([second.sync.status().pending, second.stages.get("b.mp3")]).toEqual([0, 2]);
  await second.sync.disable();
  second.stages.set("b.mp3", 1);
  await second.sync.enable(folder);
  expect(second.stages.get("b.mp3")).toBe(2);
  const before = readFileSync(listFile(folder), "utf8");
  await second.sync.flush();
  expect(readFileSync(listFile(folder), "utf8")).toBe(before);
});

test("lists go on when their file has a number that can't be raised", async () => {
  const folder = testFolder();
  writeLists(folder, { revision: Number.MAX_SAFE_INTEGER });
  const computers = [createComputer(folder), createComputer(folder)] as const;
  for (const { sync } of computers) await sync.enable(folder);
  for (const [at, computer] of computers.entries()) await computer.rate(`${at}.mp3`, 1);
  await settle(computers, []);
  for (const { stages, sync } of computers) {
    expect([...stages.keys()].sort()).toEqual(["0.mp3", "1.mp3"]);
    expect(sync.status()).toMatchObject({ pending: 0, error: null });
  }
});

test("playlists of earlier programs stay in the file as they are, and never come into the library", async () => {
  const folder = testFolder();
  const old = [listOf("mixtape", ["a.mp3"]), { id: "party", deleted: true }];
  writeLists(folder, { playlists: old });
  const computer = createComputer(folder);
  await computer.sync.enable(folder);
  await computer.savePlaylist("diz60-new", ["b.mp3"]);
  await computer.savePlaylist("mixtape", ["b.mp3"]);
  await computer.sync.flush();
  expect(readLists(folder)).toMatchObject({ libraryId: emptyLists.libraryId, revision: 5 });
  expect(readLists(folder).playlists).toEqual(
    expect.arrayContaining([...old, listOf("diz60-new", ["b.mp3"])]),
  );
  await computer.restart();
  expect(computer.playlists.get("party")).toBeUndefined();
});

test.each<[string, string, (folder: string) => void]>([
  ["isn't there yet", "list_unavailable", (folder) => renameSync(folder, `${folder}-late`)],
  [
    "lacks the lists that it had",
    "list_conflict",
    (folder) => renameSync(listFile(folder), `${folder}/away`),
  ],
  ["has an old copy again", "list_conflict", (folder) => writeLists(folder, { revision: 3 })],
  ["has half of a file", "list_format", (folder) => writeFileSync(listFile(folder), '{"format":"Klang')],
  ["has a later format", "list_format", (folder) => writeLists(folder, { version: 2 })],
  [
    "names a song twice, told apart by case alone",
    "list_format",
    (folder) =>
      writeLists(folder, {
        revision: 9,
        favorites: ["Ä.mp3", "a\u0308.mp3"].map((path) => ({ path, stage: 1 })),
      }),
  ],
  [
    "names a file outside of it",
    "list_format",
    (folder) => writeLists(folder, { revision: 9, favorites: [{ path: "../a.mp3", stage: 1 }] }),
  ],
  ...linuxCases<[string, string, (folder: string) => void]>([
    "has a link in the file's place",
    "list_format",
    (folder) => {
      renameSync(listFile(folder), `${folder}/away`);
      symlinkSync(`${folder}/away`, listFile(folder));
    },
  ]),
])("while the folder %s, changes wait, and they are shared afterwards", async (_, error, break_) => {
  const folder = join(testFolder({ "Musik/Klangfach-Listen.json": "" }), "Musik");
  writeLists(folder, {});
  const computer = createComputer(folder);
  await computer.sync.enable(folder);
  expect(computer.sync.status().error).toBe(null);
  break_(folder);
  await computer.rate("a.mp3", 2);
  await computer.sync.flush();
  expect(computer.sync.status()).toMatchObject({ pending: 1, error });
  await computer.sync.enable(testFolder());
  expect(computer.sync.status()).toMatchObject({ folder, pending: 1, error: "list_conflict" });
  await computer.restart();
  expect(computer.sync.status()).toMatchObject({ pending: 1, error });

  if (existsSync(`${folder}-late`)) renameSync(`${folder}-late`, folder);
  if (existsSync(`${folder}/away`)) renameSync(`${folder}/away`, listFile(folder));
  else writeLists(folder, { revision: 10 });
  await computer.sync.flush();
  expect(computer.sync.status()).toMatchObject({ pending: 0, error: null });
  expect(readLists(folder).favorites).toEqual([{ path: "a.mp3", stage: 2 }]);
});

test.each([
  ["before the folder is back", false],
  ["when its song gets another name before the folder is back", true],
])("what is chosen after older notes were put back counts, also %s", async (_, isRead) => {
  const [parent, settings, backup] = [testFolder({ "Musik/a.mp3": "" }), testFolder(), testFolder()];
  const folder = join(parent, "Musik");
  const [one, other] = [createComputer(folder, settings), createComputer(folder)];
  for (const { sync } of [one, other]) await sync.enable(folder);
  await one.rate("a.mp3", 1);
  await one.sync.flush();
  cpSync(settings, backup, { recursive: true });
  await one.rate("b.mp3", 1);
  await one.sync.flush();
  await other.sync.flush();
  await other.rate("a.mp3", 0);
  await other.sync.flush();

  cpSync(backup, settings, { recursive: true });
  renameSync(folder, `${folder}-late`);
  await one.restart();
  await one.rate("a.mp3", 2);
  if (isRead) {
    one.named = new Map([["a.mp3", { song: READ_SONG, path: "a.mp3" }]]);
    await one.sync.reapply();
    one.named = new Map();
  }
  renameSync(`${folder}-late`, folder);
  for (const { sync } of [one, other]) await sync.flush();
  for (const computer of [one, other]) expect(stateOf(computer).stages).toEqual({ "a.mp3": 2, "b.mp3": 1 });
});

test("whoever switched the sharing off begins anew in another folder, with all lists of the library", async () => {
  const [folder, other] = [testFolder(), testFolder()];
  const computer = createComputer(folder);
  await computer.sync.enable(folder);
  await computer.rate("a.mp3", 1);
  await computer.sync.flush();
  rmSync(folder, { recursive: true });
  await computer.rate("b.mp3", 2);
  await computer.sync.enable(other);
  expect(computer.sync.status()).toMatchObject({ folder, pending: 1, error: "list_conflict" });
  await computer.sync.disable();
  await computer.sync.enable(other);
  await computer.sync.flush();
  expect(computer.sync.status()).toMatchObject({ folder: other, pending: 0, error: null });
  expect(readLists(other).favorites).toEqual([
    { path: "a.mp3", stage: 1 },
    { path: "b.mp3", stage: 2 },
  ]);
});

test.each([
  ["", async () => {}],
  [" and the sharing was off for a while", ({ sync }: Computer) => sync.disable()],
])(
  "when the folder moves to another place%s, the changes that wait for it go along",
  async (_, meanwhile) => {
    const folder = testFolder({ "OneDrive/Klangfach-Listen.json": "" });
    const [before, after] = [join(folder, "OneDrive"), join(folder, "Neue Platte")];
    writeLists(before, {});
    const computer = createComputer(before);
    await computer.sync.enable(before);
    await computer.rate("a.mp3", 1);
    await computer.sync.flush();
    await computer.rate("a.mp3", 0);
    renameSync(before, after);
    await meanwhile(computer);
    await computer.sync.enable(after);
    expect(computer.sync.status()).toMatchObject({ folder: after, pending: 1, error: null });
    await computer.sync.flush();
    expect(readLists(after).favorites).toEqual([{ path: "a.mp3", stage: 0 }]);
  },
);

test("with damaged notes of its own the sync stays off, and leaves them to be repaired", async () => {
  const settings = testFolder({ "one-drive-list-sync.json": "{" });
  const folder = testFolder();
  const computer = createComputer(folder, settings);
  await computer.sync.initialize();
  await computer.sync.enable(folder);
  await computer.sync.disable();
  expect(computer.sync.status()).toMatchObject({ enabled: false, folder: null, error: "list_format" });
  expect(readFileSync(join(settings, "one-drive-list-sync.json"), "utf8")).toBe("{");
});
