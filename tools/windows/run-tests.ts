/** Runs the host's tests, and then the tests of the whole program, as Windows programs. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { closeSync, openSync, readSync } from "node:fs";
import { join } from "node:path";
import { repository } from "../build";
import { prepareWindows, sourcesFolder } from "./prepare";
import { endWine, startWine, toWindowsPath, windowsFolder, windowsNode } from "./wine";

const NOT_SHOWN = `Not shown here, because only Windows has it: Electron itself with its windows, dialogs, printing and protected
strings; PowerShell; links, network drives and a browser's locks on its files; files that OneDrive has not downloaded; the fingerprint tool.`;

const chosen = process.argv.slice(2);
await prepareWindows();
const codes = [await runHostTests(), chosen.length === 0 ? await runProgramTests() : 0];
await endWine();
console.log(`\n${NOT_SHOWN}`);
process.exitCode = codes.every((code) => code === 0) ? 0 : 1;

async function runHostTests(): Promise<number | null> {
  const output = join(windowsFolder, "host-tests.txt");
  const file = openSync(output, "w+");
  const vitest = toWindowsPath(join(windowsFolder, "node_modules/vitest/vitest.mjs"));
  const tests = startWine([windowsNode, vitest, "run", "--project", "host", ...chosen], {
    cwd: sourcesFolder,
    stdio: ["ignore", file, file],
  });
  // Wine writes into a file only, so that is read along.
  let position = 0;
  const buffer = Buffer.alloc(65536);
  const show = () => {
    for (;;) {
      const length = readSync(file, buffer, 0, buffer.length, position);
      if (length === 0) return;
      position += length;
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
  const tests = spawn(process.execPath, [vitest, "run", "--project", "program"], {
    cwd: repository,
    env: { ...process.env, KLANGFACH_TEST_WINDOWS: "1" },
    stdio: "inherit",
  });
  const [code] = await once(tests, "close");
  return code;
}
