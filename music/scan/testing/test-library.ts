import { mkdirSync, statSync, truncateSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { vi } from "vitest";
import { audioFrames, tag, text } from "../../../audio/testing/mp3-bytes";
import { wavHeader } from "../../../audio/wav-header";
import type { MusicRecord1500 } from "../../../shared/music";
import type { Extensions } from "../../extensions";
import type { Library } from "../../library";
import { createLists } from "../../lists/lists";
import { createFileAccess } from "../../sources/file-access";
import { createSources } from "../../sources/sources";
import { createStartUp } from "../../start-up";
import { neutralExtensions } from "../../testing/extensions";
import { testLibrary } from "../../testing/library";
import { createFileRecords } from "../file-records";
import { createMerging } from "../merging";
import { createScanReview } from "../review";
import { createScan } from "../scan";

export const CATALOGUE = "Daten/music-library-1500.json";

/** A small wave file, another recording for each number. */
export function wave(number: number): Buffer {
  const samples = Buffer.alloc(4000, number);
  const header = wavHeader({
    isFloat: false,
    channels: 2,
    sampleRate: 44_100,
    bits: 16,
    dataBytes: samples.length,
  });
  return Buffer.concat([header, samples]);
}

const FRAMES = {
  album: "TALB",
  artist: "TPE1",
  date: "TYER",
  genre: "TCON",
  language: "TLAN",
  title: "TIT2",
} as const;
const FRAMES_PER_SECOND = 44_100 / 1152;

/** A short MP3 file with tags; recordings of different lengths are different ones. */
export function song(
  seconds: number,
  tags: Readonly<Partial<Record<keyof typeof FRAMES, string>>> = {},
): Buffer {
  const frames = Object.entries(tags).map(([name, value]) =>
    text(FRAMES[name as keyof typeof FRAMES], value),
  );
  return Buffer.concat([tag(Buffer.concat(frames)), audioFrames(Math.round(seconds * FRAMES_PER_SECOND))]);
}

export function put(folder: string, relativePath: string, content: Uint8Array | string): void {
  const file = join(folder, "Musik", relativePath);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
}

/** Takes the content of a file from the disk, as OneDrive does for more room. On Windows nobody else can. */
export function freeFile(file: string): void {
  const { atime, mtime, size } = statSync(file);
  truncateSync(file, 0);
  truncateSync(file, size);
  utimesSync(file, atime, mtime);
}

/** Lets the library take its music folder for one that OneDrive keeps in step. */
export function keepInStep({ sources }: Library): void {
  const roots = sources.roots().map((root) => ({ ...root, kind: "onedrive" as const }));
  vi.spyOn(sources, "roots").mockReturnValue(roots);
}

/** Starts a library whose music lies in the folder, as after a start of the program. */
export async function startLibrary(
  folder: string,
  extensionsOf: (library: Library) => Partial<Extensions> = () => ({}),
): Promise<Library> {
  const music = join(folder, "Musik");
  const userDataPath = join(folder, "Daten/Einstellungen");
  mkdirSync(userDataPath, { recursive: true });
  mkdirSync(music, { recursive: true });
  const device = { primaryRoot: music, fallbackRoot: null, approvedRoots: [music], autoScan: false };
  writeFileSync(join(userDataPath, "music-device-1500.json"), JSON.stringify(device));
  const library = testLibrary(
    { dataPath: join(folder, "Daten"), userDataPath },
    {
      sources: createSources,
      files: createFileAccess,
      records: createFileRecords,
      scan: createScan,
      merging: createMerging,
      lists: createLists,
      review: createScanReview,
      extensions: (library) => ({ ...neutralExtensions, ...extensionsOf(library) }),
      playback: () => ({ forgetRootFailures: () => {} }),
      statistics: () => ({ forgetLastStats: () => {} }),
    },
  );
  createStartUp(library).begin();
  await library.ready;
  return library;
}

/** Takes away the right to list a folder. */
export function hideFolder({ readers }: Library, folder: string) {
  const { listFolders } = readers;
  const isOpen = (path: string) => !`${path}/`.startsWith(`${folder}/`);
  return vi.spyOn(readers, "listFolders").mockImplementation(async (...call) => {
    const { files, links, rest, unread } = await listFolders(...call);
    const hidden = files.every(isOpen) ? [] : [folder];
    return { files: files.filter(isOpen), links, rest: rest.filter(isOpen), unread: [...unread, ...hidden] };
  });
}

/** Scans to the end. */
export async function scan(library: Library, deep = false): Promise<Library["progress"]> {
  await library.scan.startScan(deep);
  await library.job?.ended;
  return library.progress;
}

/** The files of each title; those that are gone stand in brackets. */
export function filesByTitle({ catalogue }: Library): Record<string, string[]> {
  const records = [...catalogue.records.values()];
  return Object.fromEntries(
    records.map(({ locations, title }) => [
      title,
      locations.map(({ available, relativePath }) => (available ? relativePath : `(${relativePath})`)),
    ]),
  );
}

export function recordOf({ catalogue }: Library, title: string): MusicRecord1500 {
  const record = [...catalogue.records.values()].find((record) => record.title === title);
  if (!record) throw new Error(`No record "${title}"`);
  return record;
}
