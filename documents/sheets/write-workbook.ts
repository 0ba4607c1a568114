/** Writes a workbook that spreadsheet programs open without a question. */
import { writePrintWorksheet1200 } from "./print-worksheet";
import { checkTableSheet, tableWorksheet } from "./table-worksheet";
import type { WorkbookSheet } from "./workbook-sheet";
import { encodePart, writeZip } from "./write-zip";
import {
  CONTENT_TYPES,
  columnLetters,
  element,
  escapeXlsxText,
  MAIN,
  RELATIONS,
  type Relation,
  relationships,
} from "./xml-text";

const MOST_SHEETS = 8;

/** The bytes of the workbook; the sheets stand in the given order. */
export async function writeWorkbook(sheets: readonly WorkbookSheet[]): Promise<Uint8Array<ArrayBuffer>> {
  const names = new Set(sheets.map(({ name }) => name));
  if (sheets.length === 0 || sheets.length > MOST_SHEETS || names.size < sheets.length) {
    throw new Error("Ungültige Arbeitsblätter");
  }
  const worksheets = sheets.map(
    (_, index): Relation => ({
      id: `rId${index + 1}`,
      type: "worksheet",
      target: `worksheets/sheet${index + 1}.xml`,
    }),
  );
  const parts = new Map<string, string | Uint8Array>([
    ["[Content_Types].xml", `<?xml version="1.0" encoding="UTF-8"?>${contentTypes(worksheets)}`],
    ["_rels/.rels", relationships([{ id: "rId1", type: "officeDocument", target: "xl/workbook.xml" }])],
    ["xl/workbook.xml", workbookXml(sheets)],
    [
      "xl/_rels/workbook.xml.rels",
      relationships([...worksheets, { id: "rIdStyles", type: "styles", target: "styles.xml" }]),
    ],
    ["xl/styles.xml", styles()],
  ]);
  for (const [index, sheet] of sheets.entries()) {
    if (sheet.professional1200) {
      await writePrintWorksheet1200(sheet, sheet.professional1200, index, parts);
    } else {
      checkTableSheet(sheet);
      parts.set(`xl/worksheets/sheet${index + 1}.xml`, await encodePart(tableWorksheet(sheet)));
    }
  }
  return writeZip(parts);
}

function contentTypes(worksheets: readonly Relation[]): string {
  const office = "application/vnd.openxmlformats-officedocument";
  const extensions = {
    rels: "application/vnd.openxmlformats-package.relationships+xml",
    xml: "application/xml",
    vml: `${office}.vmlDrawing`,
    png: "image/png",
    jpg: "image/jpeg",
    webp: "image/webp",
  };
  const spreadsheet = `${office}.spreadsheetml`;
  const partTypes = [
    ["workbook.xml", `${spreadsheet}.sheet.main+xml`],
    ["styles.xml", `${spreadsheet}.styles+xml`],
    ...worksheets.map(({ target }) => [target, `${spreadsheet}.worksheet+xml`]),
  ];
  const entries = [
    ...Object.entries(extensions).map(([Extension, ContentType]) =>
      element("Default", { Extension, ContentType }),
    ),
    ...partTypes.map(([part, ContentType]) => element("Override", { PartName: `/xl/${part}`, ContentType })),
  ];
  return element("Types", { xmlns: CONTENT_TYPES }, entries.join(""));
}

function workbookXml(sheets: readonly WorkbookSheet[]): string {
  const entries = sheets.map(({ name, hidden }, index) =>
    element("sheet", {
      name,
      sheetId: index + 1,
      state: hidden ? "hidden" : undefined,
      "r:id": `rId${index + 1}`,
    }),
  );
  const content = [
    element("bookViews", {}, element("workbookView")),
    element("sheets", {}, entries.join("")),
    element("definedNames", {}, definedNames(sheets)),
    element("calcPr", { calcId: 191029, fullCalcOnLoad: 0 }),
  ];
  return element("workbook", { xmlns: MAIN, "xmlns:r": RELATIONS }, content.join(""));
}

/** What is repeated on each printed page, and which columns are printed. */
function definedNames(sheets: readonly WorkbookSheet[]): string {
  const nameRange = (name: string, localSheetId: number, range: string) => {
    const sheet = (sheets[localSheetId]?.name ?? "").replaceAll("'", "''");
    return element("definedName", { name, localSheetId }, escapeXlsxText(`'${sheet}'!${range}`));
  };
  const titles = sheets.map(({ filter = true, professional1200 }, index) =>
    filter || professional1200
      ? nameRange("_xlnm.Print_Titles", index, `$1:$${professional1200?.repeatRows ?? 1}`)
      : "",
  );
  const areas = sheets.map(({ printColumns, rows }, index) => {
    if (!printColumns) return "";
    const [first, last] = printColumns.map(columnLetters);
    return nameRange("_xlnm.Print_Area", index, `$${first}$1:$${last}$${Math.max(1, rows.length)}`);
  });
  return [...titles, ...areas].join("");
}

function styles(): string {
  const list = (name: string, entries: readonly string[]) =>
    element(name, { count: entries.length }, entries.join(""));
  const font = (isBold: boolean, rgb?: string) =>
    element(
      "font",
      {},
      [
        isBold ? element("b") : "",
        element("sz", { val: 11 }),
        rgb ? element("color", { rgb }) : "",
        element("name", { val: "Calibri" }),
      ].join(""),
    );
  const fill = (patternType: string, rgb?: string) => {
    const colours = rgb ? element("fgColor", { rgb }) + element("bgColor", { indexed: 64 }) : "";
    return element("fill", {}, element("patternFill", { patternType }, colours));
  };
  const border = element(
    "border",
    {},
    ["left", "right", "top", "bottom", "diagonal"].map((side) => element(side)).join(""),
  );
  const format = (values: Record<string, number>) =>
    element(
      "xf",
      { numFmtId: 0, fontId: 0, fillId: 0, borderId: 0, xfId: 0, ...values, applyAlignment: 1 },
      element("alignment", { vertical: "top", wrapText: 1 }),
    );
  const content = [
    list("fonts", [font(false), font(true, "FFFFFFFF"), font(true)]),
    list("fills", [fill("none"), fill("gray125"), fill("solid", "FF173B57"), fill("solid", "FFFFFF66")]),
    list("borders", [border]),
    list("cellStyleXfs", [element("xf", { numFmtId: 0, fontId: 0, fillId: 0, borderId: 0 })]),
    // In the order of `CELL_STYLES`.
    list("cellXfs", [
      format({}),
      format({ fontId: 1, fillId: 2, applyFont: 1, applyFill: 1 }),
      format({ numFmtId: 49, applyNumberFormat: 1 }),
      format({ fontId: 2, fillId: 3, applyFont: 1, applyFill: 1 }),
    ]),
    list("cellStyles", [element("cellStyle", { name: "Normal", xfId: 0, builtinId: 0 })]),
  ];
  return element("styleSheet", { xmlns: MAIN }, content.join(""));
}
