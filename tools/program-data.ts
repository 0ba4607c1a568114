import { existsSync, mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { join } from "node:path";
import { dataPaths } from "../host/data/data-folder";
import { prepareDirectData } from "../host/data/prepare-data";
import { renameOver } from "../host/files/atomic-write";

/** Gives a program folder its own data the first time, whole or not at all, as an installation does. */
export async function ensureData(programFolder: string): Promise<void> {
  const { dataPath } = dataPaths(programFolder);
  if (existsSync(dataPath)) return;
  mkdirSync(programFolder, { recursive: true });
  const stage = mkdtempSync(join(programFolder, ".stage-"));
  try {
    await renameOver(prepareDirectData({ target: programFolder, stage }).dataPath, dataPath);
  } finally {
    rmSync(stage, { recursive: true, force: true });
  }
}
