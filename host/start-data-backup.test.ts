/*
 * Runs real backups in a child process and looks at what they leave on disk. The backup script is
 * bundled once for all tests; scriptCommand starts it with the Node binary that runs the tests,
 * while inPlace puts a one-line script there instead, so that a test can choose how the process
 * ends. Each test makes its own program folder and calls createDataBackup itself, which keeps the
 * record of running backups apart. Large files of zeros make a copy last long enough to be killed
 * or stopped halfway.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Desktop } from "../desktop/desktop";
import { waitUntil } from "../shared/testing/wait";
import { inventory } from "./files/proven-copy";
import { testFolder } from "./files/testing/test-folder";
import { bundleProgram } from "./processes/testing/bundle-program";
import { createDataBackup } from "./start-data-backup";
import { linuxTest } from "./testing/linux-test";
import { programFolder } from "./testing/program";

let script: string;
beforeAll(() => {
  // afterAll removes the folder that holds the returned path, so the bundle has to lie directly in
  // the temporary folder made here.
  script = bundleProgram("host/data-backup.ts", mkdtempSync(join(tmpdir(), "backup-")));
});
afterAll(() => rmSync(dirname(script), { recursive: true }));

/**
 * Ignores the script path that startDataBackup passes and names the bundle made above.
 */
const scriptCommand: Desktop["scriptCommand"] = () => ({
  command: process.execPath,
  args: [script],
  env: {},
});

/** A file of zeros, which takes no time to make. */
function makeLarge(file: string, bytes: number): void {
  // truncateSync needs a file that exists; a length past its end fills the gap with zeros.
  writeFileSync(file, "");
  truncateSync(file, bytes);
}

/** Ends as the script says, in place of a backup. */
const inPlace = (script: string): Desktop["scriptCommand"] => {
  // startDataBackup still adds the two folders after these arguments. Node only hands them to the
  // script in process.argv.
  return () => ({ command: process.execPath, args: ["-e", script], env: {} });
};

const KEPT = {
  "Daten/music-library-1500.json": "{}",
  "Daten/kf-covers/LOG": "cover",
  "Daten/Einstellungen/Local State": "{}",
  "Daten/Einstellungen/kf-cloud-v1.json": "{}",
  "Daten/Profil/IndexedDB/page.indexeddb.leveldb/000003.log": "records",
  "Daten/Profil/Local Storage/leveldb/CURRENT": "x",
};
/**
 * Several lie close to kept files, so that a rule too wide or too narrow shows: kf-covers/LOG is
 * copied but leveldb/LOG.old isn't, and 000003.log is but the LOCK beside it isn't.
 */
const LEFT_OUT = {
  "Daten/Einstellungen/diz-backup-status.json": '{"path":"/earlier"}',
  "Daten/Einstellungen/Complete-Audio-1970/song": "x",
  "Daten/Einstellungen/diz-audio1601-Ab12Cd/song.wav": "x",
  "Daten/Einstellungen/Crashpad/reports/1": "x",
  "Daten/Einstellungen/GPUCache/index": "x",
  "Daten/Einstellungen/lockfile": "",
  "Daten/Profil/Cache/Cache_Data/index": "x",
  "Daten/Profil/DIPS-wal": "x",
  "Daten/Profil/Network/Cookies": "x",
  "Daten/Profil/IndexedDB/page.indexeddb.leveldb/LOCK": "",
  "Daten/Profil/Local Storage/leveldb/LOG.old": "x",
};

test("a backup holds all data but what the program makes anew", async () => {
  const { programDirectory } = programFolder({ files: { ...KEPT, ...LEFT_OUT } });
  const destination = join(testFolder(), "new/Klangfach-Datensicherungen");
  const startDataBackup = createDataBackup();
  // Not awaited: an async function runs at once up to its first wait, so the folder is already
  // noted as running when the second call looks.
  const backup = startDataBackup({ programDirectory, destination, scriptCommand });
  await expect(startDataBackup({ programDirectory, destination, scriptCommand })).rejects.toThrow(
    "Eine Datensicherung läuft bereits.",
  );
  const { path, time } = await backup;
  expect(Date.now() - Date.parse(time)).toBeLessThan(60_000);
  // The dot takes the path separator of either platform. The time is in ISO form with dashes for
  // its colons, which Windows allows in no file name.
  expect(path).toMatch(/Datensicherungen.\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z-[0-9a-f]{8}$/);
  expect(readdirSync(destination)).toHaveLength(1);
  // Whole sorted lists are compared, so a file too many fails as surely as one too few.
  // Datenstand.json is in neither table and still expected.
  const expected = [...Object.keys(KEPT), "Daten/Datenstand.json"].sort();
  expect([...inventory(path).keys()].sort()).toEqual(expected);
  for (const [name, content] of Object.entries(KEPT)) {
    expect(readFileSync(join(path, name), "utf8")).toBe(content);
  }
});

