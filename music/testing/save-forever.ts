/** Saves a catalogue again and again until the process is killed: `node <bundle> <data folder>`. */
import { createContext, type Modules } from "../context";

const [dataPath = ""] = process.argv.slice(2);
const library = createContext({ dataPath, userDataPath: `${dataPath}/Einstellungen` }, {} as Modules);
const { catalogue } = library;
await catalogue.loadRecords(
  Array.from({ length: 2000 }, (_, number) => ({ locations: [{ relativePath: `${number}.mp3` }] })),
);
for (let save = 1; ; save++) {
  for (const record of catalogue.records.values()) record.album = `${save}`;
  catalogue.touch();
  await catalogue.save();
  if (save === 1) process.stdout.write("ready");
}
