/**
 * `npm run test:windows`: the tests of the host, and then those of the whole program, as Windows programs under Wine.
 * Words after it choose test files. A start without words goes on with what the last one left, or what failed there.
 */
import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { closeSync, openSync, readSync, rmSync } from "node:fs";
import { join, relative } from "node:path";
import { repository } from "../build";
import { note, openNotes, readOutcomes } from "./notes";
import { prepareWindows, sourcesFolder } from "./prepare";
import { endWine, startWine, toWindowsPath, windowsFolder, windowsNode } from "./wine";

const NOT_SHOWN = `Not shown here, because only Windows has it: Electron itself with its windows, dialogs, printing and protected
strings; PowerShell; links, network drives and a browser's locks on its files; files that OneDrive has not downloaded; the fingerprint tool.`;

/** Longer than any test may take, each of which says when it has ended. */
const LONGEST_SILENCE_MS = 21 * 60_000;
const VITEST = "node_modules/vitest/vitest.mjs";
const notes = join(windowsFolder, "tests.txt");
const environment = { ...process.env, KLANGFACH_TEST_WINDOWS: "1" };

type Project = "host" | "program";

if (process.platform !== "linux") throw new Error("On Windows itself `npm test` does all of this.");
const words = process.argv.slice(2);
const isWhole = words.every((word) => word.startsWith("-"));

let running: ChildProcess | undefined;
let isLeaving = false;
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
  process.once(signal, async () => {
    isLeaving = true;
    await endTests();
    console.log("\nThe next start goes on with what is left.");
    process.exit(1);
  });
}

openNotes(notes, await prepareWindows());
const hostTests = findTests("host");
const programTests = findTests("program");
const files = [...hostTests, ...programTests];
const left = new Set(files.filter((file) => !isWhole || !hasPassed(file)));
if (left.size < files.length) console.log(`${left.size} of ${files.length} test files have not passed yet.`);
await runTests(
  "host",
  hostTests.filter((file) => left.has(file)),
);
await runTests(
  "program",
  programTests.filter((file) => left.has(file)),
);
await endWine();
report();

function findTests(project: Project): string[] {
  const list = [VITEST, "list", "--filesOnly", "--json", "--project", project, ...words];
  const found = execFileSync(process.execPath, list, { cwd: repository, encoding: "utf8", env: environment });
  return (JSON.parse(found) as { file: string }[]).map(({ file }) => relative(repository, file));
}

function hasPassed(file: string): boolean {
  return readOutcomes(notes).get(file)?.failed.length === 0;
}

async function runTests(project: Project, chosen: readonly string[]): Promise<void> {
  for (const file of chosen) note(notes, file);
  for (let left = chosen; left.length > 0; ) {
    await runOnce(project, left);
    if (isLeaving) await new Promise(() => {});
    // Under Wine a process sometimes neither works nor ends; the tests that it kept from beginning go on without it.
    const outcomes = readOutcomes(notes);
    const rest = left.filter((file) => !outcomes.get(file));
    if (rest.length === left.length) throw new Error("The tests did not begin.");
    left = rest;
  }
}

async function runOnce(project: Project, chosen: readonly string[]): Promise<void> {
  // Wine writes into a file only, so that is read along.
  const output = openSync(join(windowsFolder, `${project}-tests.txt`), "w+");
  const tests = startTests(project, chosen, output);
  running = tests;
  const silence = setTimeout(() => {
    console.error(`\nThe tests have said nothing for ${LONGEST_SILENCE_MS / 60_000} minutes and are ended.`);
    void endTests();
  }, LONGEST_SILENCE_MS);
  let position = 0;
  const buffer = Buffer.alloc(65536);
  const show = () => {
    for (;;) {
      const length = readSync(output, buffer, 0, buffer.length, position);
      if (length === 0) return;
      position += length;
      silence.refresh();
      process.stdout.write(buffer.subarray(0, length));
    }
  };
  const showing = setInterval(show, 500);
  await once(tests, "close");
  clearTimeout(silence);
  clearInterval(showing);
  show();
  closeSync(output);
}

function startTests(project: Project, chosen: readonly string[], output: number): ChildProcess {
  const reporter = `--reporter=./${relative(repository, join(import.meta.dirname, "reporter.ts"))}`;
  const options = words.filter((word) => word.startsWith("-"));
  const run = ["run", reporter, "--project", project, ...options, ...chosen];
  const stdio = ["ignore", output, output] as const;
  if (project === "host") {
    const vitest = toWindowsPath(join(windowsFolder, VITEST));
    const env = { KLANGFACH_TEST_NOTES: toWindowsPath(notes) };
    return startWine([windowsNode, vitest, ...run], { cwd: sourcesFolder, env, stdio: [...stdio] });
  }
  return spawn(process.execPath, [VITEST, ...run], {
    cwd: repository,
    env: { ...environment, KLANGFACH_TEST_NOTES: notes },
    stdio: [...stdio],
    // A group of its own, which can be ended with the browsers and all else that the tests started.
    detached: true,
  });
}

async function endTests(): Promise<void> {
  try {
    if (running?.pid) process.kill(-running.pid, "SIGKILL");
  } catch {
    // It has no group of its own, or has ended.
  }
  await endWine();
}

function report(): void {
  const outcomes = [...readOutcomes(notes)].filter(([file]) => isWhole || files.includes(file));
  const count = (state: "passed" | "skipped") =>
    outcomes.reduce((sum, [, outcome]) => sum + (outcome?.[state] ?? 0), 0);
  const failed = outcomes.flatMap(
    ([file, outcome]) => outcome?.failed.map((name) => `${file}: ${name}`) ?? [],
  );
  for (const name of failed) console.log(`FAILED  ${name}`);
  console.log(`\n${NOT_SHOWN}`);
  console.log(`\n${count("passed")} passed, ${failed.length} failed, ${count("skipped")} skipped`);
  process.exitCode = failed.length === 0 ? 0 : 1;
  // Whoever asks once more wants to see all of them.
  if (isWhole && failed.length === 0) rmSync(notes);
}
