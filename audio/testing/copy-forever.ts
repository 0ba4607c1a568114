/** Copies one recording after the other until the process is killed: `node <bundle> <cache folder> <source folder>`. */
import { readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { createCompleteAudioCache1970 } from "../complete-cache";

const [directory = "", sources = ""] = process.argv.slice(2);
const cache = createCompleteAudioCache1970({ directory });
await cache.ready;
for (const name of readdirSync(sources)) {
  const path = join(sources, name);
  const { mtimeMs, size } = statSync(path);
  const lease = await cache.prepare({ id: name }, { id: name }, { path, stat: { mtimeMs, size } });
  lease.release();
  process.stdout.write(`${name}\n`);
}
