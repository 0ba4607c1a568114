/** Scans a folder of songs for the first time and once more, and sends a row for each thing that it measures. */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { createMusicLibrary1500 } from "../../music/create-library";
import { clientOf, measure, send, sendRestingMemory } from "./measure";

const [folder = ""] = process.argv.slice(2);
const dataPath = join(folder, "Daten");
const userDataPath = join(dataPath, "Einstellungen");
const music = join(folder, "Musik");
mkdirSync(userDataPath, { recursive: true });
const device = { primaryRoot: music, fallbackRoot: null, approvedRoots: [music], autoScan: false };
writeFileSync(join(userDataPath, "music-device-1500.json"), JSON.stringify(device));

const library = createMusicLibrary1500({ dataPath, userDataPath });
const { ask, scanned } = clientOf(library);

async function scan(): Promise<void> {
  await ask("scan", {});
  await scanned();
}

await ask("record", { id: "" });
await measure("the first scan", 66_000, scan);
await measure("a scan of unchanged files", 2500, scan);
const { stats } = await ask("status", {});
if (stats.records === 0) throw new Error("The scan found nothing");
send({ what: "memory at its peak", megabytes: process.resourceUsage().maxRSS / 1000, goal: 500 });
await sendRestingMemory();
await library.close();
process.disconnect?.();
