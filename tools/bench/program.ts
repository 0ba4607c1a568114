/** Programs with data of their own, for benchmarks that use the built program. */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build as bundle } from "esbuild";
import { startProgram } from "../../e2e/program";
import { createProgramFolder, type ProgramFolder } from "../../e2e/program-folder";
import { recordInstallerLanguage3000 } from "../../host/data/language";
import { repository } from "../build";

/** The page can import each of the scripts, which lie in the folder `page`, from `/<name>-bench.js`. */
export async function createBenchFolder(...scripts: string[]): Promise<ProgramFolder> {
  const folder = createProgramFolder();
  recordInstallerLanguage3000(folder.path, "de");
  await bundle({
    absWorkingDir: repository,
    bundle: true,
    entryNames: "[name]-bench",
    entryPoints: scripts.map((script) => `tools/bench/page/${script}.ts`),
    format: "esm",
    outdir: folder.host("web"),
  });
  return folder;
}

/** With a place for music, which the program may read. */
export async function createMusicFolder(...scripts: string[]): Promise<ProgramFolder> {
  const folder = await createBenchFolder(...scripts);
  const device = { primaryRoot: join(folder.path, "Musik"), fallbackRoot: null, autoScan: false };
  mkdirSync(folder.data("Einstellungen"), { recursive: true });
  writeFileSync(
    folder.data("Einstellungen/music-device-1500.json"),
    JSON.stringify({ ...device, approvedRoots: [device.primaryRoot] }),
  );
  return folder;
}

/** Lets the page store so many made-up media. Needs its script `collection`. */
export async function fillProgram(folder: ProgramFolder, media: number): Promise<void> {
  await using program = startProgram(folder);
  const page = await program.page();
  await page.evaluate(async (media) => {
    const path = "/collection-bench.js";
    const { fillCollection }: typeof import("./page/collection") = await import(path);
    await fillCollection(media);
  }, media);
  await program.close();
}
