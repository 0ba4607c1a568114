/**
 * Makes a program's data with a music library, and the library's files on the disk:
 * `npx tsx tools/bench/generate-music.ts <folder> <tracks>`. The files have their sizes and times, but no content, so
 * that a scan finds them unchanged and they take next to no room.
 */
import { closeSync, ftruncateSync, futimesSync, mkdirSync, openSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import type { MusicRecord1500 } from "../../shared/music";
import { makeMusicCatalogue } from "./data";

interface GeneratedMusic {
  dataPath: string;
  userDataPath: string;
  catalogueBytes: number;
}

/** The library alone, for work that never looks at its files. */
export function generateLibrary(folder: string, tracks: number): GeneratedMusic & { catalogue: string } {
  const music = join(folder, "Musik");
  const dataPath = join(folder, "Daten");
  const userDataPath = join(dataPath, "Einstellungen");
  for (const needed of [music, userDataPath]) mkdirSync(needed, { recursive: true });
  const catalogue = makeMusicCatalogue(tracks);
  writeFileSync(join(dataPath, "music-library-1500.json"), catalogue);
  const device = { primaryRoot: music, fallbackRoot: null, approvedRoots: [music], autoScan: false };
  writeFileSync(join(userDataPath, "music-device-1500.json"), JSON.stringify(device));
  return { dataPath, userDataPath, catalogue, catalogueBytes: Buffer.byteLength(catalogue) };
}

export function generateMusic(folder: string, tracks: number): GeneratedMusic {
  const { catalogue, ...generated } = generateLibrary(folder, tracks);
  const music = join(folder, "Musik");
  const records: MusicRecord1500[] = JSON.parse(catalogue).records;
  const files = records.flatMap(({ locations }) => locations);
  for (const album of new Set(files.map(({ relativePath }) => dirname(relativePath)))) {
    mkdirSync(join(music, album), { recursive: true });
  }
  for (const { mtimeMs, relativePath, size } of files) {
    makeFile(join(music, relativePath), size ?? 0, (mtimeMs ?? 0) / 1000);
  }
  return generated;
}

function makeFile(path: string, bytes: number, seconds: number): void {
  const file = openSync(path, "w");
  ftruncateSync(file, bytes);
  futimesSync(file, seconds, seconds);
  closeSync(file);
}

const [, program = "", folder, tracks = "100000"] = process.argv;
if (folder && import.meta.url === pathToFileURL(program).href) {
  const { catalogueBytes } = generateMusic(folder, Number(tracks));
  console.log(`${tracks} tracks, a catalogue of ${(catalogueBytes / 1e6).toFixed(0)} MB`);
}
