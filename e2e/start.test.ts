import { readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { acquireGuard } from "../install/update-guard";
import { buildMetadata } from "../tools/build-metadata";
import { linuxProgramTest } from "./linux-program-test";
import { startProgram } from "./program";
import { createProgramFolder, type ProgramFolder } from "./program-folder";

linuxProgramTest("a new program folder opens with its page; a second start brings it forward", async () => {
  using folder = createProgramFolder();
  await using program = startProgram(folder);
  const page = await program.page();
  await expect.poll(() => page.locator("section > p").first().textContent()).toBe("Klangfach");
  const info = await page.evaluate(() => JSON.parse(window.KFNative?.appInfo?.() ?? "{}"));
  const { version, versionCode, displayLabel } = buildMetadata().edition;
  expect(info).toMatchObject({
    version,
    versionCode,
    displayVersion: displayLabel,
    languageBootstrap: { confirmed: false },
  });

  program.tell({ type: "minimize" });
  const isForeground = () =>
    page.evaluate(() => JSON.parse(window.KFNative?.startupState?.() ?? "{}").foreground);
  await expect.poll(isForeground).toBe(false);
  await using second = startProgram(folder);
  expect(await second.ended).toBe(0);
  await expect.poll(isForeground).toBe(true);
  expect([...program.dialogs, ...second.dialogs]).toEqual([]);
});

interface Refusal {
  why: string;
  damage: (folder: ProgramFolder) => void;
  message: RegExp;
}
const refusals: Refusal[] = [
  {
    why: "a missing folder",
    damage: (folder) => rmSync(folder.data("Profil"), { recursive: true }),
    message: /ENOENT.*Profil/,
  },
  {
    why: "data of an earlier layout",
    damage: (folder) => {
      const marker = folder.data("Datenstand.json");
      writeFileSync(marker, readFileSync(marker, "utf8").replace('"layout":2', '"layout":1'));
    },
    message: /^Bitte das Klangfach-Setup zur Datenübernahme ausführen\.$/,
  },
];
const runningUpdate: Refusal = {
  why: "a running update",
  damage: (folder) => acquireGuard(folder.data("Einstellungen")),
  message: /^Klangfach wird gerade aktualisiert\. Bitte warte, bis das Update beendet ist\.$/,
};

test.each(refusals)("$why is told in the failure box and nothing is changed", refuseToStart);
linuxProgramTest.each([runningUpdate])("$why is told in a box that closes by itself", refuseToStart);

async function refuseToStart({ damage, message }: Refusal): Promise<void> {
  using folder = createProgramFolder();
  damage(folder);
  const before = contents(folder.data());
  await using program = startProgram(folder);
  expect(await program.ended).toBe(0);
  const told = program.dialogs.map(({ kind, options }) => ({
    title: options.title,
    text: kind === "error" ? options.content : kind === "message" && options.message,
  }));
  expect(told).toEqual([{ title: "Klangfach konnte nicht starten", text: expect.stringMatching(message) }]);
  expect(contents(folder.data())).toEqual(before);
}

test("files of another build stop the start before anything else", async () => {
  using folder = createProgramFolder();
  writeFileSync(folder.host("build-edition.json"), '{"edition":"demo","version":"3.0"}');
  const before = contents(folder.data());
  await using program = startProgram(folder);
  expect(await program.ended).toBe(1);
  expect(program.errors()).toContain("Invalid build metadata");
  expect(program.dialogs).toMatchObject([
    {
      options: { title: "Klangfach konnte nicht starten", content: expect.stringMatching(/Setup.*Invalid/s) },
    },
  ]);
  expect(contents(folder.data())).toEqual(before);
});

/** Every path in a folder with its text; folders have none. */
function contents(folder: string): Record<string, string> {
  const paths = readdirSync(folder, { recursive: true, encoding: "utf8" }).sort();
  return Object.fromEntries(
    paths.map((path) => {
      const file = join(folder, path);
      return [path, statSync(file).isFile() ? readFileSync(file, "latin1") : ""];
    }),
  );
}
