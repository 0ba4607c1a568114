/** The user's settings of the interface: one object, stored and backed up as JSON text. */
import { isNumberWithin } from "../../shared/checks";
import { isPlainRecord, objectOf } from "../../shared/json";
import { isLanguage, type Language } from "../../shared/languages";
import { isMediaKind, type MediaKind, normalizeVisibleKinds } from "../kinds";
import { type Advertisement, sanitizeAdvertisement1950 } from "./advertisement";
import {
  normalizePrintTemplate1200,
  type PrintTemplate1200,
  validatePrintTemplate1200,
} from "./print-template";
import { type BlackInk, blackInks, type ThemeName, themeNames } from "./theme-names";

const visitModes = ["off", "normal", "often"] as const;
/** How often the creature visits the windows. */
export type VisitMode = (typeof visitModes)[number];

export interface AppPreferences {
  /** The user chose the language at the first start. */
  languageConfirmed3000: boolean;
  fieldNumbers: boolean;
  /** The user's own lines and picture in the head of the display window. */
  headerAdvertisement: Advertisement;
  visibleKinds: MediaKind[];
  lang: Language;
  theme: ThemeName;
  halloween: boolean;
  /** The older switch of the creature's visits; only `krallmorMode2000` is derived from it. */
  krallmorVisits: boolean;
  krallmorMode2000: VisitMode;
  krallmorGrowl1980: boolean;
  blackInk: BlackInk;
  /** Announce places and search results aloud. */
  autoSpeak: boolean;
  /** Milliseconds between a spoken question and the start of listening. */
  pause: number;
  covers: boolean;
  counterMC: boolean;
  counterTB: boolean;
  /** Absent until the user saved one. */
  printTemplate?: PrintTemplate1200;
}

export const defaultPreferences = {
  fieldNumbers: false,
  lang: "de",
  theme: "blueviolet",
  blackInk: "white",
  halloween: false,
  krallmorVisits: false,
  krallmorMode2000: "off",
  krallmorGrowl1980: true,
  autoSpeak: true,
  pause: 800,
  covers: false,
  counterMC: false,
  counterTB: false,
} as const satisfies Partial<AppPreferences>;

const LONGEST_PAUSE = 10_000;

/** Names that themes had in older versions. */
const formerThemes: ReadonlyMap<unknown, ThemeName> = new Map([
  ["lightblue", "blue"],
  ["mono", "black"],
]);

const switches = [
  "languageConfirmed3000",
  "fieldNumbers",
  "halloween",
  "krallmorVisits",
  "krallmorGrowl1980",
  "autoSpeak",
  "covers",
  "counterMC",
  "counterTB",
] as const satisfies readonly (keyof AppPreferences)[];

/** Complete preferences from any value. Their JSON texts are compared, so the order of the fields counts. */
export function normalizePreferences(value: unknown): AppPreferences {
  const stored = objectOf(value);
  const preferences: AppPreferences = {
    languageConfirmed3000: stored.languageConfirmed3000 === true,
    fieldNumbers: stored.fieldNumbers === true,
    headerAdvertisement: sanitizeAdvertisement1950(stored.headerAdvertisement),
    visibleKinds: normalizeVisibleKinds(stored.visibleKinds),
    lang: isLanguage(stored.lang) ? stored.lang : defaultPreferences.lang,
    theme: themeOf(stored.theme) ?? defaultPreferences.theme,
    halloween: stored.halloween === true,
    krallmorVisits: stored.krallmorVisits === true,
    krallmorMode2000: visitModeOf(stored),
    krallmorGrowl1980: stored.krallmorGrowl1980 !== false,
    blackInk: isOneOf(blackInks, stored.blackInk) ? stored.blackInk : defaultPreferences.blackInk,
    autoSpeak: typeof stored.autoSpeak === "boolean" ? stored.autoSpeak : defaultPreferences.autoSpeak,
    pause: isPause(stored.pause) ? stored.pause : defaultPreferences.pause,
    covers: stored.covers === true,
    counterMC: stored.counterMC === true,
    counterTB: stored.counterTB === true,
  };
  if (stored.printTemplate !== undefined) {
    preferences.printTemplate = normalizePrintTemplate1200(stored.printTemplate);
  }
  return preferences;
}

/** At most one message; none when the value may be taken over as preferences. */
export function validatePreferences(value: unknown): string[] {
  if (!isPlainRecord(value)) return ["Ungültige Einstellungen"];
  const isAbsentOr = (valid: (field: unknown) => boolean, name: keyof AppPreferences) =>
    value[name] === undefined || valid(value[name]);

  if (!isAbsentOr(isKindChoice, "visibleKinds")) return ["Ungültige Medienauswahl"];
  const valid =
    isAbsentOr(isLanguage, "lang") &&
    isAbsentOr((theme) => themeOf(theme) !== undefined, "theme") &&
    isAbsentOr((ink) => isOneOf(blackInks, ink), "blackInk") &&
    switches.every((name) => isAbsentOr((state) => typeof state === "boolean", name)) &&
    isAbsentOr((mode) => isOneOf(visitModes, mode), "krallmorMode2000") &&
    isAbsentOr(isPause, "pause");
  if (!valid) return ["Ungültige Einstellungen"];
  const isTemplate = (template: unknown) => validatePrintTemplate1200(template).length === 0;
  return isAbsentOr(isTemplate, "printTemplate") ? [] : ["Ungültige Druckvorlage"];
}

function themeOf(value: unknown): ThemeName | undefined {
  return isOneOf(themeNames, value) ? value : formerThemes.get(value);
}

function visitModeOf({ krallmorMode2000, krallmorVisits }: Record<string, unknown>): VisitMode {
  if (krallmorMode2000 === undefined) return krallmorVisits === true ? "normal" : "off";
  return isOneOf(visitModes, krallmorMode2000) ? krallmorMode2000 : "off";
}

function isPause(value: unknown): value is number {
  return isNumberWithin(value, 0, LONGEST_PAUSE);
}

function isKindChoice(value: unknown): boolean {
  return Array.isArray(value) && value.length > 0 && value.every(isMediaKind);
}

function isOneOf<Choice>(choices: readonly Choice[], value: unknown): value is Choice {
  return (choices as readonly unknown[]).includes(value);
}
