/** `npm test`: types, lint and all tests. Words after `npm test --` choose test files by their path. */
import { spawn } from "node:child_process";
import { readFileSync, rmSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { setUp } from "./setup.mjs";

const repository = fileURLToPath(new URL("../", import.meta.url));
const results = fileURLToPath(new URL("../out/test-results.json", import.meta.url));

setUp();
const checks = await Promise.all([
  check("typescript/bin/tsc", "-p", "tsconfig.host.json"),
  check("typescript/bin/tsc", "-p", "tsconfig.page.json"),
  check("typescript/bin/tsc", "-p", "tsconfig.tools.json"),
  check("@biomejs/biome/bin/biome", "check", "--error-on-warnings"),
  check("tsx/dist/cli.mjs", "tools/check-page.ts"),
  check("tsx/dist/cli.mjs", "tools/check-layers.ts"),
]);
const tests = await runTests();

const failed = checks.filter((passed) => !passed).length + tests.failed;
const passed = checks.filter((passed) => passed).length + tests.passed;
console.log(`\n${passed} passed, ${failed} failed${tests.skipped > 0 ? `, ${tests.skipped} skipped` : ""}`);
process.exitCode = failed === 0 ? 0 : 1;

/** Shows what a tool says only when it finds something. */
async function check(tool, ...words) {
  const { status, output } = await run(tool, words, "pipe");
  console.log(`${status === 0 ? "passed" : "FAILED"}: ${[tool.split("/").at(-1), ...words].join(" ")}`);
  if (status !== 0) console.log(output);
  return status === 0;
}

async function runTests() {
  rmSync(results, { force: true });
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${results}`];
  const { status } = await run(
    "vitest/vitest.mjs",
    ["run", ...reporters, ...process.argv.slice(2)],
    "inherit",
  );
  const counts = { passed: 0, failed: 0, skipped: 0 };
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
  } catch (error) {
    console.error("The tests left no results:", error.message);
  }
  // Vitest also fails for errors outside of any test, and when there was no test at all.
  if (status !== 0 || counts.passed === 0) counts.failed ||= 1;
  return counts;
}

function run(tool, words, output) {
  const child = spawn(process.execPath, [`node_modules/${tool}`, ...words], {
    cwd: repository,
    stdio: ["ignore", output, output],
  });
  const parts = [];
  child.stdout?.on("data", (part) => parts.push(part));
  child.stderr?.on("data", (part) => parts.push(part));
  return new Promise((resolve, reject) => {
    child.on("error", reject);
    child.on("close", (status) => resolve({ status, output: Buffer.concat(parts).toString() }));
  });
}
