/** What binds one process to the next is proven with real processes, killed the hard way. */
import { type ChildProcess, spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { createInterface } from "node:readline";
import { afterEach, beforeEach, expect, onTestFinished, test } from "vitest";
import { waitFor } from "../../shared/testing/wait";

let folder: string;
/**
 * Every child that run starts is noted here, so that afterEach can kill what a test leaves
 * running.
 */
const started: ChildProcess[] = [];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "instance-"));
});
afterEach(() => {
  for (const child of started.splice(0)) child.kill("SIGKILL");
  rmSync(folder, { recursive: true, force: true });
});

/** Runs a script that may import from this folder; gives its lines one by one. */
function run(code: string, ...programArguments: string[]) {
  const script = join(folder, "program.mjs");
  // The script lies in the temporary folder, where its relative imports would find nothing. So
  // each "./" in the code becomes the absolute path of desktop/chromium, resolved from the working
  // directory.
  writeFileSync(script, code.replaceAll("./", `${resolve("desktop/chromium")}/`));
  const child = spawn(process.execPath, ["--import", "tsx", script, ...programArguments], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  started.push(child);
  // One iterator serves all calls of line, so each call goes on where the last one stopped, and
  // gives undefined once the output has ended.
  const lines = createInterface({ input: child.stdout })[Symbol.asyncIterator]();
  return { child, line: async () => (await lines.next()).value as string | undefined };
}

test("a second start tells the first and ends at once; a killed program leaves no lock behind", async () => {
  const program = `
    import { requestSingleInstance } from "./single-instance.ts";
    const first = requestSingleInstance(${JSON.stringify(folder)}, () => console.log("second start"));
    console.log(first ? "running" : "refused");
    if (!first) process.exit(0);
    setInterval(() => {}, 1000);`;
  // Another user of the computer knows no more than where the folder lies.
  const place = createHash("sha256").update(realpathSync(folder)).digest("hex");
  // The leading NUL puts the name into Linux's abstract namespace, which has no files. It is held
  // before the first start, which must still say "running".
  const stranger = createServer().listen(`\0klangfach-${place.slice(0, 32)}`);
  onTestFinished(() => void stranger.close());
  const first = run(program);
  expect(await first.line()).toBe("running");
  expect(await run(program).line()).toBe("refused");
  expect(await first.line()).toBe("second start");

  // SIGKILL lets no handler of the program run, so nothing can be cleared up on the way out. The
  // next start waits for the exit, or it could still meet a living first one.
  first.child.kill("SIGKILL");
  await once(first.child, "exit");
  expect(await run(program).line()).toBe("running");
});

test("a relaunched program starts with the same arguments once the old process is gone", async () => {
  const record = join(folder, "starts");
  // The record tells the runs apart: the first finds no file and relaunches, the second finds it
  // and doesn't, which ends the chain. A new process that didn't wait could write "again" before
  // the "still here" of 300 ms later. The quote and $HOME show that no shell rewrites the
  // arguments.
  const old = run(
    `
    import { appendFileSync, existsSync } from "node:fs";
    import { relaunch } from "./relaunch.ts";
    const [record, text] = process.argv.slice(2);
    const again = existsSync(record);
    appendFileSync(record, (again ? "again " : "first ") + text + "\\n");
    if (!again) {
      relaunch();
      setTimeout(() => appendFileSync(record, "still here\\n"), 300);
    }`,
    record,
    "it's 5 $HOME",
  );
  // Only the old process is a child of this one; the relaunched one shows itself through the
  // record alone, hence the polling.
  await once(old.child, "exit");
  await waitFor(() =>
    expect(readFileSync(record, "utf8")).toBe("first it's 5 $HOME\nstill here\nagain it's 5 $HOME\n"),
  );
});
