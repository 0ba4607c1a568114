import { spawn } from "node:child_process";
import { once } from "node:events";
import { chmodSync, readdirSync, readFileSync, statSync, symlinkSync } from "node:fs";
import { rename } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { expect, test } from "vitest";
import { joinText } from "../../shared/long-text";
import { linuxTest, PRIVATE_MODE } from "../testing/linux-test";
import { atomicWrite, renameOver, writeNewFile } from "./atomic-write";
import { readBlocksBounded, readFileBounded } from "./read-bounded";
import { realPath } from "./real-path";
import { testFolder } from "./testing/test-folder";
import { decodeText } from "./text-bytes";

test("a file is replaced whole, or stays as it was", async () => {
  const folder = testFolder({ "list.json": "old", "taken/inside": "" });
  const target = join(folder, "list.json");

  await atomicWrite(target, "Äpfel");
  expect(readFileSync(target, "utf8")).toBe("Äpfel");
  expect(statSync(target).mode & 0o777).toBe(PRIVATE_MODE);

  await expect(atomicWrite(join(folder, "taken"), "new")).rejects.toThrow();
  expect(readdirSync(folder).sort()).toEqual(["list.json", "taken"]);
});

test("whoever reads during a write finds the old content or the new one", async () => {
  const target = join(testFolder({ "list.json": "old" }), "list.json");
  const sizes = new Set<number>();
  let writing = true;
  const written = atomicWrite(target, "x".repeat(20_000_000)).finally(() => {
    writing = false;
  });
  while (writing) {
    sizes.add(statSync(target).size);
    // Windows replaces a file only between two looks at it.
    await setTimeout(2);
  }
  await written;
  sizes.add(statSync(target).size);
  expect([...sizes]).toEqual([3, 20_000_000]);
});

test("a rename waits while another program holds the target, but not for a real failure", async () => {
  const failures = ["EBUSY", "EPERM", "EACCES"];
  const moves: string[] = [];
  const move = async (from: unknown, to: unknown) => {
    moves.push(`${from}>${to}`);
    const code = failures.shift();
    if (code) throw Object.assign(new Error(code), { code });
  };
  await renameOver("a", "b", move);
  expect(moves).toEqual(Array(4).fill("a>b"));

  failures.push("ENOSPC");
  await expect(renameOver("a", "b", move)).rejects.toThrow("ENOSPC");
  const protectedFile = join(testFolder({ kept: "" }), "kept");
  chmodSync(protectedFile, 0o444);
  failures.push("EPERM");
  await expect(renameOver("a", protectedFile, move)).rejects.toThrow("EPERM");
});

// Elsewhere a file is replaced under its readers.
test.runIf(process.platform === "win32")("a file is replaced once its reader lets go of it", async () => {
  const folder = testFolder({ "list.json": "old", other: "" });
  const target = join(folder, "list.json");
  const script = `const fs = require("fs"); fs.openSync(process.argv[1]); console.log("open"); setTimeout(() => {}, 6000)`;
  const reader = spawn(process.execPath, ["-e", script, target], { stdio: ["ignore", "pipe", "inherit"] });
  await once(reader.stdout, "data");
  await expect(rename(join(folder, "other"), target)).rejects.toThrow("EPERM");
  await atomicWrite(target, "new");
  expect(readFileSync(target, "utf8")).toBe("new");
});

linuxTest("links are resolved on drives, too, for which Windows can't do it", async () => {
  const folder = testFolder({ "album/song": "" });
  symlinkSync("album", join(folder, "link"));
  const refuse = async () => {
    throw Object.assign(new Error("illegal operation on a directory"), { code: "EISDIR" });
  };
  const song = join(folder, "album/song");
  expect(await realPath(join(folder, "link/song"))).toBe(song);
  expect(await realPath(join(folder, "link/song"), refuse)).toBe(song);
  await expect(realPath(join(folder, "missing"), refuse)).rejects.toThrow("ENOENT");
});

test("a new file never replaces one that is there", () => {
  const folder = testFolder({ taken: "first" });
  expect(() => writeNewFile(join(folder, "taken"), "second")).toThrow("EEXIST");
  expect(readFileSync(join(folder, "taken"), "utf8")).toBe("first");
});

test("a bounded read gives the whole file up to the limit and nothing above it", async () => {
  const folder = testFolder({ data: "12345" });
  const file = join(folder, "data");
  expect((await readFileBounded(file, 5)).toString()).toBe("12345");
  await expect(readFileBounded(file, 4)).rejects.toThrow("Datei ist zu groß");
  await expect(readFileBounded(folder)).rejects.toThrow();
});

test("a long text is read as it was written, up to the limit", async () => {
  const text = "€".repeat(1_000_000);
  const file = join(testFolder({ text, bytes: Buffer.from([0x61, 0xff]) }), "text");
  const read = async (limit: number) => joinText(await decodeText(readBlocksBounded(file, limit)));
  expect((await read(3_000_000)) === text).toBe(true);
  await expect(read(2_999_999)).rejects.toThrow("Datei ist zu groß");
  await expect(decodeText(readBlocksBounded(join(file, "../bytes"), 2))).rejects.toThrow(TypeError);
});

// The kernel's own files say that they are empty and then give content, as a file does that grows meanwhile.
test.runIf(process.platform === "linux")(
  "a file that grows while it is read keeps to the limit",
  async () => {
    const growing = "/proc/self/status";
    expect((await readFileBounded(growing)).toString()).toContain("Pid:");
    await expect(readFileBounded(growing, 100)).rejects.toThrow("Datei ist zu groß");
    await expect(decodeText(readBlocksBounded(growing, 100))).rejects.toThrow("Datei ist zu groß");
  },
);
