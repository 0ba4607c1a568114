import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { linuxTest } from "../testing/linux-test";
import { copyChecked, inventory, probeWritable } from "./proven-copy";
import { testFolder } from "./testing/test-folder";

const TREE = {
  "b.txt": "b",
  "Z/deep/a.txt": "a",
  "Einstellungen/Cache/x": "x",
  "Einstellungen/keep": "keep",
  "Cache/y": "y",
};

linuxTest("a copy holds the same files, without what is left out and without empty folders", () => {
  const source = testFolder(TREE);
  mkdirSync(join(source, "empty"));
  chmodSync(join(source, "b.txt"), 0o640);
  const target = join(testFolder(), "new", "copy");

  const rows = copyChecked(source, target, ["Einstellungen/Cache"]);
  expect([...rows.keys()]).toEqual(["Cache/y", "Einstellungen/keep", "Z/deep/a.txt", "b.txt"]);
  expect(rows.get("b.txt")).toEqual({
    bytes: 1,
    sha256: "3e23e8160039594a33894f6564e1b1348bbd7a0088d42c4acb73eeaed59c009d",
    mode: 0o640,
  });
  expect(inventory(target)).toEqual(rows);
  expect(existsSync(join(target, "empty"))).toBe(false);
});

linuxTest("a copy fails over links and over files that are there already, and never overwrites them", () => {
  const source = testFolder(TREE);
  const taken = testFolder({ "b.txt": "mine" });
  expect(() => copyChecked(source, taken)).toThrow("EEXIST");
  expect(readFileSync(join(taken, "b.txt"), "utf8")).toBe("mine");

  expect(() => copyChecked(source, testFolder({ other: "" }))).toThrow(
    expect.objectContaining({ code: "data_changed" }),
  );

  symlinkSync("b.txt", join(source, "link"));
  expect(() => copyChecked(source, join(testFolder(), "copy"))).toThrow(
    expect.objectContaining({ code: "data_path" }),
  );
});

test("the write probe leaves nothing behind", () => {
  const folder = testFolder();
  probeWritable(folder);
  expect(readdirSync(folder)).toEqual([]);
  expect(() => probeWritable(join(folder, "missing"))).toThrow("ENOENT");
});
