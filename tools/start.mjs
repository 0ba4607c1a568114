/** `npm start`: brings the machine up to date, builds Klangfach and opens it. */
import { setUp } from "./setup.mjs";

setUp();
(await import("tsx/esm/api")).register();
await import("./open-program.ts");
