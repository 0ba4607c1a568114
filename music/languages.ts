/**
 * Languages as tags, folder rules and users write them, and the one form in which records hold them. A language is
 * never guessed: what the table doesn't know stays as it was written.
 */
import { isPlainRecord } from "../shared/json";
import type { MusicLanguageRule1501, MusicRecord1500 } from "../shared/music";
import { norm } from "../shared/text";
import { relative } from "./paths";
import { remember, sharedList } from "./values";

/** Each canonical language with all other ways of writing it. */
const languages: readonly (readonly [canonical: string, ...aliases: string[]])[] = [
  ["de", "deu", "ger", "German", "Deutsch"],
  ["en", "eng", "English", "Englisch"],
  ["nl", "nld", "dut", "Dutch", "Nederlands", "Niederlaendisch", "Niederländisch"],
  ["fr", "fra", "fre", "French", "Français", "Franzoesisch", "Französisch"],
  ["es", "spa", "Spanish", "Español", "Spanisch"],
  ["pt", "por", "Portuguese", "Português", "Portugiesisch"],
  ["ru", "rus", "Russian", "Русский", "Russisch"],
  ["el", "ell", "gre", "Greek", "Ελληνικά", "Griechisch"],
  ["it", "ita", "Italian", "Italiano", "Italienisch"],
  ["tr", "tur", "Turkish", "Türkçe", "Tuerkisch", "Türkisch"],
  ["pl", "pol", "Polish", "Polski", "Polnisch"],
  ["ar", "ara", "Arabic", "Arabisch"],
  ["he", "heb", "Hebrew", "Hebraeisch", "Hebräisch"],
  ["hi", "hin", "Hindi"],
  ["ja", "jpn", "Japanese", "日本語", "Japanisch"],
  ["ko", "kor", "Korean", "한국어", "Koreanisch"],
  ["zh", "zho", "chi", "Chinese", "中文", "Chinesisch"],
  ["cs", "ces", "cze", "Czech", "Čeština", "Tschechisch"],
  ["da", "dan", "Danish", "Dansk", "Daenisch", "Dänisch"],
  ["sv", "swe", "Swedish", "Svenska", "Schwedisch"],
  ["no", "nor", "Norwegian", "Norsk", "Norwegisch"],
  ["fi", "fin", "Finnish", "Suomi", "Finnisch"],
  ["is", "isl", "ice", "Icelandic", "Íslenska", "Islaendisch", "Isländisch"],
  ["hu", "hun", "Hungarian", "Magyar", "Ungarisch"],
  ["ro", "ron", "rum", "Romanian", "Română", "Rumaenisch", "Rumänisch"],
  ["bg", "bul", "Bulgarian", "Български", "Bulgarisch"],
  ["uk", "ukr", "Ukrainian", "Українська", "Ukrainisch"],
  ["hr", "hrv", "Croatian", "Hrvatski", "Kroatisch"],
  ["sr", "srp", "Serbian", "Српски", "Serbisch"],
  ["sk", "slk", "slo", "Slovak", "Slovenčina", "Slowakisch"],
  ["sl", "slv", "Slovenian", "Slovenščina", "Slowenisch"],
  ["et", "est", "Estonian", "Eesti", "Estnisch"],
  ["lv", "lav", "Latvian", "Latviešu", "Lettisch"],
  ["lt", "lit", "Lithuanian", "Lietuvių", "Litauisch"],
  ["ca", "cat", "Catalan", "Català", "Katalanisch"],
  ["eu", "eus", "baq", "Basque", "Euskara", "Baskisch"],
  ["gl", "glg", "Galician", "Galego", "Galicisch"],
  ["cy", "cym", "wel", "Welsh", "Cymraeg", "Walisisch"],
  ["ga", "gle", "Irish", "Gaeilge", "Irisch"],
  ["af", "afr", "Afrikaans"],
  ["id", "ind", "Indonesian", "Bahasa Indonesia", "Indonesisch"],
  ["ms", "msa", "may", "Malay", "Bahasa Melayu", "Malaiisch"],
  ["th", "tha", "Thai", "ไทย", "Thailaendisch", "Thailändisch"],
  ["vi", "vie", "Vietnamese", "Tiếng Việt", "Vietnamesisch"],
  ["ta", "tam", "Tamil"],
  ["te", "tel", "Telugu"],
  ["bn", "ben", "Bengali", "Bengalisch"],
  ["ur", "urd", "Urdu"],
  ["fa", "fas", "per", "Persian", "Farsi", "Persisch"],
  ["la", "lat", "Latin", "Latein"],
  ["unknown", "und", "unk", "Unknown", "Unbekannt", "Unspecified"],
  ["instrumental", "zxx", "Instrumental", "No linguistic content", "Ohne Sprachinhalt"],
  ["multilingual", "mul", "Multilingual", "Mehrsprachig", "Multiple languages"],
];

