/** Uses a generated music library and sends a row for each thing that it measures. */
import { rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { createMusicLibrary1500 } from "../../music/create-library";
import type { MediaOverviewRows } from "../../shared/music";
import { clientOf, measure, send, sendRestingMemory } from "./measure";
import { median } from "./median";

const [dataPath = "", userDataPath = ""] = process.argv.slice(2);

const begin = performance.now();
const library = createMusicLibrary1500({ dataPath, userDataPath });
const { ask, scanned } = clientOf(library);

/** Any change of a record is followed by a save, and by new search data. */
async function changeRecord(): Promise<void> {
  const { records } = await ask("query", { limit: 1 });
  await ask("update", { id: records[0]?.id ?? "", albumIds: [`${performance.now()}`] });
}

/** Only for what the user rated or listed, the library looks whether it is still there under another name. */
async function removeFavourite(): Promise<void> {
  const [record] = (await ask("query", { limit: 1 })).records;
  await ask("update", { id: record?.id ?? "", favouriteStage110: 1 });
  rmSync(join(dataPath, "../Musik", record?.locations[0]?.relativePath ?? ""));
  const { scanId = "" } = await ask("scan", { preview: true });
  await scanned();
  const { removed } = await ask("confirmScanFindings", { scanId, all: true });
  if (removed !== 1) throw new Error("The favourite is still there");
}

/** As the page does, which goes on until it has all. */
async function loadOverview(): Promise<void> {
  let { revision, rows, total } = (await ask("overview", { limit: 500 })) as MediaOverviewRows;
  for (let offset = rows.length; offset < total; offset += rows.length) {
    ({ revision, rows, total } = (await ask("overview", {
      limit: 500,
      offset,
      revision,
    })) as MediaOverviewRows);
  }
}

/** The largest collection, in the parts in which the page tells it. */
function makeCollection(): string[] {
  return Array.from({ length: 200 }, (_, part) => {
    const media = Array.from({ length: 100 }, (_, index) => {
      const number = part * 100 + index;
      const names = { artist: `Die Blaue ${number}`, album: `Ferne Wolken ${number}` };
      const tracks = Array.from({ length: 12 }, (_, track) => ({
        artist: names.artist,
        title: `Wellen ${number} ${track}`,
      }));
      return JSON.stringify({ ...names, id: `${number}`, format: number % 2 === 0 ? "LP" : "CD", tracks });
    });
    return `${media.join("\n")}\n`;
  });
}

await ask("record", { id: "" });
send({ what: "ready after the start", milliseconds: performance.now() - begin, goal: 1500 });
// Nobody types before the page has shown itself.
await pause(1000);
await measure("the first search", 300, () => ask("query", { q: "wolken" }));
const searches = ["stille", "die wilde", "w", "1234", "träume 77"];
send({
  what: "a later search",
  milliseconds: await median(searches.length, async () => {
    const start = performance.now();
    await ask("query", { q: searches.pop() ?? "" });
    return performance.now() - start;
  }),
  goal: 40,
});
await measure("saving a change", 8000, changeRecord);
await measure("the first search after a change", 150, () => ask("query", { q: "wolken" }));
const { recordIds: some = [] } = await ask("query", { idsOnly: true, q: "wolken" });
const edited = { ids: some.slice(0, 5000), genres: ["jazz"], keepGenres: true };
if (edited.ids.length < 5000) throw new Error("Too few titles to edit");
await measure("giving 5,000 titles a genre", 5000, () => ask("updateMany", edited));

await ask("scan", {});
await scanned();
await measure("a scan of unchanged files", 2500, async () => {
  await ask("scan", {});
  await scanned();
});
await sendRestingMemory();
await measure("taking over that a favourite is gone", 60_000, removeFavourite);

const { recordIds = [] } = await ask("query", { idsOnly: true });
const queue = { operation: "save", id: "kf-current-queue1500", name: "Queue", recordIds } as const;
await measure("saving a queue of all titles", 8000, () => ask("playlist", queue));
await measure("saving the same queue again", 150, () => ask("playlist", queue));
await measure("rating a title", 150, () => ask("update", { id: recordIds[0] ?? "", favouriteStage110: 2 }));
await measure("a search after both", 150, () => ask("query", { q: "wolken" }));

await measure("an overview of all albums in folders", 3000, loadOverview);

const collection = makeCollection();
await measure("taking a collection of 20,000 media", 1000, () => ask("mediaCollection1503", { collection }));
await measure("the first search by media", 300, () => ask("query", { mediaFilter: { formats: ["LP"] } }));
await measure("a search by other media", 150, () =>
  ask("query", { mediaFilter: { formats: ["unassigned"] } }),
);
await library.close();
process.disconnect?.();
