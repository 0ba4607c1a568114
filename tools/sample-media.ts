/**
 * Writes the sample media and the catalogue of comics that ship with the interface: `npx tsx tools/sample-media.ts`.
 * All artists, titles and stories are invented.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { makeComicCatalogue } from "./sample-media/comics";
import { makeSampleMedia } from "./sample-media/records";

const folder = join(import.meta.dirname, "../web/data");

await writeList("demo-examples.json", makeSampleMedia());
await writeList("zodozuda-catalog1200.json", makeComicCatalogue());

/** One entry a line, so that changes can be read. */
async function writeList(name: string, entries: readonly object[]): Promise<void> {
  const lines = entries.map((entry) => JSON.stringify(entry));
  await writeFile(join(folder, name), `[\n${lines.join(",\n")}\n]\n`);
}