const aliases: ReadonlyMap<string, string> = new Map(
  languages.flatMap((row) => row.map((alias): [string, string] => [norm(alias), row[0]])),
);

const LONGEST_LANGUAGE = 500;
const MOST_REMEMBERED = 4096;
const MOST_RULES = 256;
const LOCALE_TAG = /^([a-z]{2,3})[-_](?:[a-z]{2}|[0-9]{3})(?:[-_][a-z0-9]+)*$/i;
const JOINED_CODES = /^(?:[a-z]{3}){2,}$/i;

const canonicalOf = remember((text) => {
  const locale = LOCALE_TAG.exec(text)?.[1];
  return aliases.get(norm(text)) ?? (locale && aliases.get(norm(locale))) ?? text;
}, MOST_REMEMBERED);

const keyOf = remember((text) => norm(canonicalOf(text)), MOST_REMEMBERED);

function languageText(value: unknown): string {
  return typeof value === "string" ? value.trim().slice(0, LONGEST_LANGUAGE) : "";
}

export function canonicalLanguage1501(value: unknown): string {
  return canonicalOf(languageText(value) || "unknown");
}

/** The key by which two languages are the same. */
export function languageKey1501(value: unknown): string {
  return keyOf(languageText(value) || "unknown");
}

/** The canonical languages of a list, each once; "unknown" when there are none. */
export function canonicalLanguages1501(values: unknown): string[] {
  const found = new Map<string, string>();
  for (const value of Array.isArray(values) ? values : []) {
    if (languageText(value) === "") continue;
    for (const part of partsOf(value.trim())) {
      const key = languageKey1501(part);
      if (!found.has(key)) found.set(key, canonicalLanguage1501(part));
    }
  }
  return sharedList(found.size > 0 ? [...found.values()] : ["unknown"]);
}

/** One tag may hold several languages, in a list or as codes without anything between them. */
function partsOf(text: string): readonly string[] {
  const isKnown = (part: string) => aliases.has(norm(part));
  const parts = text.split(/[\0;,/]+/).flatMap((part) => part.trim() || []);
  if (parts.length > 1 && parts.every(isKnown)) return parts;
  const codes = JOINED_CODES.test(text) ? (text.match(/.{3}/g) ?? []) : [];
  return codes.length > 0 && codes.every(isKnown) ? codes : [text];
}

/** The sound ones among the rules that give a folder's recordings their language. */
export function checkedLanguageRules(value: unknown): MusicLanguageRule1501[] {
  const rules = Array.isArray(value) ? value.slice(0, MOST_RULES) : [];
  return rules.flatMap((rule) => checkedRule(rule) ?? []);
}

function checkedRule(rule: unknown): MusicLanguageRule1501 | undefined {
  if (!isPlainRecord(rule) || rule.confirmed !== true || rule.source !== "user-confirmed") return undefined;
  const { id, relativeFolder } = rule;
  const language = canonicalLanguage1501(rule.language);
  if (typeof id !== "string" || id === "" || id.length > 128 || language === "unknown") return undefined;
  if (typeof relativeFolder !== "string") return undefined;
  try {
    const folder = relative(relativeFolder.replace(/[\\/]+$/, ""));
    return { id, relativeFolder: folder, language, confirmed: true, source: "user-confirmed" };
  } catch {
    return undefined;
  }
}

/** Gives a recording without a language that of its folders; tells whether it did. */
export function applyLanguageRules(
  record: MusicRecord1500,
  rules: readonly MusicLanguageRule1501[],
): boolean {
  if (
    rules.length === 0 ||
    record.userLanguages ||
    canonicalLanguages1501(record.languages).some((language) => language !== "unknown")
  )
    return false;
  const files = record.locations.map(({ relativePath }) => foldPath(relativePath));
  const matches = rules.filter(({ relativeFolder }) => {
    const folder = `${foldPath(relativeFolder)}/`;
    return files.some((file) => file.startsWith(folder));
  });
  if (matches.length === 0) return false;
  record.languages = canonicalLanguages1501(matches.map(({ language }) => language));
  record.languageAssignment = {
    source: "user-confirmed",
    ruleIds: matches.map(({ id }) => id),
    relativeFolders: matches.map(({ relativeFolder }) => relativeFolder),
  };
  return true;
}

function foldPath(path: string): string {
  return path.replaceAll("\\", "/").toLowerCase();
}
