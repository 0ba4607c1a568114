/** `npm run watch`: opens Klangfach like `npm start`, and shows each saved change of its page in the open window. */
import { setUp } from "./setup.mjs";

setUp();
// A browser's developer tools attach at this port, too.
process.env.KLANGFACH_TOOLS ??= "9222";
(await import("tsx/esm/api")).register();
await import("./open-program.ts");
await import("./follow-changes.ts");
