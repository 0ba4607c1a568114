/** Shares music and lists of a generated music library and sends a row for each thing that it measures. */
import { join } from "node:path";
import { accountStrings } from "../../desktop/testing/account-strings";
import { createMusicLibrary1500 } from "../../music/create-library";
import { createOwnerOneDrive1990 } from "../../music/share/owner-onedrive";
import { fetcherOf } from "../../music/share/testing/share-server";
import { clientOf, measure } from "./measure";

const [dataPath = "", userDataPath = "", address = "", link = ""] = process.argv.slice(2);

const ownedCloud1990 = createOwnerOneDrive1990({
  dataPath,
  userDataPath,
  safeStorage: accountStrings("Mira"),
  fetcher: fetcherOf(address),
});
await ownedCloud1990.saveSettings(link);
let onProgress = () => {};
const library = createMusicLibrary1500({
  dataPath,
  userDataPath,
  ownedCloud1990,
  pickFolder: async () => join(dataPath, "../Musik"),
  emit: () => onProgress(),
});
const { ask } = clientOf(library);

await ask("record", { id: "" });
// The listing begins with the start, and its end is told.
const listed = new Promise<void>((resolve) => {
  onProgress = resolve;
});
await measure("listing 50,000 shared files and joining them with their copies", 60_000, () => listed);

const { recordIds = [] } = await ask("query", { idsOnly: true });
for (const id of ["diz60-all", "diz60-again"]) {
  await ask("playlist", { operation: "save", id, name: id, recordIds });
}
await measure("sharing lists of 200,000 titles for the first time", 15_000, () =>
  ask("oneDriveListSync", { operation: "enable" }),
);
await measure("writing them into the shared folder", 15_000, () =>
  ask("oneDriveListSync", { operation: "sync" }),
);
const rated = { id: recordIds[1] ?? "", favouriteStage110: 2 } as const;
await measure("rating a title then", 1000, () => ask("update", rated));
await measure("writing the lists again", 10_000, () => ask("oneDriveListSync", { operation: "sync" }));
const { error, pending } = await ask("oneDriveListSync", { operation: "status" });
if (error || pending > 0) throw new Error("The lists were not shared");
await library.close();
process.disconnect?.();
