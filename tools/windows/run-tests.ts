/** Runs the host's tests, and then the tests of the whole program, as Windows programs. */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { closeSync, openSync, readSync } from "node:fs";
import { join } from "node:path";
import { repository } from "../build";
import { prepareWindows, sourcesFolder } from "./prepare";
import { endWine, startWine, toWindowsPath, windowsFolder, windowsNode } from "./wine";

const NOT_SHOWN = `Not shown here, because only Windows has it: Electron itself with its windows, dialogs, printing and protected
strings; PowerShell; links, network drives and a browser's locks on its files; files that OneDrive has not downloaded; the fingerprint tool.`;

/** Longer than any test may take, each of which says when it has ended. */
const LONGEST_SILENCE_MS = 21 * 60_000;
const REPORTER = "--reporter=verbose";

const chosen = process.argv.slice(2);
await prepareWindows();
const codes = [await runHostTests(), chosen.length === 0 ? await runProgramTests() : 0];
await endWine();
console.log(`\n${NOT_SHOWN}`);
process.exitCode = codes.every((code) => code === 0) ? 0 : 1;

/** Gives up on tests that say nothing any more: under Wine a process sometimes neither works nor ends. */
function watch(tests: ChildProcess): NodeJS.Timeout {
  const silence = setTimeout(() => {
    console.error(`\nThe tests have said nothing for ${LONGEST_SILENCE_MS / 60_000} minutes and are ended.`);
    tests.kill("SIGKILL");
    void endWine();
  }, LONGEST_SILENCE_MS);
  tests.once("close", () => clearTimeout(silence));
  return silence;
}

async function runHostTests(): Promise<number | null> {
  const output = join(windowsFolder, "host-tests.txt");
  const file = openSync(output, "w+");
  const vitest = toWindowsPath(join(windowsFolder, "node_modules/vitest/vitest.mjs"));
  const tests = startWine([windowsNode, vitest, "run", REPORTER, "--project", "host", ...chosen], {
    cwd: sourcesFolder,
    stdio: ["ignore", file, file],
  });
  // Wine writes into a file only, so that is read along.
  const silence = watch(tests);
  let position = 0;
  const buffer = Buffer.alloc(65536);
  const show = () => {
    for (;;) {
      const length = readSync(file, buffer, 0, buffer.length, position);
      if (length === 0) return;
      position += length;
      silence.refresh();
      process.stdout.write(buffer.subarray(0, length));
    }
  };
  const showing = setInterval(show, 500);
  const [code] = await once(tests, "close");
  clearInterval(showing);
  show();
  closeSync(file);
  return code;
}

async function runProgramTests(): Promise<number | null> {
  const vitest = join(repository, "node_modules/vitest/vitest.mjs");
  const tests = spawn(process.execPath, [vitest, "run", REPORTER, "--project", "program"], {
    cwd: repository,
    env: {
      ...process.env,
      KLANGFACH_TEST_WINDOWS: "1",
      ...(process.stdout.isTTY && { FORCE_COLOR: "1" }),
    },
    stdio: ["inherit", "pipe", "inherit"],
  });
  const silence = watch(tests);
  tests.stdout.on("data", (text) => {
    process.stdout.write(text);
    silence.refresh();
  });
  const [code] = await once(tests, "close");
  return code;
}
