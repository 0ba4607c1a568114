/** Puts a staged program in its place. Whatever happens meanwhile, one whole program stands there afterwards. */
import { existsSync, lstatSync, mkdirSync, rmdirSync, rmSync } from "node:fs";
import { dirname, join } from "node:path";
import { dataPaths } from "../../host/data/data-folder";
import { renameOver } from "../../host/files/atomic-write";
import { flushFiles, flushFolder } from "../../host/files/flush";
import { allowReplacing } from "./program-files";
import { begin } from "./program-transaction3000";
import { recover } from "./recover";

interface CommitOptions {
  readonly target: string;
  readonly stage: string;
  /** What is replaced, in this order; a path that the stage lacks is removed. */
  readonly paths: readonly string[];
  /** Only where the stage has new data: where those of an earlier layout move to. */
  readonly earlierData?: string;
  finalCheck(): Promise<void>;
}

/** For a folder with an installation: file by file, each step of which can be undone, also after a power cut. */
export async function commitFiles(options: CommitOptions): Promise<void> {
  const { target, stage, paths, earlierData, finalCheck } = options;
  for (const path of paths) requireReplaceable(target, path);
  await flushStage(stage, paths);
  const transaction = await begin(target, stage, paths, earlierData);
  try {
    await transaction?.openShell();
    for (const path of paths) {
      const [staged, file] = [join(stage, path), join(target, path)];
      allowReplacing(file);
      if (existsSync(staged)) {
        mkdirSync(dirname(file), { recursive: true });
        // Over the old file, so that none is ever missing.
        await renameOver(staged, file);
      } else rmSync(file, { force: true, maxRetries: 5 });
    }
    if (earlierData !== undefined) {
      const { dataPath } = dataPaths(target);
      mkdirSync(dirname(earlierData), { recursive: true });
      if (existsSync(dataPath)) await renameOver(dataPath, earlierData);
      await renameOver(dataPaths(stage).dataPath, dataPath);
    }
    await finalCheck();
    transaction?.complete();
  } catch (error) {
    if (transaction) await undo(target, transaction.base);
    throw error;
  }
}

async function undo(target: string, originals: string): Promise<void> {
  try {
    await recover(target);
  } catch (cause) {
    throw new Error(`Die Wiederherstellung ist unvollständig. Originaldateien liegen in ${originals}`, {
      cause,
    });
  }
}

/** For a new folder: all at once. */
export async function commitWhole({ target, stage, paths, finalCheck }: CommitOptions): Promise<void> {
  await flushStage(stage, paths);
  if (existsSync(target)) rmdirSync(target);
  await renameOver(stage, target);
  try {
    await finalCheck();
  } catch (error) {
    await renameOver(target, stage);
    throw error;
  }
}

function requireReplaceable(target: string, path: string): void {
  const status = lstatSync(join(target, path), { throwIfNoEntry: false });
  if (status && !status.isFile()) throw new Error(`Ungültiger vorhandener Klangfach-Pfad: ${path}`);
  for (let folder = dirname(path); folder !== "."; folder = dirname(folder)) {
    const isFolder = lstatSync(join(target, folder), { throwIfNoEntry: false })?.isDirectory();
    if (isFolder === false) throw new Error(`Ungültiger Klangfach-Ordner: ${join(target, folder)}`);
  }
}

/** All that takes its place with the stage: program files, and data that were taken over. */
async function flushStage(stage: string, paths: readonly string[]): Promise<void> {
  await flushFiles(paths.map((path) => join(stage, path)).filter((file) => existsSync(file)));
  const { dataPath } = dataPaths(stage);
  if (existsSync(dataPath)) await flushFolder(dataPath);
}
