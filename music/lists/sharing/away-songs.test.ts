/**
 * Hearts that travel between a computer that has read its music and one on which OneDrive hasn't downloaded any of it.
 */
import { appendFileSync, mkdirSync, renameSync, rmSync, utimesSync } from "node:fs";
import { dirname, join, posix } from "node:path";
import fc from "fast-check";
import { expect, test } from "vitest";
import { wavHeader } from "../../../audio/wav-header";
import { testFolder } from "../../../host/files/testing/test-folder";
import type { FavouriteStage, MusicRecord1500 } from "../../../shared/music";
import { randomCases } from "../../../shared/testing/random-cases";
import { freeFile, keepInStep, put } from "../../scan/testing/test-library";
import { carryMusic, type SharingComputer, startSharing } from "./testing/sharing-computer";
import { createSyncedFolders } from "./testing/synced-folders";

/** Nobody can tell two equally long files of one album apart without reading them; in the other album there is one each. */
const LENGTHS = [4000, 4400, 4800, 4000, 4400, 4800];
const ALBUM = 3;

function contentOf(song: number): Buffer {
  const dataBytes = LENGTHS[song] as number;
  const header = wavHeader({ isFloat: false, channels: 2, sampleRate: 44_100, bits: 16, dataBytes });
  return Buffer.concat([header, Buffer.alloc(dataBytes, song + 1)]);
}

/** The number of the song at each path. */
type Places = ReadonlyMap<string, number>;

const firstPlaces: Places = new Map(
  LENGTHS.map((_, song) => [`${song < ALBUM ? "Ebbe" : "Flut"}/0${song}.wav`, song]),
);
const placeOf = (places: Places, song: number) => [...places].find(([, other]) => other === song)?.[0];

interface Computer extends SharingComputer {
  files: Places;
  /** The files as the last scan saw them. */
  seen: Places;
}

async function start(isAway: boolean): Promise<Computer> {
  const folder = testFolder();
  for (const [path, song] of firstPlaces) {
    const file = join(folder, "Musik", path);
    put(folder, path, contentOf(song));
    utimesSync(file, 1e9 + song, 1e9 + song);
    if (isAway) freeFile(file);
  }
  const computer = await startSharing(folder, isAway ? keepInStep : undefined);
  return Object.assign(computer, { files: firstPlaces, seen: firstPlaces });
}

function recordAt({ library }: Computer, path: string): MusicRecord1500 | undefined {
  return [...library.catalogue.records.values()].find(({ locations }) =>
    locations.some(({ available, relativePath }) => available && relativePath === path),
  );
}

function heartsOf(computer: Computer): Record<number, number> {
  const songs = [...computer.seen].map(([path, song]) => [song, recordAt(computer, path)] as const);
  return Object.fromEntries(
    songs.flatMap(([song, record]) => (record?.favourite ? [[song, record.topFavourite110 ? 2 : 1]] : [])),
  );
}

interface Step {
  /** To move is to go into another folder. Whoever replaces a song takes its name when it is deleted. */
  what:
    | "swap"
    | "move"
    | "rename"
    | "replace"
    | "retag"
    | "music"
    | "settle"
    | "sync"
    | "carry"
    | "rate"
    | "scan"
    | "restart";
  /** On which computer. Files are only changed on the first one, which has read them. */
  at?: number;
  song?: number;
  /** How far the other song is in its album. */
  other?: number;
  stage?: number;
}

