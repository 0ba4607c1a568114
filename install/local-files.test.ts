import { appendFileSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect } from "vitest";
import { plainPath1501 } from "../host/files/plain-path";
import { testFolder } from "../host/files/testing/test-folder";
import { linuxTest } from "../host/testing/linux-test";
import { fileRow1501 } from "./file-proof";

linuxTest("a plain path lies inside its base with no link on the way", () => {
  const folder = testFolder({ "program/app/file": "", "program2/file": "" });
  const program = join(folder, "program");
  symlinkSync(join(program, "app"), join(program, "linked"));

  expect(plainPath1501(join(program, "app", "..", "app", "file"), program)).toBe(
    join(program, "app", "file"),
  );
  expect(plainPath1501(program, program)).toBe(program);
  const outside = { code: "update_local_path", message: "Lokaler Updatepfad liegt außerhalb des Programms" };
  for (const path of [folder, join(folder, "program2", "file"), join(program, "..", "program2")]) {
    expect(() => plainPath1501(path, program)).toThrow(expect.objectContaining(outside));
  }
  for (const base of [program, undefined]) {
    expect(() => plainPath1501(join(program, "linked", "file"), base)).toThrow("Verknüpfungen");
    expect(() => plainPath1501(join(program, "linked"), base)).toThrow("Verknüpfungen");
    expect(() => plainPath1501(join(program, "missing"), base)).toThrow("ENOENT");
  }
});

linuxTest("a file is proved by its length and content, and only while it stays the same", async () => {
  const folder = testFolder({ file: "abc", big: new Uint8Array(48 * 1024 * 1024) });
  const file = join(folder, "file");
  expect(await fileRow1501(file)).toEqual({
    bytes: 3,
    sha256: "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad",
  });

  const writer = setInterval(() => appendFileSync(join(folder, "big"), "x"), 1);
  const growing = fileRow1501(join(folder, "big")).finally(() => clearInterval(writer));
  await expect(growing).rejects.toThrow("Lokale Updateeingabe wurde verändert");

  symlinkSync(file, join(folder, "link"));
  for (const path of [folder, join(folder, "link")]) {
    await expect(fileRow1501(path)).rejects.toThrow("Lokale Updateeingabe ist keine reguläre Datei");
  }
});
