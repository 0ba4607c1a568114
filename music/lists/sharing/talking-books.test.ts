/**
 * Talking books that lie only in OneDrive, on one computer or several: nobody has read a file, and most parts of a book are
 * equally long and old. Names and folders are all that tells them apart.
 */
import { mkdirSync, readdirSync, renameSync, rmSync, utimesSync } from "node:fs";
import { dirname, join, posix } from "node:path";
import fc from "fast-check";
import { expect, test } from "vitest";
import { testFolder } from "../../../host/files/testing/test-folder";
import type { FavouriteStage, MusicRecord1500 } from "../../../shared/music";
import { randomCases } from "../../../shared/testing/random-cases";
import { freeFile, keepInStep, put } from "../../scan/testing/test-library";
import { carryMusic, type SharingComputer, startSharing } from "./testing/sharing-computer";
import { createSyncedFolders } from "./testing/synced-folders";

/** The parts of both books by their first places. Only the last one of each has a length of its own. */
const LENGTHS = new Map([
  ["Krimi/01.mp3", 5000],
  ["Krimi/02.mp3", 5000],
  ["Krimi/03.mp3", 5000],
  ["Krimi/04.mp3", 2100],
  ["Reise/CD 1/01.mp3", 5000],
  ["Reise/CD 1/02.mp3", 5000],
  ["Reise/CD 2/01.mp3", 5000],
  ["Reise/CD 2/02.mp3", 2200],
]);
const PARTS = [...LENGTHS.keys()];
/** How people call the parts of a book. */
const STYLES = [
  (number: string) => `0${number}`,
  (number: string) => `Teil ${number}`,
  (number: string) => `${number} - Sprecher, Buch 7`,
];

const LIST = "list";
const LISTED = [3, 1, 6, 0, 2];

/** The number of the part at each path. */
type Places = ReadonlyMap<string, number>;

interface Computer extends SharingComputer {
  files: Places;
  /** The files as the last scan saw them. */
  seen: Places;
}

async function start(folder: string, places: Places): Promise<Computer> {
  for (const [path, part] of places) {
    const file = join(folder, "Musik", path);
    put(folder, path, Buffer.alloc(LENGTHS.get(PARTS[part] ?? "") ?? 0));
    utimesSync(file, 1e9, 1e9);
    freeFile(file);
  }
  return Object.assign(await startSharing(folder, keepInStep), {
    files: new Map(places),
    seen: new Map(places),
  });
}

function recordAt({ library }: Computer, path: string | undefined): MusicRecord1500 | undefined {
  return [...library.catalogue.records.values()].find(({ locations }) =>
    locations.some(({ available, relativePath }) => available && relativePath === path),
  );
}

const pathOf = (places: Places, part: number) => [...places].find(([, other]) => other === part)?.[0];

/** The stages of all parts that have a heart, and the parts of the playlist. */
function listsOf(computer: Computer) {
  const parts = [...computer.seen].map(([path, part]) => [part, recordAt(computer, path)] as const);
  const hearts = parts.flatMap(([part, record]) =>
    record?.favourite ? [[part, record.topFavourite110 ? 2 : 1]] : [],
  );
  const { catalogue } = computer.library;
  const { recordIds = [] } = catalogue.playlists.find(({ id }) => id === LIST) ?? {};
  const list = recordIds.flatMap((id) => parts.find(([, record]) => record?.id === id)?.[0] ?? []);
  return { hearts: Object.fromEntries(hearts), list };
}

interface Step {
  /** Files are only changed on the first computer. `music` brings them to the others. */
  what: "folder" | "style" | "delete" | "music" | "scan" | "review" | "sync" | "carry" | "rate" | "restart";
  at?: number;
  part?: number;
  stage?: number;
}

