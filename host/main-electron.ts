import { electronDesktop } from "../desktop/electron";
import { runProgram } from "./run-program";

runProgram(electronDesktop, import.meta.dirname);