/** What the songs are rated in the end, on each computer and in truth. */
async function play(steps: readonly Step[]) {
  const computers = [await start(false), await start(true)] as const;
  const [first, away] = computers;
  const folders = createSyncedFolders(computers.map(({ music }) => music));
  const places = new Map(firstPlaces);
  first.files = places;
  const truth: Record<number, number> = {};

  function rename(from: string, to: string): void {
    const song = places.get(from) as number;
    mkdirSync(dirname(join(first.music, to)), { recursive: true });
    renameSync(join(first.music, from), join(first.music, to));
    places.delete(from);
    places.set(to, song);
  }
  async function scan(computer: Computer): Promise<void> {
    await computer.scan();
    computer.seen = new Map(computer.files);
  }
  function carry(): void {
    carryMusic(first, away);
    away.files = new Map(places);
    for (const path of places.keys()) freeFile(join(away.music, path));
  }
  async function settle(): Promise<void> {
    carry();
    for (const computer of computers) await scan(computer);
  }

  for (const [number, { at = 0, other = 1, song = 0, stage = 1, what }] of steps.entries()) {
    const computer = computers[at] as Computer;
    const path = placeOf(places, song);
    const neighbour = placeOf(places, song - (song % ALBUM) + ((song + other) % ALBUM));
    if (what === "music") carry();
    else if (what === "settle") await settle();
    else if (what === "sync") await computer.sync.flush();
    else if (what === "carry") folders[at]?.carry();
    else if (what === "restart") await computer.restart();
    else if (what === "scan") await scan(computer);
    else if (!path) continue;
    else if (what === "move") rename(path, `${number}/${posix.basename(path)}`);
    else if (what === "rename") rename(path, `${posix.dirname(path)}/${number}.wav`);
    else if (what === "retag") {
      const file = join(first.music, path);
      appendFileSync(file, Buffer.concat([Buffer.from("LIST\xc8\0\0\0", "latin1"), Buffer.alloc(200)]));
      utimesSync(file, 2e9 + number, 2e9 + number);
    } else if (what === "rate") {
      // Each song has one computer that rates it, as the person sees it there.
      const owner = computers[song % 2] as Computer;
      const record = recordAt(owner, placeOf(owner.seen, song) ?? "");
      if (!record) continue;
      await owner.library.lists.actions.update({ id: record.id, favouriteStage110: stage as FavouriteStage });
      truth[song] = stage;
    } else if (neighbour && what === "swap") {
      rename(path, "later");
      rename(neighbour, path);
      rename("later", neighbour);
    } else if (neighbour && what === "replace") {
      rmSync(join(first.music, path));
      places.delete(path);
      delete truth[song];
      rename(neighbour, path);
    }
  }
  await settle();
  for (let round = 0; round < 8; round++) {
    folders[round % 2]?.carry();
    await computers[round % 2]?.sync.flush();
    folders[round % 2]?.carry();
  }
  const hearts = Object.fromEntries(Object.entries(truth).filter(([, stage]) => stage > 0));
  return { first: heartsOf(first), away: heartsOf(away), truth: hearts };
}

/** On Windows only OneDrive itself frees the room of a file that stays listed. */
const cloudTest = test.skipIf(process.platform === "win32");

const shareFrom = (at: number): Step[] => [
  { what: "sync", at },
  { what: "carry", at },
];
const receiveAt = (at: number): Step[] => [
  { what: "carry", at },
  { what: "sync", at },
];

cloudTest.each<[name: string, steps: Step[]]>([
  [
    "a song is deleted, and the next one takes its name",
    [{ what: "rate" }, ...shareFrom(0), ...receiveAt(1), { what: "replace" }],
  ],
  [
    "the same before the other computer has seen the heart",
    [{ what: "rate", song: 3 }, ...shareFrom(1), { what: "replace", song: 3 }],
  ],
  [
    "a song with new tags is deleted before its heart is shared",
    [{ what: "rate", song: 1 }, { what: "retag", song: 1 }, { what: "settle" }, { what: "replace", song: 1 }],
  ],
  [
    "a song gets another name and new tags at once",
    [
      { what: "rate", song: 2 },
      { what: "rename", song: 2 },
      { what: "retag", song: 2 },
    ],
  ],
  [
    "a song goes to another album, and another one takes its name",
    [
      { what: "rate", song: 3 },
      ...shareFrom(1),
      { what: "move", song: 5 },
      { what: "swap", song: 3, other: 2 },
    ],
  ],
])("a heart stays with its song, and no other one gets it: %s", async (_, steps) => {
  const { away, first, truth } = await play(steps);
  expect({ first, away }).toEqual({ first: truth, away: truth });
});

const anyStep = fc.record({
  what: fc.constantFrom<Step["what"]>(
    "swap",
    "move",
    "rename",
    "replace",
    "retag",
    "music",
    "sync",
    "carry",
    "rate",
    "rate",
    "scan",
    "restart",
  ),
  at: fc.nat(1),
  song: fc.nat(LENGTHS.length - 1),
  other: fc.integer({ min: 1, max: 2 }),
  stage: fc.nat(2),
});

cloudTest("whatever happens to files and lists, hearts stay with their songs", async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(anyStep, { minLength: 3, maxLength: 14 }), async (random) => {
      // Whoever hasn't read a song could take it for another one if its tags weren't all that changed.
      const steps = random.flatMap((step): Step[] =>
        step.what === "retag" ? [{ what: "settle" }, step, { what: "settle" }] : [step],
      );
      const { away, first, truth } = await play(steps);
      expect({ first, away }).toEqual({ first: truth, away: truth });
    }),
    randomCases(15),
  );
});
