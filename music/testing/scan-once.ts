/** Takes what changed in the music folders into the catalogue: `node <bundle> <data folder> <scan | review>`. */
import type { MusicAction, MusicAnswer, MusicArguments } from "../../shared/music";
import { createMusicLibrary1500 } from "../create-library";
import { sleepTurn } from "../values";

const [dataPath = "", way] = process.argv.slice(2);
const library = createMusicLibrary1500({ dataPath, userDataPath: `${dataPath}/Einstellungen` });

function ask<Action extends MusicAction>(
  action: Action,
  fields: MusicArguments<Action>,
): Promise<MusicAnswer<Action>> {
  return library.request({ action, ...fields }) as Promise<MusicAnswer<Action>>;
}

await ask("record", { id: "" });
process.stdout.write("ready");
const { scanId = "" } = await ask("scan", { preview: way === "review" });
while ((await ask("status", {})).progress.running) await sleepTurn();
if (way === "review") await ask("confirmScanFindings", { scanId, all: true });
await library.close();
