/*
 * Holds two views of the same stored value against each other: normalising repairs it into
 * complete preferences, while validating says whether it may be taken over at all. The complete
 * defaults serve as the common base, and each table row names only what differs from them. One
 * test also takes the way through local storage, as the interface does.
 */
import { afterEach, expect, test } from "vitest";
import { readPreferences } from "../../ui/shell/preferences/stored-preferences";
import { mediaKinds } from "../kinds";
import { type AppPreferences, normalizePreferences, validatePreferences } from "./preferences";

afterEach(() => localStorage.clear());

const standard: AppPreferences = {
  languageConfirmed3000: false,
  fieldNumbers: false,
  headerAdvertisement: { logo: "", left: "", right: "" },
  visibleKinds: [...mediaKinds],
  lang: "de",
  theme: "blueviolet",
  halloween: false,
  krallmorVisits: false,
  krallmorMode2000: "off",
  krallmorGrowl1980: true,
  blackInk: "white",
  autoSpeak: true,
  pause: 800,
  covers: false,
  counterMC: false,
  counterTB: false,
};

test("anything that is stored gives complete preferences, in one order of fields", () => {
  // The texts are compared because toEqual ignores the order of keys; moving a field in the result
  // would fail here only.
  expect(JSON.stringify(normalizePreferences({ pause: 800, lang: "de", unknown: 1 }))).toBe(
    JSON.stringify(standard),
  );
  // The first text is no JSON at all; the others parse, but to null, an array and a string.
  for (const text of ["{", "null", "[1]", '"de"']) {
    localStorage.setItem("kf-preferences", text);
    expect(readPreferences()).toEqual(standard);
  }
  localStorage.setItem("kf-preferences", '{"lang":"ru","covers":true}');
  expect(readPreferences()).toEqual({ ...standard, lang: "ru", covers: true });
});

const FAULT = "Ungültige Einstellungen";

// A message does not exclude a usable result: with "CD", "DVD" and the language "it", the known
// kind stays, the language falls back to "de", and only the media message appears, since the kinds
// are checked first. Former theme names are mapped without any message.
test.each<[stored: object, normalized: Partial<AppPreferences>, message?: string]>([
  [
    { theme: "mono", blackInk: "red" },
    { theme: "black", blackInk: "red" },
  ],
  [{ theme: "lightblue" }, { theme: "blue" }],
  [{ theme: "pink" }, {}, FAULT],
  [{ lang: "it" }, {}, FAULT],
  [{ pause: 10000 }, { pause: 10000 }],
  [{ pause: 10001 }, {}, FAULT],
  [{ pause: Number.NaN }, {}, FAULT],
  [{ krallmorVisits: true }, { krallmorVisits: true, krallmorMode2000: "normal" }],
  [{ krallmorVisits: true, krallmorMode2000: "off" }, { krallmorVisits: true }],
  [{ krallmorMode2000: "always" }, {}, FAULT],
  [{ krallmorGrowl1980: "no" }, {}, FAULT],
  [
    { krallmorGrowl1980: false, autoSpeak: false },
    { krallmorGrowl1980: false, autoSpeak: false },
  ],
  [{ counterMC: 1 }, {}, FAULT],
  [{ visibleKinds: ["Buch", "CD"] }, { visibleKinds: ["CD", "Buch"] }],
  [{ visibleKinds: [] }, { visibleKinds: ["CD"] }, "Ungültige Medienauswahl"],
  [{ visibleKinds: ["CD", "DVD"], lang: "it" }, { visibleKinds: ["CD"] }, "Ungültige Medienauswahl"],
  [
    { printTemplate: { version: 9 } },
    { printTemplate: expect.objectContaining({ version: 3 }) },
    "Ungültige Druckvorlage",
  ],
])("stored as %j", (stored, normalized, message) => {
  expect(normalizePreferences(stored)).toEqual({ ...standard, ...normalized });
  expect(validatePreferences(stored)).toEqual(message ? [message] : []);
});

test("only a plain object is taken over as preferences", () => {
  // Normalising would turn these into defaults, so validation has to refuse them first.
  for (const value of [null, [], "de"]) expect(validatePreferences(value)).toEqual([FAULT]);
});
