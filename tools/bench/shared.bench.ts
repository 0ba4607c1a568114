/** Music of a shared folder, and lists that several computers share, in a library of 100,000 tracks. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { startShareServer } from "../../music/share/testing/share-server";
import type { MusicRecord1500 } from "../../shared/music";
import { makeMusicCatalogue } from "./data";
import { generateLibrary } from "./generate-music";
import { measureInProcess } from "./measure-in-process";
import type { Row } from "./run";

const TRACKS = 100_000;
const SHARED = 50_000;

export async function* bench(): AsyncIterable<Row> {
  const folder = mkdtempSync(join(tmpdir(), "klangfach-bench-"));
  await using server = await startShareServer({ rowsPerPage: 5000 });
  const records: MusicRecord1500[] = JSON.parse(makeMusicCatalogue(SHARED)).records;
  for (const { relativePath, size } of records.flatMap(({ locations }) => locations)) {
    // Nobody reads the files, and they would need more than the computer's memory.
    server.files.set(relativePath, { bytes: { length: size ?? 0 } as Uint8Array });
  }
  try {
    const { dataPath, userDataPath } = generateLibrary(folder, TRACKS);
    yield* measureInProcess("measure-shared.ts", [dataPath, userDataPath, server.address, server.link]);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
