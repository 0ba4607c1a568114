/** Runs before each file of tests that start the program: it has to be there first. */
import { existsSync, readFileSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
import { buildNote } from "./program-folder";

while (!existsSync(buildNote)) await wait(100);
const code = readFileSync(buildNote, "utf8");
if (code !== "0") throw new Error(`The program could not be built: its build ended with ${code}.`);
