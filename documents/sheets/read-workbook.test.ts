import { expect, test } from "vitest";
import { readWorkbook } from "./read-workbook";
import { resolvePartPath } from "./relationships";
import { writeZip } from "./write-zip";
import { CONTENT_TYPES, MAIN, PACKAGE_RELATIONS, RELATIONS } from "./xml-text";

const relation = (id: string, type: string, target: string, more = "") =>
  `<Relationship Id="${id}" Type="${RELATIONS}/${type}" Target="${target}"${more}/>`;
const relations = (...entries: string[]) =>
  `<Relationships xmlns="${PACKAGE_RELATIONS}">${entries.join("")}</Relationships>`;
const sheet = (cells: string, after = "") =>
  `<worksheet xmlns="${MAIN}"><sheetData><row>${cells}</row></sheetData>${after}</worksheet>`;
const workbookType = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml";
const contentTypes = (type: string) =>
  `<?xml version="1.0"?><Types xmlns="${CONTENT_TYPES}"><Override PartName="/xl/workbook.xml" ContentType="${type}"/></Types>`;

/** A small workbook as other programs write it, with some parts in place of its own. */
function open(change: Readonly<Record<string, string | undefined>> = {}) {
  const parts: Record<string, string | undefined> = {
    "[Content_Types].xml": contentTypes(workbookType),
    "_rels/.rels": relations(relation("a", "officeDocument", "/xl/workbook.xml")),
    "xl/workbook.xml": `<x:workbook xmlns:x="${MAIN}" xmlns:q="${RELATIONS}"><x:sheets><x:sheet name="Liste" sheetId="1" q:id="s"/></x:sheets></x:workbook>`,
    "xl/_rels/workbook.xml.rels": relations(
      relation("s", "worksheet", "worksheets/one.xml"),
      relation("t", "sharedStrings", "texts.xml"),
      relation("f", "styles", "styles.xml"),
    ),
    "xl/texts.xml": `<sst xmlns="${MAIN}"><si><t>Titel</t></si><si><r><t>Rot </t></r><r><t>&amp; blau</t></r></si></sst>`,
    "xl/styles.xml": `<styleSheet xmlns="${MAIN}"><numFmts><numFmt numFmtId="170" formatCode="[Red]&quot;Tag&quot; 0\\d"/><numFmt numFmtId="171" formatCode="yyyy"/></numFmts><cellStyleXfs><xf numFmtId="14"/></cellStyleXfs><cellXfs><xf/><xf numFmtId="14"/><xf numFmtId="170"/><xf numFmtId="171"/></cellXfs></styleSheet>`,
    "xl/worksheets/one.xml": sheet('<c r="A1" t="s"><v>0</v></c><c r="C1"/><c r="A3" t="s"><v>01</v></c>'),
    ...change,
  };
  const given = Object.entries(parts).flatMap(([name, text]) =>
    text === undefined ? [] : [[name, text] as const],
  );
  return writeZip(new Map(given)).then((bytes) => readWorkbook(bytes));
}

test("a table of another program is read as texts", async () => {
  expect(await open()).toEqual([
    { name: "Liste", headers: ["Titel", "", ""], rows: [["Rot & blau", "", ""]] },
  ]);
});

test.each([
  ['<c r="A1"><v>1.5</v></c>', "1.5"],
  ['<c r="A1"><v>1E3</v></c>', "1E3"],
  ['<c r="A1"><v>1.1000000000000001</v></c>', "1.1"],
  ['<c r="A1" s="1"><v>45000</v></c>', "2023-03-15"],
  ['<c r="A1" s="1"><v>45000.5</v></c>', "2023-03-15T12:00:00"],
  ['<c r="A1" s="1"><v>45000.1111111111</v></c>', "2023-03-15T02:40:00"],
  ['<c r="A1" s="1"><v>59</v></c>', "1900-02-28"],
  ['<c r="A1" s="2"><v>7</v></c>', "7"],
  ['<c r="A1" s="3"><v>61</v></c>', "1900-03-01"],
  ['<c r="A1" t="b"><v>1</v></c>', "true"],
  ['<c r="A1" t="inlineStr"><is><r><t> a</t></r><r><t>b</t></r></is></c>', " ab"],
  ['<c r="A1" t="inlineStr"><is><t>東京</t><rPh sb="0" eb="2"><t>トウキョウ</t></rPh></is></c>', "東京"],
  ['<c r="A1" t="str"><v>a_x000D_\nb _x005F_x000D_</v></c>', "a\r\nb _x000D_"],
])("the cell %s shows %j", async (cell, shown) => {
  expect((await open({ "xl/worksheets/one.xml": sheet(cell) }))[0]?.headers).toEqual([shown]);
});

