import { electronDesktop } from "../desktop/electron";
import { runProgram } from "./run-program";

await runProgram(electronDesktop, import.meta.dirname);
