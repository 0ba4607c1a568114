/*
 * Runs whole imports on real files in temporary folders and compares the index they leave, or the
 * message they fail with. The first half feeds tables and archives that have to be converted; the
 * second half feeds packed indexes, built by `row` and `pack`, that are checked and copied.
 * Failing cases also look at the folder afterwards, since an import must leave neither a temporary
 * file nor a changed index behind. The messages are compared in part, so a new wording in the
 * converter or the reader can break a test here.
 */
import { existsSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { gunzipSync, gzipSync } from "node:zlib";
import { expect, test } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { archive } from "../../install/testing/test-archive";
import { dataNames } from "../../shared/data-names";
import type { PreparedIndexRecord1990 } from "../extensions";
import { preparedIndexReader } from "./index-file";
import { stageImport6800 } from "./stage-import";

/**
 * A heading that readLayout accepts. Its semicolons also settle the delimiter for the rows below
 * it.
 */
const titles = "RelativerPfad;Bytes;Metadatenstatus;Interpret;Titel";

/**
 * Imports one file into a new folder beside it, then unpacks the result. The extension of `name`
 * decides which way the import takes.
 */
async function importIndex(content: string | Uint8Array, name = "index.csv") {
  const folder = testFolder({ [name]: content });
  const target = join(folder, "neu");
  const counts = await stageImport6800(target, join(folder, name));
  // The index has to be the only file there, so a forgotten temporary file fails any test that
  // gets this far.
  expect(readdirSync(target)).toEqual([dataNames.preparedIndex]);
  const lines = gunzipSync(readFileSync(join(target, dataNames.preparedIndex)))
    .toString()
    .trimEnd()
    .split("\n");
  return { counts, rows: lines.map((line) => JSON.parse(line) as PreparedIndexRecord1990) };
}

test("a table of music files becomes an index with all that its columns tell", async () => {
  const csv = [
    "\uFEFFRelativerPfad ; BYTES;Metadatenstatus;Interpret;Titel;Jahr;Sprachecode;Sprachequelle;Dauer_Sekunden;Tracknummer",
    'Rock\\Mira Tal - Nacht - live.mp3;1.234.567;OK;;;1987-05-01;EN;Datei-Tag;"203,5";3/12',
    "",
    'Rock/Zwei.flac;99;Fehler;"Tal; ""Mira""";"Zwei\nZeilen";0;EN;Titelname;;',
    "ROCK/zwei.FLAC;99;OK;;;;;;;",
    "Rock/cover.jpg;5;OK;;;;;;;",
  ].join("\r\n");
  // The same table as UTF-8 with a byte order mark, as UTF-16 with one, and as UTF-16 without one,
  // where only the zero bytes tell the encoding.
  for (const content of [csv, Buffer.from(csv, "utf16le"), Buffer.from(csv.slice(1), "utf16le")]) {
    const { counts, rows } = await importIndex(content);
    // Of four files, the picture is no music and "ROCK/zwei.FLAC" repeats an earlier path with the
    // same size. The status "Fehler" makes the one issue.
    expect(counts).toEqual({ records: 2, issues: 1 });
    // The first row has no artist or title of its own, so both come from the file name. The second
    // shows that quoted delimiters, quotes and line breaks survive.
    expect(rows).toMatchObject([
      {
        source: { relativePath: "Rock/Mira Tal - Nacht - live.mp3", bytes: 1_234_567 },
        artist: "Mira Tal",
        title: "Nacht - live",
        year: 1987,
        language: { code: "en", source: "Datei-Tag" },
        audio: { bitrateBps: null, durationSeconds: 203.5 },
        track: 3,
      },
      { artist: 'Tal; "Mira"', title: "Zwei\nZeilen", year: null, language: null, languageHint: "en" },
    ]);
  }
});

test("a list of a drive's files counts what lies in the music folder", async () => {
  const { rows } = await importIndex(
    [
      "Pfad,Bytes,Dateierweiterung",
      "D:\\!!-Klangfach\\A\\Lied.mp3,10,.mp3",
      "E:/klangfach/B.wav,11,.wav",
      "D:\\Musik\\C.mp3,12,.mp3",
    ].join("\n"),
  );
  // The folder name matches in either case, with or without "!!-", and with both kinds of slash.
  // The file in "Musik" lies elsewhere and is left out without an error.
  expect(rows.map(({ source }) => source.relativePath)).toEqual(["A/Lied.mp3", "B.wav"]);
});

test("an archive's one index is found among its reports", async () => {
  const zip = (names: string[]) =>
    archive(names.map((name) => ({ name, data: `${titles}\na.mp3;1;OK;;\n` })));
  // The report ends in .csv as well, so it is its name that keeps it from counting as a second
  // index.
  const found = await importIndex(
    await zip(["Index.csv", "Index-Ordnerhinweise.csv", "Lies mich.txt"]),
    "a.zip",
  );
  expect(found.counts.records).toBe(1);
  await expect(importIndex(zip(["Index.csv", "Zweiter.csv"]), "a.zip")).rejects.toThrow("genau eine");
});

test.each([
  ["a path that leaves the folder", `${titles}\n../a.mp3;1;OK;;`, "ungültigen Musikpfad"],
  ["a path with a drive", `${titles}\nC:/a.mp3;1;OK;;`, "ungültigen Musikpfad"],
  ["names told apart by case alone", `${titles}\na.mp3;1;OK;;\nA.mp3;2;OK;;`, "widersprüchliche Bytezahlen"],
  ["a size that is none", `${titles}\na.mp3;1,5;OK;;`, "keine gültige Bytezahl"],
  ["a column twice", `${titles};bytes\na.mp3;1;OK;;;1`, "doppelte Spalten"],
  ["a short line", `${titles}\na.mp3;1`, "falscher Spaltenzahl"],
  ["a quote inside a field", `${titles}\na"b.mp3;1;OK;;`, "ungültige Anführungszeichen"],
  ["an open end", `${titles}\n"a.mp3;1;OK;;`, "unvollständig"],
  ["another table", "Name;Ort\nMira;Kiel", "Erwartet wird"],
  ["no music", `${titles}\na.txt;1;OK;;`, "keine passenden Musikdateien"],
])("a table with %s is refused, and nothing of it stays", async (_, csv, message) => {
  // The source lies in the target folder itself, so the listing below would show a leftover of the
  // conversion as well as a finished index.
  const folder = testFolder({ "index.csv": csv });
  await expect(stageImport6800(folder, join(folder, "index.csv"))).rejects.toThrow(message);
  expect(readdirSync(folder)).toEqual(["index.csv"]);
});

/**
 * The least that isIndexRow accepts, with the number as a 64-digit hexadecimal id. `changes`
 * replaces whole fields, so a new `source` needs both its path and its size.
 */
const row = (number: number, changes: object = {}) => ({
  sourceFileId: number.toString(16).padStart(64, "0"),
  source: { relativePath: `${number}.mp3`, bytes: 0 },
  metadataStatus: "OK",
  audio: {},
  ...changes,
});
/**
 * Lines end in "\r\n" here, whereas the converter writes "\n"; the reader has to take both.
 */
const pack = (...rows: unknown[]) => gzipSync(rows.map((line) => JSON.stringify(line)).join("\r\n"));

// The faults sit at different depths: in a row, between rows, in the packing and in the length of
// a line. The cut file loses its last 99 bytes, so unpacking fails, and the user gets the general
// message instead of zlib's own.
test.each([
  [
    "a path that leaves the folder",
    pack(row(1), row(2, { source: { relativePath: "a\\..\\b", bytes: 1 } })),
    "-Zeile 2",
  ],
  ["an id twice", pack(row(1), row(2), row(1)), "-Zeile 3"],
  ["another version's rows", pack({ version: 2, file: "a.mp3" }), "-Zeile 1"],
  ["no rows", gzipSync(" \n\n"), "leer"],
  [
    "half of its file",
    pack(...Array.from({ length: 999 }, (_, id) => row(id))).subarray(0, -99),
    "Ungültige Musikindex-Datei",
  ],
  ["an endless line", gzipSync("a".repeat(300_000)), "erlaubte Größe"],
])("a prepared index with %s leaves the earlier one in its place", async (_, bytes, message) => {
  const folder = testFolder({ [dataNames.preparedIndex]: "earlier", "new.jsonl.gz": bytes });
  await expect(stageImport6800(folder, join(folder, "new.jsonl.gz"))).rejects.toThrow(message);
  // The old content isn't even a valid index, which shows that it was left alone and not written
  // anew.
  expect(readFileSync(join(folder, dataNames.preparedIndex), "utf8")).toBe("earlier");
  expect(readdirSync(folder)).toHaveLength(2);
});

test("a prepared index is taken as it is", async () => {
  // U+2028 counts as a line end for some readers but may stand unescaped in JSON. The unknown
  // status raises `issues` without refusing the row.
  const odd = row(1, { title: "one\u2028two", metadataStatus: "?" });
  const { counts, rows } = await importIndex(pack(odd), "a.jsonl.gz");
  expect([counts, rows]).toEqual([{ records: 1, issues: 1 }, [odd]]);
});

// Only an administrator makes links on Windows.
test.skipIf(process.platform === "win32")("a prepared index isn't taken through a link", async () => {
  const folder = testFolder({ "a.jsonl.gz": pack(row(1)) });
  symlinkSync(join(folder, "a.jsonl.gz"), join(folder, "b.jsonl.gz"));
  // Calls the reader directly; the link's target is a valid index, so the link alone is the reason
  // for the refusal.
  await expect(preparedIndexReader.stage(folder, join(folder, "b.jsonl.gz"))).rejects.toThrow("Ungültige");
});

test("an import that is given up ends, and writes nothing more", async () => {
  // So many rows are meant to keep the import busy when the abort comes after 100 ms.
  const lines = Array.from({ length: 100_000 }, (_, number) => `${number}.mp3;1;OK;;`);
  const folder = testFolder();
  writeFileSync(join(folder, "index.csv"), [titles, ...lines].join("\n"));
  const request = new AbortController();
  const running = stageImport6800(folder, join(folder, "index.csv"), request.signal);
  setTimeout(() => request.abort(), 100);
  await expect(running).rejects.toThrow("Indeximport abgebrochen.");
  // Looks for the finished index after the refusal, since an abort must not let the import
  // complete.
  expect(existsSync(join(folder, dataNames.preparedIndex))).toBe(false);
});
