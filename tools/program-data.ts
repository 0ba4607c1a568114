import { existsSync, mkdirSync, mkdtempSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { dataPaths } from "../host/data-folder";
import { prepareDirectData } from "../host/prepare-data";

/** Gives a program folder its own data the first time, whole or not at all, as an installation does. */
export function ensureData(programFolder: string): void {
  const { dataPath } = dataPaths(programFolder);
  if (existsSync(dataPath)) return;
  mkdirSync(programFolder, { recursive: true });
  const stage = mkdtempSync(join(programFolder, ".stage-"));
  try {
    renameSync(prepareDirectData({ target: programFolder, stage }).dataPath, dataPath);
  } finally {
    rmSync(stage, { recursive: true, force: true });
  }
}
