import {
  copyFileSync,
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, test } from "vitest";
import { makeSound } from "../audio/testing/sounds";
import { testFolder } from "../host/files/testing/test-folder";
import { errorCode } from "../shared/errors";
import type { MusicAction, MusicAnswer, MusicArguments, MusicProgress1500 } from "../shared/music";
import type { MusicLibrary } from "./contract";
import { createMusicLibrary1500 } from "./create-library";

/** Starts a library as the host does, on the user's own music folder. */
function openLibrary(folder: string) {
  const phases = new Set<string>();
  const library: MusicLibrary = createMusicLibrary1500({
    dataPath: join(folder, "Daten"),
    userDataPath: join(folder, "Daten/Einstellungen"),
    programDirectory: folder,
    windowsMusicPath1980: join(folder, "Musik"),
    pickIndex1990: async () => ({ file: join(folder, "index.csv"), root: join(folder, "Musik") }),
    emit: (_name, detail) => phases.add((detail as MusicProgress1500).phase),
  });
  function ask<Action extends MusicAction>(action: Action, fields: MusicArguments<Action>) {
    return library.request({ action, ...fields }) as Promise<MusicAnswer<Action>>;
  }
  async function scan(): Promise<void> {
    await ask("scan", {});
    while ((await ask("status", { light1970: true })).progress.running) await pause(5);
  }
  const titles = async (fields: MusicArguments<"query"> = {}) =>
    (await ask("query", fields)).records.map((record) => record.title);
  return { ask, scan, titles, phases, ...library };
}

function song(name: string, title: string, artist: string, seconds: number): Buffer {
  const tags = { title, artist, album: "Album", genre: "Rock", language: "deu" };
  const options = Object.entries(tags).flatMap(([key, value]) => ["-metadata", `${key}=${value}`]);
  return makeSound(name, seconds, "-b:a", "192k", ...options);
}

test("a library on real folders is scanned, searched, played and rated, and is all there after a restart", async () => {
  const folder = testFolder({
    "Musik/Pop/a.mp3": song("a.mp3", "Erste", "Die Ärzte", 1),
    "Musik/Pop/b.flac": makeSound("b.flac", 1, "-metadata", "title=Zweite", "-metadata", "artist=AC/DC"),
    "Musik/c.m4a": makeSound("c.m4a", 2, "-c:a", "alac", "-metadata", "title=Dritte"),
    "Musik/cover.jpg": "no music",
  });
  const music = join(folder, "Musik");
  copyFileSync(join(music, "Pop/a.mp3"), join(music, "copy of a.mp3"));
  const first = openLibrary(folder);
  expect(await first.titles()).toEqual([]);
  await first.scan();
  expect([...first.phases]).toEqual(["seed", "idle", "scan", "complete"]);
  expect((await first.titles()).sort()).toEqual(["Dritte", "Erste", "Zweite"]);
  expect(await first.titles({ q: "ac dc" })).toEqual(["Zweite"]);

  const { records } = await first.ask("query", { q: "arzte" });
  const [{ id = "", locations = [], languages } = {}] = records;
  expect([locations.length, languages]).toEqual([2, ["de"]]);
  expect(JSON.stringify(records)).not.toContain(folder);

  const { url, usingFallback } = await first.ask("playback", { id });
  const played = await first.handleAudio(new Request(url, { headers: { Range: "bytes=0-99" } }));
  expect([played?.status, usingFallback]).toEqual([206, false]);
  expect(Buffer.from(await (played as Response).arrayBuffer())).toEqual(
    readFileSync(join(music, "Pop/a.mp3")).subarray(0, 100),
  );
  await first.ask("update", { id, favouriteStage110: 2 });
  await first.ask("playlist", { operation: "save", name: "Liste", recordIds: [id] });
  await first.close();
  expect(await first.ask("status", {}).catch(errorCode)).toBe("closed");
  expect(readdirSync(join(folder, "Daten")).filter((name) => name !== "Einstellungen")).toEqual([
    "music-library-1500.json",
  ]);

  rmSync(join(music, "Pop/b.flac"));
  renameSync(join(music, "c.m4a"), join(music, "d.m4a"));
  const second = openLibrary(folder);
  expect((await second.titles()).sort()).toEqual(["Dritte", "Erste", "Zweite"]);
  expect(await second.titles({ topFavourite110: true })).toEqual(["Erste"]);
  const { playlists } = await second.ask("playlist", {});
  expect(playlists).toMatchObject([{ name: "Liste", recordIds: [id] }]);
  await second.scan();
  expect((await second.titles()).sort()).toEqual(["Dritte", "Erste"]);
  const [decoded] = (await second.ask("query", { q: "dritte" })).records;
  const { url: wave } = await second.ask("playback", { id: decoded?.id ?? "" });
  const sound = await second.handleAudio(new Request(wave));
  expect([sound?.status, sound?.headers.get("Content-Type")]).toEqual([200, "audio/wav"]);
  await sound?.body?.cancel();
  await second.close();
  expect(existsSync(join(folder, "Daten/music-ratings-2000.json"))).toBe(false);
});

