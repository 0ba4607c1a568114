import { mkdirSync, renameSync, rmSync, statSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import fc from "fast-check";
import { expect, test } from "vitest";
import { tag, text } from "../audio/testing/mp3-bytes";
import { testFolder } from "../host/files/testing/test-folder";
import type { MusicAction, MusicAnswer, MusicArguments, MusicRecord1500 } from "../shared/music";
import { randomCases } from "../shared/testing/random-cases";
import { createMusicLibrary1500 } from "./create-library";

/** What lies in a file: a recording, and how often its tags were corrected. */
interface Content {
  readonly recording: number;
  readonly version: number;
}

const PATHS = Array.from({ length: 8 }, (_, number) => `${number}.mp3`);
const STEPS = [
  "add",
  "copy",
  "retag",
  "move",
  "exchange",
  "remove",
  "rate",
  "index",
  "scan",
  "review",
] as const;
type Step = (typeof STEPS)[number];
const titleOf = ({ recording, version }: Content) => `Lied ${recording}, Fassung ${"I".repeat(version + 1)}`;

function bytesOf(content: Content): Buffer {
  const frames = Array.from({ length: 9 }, (_, index) => {
    const frame = Buffer.alloc(417, 1 + content.recording + index);
    frame.writeUInt32BE(0xfffb9000);
    return frame;
  });
  return Buffer.concat([tag(text("TIT2", titleOf(content))), ...frames]);
}

/** Lets a person work on a music folder for a while, and compares the library with what was done. */
async function play(history: readonly (readonly [step: Step, path: string, other: string])[]): Promise<void> {
  const folder = testFolder();
  const music = join(folder, "Musik");
  mkdirSync(music);
  const files = new Map<string, Content>();
  const hearts = new Set<number>();
  const open = () =>
    createMusicLibrary1500({
      dataPath: join(folder, "Daten"),
      userDataPath: join(folder, "Daten/Einstellungen"),
      windowsMusicPath1980: music,
      pickIndex1990: async () => ({ file: join(folder, "index.csv"), root: music }),
    });
  let library = open();
  const ask = <Action extends MusicAction>(action: Action, fields: MusicArguments<Action>) =>
    library.request({ action, ...fields }) as Promise<MusicAnswer<Action>>;
  let recordings = 0;
  let time = Date.UTC(2020, 0) / 1000;

  function write(path: string, content: Content): void {
    writeFileSync(join(music, path), bytesOf(content));
    // Two files of one size are told apart by their times.
    time += 2;
    utimesSync(join(music, path), time, time);
    files.set(path, content);
  }
  function move(from: string, to: string): void {
    const content = files.get(from);
    if (!content || from === to) return;
    renameSync(join(music, from), join(music, to));
    files.set(to, content);
    files.delete(from);
  }
  async function scan(preview = false): Promise<string | undefined> {
    const { scanId } = await ask("scan", { preview });
    while ((await ask("status", { light1970: true })).progress.running) await pause(1);
    return scanId;
  }
  /** Looks for changes and takes all of them over. */
  async function review(): Promise<void> {
    const scanId = await scan(true);
    if (scanId) await ask("confirmScanFindings", { scanId, all: true });
  }
  async function restart(): Promise<void> {
    await library.close();
    library = open();
    await ask("configure", { settings: { autoScan: false } });
  }

  const steps: Readonly<Record<Step, (path: string, other: string) => unknown>> = {
    add: (path) => write(path, { recording: recordings++, version: 0 }),
    copy: (path, other) => files.has(path) && write(other, { ...(files.get(path) as Content) }),
    retag(path) {
      const content = files.get(path);
      if (content) write(path, { ...content, version: content.version + 1 });
    },
    move,
    exchange(path, other) {
      if (!files.has(path) || !files.has(other)) return;
      move(path, "away.mp3");
      move(other, path);
      move("away.mp3", other);
    },
    remove(path) {
      rmSync(join(music, path), { force: true });
      files.delete(path);
    },
    async rate(path) {
      await scan();
      const content = files.get(path);
      const { records } = await ask("query", {});
      const record = records.find(({ title }) => content && title === titleOf(content));
      if (!record || !content) return;
      await ask("update", { id: record.id, favouriteStage110: 1 });
      hearts.add(content.recording);
    },
    async index() {
      const rows = [...files].map(
        ([path, content]) => `${path};${statSync(join(music, path)).size};${titleOf(content)};`,
      );
      if (rows.length === 0) return;
      writeFileSync(join(folder, "index.csv"), ["RelativerPfad;Bytes;Titel;Interpret", ...rows].join("\n"));
      await ask("importIndex1990", {});
      await restart();
    },
    scan: () => scan(),
    review,
  };

  await restart();
  for (const path of PATHS.slice(0, 3)) await steps.add(path, path);
  for (const [step, path, other] of history) await steps[step](path, other);
  await scan();

  const { content } = await ask("export", {});
  const { records }: { records: MusicRecord1500[] } = JSON.parse(content);
  const found = records.flatMap(({ favourite, locations, title }) =>
    locations
      .filter(({ available }) => available)
      .map(({ relativePath }) => [relativePath, title.replace(/,.*/, ""), favourite]),
  );
  const expected = [...files].map(([path, { recording }]) => [
    path,
    `Lied ${recording}`,
    hearts.has(recording),
  ]);
  expect(found.sort()).toEqual(expected.sort());
  await library.close();
}

const anyPath = fc.constantFrom(...PATHS);
const anyStep = fc.tuple(fc.constantFrom(...STEPS), anyPath, anyPath);

test("whatever happens to files, each is listed once, as its recording, with its heart", async () => {
  const histories = fc.array(anyStep, { minLength: 6, maxLength: 12 });
  await fc.assert(fc.asyncProperty(histories, play), randomCases(16));
});
