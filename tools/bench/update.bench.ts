/** Whether music goes on while the program fetches, proves and unpacks its next release. */
import { randomBytes } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buildProgram } from "../../e2e/build-program";
import { hearSilences, makeCutTone } from "../../e2e/heard-silences";
import { askMusic } from "../../e2e/music";
import { completeProgram, packNextRelease } from "../../e2e/next-release";
import { startServices } from "../../e2e/outside-services";
import { click, startProgram } from "../../e2e/program";
import type { ProgramFolder } from "../../e2e/program-folder";
import { CATALOG_URL1200, PROGRAM_URL1501 } from "../../install/updates/addresses";
import { createMusicFolder } from "./program";
import type { Row } from "./run";

/** With the program itself some 300, which is nearly the most that it takes. */
const ADDED_MB = 280;
const LOOK_MS = 50;

interface Sound {
  readonly behind: number;
  readonly silentFor: number;
}

export async function* bench(): AsyncIterable<Row> {
  await buildProgram();
  using folder = await createMusicFolder();
  // Titles follow one another meanwhile, with no silence in the tone that they were cut from.
  makeCutTone(join(folder.path, "Musik"), 6);
  completeProgram(folder.path);
  const { archive, catalogue } = await packLargeRelease(folder);
  await using _services = await startServices({
    [CATALOG_URL1200.replace("https://", "")]: catalogue,
    [PROGRAM_URL1501.replace("https://", "")]: archive,
  });
  const temporary = mkdtempSync(join(tmpdir(), "klangfach-bench-"));
  const { TMPDIR } = process.env;
  process.env.TMPDIR = temporary;
  try {
    await using program = startProgram(folder);
    const page = await program.page();
    const silences = await hearSilences(page, folder);
    await askMusic(page, { action: "scan" });
    await page.locator(".selection-bar input").check();
    await page.locator("[data-field-id1988='3581']").click();
    while ((await silences()).length === 0) await page.waitForTimeout(LOOK_MS);
    await click(page, "Zur Startauswahl", "Updates öffnen");
    const start = performance.now();
    await click(page, "Update herunterladen und installieren");
    const looks: Sound[] = [];
    let isOver = false;
    const ended = program.ended.then(() => {
      isOver = true;
    });
    while (!isOver) {
      // The page is gone a moment before the program.
      const sound = await page.evaluate<Sound | undefined>("soundNow").catch(() => undefined);
      const heard = await silences().catch(() => []);
      if (sound) looks.push({ ...sound, silentFor: Math.max(sound.silentFor, ...heard) });
      await Promise.race([ended, new Promise((resolve) => setTimeout(resolve, LOOK_MS))]);
    }
    if (looks.length === 0) throw new Error("Nothing was heard.");
    const megabytes = (archive.length / 1e6).toFixed(0);
    const seconds = ((performance.now() - start) / 1000).toFixed(0);
    const what = `while an update of ${megabytes} MB is fetched, proved and handed over (${seconds} s)`;
    yield {
      what: `longest silence in a tone ${what}`,
      milliseconds: Math.max(...looks.map(({ silentFor }) => silentFor)),
      goal: 20,
    };
    yield {
      what: `how far the sound falls behind the clock ${what}`,
      milliseconds: Math.max(...looks.map(({ behind }) => behind)),
      goal: 20,
    };
  } finally {
    if (TMPDIR === undefined) delete process.env.TMPDIR;
    else process.env.TMPDIR = TMPDIR;
    rmSync(temporary, { recursive: true, force: true });
  }
}

/** The next release with so much more in it that its package has the size of a real one. */
async function packLargeRelease(folder: ProgramFolder) {
  const files = Array.from({ length: 12 }, (_, index) => folder.host(`large-${index}.bin`));
  // Six bits of each byte are random, so that a quarter can be packed away.
  for (const file of files) {
    writeFileSync(
      file,
      randomBytes((ADDED_MB * 1e6 * 1.28) / files.length).map((byte) => byte & 63),
    );
  }
  const release = await packNextRelease(folder, "3.0.1");
  for (const file of files) rmSync(file);
  return release;
}