linuxTest("a backup that fails says why and leaves nothing half done", async () => {
  const { programDirectory } = programFolder();
  const data = join(programDirectory, "Daten");
  const destination = testFolder();
  const startDataBackup = createDataBackup();
  for (const inside of [data, join(data, "Profil/backups")]) {
    await expect(startDataBackup({ programDirectory, destination: inside, scriptCommand })).rejects.toThrow(
      "Wähle einen Sicherungsordner außerhalb von Daten.",
    );
  }
  // The refusal has to come before the destination is made, or a new folder would already lie
  // inside the data.
  expect(existsSync(join(data, "Profil/backups"))).toBe(false);

  // Even a link to a file within the data is refused.
  symlinkSync("Datenstand.json", join(data, "link"));
  await expect(startDataBackup({ programDirectory, destination, scriptCommand })).rejects.toThrow(
    "Verknüpfungen im Datenordner werden nicht übernommen.",
  );
  expect(readdirSync(destination)).toEqual([]);
  // No status file was written for the failed backup.
  expect(readdirSync(join(data, "Einstellungen"))).toEqual([]);
});

test("what a killed backup left behind goes with the next one, and nothing else", async () => {
  const { programDirectory } = programFolder({ files: KEPT });
  // Takes the copy a moment.
  makeLarge(join(programDirectory, "Daten/large"), 300_000_000);
  const destination = testFolder();
  const startDataBackup = createDataBackup();
  const killed = startDataBackup({ programDirectory, destination, scriptCommand });
  // The rejection may come before the expect below listens for it, and Node would then report it
  // as unhandled.
  killed.catch(() => {});
  const leftover = (await waitUntil(() => readdirSync(destination)[0])) ?? "";
  // The name splits at its dashes: ".in-arbeit-0a1b2c3d-4711-…" gives ".in", "arbeit", "0a1b2c3d",
  // "4711" and so on, and slice(2) drops the first two.
  const [computer, pid, time] = leftover.split("-").slice(2);
  process.kill(Number(pid), "SIGKILL");
  await expect(killed).rejects.toThrow("Die Datensicherung konnte nicht abgeschlossen werden.");
  // Without an abort signal startDataBackup clears nothing away, so the folder of the killed
  // process stays.
  expect(readdirSync(destination)).toEqual([leftover]);

  // Each must stay for a reason of its own: the first names a process that still lives, this one;
  // the second another computer, where the pid says nothing; the third lacks the parts of such a
  // name.
  const others = [
    `.in-arbeit-${computer}-${process.pid}-${Date.now()}-running`,
    `.in-arbeit-00000000-${pid}-${time}-elsewhere`,
    ".in-arbeit-mine",
  ];
  for (const name of others) mkdirSync(join(destination, name));
  rmSync(join(programDirectory, "Daten/large"));
  const { path } = await startDataBackup({ programDirectory, destination, scriptCommand });
  expect(readdirSync(destination).sort()).toEqual([...others, basename(path)].sort());
});

test("a backup says how far it is, and once stopped leaves nothing", async () => {
  const { programDirectory } = programFolder({ files: KEPT });
  // A share of the work each.
  for (let file = 0; file < 40; file++) {
    // One of forty files is about 2.5 % of the work, so a report above 0 comes long before 100.
    makeLarge(join(programDirectory, `Daten/large${file}`), 20_000_000);
  }
  const destination = testFolder();
  const stop = new AbortController();
  const told: number[] = [];
  const onProgress = (percent: number) => {
    told.push(percent);
    if (percent > 0) stop.abort();
  };
  const backup = createDataBackup()({
    programDirectory,
    destination,
    scriptCommand,
    signal: stop.signal,
    onProgress,
  });
  // The killed process alone would give the message of an unfinished backup; the abort replaces
  // it.
  await expect(backup).rejects.toThrow("aborted");
  expect(told.at(-1)).toBeGreaterThan(0);
  expect(told.at(-1)).toBeLessThan(100);
  expect(readdirSync(destination)).toEqual([]);
});

test("every end of the process but a proven one is a failure", async () => {
  const { programDirectory } = programFolder();
  const settings = join(programDirectory, "Daten/Einstellungen");
  const startDataBackup = createDataBackup();
  const start = (command: Desktop["scriptCommand"]) =>
    startDataBackup({ programDirectory, destination: "/backups", scriptCommand: command });
  const unproven = "Die fertige Datensicherung konnte nicht bestätigt werden.";
  const unfinished = "Die Datensicherung konnte nicht abgeschlossen werden.";
  // An exit code of 0 isn't enough while no status file names the backup.
  await expect(start(inPlace(""))).rejects.toThrow(unproven);
  writeFileSync(join(settings, "diz-backup-status.json"), "{}");
  await expect(start(inPlace(""))).rejects.toThrow(unproven);
  await expect(start(inPlace("process.exitCode = 1"))).rejects.toThrow(unfinished);
  // A process ended by a signal has null as its exit code, which counts as a failure too.
  await expect(start(inPlace("process.kill(process.pid, 'SIGKILL')"))).rejects.toThrow(unfinished);
  await expect(start(() => ({ command: "/missing", args: [], env: {} }))).rejects.toThrow("ENOENT");

  const guard = { format: "DIZ-UPDATE-GUARD-1", pid: process.pid };
  writeFileSync(join(settings, "kf-update-in-progress.json"), JSON.stringify(guard));
  // The script does nothing, so this message can only come from openLocalData, before a process is
  // started.
  await expect(start(inPlace(""))).rejects.toThrow("Klangfach wird gerade aktualisiert.");
});
