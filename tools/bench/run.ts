/**
 * Runs the benchmarks of this folder: each `<name>.bench.ts` exports a function `bench` that gives its rows as it
 * measures them.
 */
import { readdir } from "node:fs/promises";
import { basename } from "node:path";
import { makeMusicCatalogue } from "./data";
import { median } from "./median";
import { endOthers } from "./process-costs";

interface TimeRow {
  what: string;
  milliseconds: number;
  /** Another program's figures have none. */
  goal?: number;
}

interface MemoryRow {
  what: string;
  megabytes: number;
  goal?: number;
}

export type Row = TimeRow | MemoryRow;

export interface BenchOptions {
  /** The text of a music catalogue of 100,000 tracks. */
  catalogue: string;
}

type Bench = (options: BenchOptions) => AsyncIterable<Row>;

const chosen = process.argv.slice(2);
const files = (await readdir(import.meta.dirname)).filter((file) => file.endsWith(".bench.ts")).sort();
const names = files.map((file) => basename(file, ".bench.ts"));
for (const name of chosen.filter((name) => !names.includes(name))) {
  console.error(`There is no benchmark "${name}", only: ${names.join(", ")}`);
  process.exit(1);
}

// Machines differ, so every figure stands beside the time of one task that is the same everywhere.
const catalogue = makeMusicCatalogue(100_000);
const yardstick = await median(5, () => {
  const start = performance.now();
  JSON.parse(catalogue);
  return performance.now() - start;
});
console.log(`Yardstick: one JSON.parse of a catalogue of 100,000 tracks takes ${yardstick.toFixed(0)} ms.\n`);

// Programs, browsers and screens end with this process, also where it is ended or fails.
if (process.platform === "linux") process.on("exit", endOthers);
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => process.exit(1));

for (const name of chosen.length > 0 ? chosen : names) {
  const { bench } = (await import(`./${name}.bench.ts`)) as { bench: Bench };
  for await (const row of bench({ catalogue })) {
    const isTime = "milliseconds" in row;
    const [figure, unit] = isTime ? [row.milliseconds, "ms"] : [row.megabytes, "MB"];
    const columns = [
      `${figure.toFixed(0)} ${unit}`.padStart(10),
      (row.goal === undefined ? "" : `goal ${row.goal.toFixed(0)} ${unit}`).padStart(15),
      (isTime ? `${(figure / yardstick).toFixed(1)} yardsticks` : "").padStart(18),
      `  ${name}: ${row.what}`,
    ];
    console.log(columns.join("") + (figure > (row.goal ?? figure) ? "  OVER ITS GOAL" : ""));
  }
}
