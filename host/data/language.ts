/** The language that the installer recorded: known before the user has chosen anything. */
import { lstatSync } from "node:fs";
import { join } from "node:path";
import type { LanguageBootstrap } from "../../shared/bridge";
import { errorCode } from "../../shared/errors";
import { isLanguage, type Language, reduceLanguage } from "../../shared/languages";
import { writeNewFile } from "../files/atomic-write";
import { plainPath1501 } from "../files/plain-path";
import { dataPaths, readDataJson } from "./data-folder";

const FILE_NAME = "kf-language3000.json";
const FILE_FORMAT = "DIZ-LANGUAGE-3000";
const MAX_FILE_BYTES = 4096;

const WINDOWS_LANGUAGES: ReadonlyMap<string, Language> = new Map([
  ["1031", "de"],
  ["1033", "en"],
  ["1032", "el"],
  ["1043", "nl"],
  ["1036", "fr"],
  ["1034", "es"],
  ["1046", "pt"],
  ["2070", "pt"],
  ["1049", "ru"],
]);

export function readLanguageBootstrap3000(options: {
  userDataPath?: string;
  privateEdition?: boolean;
  locale?: string;
}): LanguageBootstrap {
  const recorded = options.userDataPath === undefined ? undefined : recordedLanguage(options.userDataPath);
  if (recorded !== undefined) return { language: recorded, confirmed: true };
  if (options.privateEdition) return { language: "de", confirmed: true };
  return { language: reduceLanguage(options.locale) ?? "de", confirmed: false };
}

/** The language in which the setup program speaks: a Windows language id or a tag. */
export function setupLanguage3000(value: string | undefined): Language | undefined {
  return WINDOWS_LANGUAGES.get(value ?? "") ?? reduceLanguage(value);
}

type RecordedLanguage =
  | { saved: true; language: Language; confirmed: true }
  | { saved: false; reason: "existing-choice"; language: Language; confirmed: true }
  | { saved: false; reason: "no-confirmed-language" | "missing-profile" | "existing-state" | "unavailable" };

/** Hands the setup program's language over to the installed program, once. */
export function recordInstallerLanguage3000(
  programFolder: string,
  setupLanguage: string | undefined,
  { privateEdition = false } = {},
): RecordedLanguage {
  const language = privateEdition ? "de" : setupLanguage3000(setupLanguage);
  if (language === undefined) return { saved: false, reason: "no-confirmed-language" };
  try {
    const settingsFolder = plainPath1501(dataPaths(programFolder).userDataPath);
    if (!lstatSync(settingsFolder).isDirectory()) return { saved: false, reason: "missing-profile" };
    const existing = recordedLanguage(settingsFolder);
    if (existing !== undefined) {
      return { saved: false, reason: "existing-choice", language: existing, confirmed: true };
    }
    const record = { format: FILE_FORMAT, language, confirmed: true };
    writeNewFile(join(settingsFolder, FILE_NAME), `${JSON.stringify(record)}\n`);
    return { saved: true, language, confirmed: true };
  } catch (error) {
    return { saved: false, reason: errorCode(error) === "EEXIST" ? "existing-state" : "unavailable" };
  }
}

/** Nothing for a file that is missing, a link, too large or not exactly what the installer writes. */
function recordedLanguage(settingsFolder: string): Language | undefined {
  try {
    const record = readDataJson(join(plainPath1501(settingsFolder), FILE_NAME), MAX_FILE_BYTES);
    const { format, language, confirmed } = record as Record<string, unknown>;
    return format === FILE_FORMAT && confirmed === true && isLanguage(language) ? language : undefined;
  } catch {
    return undefined;
  }
}
