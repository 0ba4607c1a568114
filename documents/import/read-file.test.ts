import { expect, test } from "vitest";
import { mediaKinds } from "../../records/kinds";
import { medium } from "../../records/testing/media";
import { parseCsv } from "./read/delimited-text";
import { parseStrictJson } from "./read/strict-json";
import { readImportFile, tableImportSource } from "./read-file";
import { defaultColumnMapping, importHeaderMap, parseImportNumber, parseKindName } from "./understand/fields";

const deep = (levels: number, inside = "") => "[".repeat(levels) + inside + "]".repeat(levels);

test("strict JSON gives what JSON gives", () => {
  const value = { a: ['\u00e4"\\\n', -0.5e3, null, true, {}], b: { a: [] } };
  expect(parseStrictJson(`\ufeff ${JSON.stringify(value, undefined, 2)} `)).toEqual(value);
  expect(parseStrictJson(deep(65))).toBeTruthy();
});

test.each<[text: string, message: string]>([
  ['{"a":1,"a":2}', "Doppelte oder unsichere JSON-Eigenschaft"],
  ['{"a":1,"\\u0061":2}', "Doppelte oder unsichere JSON-Eigenschaft"],
  ['{"__proto__":1}', "Doppelte oder unsichere JSON-Eigenschaft"],
  [deep(65, "1"), "JSON ist zu groß oder zu tief verschachtelt"],
  [`[${"0,".repeat(4_000_000)}0]`, "JSON ist zu groß oder zu tief verschachtelt"],
  ...["", "[1,]", '{"a":1,}', "01", "1.", ".5", "+1", "NaN", '"a', '"\t"', '"\\x"', "{a:1}", "1 2"].map(
    (text): [string, string] => [text, "Ungültiges JSON"],
  ),
])("no strict JSON (%$)", (text, message) => {
  expect(() => parseStrictJson(text)).toThrow(message);
});

test("the separator, quotes, line ends and short lines of a text are understood", () => {
  const { headers, rows } = parseCsv('\ufeffa;"b\t,\t,\t";c\r\n1;2\n\n;;\r"x\r\n""y""; ";3');
  expect(headers).toEqual(["a", "b\t,\t,\t", "c"]);
  expect(rows).toEqual([
    ["1", "2", ""],
    ['x\r\n"y"; ', "3", ""],
  ]);
  expect(parseCsv("a,b;c\n1;").rows).toEqual([["1", ""]]);
  expect(parseCsv("sep=,\r\na;b;c,d\r\n1,2,,")).toMatchObject({
    headers: ["a;b;c", "d"],
    rows: [["1", "2"]],
  });
});

test.each([
  ['a\n"b" c', "CSV-Anführungszeichen sind ungültig"],
  ['a\n"b', "CSV-Anführungszeichen sind nicht geschlossen"],
  ["a;b\n1;2;3\n1;2\n\n1;2;3;4", "CSV-Spaltenanzahl stimmt nicht\nZeile 2, 5"],
  ["\n\r\n", "CSV enthält keine Daten"],
  ["a\0", "CSV enthält ungültige Zeichen"],
  ["a;".repeat(129), "CSV hat zu viele Spalten"],
  ["a\n".repeat(100_002), "CSV hat zu viele Zeilen"],
  ["a".repeat(4_000_001), "CSV-Feld ist zu lang"],
])("no table (%$)", (text, message) => {
  expect(() => parseCsv(text)).toThrow(message);
});

test("columns are known by their titles in every language, and the first of two counts", () => {
  expect(importHeaderMap.size).toBe(270);
  const headers = [
    "Künstler",
    "Ερμηνευτής τραγουδιού",
    "ＥＡＮ－Barcode",
    "album  TITLE",
    "Titel",
    "Nummer im Album",
    "Fach-Nr.",
    "KF-shelf-raw",
  ];
  expect(defaultColumnMapping({ headers })).toEqual({ trackArtist: 1, barcode: 2, title: 3, shelf: 7 });
  expect(["Bücher / Comics", " vhs ", "Kassette"].map(parseKindName)).toEqual(["Buch", "VC", undefined]);
  expect(["4,75", "+3", "3.", ".5"].map((text) => parseImportNumber(text, ""))).toEqual([4.75, 3, 3, 0.5]);
  expect(() => parseImportNumber("1.000,5", "discs")).toThrow("Ungültige Zahl: discs");
});

const read = (text: string, name = "a.csv") => readImportFile({ name, text });

test("lines of one medium become one, and each fault stays with its medium", async () => {
  const { candidates } = await read(
    [
      "ID;Medium;Album artist;Album title;Media count;Song title;Availability;KF-cover",
      "1;LP;Bo;Neu;2;A;vorhanden;x",
      "1;LP;Bo;Neu;2;B;κενή θήκη;x",
      ";Band;Bo;'=1;zwei;;;",
    ].join("\n"),
  );
  expect(candidates).toMatchObject([
    {
      key: "CSV:2",
      album: { id: "1", kind: "Schallplatte", discs: 2, availability: "available" },
      tracks: [{ title: "A" }, { title: "B" }],
      errors: [],
      uneven: { availability: [{ value: "available" }, { value: "missing" }] },
      sourceRows: [2, 3],
    },
    { album: { title: "'=1" }, errors: ["Unbekannte Medienart", "Ungültige Zahl: discs"] },
  ]);
  expect(candidates[0]?.album).not.toHaveProperty("cover");
});

