/** What the program keeps about Discogs: whose collection it is, the protected token, and the list of local covers. */
import { existsSync, readFileSync, statSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { type CoverIndex, createCoverIndex, MOST_COVERS } from "../../host/data/cover-index";
import { atomicWrite } from "../../host/files/atomic-write";
import { dataNames, settingsNames } from "../../shared/data-names";
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";

export interface DiscogsSettings {
  readonly version: 1;
  readonly username: string;
  /** Entries may have been tampered with; each is checked when it is used. */
  readonly covers: CoverIndex["covers"];
  /** The protected token as base64, and whom it belongs to. */
  readonly token?: string;
  readonly tokenUser?: string;
}

interface SettingsStore {
  get(): DiscogsSettings;
  /** Takes the new settings over once they are on the disk. */
  save(settings: DiscogsSettings): Promise<void>;
}

const MOST_BYTES = 4 * 1024 * 1024;

/** Fails with settings that can't be read, which are then left as they are. */
export function openSettings(userDataPath: string, dataPath: string): SettingsStore {
  const settingsFile = join(userDataPath, settingsNames.discogs);
  // Travels with the data folder, also to another computer.
  const indexFile = dataPath === userDataPath ? undefined : join(dataPath, dataNames.coverIndex);
  let settings = readSettings(settingsFile);
  if (indexFile && existsSync(indexFile)) settings = { ...settings, covers: readIndex(indexFile) };

  return {
    get: () => settings,
    async save(next) {
      const text = `${JSON.stringify(next)}\n`;
      if (Buffer.byteLength(text) > MOST_BYTES || Object.keys(next.covers).length > MOST_COVERS) {
        throw new CodedError("cache_io", "Das lokale Coververzeichnis ist voll.");
      }
      await keepOnDisk(async () => {
        await mkdir(userDataPath, { recursive: true });
        if (indexFile) {
          await mkdir(dataPath, { recursive: true });
          await atomicWrite(indexFile, `${JSON.stringify(createCoverIndex(next.covers))}\n`);
        }
        await atomicWrite(settingsFile, text);
      });
      settings = next;
    },
  };
}

/** A full disk must not look like a lost connection. */
export async function keepOnDisk(write: () => Promise<void>): Promise<void> {
  try {
    await write();
  } catch (cause) {
    throw new CodedError("cache_io", "Das Speichern ist fehlgeschlagen.", { cause });
  }
}

function readSettings(file: string): DiscogsSettings {
  if (!existsSync(file)) return { version: 1, username: "", covers: {} };
  const stored = readJson(file, "Coververzeichnis ist zu groß.");
  if (
    !isPlainRecord(stored) ||
    stored.version !== 1 ||
    typeof stored.username !== "string" ||
    !isCoverList(stored.covers)
  ) {
    throw new CodedError("cache_io", "Ungültige Discogs-Einstellung.");
  }
  return stored as unknown as DiscogsSettings;
}

function readIndex(file: string): CoverIndex["covers"] {
  const stored = readJson(file, "Portables Coververzeichnis ist zu groß.");
  if (
    !isPlainRecord(stored) ||
    stored.format !== "DIZ-PORTABLE-COVERS-1" ||
    stored.version !== 1 ||
    !isCoverList(stored.covers)
  ) {
    throw new CodedError("cache_io", "Ungültiges portables Coververzeichnis.");
  }
  return stored.covers;
}

function readJson(file: string, whenTooLarge: string): unknown {
  if (statSync(file).size > MOST_BYTES) throw new CodedError("cache_io", whenTooLarge);
  return JSON.parse(readFileSync(file, "utf8"));
}

function isCoverList(value: unknown): value is CoverIndex["covers"] {
  return isPlainRecord(value) && Object.keys(value).length <= MOST_COVERS;
}
