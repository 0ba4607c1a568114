/** `npm run watch`: opens Klangfach like `npm start`, and shows each saved change of its page in the open window. */
import { env } from "node:process";

// A browser's developer tools attach at this port, too. Both read it as soon as they are loaded.
env.KLANGFACH_TOOLS ??= "9222";
await import("./open-program");
await import("./follow-changes");