test.each([
  [
    ["03:07:00", "00:47:00"],
    ["3:07", "0:47"],
  ],
  [
    ["00:03:07", "00:04:00"],
    ["0:03:07", "0:04:00"],
  ],
  [
    ["03:07:00", "01:02:03", "02:04:00"],
    ["3:07", "1:02:03", "2:04"],
  ],
])("playing times of a workbook are those that people typed (%j)", (times, typed) => {
  const rows = times.map((time) => ["Lied", `1899-12-31T${time}`]);
  const table = { name: "Lieder", headers: ["Liedtitel", "Laufzeit"], rows };
  const { candidates } = tableImportSource(table, defaultColumnMapping(table));
  expect(candidates.map(({ tracks }) => tracks?.[0]?.duration)).toEqual(typed);
  // In a text a time with all its parts may as well be what somebody wrote.
  const saved = { ...table, isRewritten: true, rows: times.map((time) => ["Lied", time]) };
  const fromText = tableImportSource(saved, defaultColumnMapping(saved)).candidates;
  const isLong = typed.includes("0:03:07");
  expect(fromText.map(({ tracks }) => tracks?.[0]?.duration)).toEqual(isLong ? times : typed);
});

const album = medium("1", { title: "Kreise", tracks: [{ title: "A", position: "", duration: "", id: "t" }] });
const { tracks, ...bare } = album;
const selection = {
  format: "KlangfachSelection",
  schemaVersion: 2,
  selection: true,
  fullBackup: false,
  includesTracks: true,
};
const backup = {
  format: "Klangfach",
  schemaVersion: 3,
  fullBackup: false,
  scopeKinds: ["CD"],
  albums: [album],
};
const row = { albumId: "1", trackIndex: 0 };

test.each<[document: object, message: string]>([
  [{ format: "Anderes" }, "Kein unterstütztes Klangfach-Produktschema"],
  [{ ...selection, schemaVersion: 3, albums: [] }, "Nicht unterstütztes Klangfach-Auswahlschema"],
  [{ ...selection, albums: [album, album] }, "Doppelte interne Kennung in der Importdatei"],
  [{ ...selection, albums: [bare] }, "Liedliste ungültig"],
  [{ ...selection, includesTracks: false, albums: [album] }, "Widersprüchliche Liedauswahl"],
  [{ ...selection, count: 2, albums: [album] }, "JSON-Auswahlanzahl stimmt nicht"],
  [{ ...selection, albums: [album], rows: [row], rowCount: 2 }, "Ungültige JSON-Auswahlzeilen"],
  [
    { ...selection, albums: [album], rows: [{ ...row, trackIndex: 1 }], rowCount: 1 },
    "Ungültige JSON-Titelreferenz",
  ],
  [
    { ...selection, albums: [album], rows: [{ ...row, trackId: "u" }], rowCount: 1 },
    "Ungültige JSON-Titelreferenz",
  ],
  [{ ...selection, albums: [album], rows: [row, row], rowCount: 2 }, "Doppelte JSON-Titelreferenz"],
  [{ ...backup, schemaVersion: 4 }, "Nicht unterstütztes Klangfach-Sicherungsschema"],
  [{ ...backup, scopeKinds: ["MC", "CD"] }, "Ungültiger Sicherungsumfang"],
  [{ ...backup, scopeKinds: mediaKinds }, "Ungültiger Sicherungsumfang"],
  [{ ...backup, preferences: {} }, "Ungültiger Sicherungsumfang"],
  [{ ...backup, scopeKinds: ["MC"] }, "Ein Medium liegt außerhalb des Sicherungsumfangs."],
])("a document is refused (%$)", async (document, message) => {
  await expect(read(JSON.stringify(document), "a.JSON")).rejects.toThrow(message);
});

test("a document gives its media, with just the songs that it names", async () => {
  const chosen = { ...selection, albums: [album], rows: [{ albumId: "1", trackIndex: null }], rowCount: 1 };
  expect((await read(JSON.stringify(chosen), "a.json")).candidates[0]?.tracks).toEqual([]);
  const audio = { ...backup, scopeKinds: ["CD", "Schallplatte", "MC", "TB", "MD"] };
  expect((await read(JSON.stringify(audio), "a.json")).candidates[0]).toMatchObject({
    key: "JSON:1",
    album: bare,
    tracks,
  });
});

test.each([
  ["a.PDF", "PDF ist ein Ausgabeformat und kann nicht sicher als Datenbestand importiert werden"],
  ["a.xls", "Unterstützte Eingabeformate: XLSX, CSV, TSV und Klangfach-JSON"],
  ["a.xlsx", "Binäre XLSX-Daten fehlen"],
])("%s is refused by its name", async (name, message) => {
  await expect(read("", name)).rejects.toThrow(message);
});
