import { Workbook } from "exceljs";
import { expect, test } from "vitest";
import type { MediaRecord } from "../../records/record";
import { medium } from "../../records/testing/media";
import { exportXlsx } from "../../ui/lists/export/workbook";
import { richMedia } from "../testing/rich-media";

/** Opens the exported workbook with another program's reader. */
async function open(records: readonly MediaRecord[], includeTracks = true, lang = "de"): Promise<Workbook> {
  const workbook = new Workbook();
  const bytes = await exportXlsx(records, { includeTracks, lang });
  await workbook.xlsx.load(bytes.buffer);
  return workbook;
}

function texts(workbook: Workbook, name: string): unknown[][] {
  const rows: unknown[][] = [];
  workbook.getWorksheet(name)?.eachRow((row) => {
    rows.push((row.values as unknown[]).slice(1));
  });
  return rows;
}

test("another program finds the printed list, all tables and the data behind them", async () => {
  const workbook = await open(richMedia);
  expect(workbook.worksheets.map(({ name, state }) => [name, state])).toEqual([
    ["Druckliste", "visible"],
    ["Bücher - Comics", "visible"],
    ["Videokassetten", "visible"],
    ["KF-Daten", "hidden"],
    ["Übersicht", "visible"],
    ["Tonträger", "visible"],
    ["Titel", "visible"],
  ]);
  const songs = richMedia.flatMap(({ tracks }) => tracks).length;
  const [headers = [], ...media] = texts(workbook, "Tonträger");
  const cd = Object.fromEntries(
    headers.map((header, column) => [header, media.find((row) => row.includes("cd-001"))?.[column]]),
  );
  expect(cd).toMatchObject({
    "Fach-Nr.": "07",
    "Medien-Nr.": "01",
    Albumtitel: '=1+1; "gut"',
    Suchjahr: "ca. 1985",
    Medienanzahl: 2,
    "Discogs-Nr.": 4711,
    Notizen: "- leise\n+ laut\t'fein'",
    Verpackung: "auto",
    "KF-position-raw": "001",
    KlangfachXLSX1: "1",
  });
  expect(texts(workbook, "Titel")).toHaveLength(1 + songs);
  // People sort and read these lists: no column is there for the program alone.
  const lastColumns = ["Titel", "Videokassetten"].map((name) => texts(workbook, name)[0]?.at(-1));
  expect(lastColumns).toEqual(["Liedkennung", "Dauer"]);
  const photoParts = texts(workbook, "KF-Daten").filter(([id]) => id === "lp-2");
  expect(photoParts.map(([, part]) => part)).toEqual([...photoParts.keys()]);
  expect(photoParts.map(([, , text]) => text).join("")).toContain(richMedia[1]?.cover);
  expect(texts(workbook, "Übersicht").slice(0, 4)).toEqual([
    ["Auswahl", "DIZ Pro 1.5.0.1"],
    ["Tonträgeranzahl", richMedia.length],
    ["Titelzeilen", songs],
    ["Liedlisten ausgewählt", "1"],
  ]);
});

test("the printed list groups by shelf, repeats its head and begins pages where the list does", async () => {
  const shelves = Array.from({ length: 60 }, (_, index) =>
    medium(`${index}`, { shelf: `${index % 3}`, title: "T" }),
  );
  const long = medium("long", {
    shelf: "9",
    kind: "VC",
    title: "",
    tracks: Array.from({ length: 100 }, (_, index) => ({
      title: `Ein längerer Titel ${index}`,
      position: "",
      duration: "",
    })),
  });
  const workbook = await open([...shelves, long], false);
  const sheet = workbook.getWorksheet("Druckliste");
  expect(sheet?.pageSetup).toMatchObject({ orientation: "portrait", printTitlesRow: "1:2" });
  expect(sheet?.headerFooter.oddHeader).toContain("Klangfach");
  const rows = texts(workbook, "Druckliste");
  expect(rows[0]?.[0]).toBe("Auswahl: Gesamter sichtbarer Bestand");
  expect(rows.map(([first]) => first).filter((first) => /^Fach /.test(String(first)))).toContain("Fach 2");
  expect(Math.max(...rows.map((_, index) => sheet?.getRow(index + 1).height ?? 0))).toBeLessThan(410);
});

test.each([
  ["de", ["Regalbrett-Nummer", "Nummer"]],
  ["fr", ["Numéro de tablette", "Numéro"]],
])("a list of books names its places in its own way (%s)", async (lang, names) => {
  const books = richMedia.filter(({ kind }) => kind === "Buch");
  const workbook = await open(books, false, lang);
  expect(workbook.worksheets.map(({ name }) => texts(workbook, name)[0]?.slice(0, 2))).toContainEqual(names);
});

test("what no workbook can hold is refused before the list is laid out", async () => {
  const photo = `data:image/jpeg;base64,${"A".repeat(1_000_000)}`;
  const photos = Array.from({ length: 30 }, (_, index) => medium(`${index}`, { cover: photo }));
  await expect(exportXlsx(photos, { includeTracks: false, lang: "de" })).rejects.toThrow("Datei ist zu groß");
  const source = { file: "a", sha256: "0".repeat(64), table: "", ids: [], rows_json: "x".repeat(40_000) };
  const proven = [medium("1", { archive_source: source })];
  await expect(exportXlsx(proven, { includeTracks: false, lang: "de" })).rejects.toThrow(
    "länger als 32767 Zeichen",
  );
});
