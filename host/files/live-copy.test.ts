import { once } from "node:events";
import { existsSync, readdirSync, readFileSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { expect, onTestFinished, test } from "vitest";
import { linuxTest } from "../testing/linux-test";
import { copyWhileInUse } from "./live-copy";
import { testFolder } from "./testing/test-folder";

/**
 * Writes as databases do: a number into a file and then into another one, in place and without a new size. Then it
 * begins a new journal and removes the one before. It rests longer each time, until the slowest machine can copy meanwhile.
 */
const WRITER = `
  const { openSync, rmSync, writeFileSync, writeSync } = require("node:fs");
  const { parentPort, workerData: folder } = require("node:worker_threads");
  const files = ["z/first", "a/second"].map((name) => openSync(folder + "/" + name, "r+"));
  let number = 1000;
  let rest = 20;
  (function write() {
    number += 1;
    for (const file of files) writeSync(file, String(number), 0);
    writeFileSync(folder + "/zz-journal-" + number, "");
    rmSync(folder + "/zz-journal-" + (number - 1), { force: true });
    parentPort.postMessage(number);
    rest *= 1.05;
    setTimeout(write, rest);
  })();
`;

test("a copy shows one moment of a folder that is written to all the time", async () => {
  const large = Buffer.alloc(30_000_000, "x");
  const source = testFolder({
    "z/first": "1000",
    "a/second": "1000",
    "m/large": large,
    "zz-journal-1000": "",
  });
  const writer = new Worker(WRITER, { eval: true, workerData: source });
  onTestFinished(async () => void (await writer.terminate()));
  for (let round = 0; round < 5; round++) {
    await once(writer, "message");
    const copy = join(testFolder(), "copy");
    await copyWhileInUse(source, copy, () => false);
    const now = Number(readFileSync(join(copy, "z/first"), "utf8"));
    const second = Number(readFileSync(join(copy, "a/second"), "utf8"));
    const journals = readdirSync(copy).filter((name) => name.startsWith("zz"));
    expect([
      [now - 1, `zz-journal-${now - 1}`],
      [now, `zz-journal-${now - 1}`],
      [now, `zz-journal-${now - 1}`, `zz-journal-${now}`],
      [now, `zz-journal-${now}`],
    ]).toContainEqual([second, ...journals]);
    expect(readFileSync(join(copy, "m/large")).equals(large)).toBe(true);
  }
});

linuxTest("what can't be copied ends the copy at once", async () => {
  const source = testFolder({ "folder/file": "x", "left/out": "x" });
  symlinkSync("../folder/file", join(source, "left/link"));
  const copy = join(testFolder(), "copy");
  await copyWhileInUse(source, copy, (path) => path === "left");
  expect(existsSync(join(copy, "left"))).toBe(false);
  await expect(copyWhileInUse(source, copy, () => false)).rejects.toThrow(
    "Verknüpfungen im Datenordner werden nicht übernommen.",
  );
});
