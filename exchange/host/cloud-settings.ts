/** Which folder this computer shares its collection through, and the id by which the other devices know it. */
import { randomUUID } from "node:crypto";
import { mkdirSync, readFileSync, realpathSync, statSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { isAbsolute, join } from "node:path";
import { atomicWrite } from "../../host/files/atomic-write";
import { sha256Hex } from "../../host/files/sha256";
import { DEFAULT_CLOUD_SCOPE } from "../../shared/cloud-folder";
import { settingsNames } from "../../shared/data-names";
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";

export interface CloudFolderSettings {
  readonly version: 1;
  readonly deviceId: string;
  /** The real path; empty while none is picked. */
  readonly folder: string;
  readonly scope: string;
  readonly syncEnabled: boolean;
  readonly backupEnabled: boolean;
}

interface CloudSettings {
  get(): CloudFolderSettings;
  /** Takes effect only once it is on the disk. */
  save(changes?: Partial<CloudFolderSettings>): Promise<void>;
  /** Whether all that `get` gives has been saved. */
  isSaved(): boolean;
}

const PLACES_FILE = "kf-device-places.json";
const LARGEST_FILE = 16384;

export function openCloudSettings(settingsFolder: string, computerName: string): CloudSettings {
  const file = join(settingsFolder, settingsNames.cloudFolder);
  const placesFile = join(settingsFolder, PLACES_FILE);
  const place = placeOf(settingsFolder, computerName);
  const stored = readSettings(file);
  const places = readPlaces(placesFile);

  // Whoever copies the program's folder to another computer copies the device id as well, but others must tell the two
  // apart.
  const deviceId = places ? (places.get(place) ?? randomUUID()) : (stored?.deviceId ?? randomUUID());
  let settings: CloudFolderSettings = stored
    ? { ...stored, deviceId }
    : {
        version: 1,
        deviceId,
        folder: "",
        scope: DEFAULT_CLOUD_SCOPE,
        syncEnabled: false,
        backupEnabled: false,
      };
  let saved = stored?.deviceId === deviceId && places?.get(place) === deviceId;

  return {
    get: () => settings,
    isSaved: () => saved,
    async save(changes) {
      const next = { ...settings, ...changes };
      await mkdir(settingsFolder, { recursive: true });
      const known = new Map(places).set(place, deviceId);
      await atomicWrite(placesFile, `${JSON.stringify(Object.fromEntries(known))}\n`);
      await atomicWrite(file, `${JSON.stringify(next)}\n`);
      settings = next;
      saved = true;
    },
  };
}

/** Stands for this folder on this computer, without telling either's name. */
function placeOf(settingsFolder: string, computerName: string): string {
  mkdirSync(settingsFolder, { recursive: true });
  return sha256Hex(`${computerName}\n${realpathSync(settingsFolder)}`);
}

function readSettings(file: string): CloudFolderSettings | undefined {
  const size = statSync(file, { throwIfNoEntry: false })?.size;
  if (size === undefined) return undefined;
  const value = size <= LARGEST_FILE ? parse(readFileSync(file, "utf8")) : undefined;
  if (!isSettings(value)) throw new CodedError("settings", "Ungültige Ordnereinstellung.");
  return value;
}

function isSettings(value: unknown): value is CloudFolderSettings {
  return (
    isPlainRecord(value) &&
    value.version === 1 &&
    isDeviceId(value.deviceId) &&
    typeof value.folder === "string" &&
    (value.folder === "" || isAbsolute(value.folder)) &&
    typeof value.scope === "string" &&
    typeof value.syncEnabled === "boolean" &&
    typeof value.backupEnabled === "boolean"
  );
}

function isDeviceId(value: unknown): value is string {
  return typeof value === "string" && /^[0-9a-f-]{36}$/.test(value);
}

/** The device ids by place; nothing when no such file can be read, and then the present id stays. */
function readPlaces(file: string): Map<string, string> | undefined {
  const size = statSync(file, { throwIfNoEntry: false })?.size;
  const value = size === undefined ? undefined : parse(readFileSync(file, "utf8"));
  if (!isPlainRecord(value)) return undefined;
  return new Map(Object.entries(value).filter((pair): pair is [string, string] => isDeviceId(pair[1])));
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
