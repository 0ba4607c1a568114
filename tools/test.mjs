/** `npm test`: types, lint and all tests. Words after `npm test --` choose test files by their path. */
import { spawn, spawnSync } from "node:child_process";
import { readFileSync, rmSync } from "node:fs";
import { relative } from "node:path";
import { fileURLToPath } from "node:url";
import { chromiumPath } from "../desktop/chromium/chromium-path.mjs";
import { setUp } from "./setup.mjs";

const repository = fileURLToPath(new URL("../", import.meta.url));
const results = fileURLToPath(new URL("../out/test-results.json", import.meta.url));
/** Longer than any test file takes, also on a slow machine. */
const LONGEST_SILENCE_MS = 10 * 60_000;
/** In a whole run a red test gets a second attempt. Whoever writes or mends one sees its first failure. */
const mayRetry = process.argv.length === 2 && !process.env.KLANGFACH_LATE;

// Only Debian's Chromium comes with it.
const hasShell = [undefined, "/usr/bin/chromium"].includes(chromiumPath());
setUp(hasShell ? ["chromium-headless-shell"] : []);
const [tests, ...checks] = await Promise.all([
  runTests(),
  check("typescript/bin/tsc", "-p", "tsconfig.host.json"),
  check("typescript/bin/tsc", "-p", "tsconfig.page.json"),
  check("typescript/bin/tsc", "-p", "tsconfig.tools.json"),
  check("@biomejs/biome/bin/biome", "check", "--error-on-warnings"),
  check("tsx/dist/cli.mjs", "tools/check-page.ts"),
  check("tsx/dist/cli.mjs", "tools/check-layers.ts"),
]);

const failed = checks.filter((passed) => !passed).length + tests.failed;
const passed = checks.filter((passed) => passed).length + tests.passed;
if (tests.late.length > 0) {
  console.error("\nFAULTS TO MEND, in the test or in the program. These failed before they passed:");
  for (const { name, reasons } of tests.late) console.error(`\n${name}\n${reasons.join("\n")}`);
}
const rest = [
  ...(tests.skipped > 0 ? [`${tests.skipped} skipped`] : []),
  ...(tests.late.length > 0 ? [`${tests.late.length} passed only at the second attempt`] : []),
];
console.log(`\n${[`${passed} passed`, `${failed} failed`, ...rest].join(", ")}`);
process.exitCode = failed === 0 ? 0 : 1;

/** Shows what a tool says only when it finds something. */
async function check(tool, ...words) {
  const { status, output } = await run(tool, words);
  console.log(`${status === 0 ? "passed" : "FAILED"}: ${[tool.split("/").at(-1), ...words].join(" ")}`);
  if (status !== 0) console.log(output);
  return status === 0;
}

async function runTests() {
  rmSync(results, { force: true });
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${results}`];
  const words = ["run", ...reporters, ...(mayRetry ? ["--retry=1"] : []), ...process.argv.slice(2)];
  let status = await runVitest(words);
  if (status === "silent") {
    console.error("\nThe tests said nothing for 10 minutes. They begin anew.\n");
    status = await runVitest(words);
  }
  const counts = { passed: 0, failed: 0, skipped: 0, late: [] };
  try {
    const { numPassedTests, numFailedTests, numPendingTests, numTodoTests, testResults } = JSON.parse(
      readFileSync(results, "utf8"),
    );
    counts.passed = numPassedTests;
    counts.skipped = numPendingTests + numTodoTests;
    // A file that could not be loaded has no tests to count.
    const brokenFiles = testResults.filter(
      (file) => file.status === "failed" && file.assertionResults.length === 0,
    );
    counts.failed = numFailedTests + brokenFiles.length;
    for (const { assertionResults, name: file } of testResults) {
      for (const { failureMessages, fullName, status } of assertionResults) {
        if (status !== "passed" || failureMessages.length === 0) continue;
        const reasons = failureMessages.map((reason) =>
          reason.replaceAll(/\n +at .*(node_modules|<anonymous>).*/g, ""),
        );
        counts.late.push({ name: `${relative(repository, file)}: ${fullName}`, reasons });
      }
    }
  } catch (error) {
    console.error("The tests left no results:", error.message);
  }
  // Vitest also fails for errors outside of any test, and when there was no test at all.
  if (status !== 0 || counts.passed === 0) counts.failed ||= 1;
  return counts;
}

/** Gives "silent" for tests that had to be ended, because all their threads slept and none was woken. */
function runVitest(words) {
  const isWindows = process.platform === "win32";
  const wakeThreads = fileURLToPath(new URL("wake-threads.cjs", import.meta.url)).replaceAll(
    /["\\]/g,
    "\\$&",
  );
  const tests = spawn(process.execPath, ["node_modules/vitest/vitest.mjs", ...words], {
    cwd: repository,
    env: {
      ...process.env,
      ...(process.stdout.isTTY && { FORCE_COLOR: "1" }),
      ...(!isWindows && { NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ""} --require "${wakeThreads}"` }),
    },
    stdio: ["ignore", "pipe", "inherit"],
    // A group of its own, which can be ended with the browser and all else that the tests started.
    detached: !isWindows,
  });
  const end = () => {
    const kill = (signal) => (isWindows ? tests.kill(signal) : process.kill(-tests.pid, signal));
    // They end their browser first, if they still can.
    kill("SIGTERM");
    const force = setTimeout(() => kill("SIGKILL"), 10_000);
    tests.once("exit", () => clearTimeout(force));
  };
  const leave = (signal) => {
    end();
    process.kill(process.pid, signal);
  };
  for (const signal of ["SIGINT", "SIGTERM"]) process.once(signal, leave);
  return new Promise((resolve, reject) => {
    let isSilent = false;
    const silence = setTimeout(() => {
      isSilent = !isWorking(tests.pid);
      if (!isSilent)
        console.error("\nThe tests said nothing for 10 minutes and still work: one of them has no end.");
      end();
    }, LONGEST_SILENCE_MS);
    tests.stdout.on("data", (text) => {
      process.stdout.write(text);
      silence.refresh();
    });
    tests.on("error", reject);
    tests.on("close", (status) => {
      clearTimeout(silence);
      for (const signal of ["SIGINT", "SIGTERM"]) process.off(signal, leave);
      resolve(isSilent ? "silent" : status);
    });
  });
}

/** Whether a thread of this group runs. One that the system forgot sleeps, an endless loop doesn't. */
function isWorking(group) {
  const { stdout } = spawnSync("ps", ["-eLo", "pgid=,stat="], { encoding: "utf8" });
  return (stdout ?? "").split("\n").some((line) => {
    const [owner, state] = line.trim().split(/\s+/);
    return Number(owner) === group && state?.startsWith("R");
  });
}

function run(tool, words) {
  const child = spawn(process.execPath, [`node_modules/${tool}`, ...words], {
    cwd: repository,
    stdio: ["ignore", "pipe", "pipe"],
  });
  const parts = [];
  child.stdout.on("data", (part) => parts.push(part));
  child.stderr.on("data", (part) => parts.push(part));
  return new Promise((resolve, reject) => {
    child.on("error", reject);
    child.on("close", (status) => resolve({ status, output: Buffer.concat(parts).toString() }));
  });
}
