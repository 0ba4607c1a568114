import { once } from "node:events";
import { copyFileSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { userInfo } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { makeRelease } from "../../tools/package/make-release";
import { driveC, startWine, toWindowsPath, windowsFolder, windowsNode } from "../../tools/windows/wine";

/** Packing, unpacking and proving hundreds of files takes minutes on a busy machine. */
const timeout = 900_000;

test("the set-up program installs a program that reads pictures, and mends it", { timeout }, async () => {
  const folder = join(windowsFolder, "setup-test");
  rmSync(folder, { recursive: true, force: true });
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 10 }));
  const runtime = join(folder, "runtime");
  mkdirSync(runtime, { recursive: true });
  // A real Windows program that runs scripts.
  copyFileSync(windowsNode, join(runtime, "Klangfach.exe"));
  const { setup } = await makeRelease({ folder, runtime, fingerprints: undefined });
  const target = join(folder, "Programme/Klangfach");
  const run = async (...words: string[]) => (await once(startWine(words), "close"))[0];

  // An earlier run must not count as an installation whose data are to be taken over.
  await run("reg", "delete", "HKCU\\Software\\Klangfach", "/f");
  expect(await run(setup, "/S", `/D=${toWindowsPath(target)}`)).toBe(0);
  const page = join(target, "resources/app/web/index.html");
  const whole = readFileSync(page, "utf8");
  writeFileSync(page, "damaged");
  writeFileSync(join(target, "Daten/collection.txt"), "40 years of records");
  expect(await run(setup, "/S", `/D=${toWindowsPath(target)}`)).toBe(0);
  expect(readFileSync(page, "utf8")).toBe(whole);
  expect(readFileSync(join(target, "Daten/collection.txt"), "utf8")).toBe("40 years of records");
  // What others have written goes along with its licences.
  expect(readFileSync(join(target, "resources/app/licences.txt"), "utf8")).toMatch(/react.*libvips.*LESSER/s);

  // Without a note of its own the set-up program finds the folder by what an earlier version left.
  await run("reg", "delete", "HKCU\\Software\\Klangfach", "/f");
  const { dataId, format } = JSON.parse(readFileSync(join(target, "Daten/Datenstand.json"), "utf8"));
  const profile = join(driveC, "users", userInfo().username, "AppData/Roaming/Klangfach");
  mkdirSync(profile, { recursive: true });
  onTestFinished(() => rmSync(profile, { recursive: true, force: true }));
  const pointer = { format, dataId, path: toWindowsPath(join(target, "Daten")) };
  writeFileSync(join(profile, "kf-portable-data-v1.json"), JSON.stringify(pointer));
  writeFileSync(page, "damaged");
  expect(await run(setup, "/S")).toBe(0);
  expect(readFileSync(page, "utf8")).toBe(whole);

  const script = join(folder, "picture.mjs");
  writeFileSync(
    script,
    `import { writeFileSync } from "node:fs";
    const [, , program, result] = process.argv;
    const { default: sharp } = await import("file:///" + program + "/resources/app/sharp.js");
    const { width } = await sharp(program + "/resources/app/web/klangfach.png").metadata();
    writeFileSync(result, String(width));`,
  );
  const forward = (path: string) => toWindowsPath(path).replaceAll("\\", "/");
  const result = join(folder, "width.txt");
  await run(toWindowsPath(join(target, "Klangfach.exe")), forward(script), forward(target), forward(result));
  expect(readFileSync(result, "utf8")).toBe("256");
});
