import { appendFileSync, mkdirSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, test } from "vitest";
import { makeSound } from "../../audio/testing/sounds";
import { testFolder } from "../../host/files/testing/test-folder";
import { linuxTest } from "../../host/testing/linux-test";
import type { MusicAction, MusicAnswer, MusicArguments } from "../../shared/music";
import { createMusicLibrary1500 } from "../create-library";
import type { MusicLibraryOptions } from "../library";

const tool = resolve(import.meta.dirname, "../../tools/fpcalc.sh");

/** A library whose music lies in the folder, as after a start of the program. */
function openLibrary(folder: string, options: Partial<MusicLibraryOptions> = {}) {
  const [dataPath, userDataPath] = [join(folder, "Daten"), join(folder, "Daten/Einstellungen")];
  const roots = { primaryRoot: join(folder, "Musik"), fallbackRoot: join(folder, "Sicherung") };
  for (const needed of [userDataPath, ...Object.values(roots)]) mkdirSync(needed, { recursive: true });
  const device = { ...roots, approvedRoots: Object.values(roots), autoScan: false };
  writeFileSync(join(userDataPath, "music-device-1500.json"), JSON.stringify(device));
  const library = createMusicLibrary1500({ dataPath, userDataPath, ...options });
  const ask = <Action extends MusicAction>(action: Action, fields: MusicArguments<Action>) =>
    library.request({ action, ...fields }) as Promise<MusicAnswer<Action>>;
  return {
    ask,
    async scan(deep: boolean) {
      await ask("scan", { deep });
      for (;;) {
        const { progress } = await ask("status", { light1970: true });
        if (!progress.running) return progress;
        await pause(5);
      }
    },
    [Symbol.asyncDispose]: () => library.close(),
  };
}

linuxTest("a deep scan joins one recording in several formats, and listens to each file once", async () => {
  const tags = (title: string) => ["-metadata", `title=${title}`, "-metadata", "artist=Mira Tal"];
  const folder = testFolder({
    "Musik/A/01.flac": makeSound("a.flac", 30, ...tags("Café Mond")),
    "Musik/B/07.mp3": makeSound("a.mp3", 30, "-b:a", "192k", ...tags("Cafe Mond!")),
    "Musik/C/Café.mp3": makeSound("a.mp3", 30, "-b:a", "128k", ...tags("café mond")),
    "Musik/Live.flac": makeSound("a.flac", 30, "-af", "areverse", ...tags("Café Mond")),
  });
  const cache = join(folder, "Daten/Musik-Fingerprints-1500");
  {
    await using library = openLibrary(folder, { acousticToolPath: tool });
    expect(await library.scan(false)).not.toHaveProperty("acousticMatches");
    expect((await library.ask("query", {})).total).toBe(4);
    expect(await library.scan(true)).toMatchObject({ phase: "complete", errors: 0, acousticMatches: 2 });
    const { records } = await library.ask("query", {});
    expect(records.map(({ locations }) => locations.length).sort()).toEqual([1, 3]);
    const joined = records.find(({ locations }) => locations.length === 3);
    expect(joined).toMatchObject({
      identityKind: "acoustic",
      verification: "strong-acoustic-evidence-chromaprint-1.6.2",
      acousticEvidence: [{ reason: "strong-acoustic-evidence" }, { reason: "strong-acoustic-evidence" }],
    });
    const { content } = await library.ask("duplicateReport", {});
    expect(content.match(/"strong-acoustic-evidence \(probabilistic fingerprint\)"/g)).toHaveLength(3);
  }
  expect(readdirSync(cache)).toHaveLength(4);

  const noTool = { acousticToolPath: join(folder, "missing") };
  {
    await using library = openLibrary(folder, noTool);
    expect(await library.scan(true)).toMatchObject({ phase: "complete", errors: 0, acousticMatches: 0 });
    for (const name of readdirSync(cache)) writeFileSync(join(cache, name), "{}");
    const unheard = { phase: "complete", errors: 1, acousticWarning: "acoustic_unavailable" };
    expect(await library.scan(true)).toMatchObject(unheard);
  }
  await using library = openLibrary(folder, { acousticToolPath: tool });
  expect(await library.scan(true)).toMatchObject({ phase: "complete", errors: 0, acousticMatches: 0 });
  expect((await library.ask("query", {})).total).toBe(2);
});

test("the list of duplicates proposes only copies that are there, and keeps one in each folder", async () => {
  const song = (title: string, seconds = 1) =>
    makeSound("a.mp3", seconds, "-b:a", "128k", "-metadata", `title=${title}`);
  const formula = "=1+1";
  const folder = testFolder({
    "Musik/1.mp3": song(formula),
    "Musik/2.mp3": song(formula),
    "Musik/3 anders.mp3": song("Anders"),
    "Musik/4 neu.mp3": song(formula),
    "Musik/5 weg.mp3": song(formula),
    "Musik/Allein.mp3": song("Allein", 2),
    "Sicherung/1.mp3": song(formula),
  });
  await using library = openLibrary(folder);
  expect((await library.ask("duplicateReport", {})).content.split("\r\n")).toHaveLength(1);
  await library.scan(false);
  appendFileSync(join(folder, "Musik/4 neu.mp3"), "more");
  rmSync(join(folder, "Musik/5 weg.mp3"));
  const { content, summary } = await library.ask("duplicateReport", {});
  const [head = "", ...rows] = content.split("\r\n").map((row) => row.slice(1, -1).split('";"'));
  const cells = (...names: string[]) =>
    rows.map((row) => names.map((name) => row[head.indexOf(name)]).join(" "));
  expect(cells("rootRole", "location", "status")).toEqual([
    "primary 1.mp3 root-keeper-retain",
    "primary 2.mp3 review-candidate",
    "primary 3 anders.mp3 review-candidate",
    "primary 4 neu.mp3 changed-since-scan-unverified",
    "primary 5 weg.mp3 unavailable-no-saving",
    "fallback 1.mp3 backup-retain",
  ]);
  expect(cells("title")[0]).toBe("'=1+1");
  expect(summary).toMatchObject({ groups: 1, candidateCopies: 2, backupLocations: 1, deleted: 0 });
});
