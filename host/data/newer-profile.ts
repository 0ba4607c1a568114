/**
 * A browser engine throws page storage away that a newer one wrote in a form it doesn't know, and the collection lies
 * there. So an older program copies the profile before it opens it.
 */
import { rmSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { isLeftOut } from "../../install/data-backup";
import { compareVersions } from "../../install/versions";
import { errorMessage } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import { atomicWrite, renameOver } from "../files/atomic-write";
import { copyWhileInUse } from "../files/live-copy";
import { type DataFolders, readDataJson } from "./data-folder";

export const ENGINE_FILE = "browser-engine.json";
/** No version is so long that more of an earlier note would be left. */
const LONGEST_NOTE = 60;

/** Gives the folder of the copy, when one was needed. To be awaited before the profile is opened. */
export async function keepNewerProfile(
  { dataPath, sessionDataPath, userDataPath }: DataFolders,
  engine: string,
): Promise<string | undefined> {
  const file = join(userDataPath, ENGINE_FILE);
  const last = lastEngine(file);
  if (last === engine) return undefined;
  const isNewer = last !== undefined && compareVersions(last, engine) > 0;
  const copy = isNewer ? await copyProfile(sessionDataPath, join(dataPath, `Profil ${last}`)) : undefined;
  await noteEngine(file, engine);
  return copy;
}

async function noteEngine(file: string, version: string): Promise<void> {
  const note = `${JSON.stringify({ version })}\n`;
  await atomicWrite(file, note)
    // A full disk has no room for a second file, but for other letters in the one that is there.
    .catch(() => writeFile(file, note.padEnd(LONGEST_NOTE), { flag: "r+" }))
    // Only a later step back asks for it: no reason to keep the program closed now.
    .catch(() => undefined);
}

/** The engine that opened the profile last; nothing when that isn't known. */
function lastEngine(file: string): string | undefined {
  try {
    const stored = readDataJson(file);
    const version = isPlainRecord(stored) ? stored.version : undefined;
    return typeof version === "string" && compareVersions(version, "0") > 0 ? version : undefined;
  } catch {
    return undefined;
  }
}

async function copyProfile(profile: string, name: string): Promise<string> {
  const time = new Date().toISOString().slice(0, 19).replaceAll(":", "-");
  const copy = `${name} ${time}`;
  const unfinished = `${copy}.tmp`;
  try {
    await copyWhileInUse(profile, unfinished, (path) => isLeftOut(`Profil/${path}`));
    await renameOver(unfinished, copy);
  } catch (error) {
    rmSync(unfinished, { recursive: true, force: true });
    throw new Error(
      `Deine Daten wurden zuletzt mit einer neueren Version geöffnet. Die Sicherheitskopie, ohne die diese ältere sie nicht öffnet, ist nicht gelungen: ${errorMessage(error)}`,
      { cause: error },
    );
  }
  return copy;
}
