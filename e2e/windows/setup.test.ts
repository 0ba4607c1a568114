import { once } from "node:events";
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { userInfo } from "node:os";
import { join } from "node:path";
import { beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { makeRelease, type Release } from "../../tools/package/make-release";
import {
  driveC,
  pressButtons,
  startWine,
  toWindowsPath,
  windowsFolder,
  windowsNode,
} from "../../tools/windows/wine";
import { steerProgram } from "../program";
import { testsFolder } from "../program-folder";
import { startOpener } from "./host-process";

const settings = join(driveC, "users", userInfo().username, "AppData/Roaming");
const shortcut = join(settings, "Microsoft/Windows/Start Menu/Programs/Velquor-Software/Klangfach.lnk");
let release: Release;

const run = async (...words: string[]) => (await once(startWine(words), "close"))[0];
/** An earlier run must not count as an installation whose data are to be taken over. */
const forget = () => run("reg", "delete", "HKCU\\Software\\Klangfach", "/f");

beforeAll(async () => {
  const folder = join(windowsFolder, "setup-test");
  const runtime = join(folder, "runtime");
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(runtime, { recursive: true });
  // A real Windows program that runs scripts.
  copyFileSync(windowsNode, join(runtime, "Klangfach.exe"));
  // A bare Debian names no language, and its tools then take nothing but ASCII.
  vi.stubEnv("LC_ALL", "C");
  release = await makeRelease({ folder, runtime, fingerprints: undefined });
  vi.unstubAllEnvs();
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
});

/** What the set-up unpacked and has not yet taken away. */
function leftovers(): string[] {
  const home = join(driveC, "users", userInfo().username);
  const temporary = [join(home, "AppData/Local/Temp"), join(home, "Temp")].find((folder) =>
    existsSync(folder),
  );
  return readdirSync(temporary ?? "").filter((name) => /^ns.+\.tmp$/.test(name));
}

/** A folder beside which the tests' stand-in for Electron lies. */
function programsFolder(): string {
  const folder = mkdtempSync(join(testsFolder, "setup-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 10 }));
  return folder;
}

test("on a Windows that can't run the program the set-up says so in the chosen language, and leaves everything as it is", async () => {
  const target = join(programsFolder(), "Klangfach");
  const pretend = (version: string) =>
    run("reg", "add", "HKCU\\Software\\Wine", "/v", "Version", "/d", version, "/f");
  onTestFinished(() => pretend("win10"));
  await pretend("win81");
  const setup = run(release.setup, `/D=${toWindowsPath(target)}`);
  const refusal = "Klangfach braucht Windows 10 oder neuer.";
  expect(await run(pressButtons, "Deutsch", "OK", refusal, "OK")).toBe(0);
  expect(await setup).toBe(1);
  expect(existsSync(target)).toBe(false);
});

test("whoever clicks through the set-up finds the program open, and its icon in the start menu", async () => {
  const target = join(programsFolder(), "Klangfach");
  await forget();
  rmSync(shortcut, { force: true });
  const earlier = leftovers();
  const setup = startOpener([release.setup, `/D=${toWindowsPath(target)}`], target);
  expect(await run(pressButtons, "OK", "Install", "Finish")).toBe(0);
  await using program = steerProgram(setup.opened());
  await (await program.page()).getByText("DIZ-").first().waitFor();
  expect(readFileSync(shortcut, "latin1")).toContain(toWindowsPath(join(target, "Klangfach.exe")));
  await expect.poll(leftovers).toEqual(earlier);
});

test("the set-up installs a program that reads pictures, and mends it wherever it lies by now", async () => {
  const folder = programsFolder();
  const target = join(folder, "Musik/Klangfach");
  const page = join(target, "resources/app/web/index.html");
  await forget();
  expect(await run(release.setup, "/S", `/D=${toWindowsPath(target)}`)).toBe(0);
  const whole = readFileSync(page, "utf8");
  const expectMended = async () => {
    writeFileSync(page, "damaged");
    expect(await run(release.setup, "/S")).toBe(0);
    expect(readFileSync(page, "utf8")).toBe(whole);
  };
  writeFileSync(join(target, "Daten/collection.txt"), "40 years of records");
  await expectMended();
  expect(readFileSync(join(target, "Daten/collection.txt"), "utf8")).toBe("40 years of records");
  // What others have written goes along with its licences.
  const licences = readFileSync(join(target, "resources/app/licences.txt"), "utf8");
  expect(licences).toMatch(/react.*libvips.*LESSER.*leptonica.*tessdata_fast/s);

  // Somebody moved the folder here, and opened the program, which then renews its shortcut.
  const former = toWindowsPath(join(folder, "Programme/Klangfach"));
  await run("reg", "add", "HKCU\\Software\\Klangfach", "/v", "Folder", "/d", former, "/f");
  await expectMended();
  expect(readdirSync(folder)).toEqual(["Musik"]);

  // Without a note of its own the set-up program finds the folder by what an earlier version left.
  await forget();
  const { dataId, format } = JSON.parse(readFileSync(join(target, "Daten/Datenstand.json"), "utf8"));
  const profile = join(settings, "Klangfach");
  mkdirSync(profile, { recursive: true });
  onTestFinished(() => rmSync(profile, { recursive: true, force: true }));
  const pointer = { format, dataId, path: toWindowsPath(join(target, "Daten")) };
  writeFileSync(join(profile, "kf-portable-data-v1.json"), JSON.stringify(pointer));
  await expectMended();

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
  const words = [
    toWindowsPath(join(target, "Klangfach.exe")),
    forward(script),
    forward(target),
    forward(result),
  ];
  await once(startWine(words, { env: { ELECTRON_RUN_AS_NODE: "1" } }), "close");
  expect(readFileSync(result, "utf8")).toBe("256");
});
