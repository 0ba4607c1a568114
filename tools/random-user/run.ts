/**
 * `npm run random-user`: somebody who presses everything, and asks after each step what must always hold. Worth a run
 * after larger changes. `out/random-user/SEED` gets each step, and each kind of fault with a picture.
 */
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import type { ServerResponse } from "node:http";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { build as bundle } from "esbuild";
import { randomNumbers } from "../../audio/testing/damage";
import { buildProgram } from "../../e2e/build-program";
import { makeMusic } from "../../e2e/music";
import { startServices } from "../../e2e/outside-services";
import { createProgramFolder } from "../../e2e/program-folder";
import { createStation } from "../../e2e/radio-station";
import { RADIO_STATIONS } from "../../shared/service-addresses";
import { repository } from "../build";
import { createJournal } from "./journal";
import { createPerson } from "./person";

const { values } = parseArgs({
  options: {
    seed: { type: "string", default: "1" },
    minutes: { type: "string", default: "10" },
    /** Of the window. */
    size: { type: "string", default: "1200x850" },
    /** How many times slower the person's computer is. */
    slow: { type: "string", default: "1" },
    /** Takes the program as it was built last, for a second person beside the first. */
    built: { type: "boolean", default: false },
  },
});
const end = Date.now() + Number(values.minutes) * 60_000;
const [width = 0, height = 0] = values.size.split("x").map(Number);
const random = randomNumbers(Number(values.seed));
const logs = join(repository, "out/random-user", values.seed);

if (!values.built) await buildProgram();
using folder = createProgramFolder();
// React says what it doubts only in its development build.
await bundle({
  absWorkingDir: repository,
  entryPoints: { app: "ui/shell/frame/main.tsx" },
  outdir: folder.host("web"),
  bundle: true,
  define: { "process.env.NODE_ENV": '"development"' },
  format: "iife",
  jsx: "automatic",
  logLevel: "error",
});
rmSync(logs, { recursive: true, force: true });
const journal = createJournal(logs);
// A link to the web opens nothing.
writeFileSync(join(logs, "xdg-open"), "#!/bin/sh\n", { mode: 0o755 });
process.env.PATH = `${logs}:${process.env.PATH}`;

const music = join(folder.path, "Musik");
const album = "The Clockmaker’s Orchard";
makeMusic(music, [
  ...[album, "Pendulum Weather"].map((title) => ({ title, album, artist: "Gossamer Engine", seconds: 6 })),
  ...["Abendrot", "Bergsee", "Eisvogel"].map((title, index) => ({
    title,
    artist: "Mira Tal",
    seconds: 8 + index * 20,
  })),
]);
writeFileSync(join(music, "kaputt.mp3"), Buffer.alloc(5000, 7));
const files = join(folder.path, "Dateien");
mkdirSync(files);
const rows = ["Interpret;Albumtitel;Medium;Fach;Platz", "Band;Platte;CD;Q;1", "Band;Andere;LP;Q;2"];
writeFileSync(join(files, "Liste.csv"), rows.join("\n"));
writeFileSync(join(files, "kaputt.json"), "{ not json");

/** Sometimes at once, sometimes late, sometimes with a failure. */
const lame = (answer: object) => (response: ServerResponse) => {
  const status = random(5) === 0 ? 500 : 200;
  setTimeout(() => response.writeHead(status).end(JSON.stringify(answer)), random(4000));
};
const stations = Object.values(RADIO_STATIONS).map(({ stream }, index) => {
  const { host, pathname } = new URL(stream);
  return [host + pathname, createStation(500 + index * 500).answer] as const;
});
await using _services = await startServices({
  "api.discogs.com/oauth/identity": lame({ username: "hanna" }),
  "api.discogs.com/database/search": lame({ pagination: { page: 1, pages: 1 }, results: [] }),
  ...Object.fromEntries(stations),
});

const visit = createPerson({
  end,
  files,
  folder,
  journal,
  music,
  random,
  size: { width, height },
  slowdown: Number(values.slow),
});
for (let start = 1; Date.now() < end; start++) {
  // The page may go in the middle of a step.
  await visit(start).catch((error) => journal.step(`   ${String(error).split("\n")[0]}`));
}
const { size } = journal.faults;
console.log(size === 0 ? "Nothing was wrong." : `${size} kinds of faults stand in ${logs}/faults.log.`);
process.exitCode = size === 0 ? 0 : 1;
