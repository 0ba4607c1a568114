import { expect, test } from "vitest";
import { countedWord } from "./counted";
import {
  createTranslateText,
  genreLabelsFor,
  languageFromLocale,
  translateDictionary,
  translateKey,
  translateLines,
} from "./translate";

const importLimit = "The file exceeds a supported limit. Reduce its size or import fewer rows.";

test.each([
  // German shows the text itself, but the field at the end of a message by its column title.
  ["de", "Scheiben-Nr.", "Scheiben-Nr."],
  ["de", "Ungültige Zahl: discs", "Ungültige Zahl: Medienanzahl"],
  ["de", "Ungültige Zahl: source_row", "Ungültige Zahl: source_row"],
  ["en", "Vorhandene Angaben weichen ab: artist", "Existing values differ: Album artist"],
  ["fr", "Ungültige Zahl: discs", "Nombre invalide\u00a0: Nombre de supports"],
  ["en", "XLSX-Teil fehlt: xl/workbook.xml", "Missing XLSX part: xl/workbook.xml"],
  ["fr", "Tippen und fragen: Wo steht …?", "Touchez et demandez\u00a0: Où se trouve …\u00a0?"],
  ["en", "Demodaten löschen", "Delete sample data"],
  ["en", "Ungültige Druckvorlage", "Invalid print template"],
  // Where tables share a text, the settings come first, then the menu, then the import.
  ["el", "Logo entfernen", "Αφαίρεση λογότυπου"],
  ["en", "Sammlung durchsuchen", "Search collection"],
  ["en", "Datei ist zu groß", importLimit],
  ["pt", "Überblick", "Visão geral"],
  ["es", "Quelle", "Origen"],
  ["ru", "Neu", "Новая"],
  ["es", "Zurück", "Volver"],
  ["en", "Vorhanden", "Existing"],
  ["nl", "Medienanzahl", "Aantal media"],
  // Texts are compared character by character.
  ["en", "zurück", "zurück"],
  ["en", "Daten werden geladen ...", "Daten werden geladen ..."],
])("in %s, %j shows %j", (language, german, shown) => {
  expect(createTranslateText(() => language)(german)).toBe(shown);
});

test("a change of language counts from the next lookup on", () => {
  let language = "de";
  const translateText = createTranslateText(() => language);
  const texts = [translateText("Speichern")];
  language = "el";
  texts.push(translateText("Speichern"));
  expect(texts).toEqual(["Speichern", "Αποθήκευση"]);
});

test("each line of a message is translated on its own", () => {
  const message = "Interpret fehlt\n\nDisk I/O error 5";
  expect(
    translateLines(
      createTranslateText(() => "en"),
      message,
    ),
  ).toBe("Artist is required\n\nDisk I/O error 5");
});

test("the general dictionary alone has its own words", () => {
  expect([
    translateDictionary("de", "Scheiben-Nr."),
    translateDictionary("en", "Scheiben-Nr."),
    translateDictionary("en", "Datei ist zu groß"),
    translateDictionary("es", "Quelle"),
    translateDictionary("it", "Speichern"),
  ]).toEqual(["Medien-Nr.", "Shelf item no.", "File is too large", "Fuente", "Save"]);
});

test("a keyed text takes its parameters as they are", () => {
  expect([
    translateKey("fr", "albumPlayback"),
    translateKey("it", "albumPlayback"),
    translateKey("en", "noSuchKey"),
    translateKey("en", "results"),
    translateKey("en", "results", { count: 3 }),
    translateKey("en", "results", { count: "{title}", title: "no" }),
  ]).toEqual(["Lire l’album", "Play album", "noSuchKey", "{count} results", "3 results", "{title} results"]);
});

test("what is counted stands in the form that its number asks for", () => {
  const words = (["de", "en", "fr", "ru"] as const).map((language) =>
    [0, 1, 3, 11, 21, 25].map((count) => countedWord(language, "results", count)),
  );
  expect(words).toEqual([
    ["Treffer", "Treffer", "Treffer", "Treffer", "Treffer", "Treffer"],
    ["results", "result", "results", "results", "results", "results"],
    ["résultat", "résultat", "résultats", "résultats", "résultats", "résultats"],
    ["результатов", "результат", "результата", "результатов", "результат", "результатов"],
  ]);
  const sentences = (["de", "en", "el", "ru"] as const).map((language) =>
    [1, 12_345].map((count) => translateKey(language, "futureQueueCount", { count })),
  );
  expect(sentences).toEqual([
    ["1 folgender Titel", "12.345 folgende Titel"],
    ["1 upcoming track", "12,345 upcoming tracks"],
    ["1 επόμενο κομμάτι", "12.345 επόμενα κομμάτια"],
    ["Следующих треков: 1", "Следующих треков: 12\u00a0345"],
  ]);
});

test("languages and genres are known by their codes", () => {
  expect(["pt_BR", " EN-us", "zh-CN", "", 5].map(languageFromLocale)).toEqual([
    "pt",
    "en",
    undefined,
    undefined,
    undefined,
  ]);
  expect(["el", "it"].map((language) => genreLabelsFor(language).get("world"))).toEqual([
    "Μουσικές του κόσμου",
    "World music",
  ]);
});