/** Only the first computer is there from the beginning; each other one joins with its first step. */
async function play(count: number, steps: readonly Step[]) {
  const homes = Array.from({ length: count }, testFolder);
  const folders = createSyncedFolders(homes.map((home) => join(home, "Musik")));
  const first = await start(homes[0] as string, new Map(PARTS.map((path, part) => [path, part])));
  const computers = [first];
  const places = new Map(first.files);
  first.files = places;
  const find = async (at: number) =>
    (computers[at % count] ??= await start(homes[at % count] as string, places));
  const truth = new Map<number, number>();
  const given: [part: string, stage: number][] = [];

  function rename(from: string, to: string): void {
    if (from === to) return;
    mkdirSync(dirname(join(first.music, to)), { recursive: true });
    renameSync(join(first.music, from), join(first.music, to));
    places.set(to, places.get(from) as number);
    places.delete(from);
  }
  function carry(): void {
    for (const other of computers.slice(1).filter(Boolean)) {
      carryMusic(first, other);
      other.files = new Map(places);
      for (const path of places.keys()) freeFile(join(other.music, path));
    }
  }

  async function take({ at = 0, part = 0, stage = 1, what }: Step, number: number): Promise<void> {
    const computer = await find(at);
    const path = pathOf(places, part);
    const [book = ""] = path?.split("/") ?? [];
    const ofBook = [...places.keys()].filter((other) => other.startsWith(`${book}/`));
    if (what === "music") carry();
    else if (what === "sync") await computer.sync.flush();
    else if (what === "carry") folders[at % count]?.carry();
    else if (what === "restart") await computer.restart();
    else if (what === "scan" || what === "review") {
      await computer[what]();
      computer.seen = new Map(computer.files);
    } else if (!path) return;
    else if (what === "folder") {
      for (const from of ofBook) rename(from, from.replace(book, `Buch ${"abcdefghijklmnopqrst"[number]}`));
      if (readdirSync(first.music).includes(book)) rmSync(join(first.music, book), { recursive: true });
    } else if (what === "style") {
      for (const from of ofBook) {
        const name = STYLES[stage]?.(PARTS[places.get(from) as number]?.at(-5) ?? "");
        rename(from, `${posix.dirname(from)}/${name}.mp3`);
      }
    } else if (what === "delete" && LENGTHS.get(PARTS[part] ?? "") === 5000) {
      rmSync(join(first.music, path));
      places.delete(path);
      truth.delete(part);
    } else if (what === "rate") {
      // Each part has one computer that rates it, as the person sees it there.
      const owner = await find(part);
      const record = recordAt(owner, pathOf(owner.seen, part));
      if (!record) return;
      await owner.library.lists.actions.update({ id: record.id, favouriteStage110: stage as FavouriteStage });
      truth.set(part, stage);
      given.push([`${part}`, stage]);
    }
  }

  for (const part of PARTS.keys()) {
    if (part % count === 0) await take({ what: "rate", part, stage: 1 + (part % 4 === 0 ? 1 : 0) }, 0);
  }
  const recordIds = LISTED.flatMap((part) => recordAt(first, PARTS[part])?.id ?? []);
  await first.library.lists.actions.playlist({ operation: "save", id: LIST, name: LIST, recordIds });
  for (const [number, step] of steps.entries()) await take(step, number);
  for (const at of homes.keys()) await find(at);
  carry();
  for (const at of computers.keys()) await take({ what: "scan", at }, 0);
  for (let round = 0; round < 4 * count; round++) {
    for (const what of ["carry", "sync", "carry"] as const) await take({ what, at: round }, 0);
  }
  const hearts = Object.fromEntries([...truth].filter(([, stage]) => stage > 0));
  const list = LISTED.filter((part) => pathOf(places, part));
  const found = computers.map(listsOf);
  // Where a part was deleted before the list came, nobody gets the list.
  const isWhole = ({ list }: (typeof found)[number]) =>
    list.length > 0 || LISTED.every((part) => pathOf(places, part));
  return { found, given, truth: found.map((lists) => ({ hearts, list: isWhole(lists) ? list : [] })) };
}

/** On Windows only OneDrive itself frees the room of a file that stays listed. */
const cloudTest = test.skipIf(process.platform === "win32");

const anyStep = fc.record({
  what: fc.constantFrom<Step["what"]>(
    "folder",
    "style",
    "delete",
    "music",
    "scan",
    "review",
    "sync",
    "carry",
    "rate",
    "rate",
    "restart",
  ),
  at: fc.nat(2),
  part: fc.nat(PARTS.length - 1),
  stage: fc.nat(2),
});

cloudTest(
  "whatever becomes of a talking book that nobody has read, its hearts and lists keep their parts",
  async () => {
    const histories = fc.array(anyStep, { minLength: 3, maxLength: 14 });
    await fc.assert(
      fc.asyncProperty(fc.integer({ min: 1, max: 3 }), histories, async (count, steps) => {
        const { found, given, truth } = await play(count, steps);
        const changes = new Set(steps.map(({ what }) => what));
        if (!changes.has("style") || !(changes.has("folder") || changes.has("delete"))) {
          expect(found).toEqual(truth);
          return;
        }
        // Together they may leave parts open, but nothing goes to a wrong one.
        for (const { hearts, list } of found) {
          expect(given).toEqual(expect.arrayContaining(Object.entries(hearts)));
          expect(list).toEqual(LISTED.filter((part) => list.includes(part)));
        }
      }),
      randomCases(15),
    );
  },
);