test("an index of the music folder fills the catalogue at the next start, and a scan finds the same songs", async () => {
  const audio = song("a.mp3", "Erste", "Die Ärzte", 1);
  const index = `RelativerPfad;Bytes;Titel;Interpret\nPop/a.mp3;${audio.length};Vorläufig;Die Ärzte\n`;
  const folder = testFolder({ "Musik/Pop/a.mp3": audio, "index.csv": Buffer.from(index, "latin1") });
  const first = openLibrary(folder);
  // On a slow computer the library would already look for music by itself.
  await first.ask("configure", { settings: { autoScan: false } });
  await expect(first.ask("importIndex1990", {})).rejects.toThrow("Ungültige Musikindex-Datei.");
  writeFileSync(join(folder, "index.csv"), index);
  expect(await first.ask("importIndex1990", {})).toEqual({ records: 1, issues: 0 });
  expect(await first.titles()).toEqual([]);
  await first.close();

  const second = openLibrary(folder);
  expect((await second.ask("export", {})).content).toContain("Vorläufig");
  await second.scan();
  const { records } = await second.ask("query", {});
  expect(records.map(({ locations, title }) => [title, locations.length])).toEqual([["Erste", 1]]);
  await second.close();
});

test("however often a music folder is indexed, each of its files counts once and has its newest tags", async () => {
  const folder = testFolder({ "Musik/a.mp3": song("a.mp3", "Erste", "Ärzte", 1) });
  const file = join(folder, "Musik/a.mp3");
  const importIndex = async (title: string) => {
    const index = `RelativerPfad;Bytes;Titel;Interpret\na.mp3;${statSync(file).size};${title};Ärzte\n`;
    writeFileSync(join(folder, "index.csv"), index);
    const library = openLibrary(folder);
    await library.ask("importIndex1990", {});
    await library.close();
  };
  /** What the list and the counts tell after a restart and a scan. */
  const look = async (isEnabled = true) => {
    const library = openLibrary(folder);
    await library.ask("configure", {
      settings: { autoScan: false, sourceEnabled3000: { primary: isEnabled } },
    });
    await library.scan();
    const { duplicates, locations } = (await library.ask("status", {})).stats;
    const found = [await library.titles(), locations, duplicates];
    await library.close();
    return found;
  };
  // Before the first scan, too, an index may be followed by a better one.
  await importIndex("Ungefähr");
  writeFileSync(file, song("a.mp3", "Erste, verbessert", "Ärzte", 1));
  await importIndex("Genauer");
  const second = openLibrary(folder);
  expect((await second.ask("export", {})).content).toContain("Genauer");
  await second.close();
  expect(await look()).toEqual([["Erste, verbessert"], 1, 0]);

  writeFileSync(file, song("a.mp3", "Erste, noch besser", "Ärzte", 1));
  await importIndex("Erste, noch besser");
  expect(await look(false)).toEqual([[], 1, 0]);
  expect(await look()).toEqual([["Erste, noch besser"], 1, 0]);
});
