/** `npm run bench`: measures the program on large made-up data. Words after it choose benchmarks by name. */
import { setUp } from "./setup.mjs";

setUp();
(await import("tsx/esm/api")).register();
await import("./bench/run.ts");