test("it doesn't matter what some programs add when they save a table again", async () => {
  const additions = {
    "xl/worksheets/_rels/one.xml.rels": relations(relation("d", "drawing", "../drawings/drawing1.xml")),
    "xl/drawings/drawing1.xml": "<wsDr/>",
    "_rels/.rels": relations(
      relation("a", "officeDocument", "/xl/workbook.xml"),
      relation("b", "custom-properties", "docProps/custom.xml"),
      relation("c", "thumbnail", "docProps/thumbnail.jpeg"),
      relation("d", "sheetMetadata", "xl/metadata.xml"),
      relation("e", "workbookmetadata", "xl/metadata"),
    ),
    "docProps/custom.xml": "<Properties/>",
    "docProps/thumbnail.jpeg": "x",
    "xl/metadata.xml": "<metadata/>",
    "xl/metadata": "x",
  };
  expect(await open(additions)).toHaveLength(1);
});

test("a coloured line may be as wide as the program that coloured it", async () => {
  const cells = '<c r="A1"><v>1</v></c><c r="DY1" s="1"/><c r="XFD1048576" s="1"/>';
  expect(await open({ "xl/worksheets/one.xml": sheet(cells) })).toMatchObject([{ headers: ["1"] }]);
});

const inSheet = (cells: string, after?: string) => ({ "xl/worksheets/one.xml": sheet(cells, after) });

test.each<[name: string, change: Record<string, string | undefined>, message: string]>([
  ["macros", { "xl/vbaProject.bin": "x" }, "Makros oder externe XLSX-Inhalte sind nicht erlaubt"],
  [
    "links to other files",
    { "xl/externalLinks/externalLink1.xml": "<a/>" },
    "Makros oder externe XLSX-Inhalte sind nicht erlaubt",
  ],
  [
    "a workbook for macros",
    { "[Content_Types].xml": contentTypes("application/vnd.ms-excel.sheet.macroEnabled.main+xml") },
    "Makro-Arbeitsmappen sind nicht erlaubt",
  ],
  [
    "another document",
    { "[Content_Types].xml": contentTypes("text/plain") },
    "Keine unterstützte XLSX-Arbeitsmappe",
  ],
  [
    "entities",
    { "xl/texts.xml": '<!DOCTYPE a [<!ENTITY b "c">]><a>&b;</a>' },
    "XML-Entitäten sind nicht erlaubt",
  ],
  ["damaged XML", { "docProps/app.xml": "<a><b></a>" }, "Beschädigtes XLSX-XML"],
  ["endless levels", { "docProps/app.xml": "<a>".repeat(3_000_000) }, "Beschädigtes XLSX-XML"],
  [
    "a web address",
    {
      "xl/worksheets/_rels/one.xml.rels": relations(
        relation("h", "image", "https://a", ' TargetMode="External"'),
      ),
    },
    "Externe oder nicht unterstützte XLSX-Verknüpfung",
  ],
  [
    "a formatted table",
    { "xl/worksheets/_rels/one.xml.rels": relations(relation("t", "table", "../tables/table1.xml")) },
    "XLSX-Verknüpfung\nDie Mappe enthält eine formatierte Tabelle.",
  ],
  ["a missing part", { "xl/styles.xml": undefined }, "XLSX-Teil fehlt: xl/styles.xml"],
  [
    "a formula",
    inSheet('<c r="A1"><f>1+1</f><v>2</v></c>'),
    "Formeln, Links oder eingebettete Objekte sind nicht erlaubt",
  ],
  [
    "a link",
    inSheet("", '<hyperlinks><hyperlink ref="A1"/></hyperlinks>'),
    "Formeln, Links oder eingebettete Objekte sind nicht erlaubt",
  ],
  ["a cell without a place", inSheet("<c><v>1</v></c>"), "Ungültige XLSX-Zelladresse"],
  ["a cell that comes twice", inSheet('<c r="A1"/><c r="A1"/>'), "enthält doppelte Zellen"],
  ["a column beyond the last", inSheet('<c r="DY1"><v>1</v></c>'), "XLSX-Tabelle überschreitet die Grenzen"],
  ["a text that isn't there", inSheet('<c r="A1" t="s"><v>2</v></c>'), "Ungültige XLSX-Textreferenz"],
  ["an error value", inSheet('<c r="A1" t="e"><v>#REF!</v></c>'), "Nicht unterstützter XLSX-Zelltyp"],
  ["a number that is none", inSheet('<c r="A1"><v>0x1</v></c>'), "Ungültige XLSX-Zahl"],
  ["a day that never was", inSheet('<c r="A1" s="1"><v>60</v></c>'), "Ungültiges Excel-Datum"],
])("a workbook with %s is refused", async (_, change, message) => {
  await expect(open(change)).rejects.toThrow(message);
});

test("a part can't point out of its archive", () => {
  expect(resolvePartPath("xl/worksheets/one.xml", "../media/./a.png")).toBe("xl/media/a.png");
  for (const target of ["../../../a", "C:\\a", "http://a", "a#b"]) {
    expect(() => resolvePartPath("xl/worksheets/one.xml", target)).toThrow("Unsicherer XLSX-Verweis");
  }
});
