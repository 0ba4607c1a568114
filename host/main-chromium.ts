import { createChromiumDesktop } from "../desktop/chromium/desktop";
import { programDirectoryOf, runProgram } from "./run-program";

const hostDirectory = import.meta.dirname;
const desktop = await createChromiumDesktop({
  programDirectory: programDirectoryOf(hostDirectory),
  headless: process.env.KLANGFACH_HEADLESS === "1",
});
await runProgram(desktop, hostDirectory);
