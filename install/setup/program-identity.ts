/** Which build a program folder holds. The edition stands in the build's description and in the main module. */
import { lstatSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { plainPath1501 } from "../../host/files/plain-path";
import { sha256Hex } from "../../host/files/sha256";
import { CodedError } from "../../shared/errors";
import { isPlainRecord, objectOf } from "../../shared/json";
import { WEB_FOLDER } from "../package-paths";
import { technicalCode1501, versionParts } from "../versions";
import { EXECUTABLE } from "./program-files";

export const METADATA_FILE = "resources/app/build-edition.json";
export const MAIN_MODULE = "resources/app/main.js";
export const IDENTITY_FILES = [METADATA_FILE, MAIN_MODULE, EXECUTABLE];
export const STARTUP_FILE = `${WEB_FOLDER}startup-config1501.js`;
/** The start configuration of a public build names no prepared collection. */
export const PUBLIC_STARTUP = /^\s*__KF_PRIVATE_STARTUP_1501__\s*=\s*null;\s*$/;
const PUBLIC_STARTUP_TEXT = "__KF_PRIVATE_STARTUP_1501__ = null;\n";
const MOST_METADATA_BYTES = 2 * 1024 * 1024;

export type Edition = "demo" | "private";

export interface ProgramIdentity {
  readonly version: string;
  readonly versionCode: number;
  readonly build: string;
}

/** The build's description of itself, with all that it says beside these. */
export interface ProgramRelease extends ProgramIdentity {
  readonly edition: Edition;
  readonly label?: string;
  readonly displayLabel?: string;
  /** The version of the desktop shell, and with it of the browser engine. */
  readonly electron?: string;
}

export function historyError(message: string): CodedError {
  return new CodedError("program_history", message);
}

function isEdition(value: unknown): value is Edition {
  return value === "demo" || value === "private";
}

/** Whether a description names this program for this system. */
export function isOwnRelease(value: unknown): value is Record<string, unknown> & { edition: Edition } {
  return (
    isPlainRecord(value) && value.product === "KF" && value.platform === "windows" && isEdition(value.edition)
  );
}

export function identity(release: unknown): ProgramIdentity {
  const { version, versionCode, build } = objectOf(release);
  versionParts(version);
  const code = technicalCode1501(versionCode);
  if (!isOwnRelease(release) || typeof build !== "string" || !/^A\d{10}$/.test(build)) {
    throw historyError("Die Programmstand-Identität ist ungültig.");
  }
  return { version: version as string, versionCode: code, build };
}

export function same(a: ProgramIdentity, b: ProgramIdentity): boolean {
  return a.version === b.version && a.versionCode === b.versionCode && a.build === b.build;
}

export function idFor(release: unknown): string {
  const { version, versionCode, build } = identity(release);
  return sha256Hex(JSON.stringify({ version, versionCode, build }));
}

export function labelOf({ displayLabel, label, version }: ProgramRelease): string {
  return displayLabel || label || `DIZ-${version}`;
}

const EDITION_DECLARATION = /\bBUILD_EDITION = "(demo|private)";/g;

/** The edition that a main module declares; nothing when it doesn't do so exactly once. */
export function declaredEdition(mainModule: string): Edition | undefined {
  const [declaration, ...others] = [...mainModule.matchAll(EDITION_DECLARATION)];
  return others.length === 0 ? (declaration?.[1] as Edition | undefined) : undefined;
}

export function declareEdition(mainModule: string, from: Edition, to: Edition): string {
  return mainModule.replace(`BUILD_EDITION = "${from}";`, `BUILD_EDITION = "${to}";`);
}

export function withEdition(metadata: string, edition: Edition): string {
  return `${JSON.stringify({ ...JSON.parse(metadata), edition }, undefined, 2)}\n`;
}

/** The public form of a program file: a saved state never fixes whose program it is. */
export function canonical(path: string, content: Buffer): Buffer {
  if (path === METADATA_FILE) return Buffer.from(withEdition(content.toString("utf8"), "demo"));
  if (path === MAIN_MODULE) return Buffer.from(declareEdition(content.toString("utf8"), "private", "demo"));
  return path === STARTUP_FILE ? Buffer.from(PUBLIC_STARTUP_TEXT) : content;
}

/** Reads whose program a folder holds, and proves that its parts agree on it. */
export function verifyIdentity(folder: string, expected?: ProgramIdentity): ProgramRelease {
  const file = plainPath1501(join(folder, METADATA_FILE), folder);
  const status = lstatSync(file);
  if (!status.isFile() || status.size > MOST_METADATA_BYTES) {
    throw historyError("Ungültige Programmstandsicherung.");
  }
  const release: ProgramRelease = JSON.parse(readFileSync(file, "utf8"));
  const found = identity(release);
  if (expected && !same(found, expected)) {
    throw historyError("Die gesicherte Programmkennung stimmt nicht überein.");
  }
  const mainModule = readFileSync(plainPath1501(join(folder, MAIN_MODULE), folder), "utf8");
  const isWhole = lstatSync(join(folder, EXECUTABLE), { throwIfNoEntry: false })?.isFile();
  if (declaredEdition(mainModule) !== release.edition || !isWhole) {
    throw historyError("Die Programmstandsicherung gehört nicht eindeutig zu Klangfach.");
  }
  return release;
}

/** Whether a program keeps its data in the folder beside it, in the layout that this one uses. */
export function layout2Compatible(folder: string): boolean {
  try {
    const mainModule = readFileSync(plainPath1501(join(folder, MAIN_MODULE), folder), "utf8");
    return /\bDATA_LAYOUT = 2;/.test(mainModule) && /\(dataPath, "Einstellungen"\)/.test(mainModule);
  } catch {
    return false;
  }
}
