/** Reads the tables of a workbook and refuses all that is more than a table. */
import { excelDate, isDateFormat } from "./excel-date";
import { xlsxLimits } from "./limits";
import { lineFault } from "./line-fault";
import { readXml, type XmlParts } from "./read-xml";
import { type InflateFallback, readZip } from "./read-zip";
import { type Relationship, readRelationships } from "./relationships";
import type { WorkbookTable } from "./workbook-table";
import { decodeCellText, RELATIONS } from "./xml-text";

interface ReadWorkbookOptions {
  inflateFallback?: InflateFallback;
  /** Told how much of the file was read, from 0 to 1. */
  onProgress?(share: number): void;
}

/** What all sheets of a workbook share. */
interface Workbook {
  parts: XmlParts;
  from1904: boolean;
  texts: readonly string[];
  /** By the number of a cell's format: whether it shows a date. */
  dateStyles: readonly boolean[];
  /** Of the sheets read so far. */
  cells: number;
}

const WORKBOOK = "xl/workbook.xml";

/** The sheets that hold anything, in the order of the workbook. */
export async function readWorkbook(
  bytes: Uint8Array<ArrayBuffer>,
  { inflateFallback, onProgress }: ReadWorkbookOptions = {},
): Promise<WorkbookTable[]> {
  const parts = await readZip(bytes, inflateFallback);
  checkParts(parts);
  checkContentTypes(parts);
  const [start] = ofType(readRelationships(parts, "_rels/.rels", ""), "officeDocument");
  if (start?.target !== WORKBOOK) throw new Error("Unbekannte XLSX-Arbeitsmappe");

  const { sheets, from1904 } = readSheetList(parts);
  const relationships = readRelationships(parts, "xl/_rels/workbook.xml.rels", WORKBOOK);
  const [texts] = ofType(relationships, "sharedStrings");
  const [styles] = ofType(relationships, "styles");
  const workbook: Workbook = {
    parts,
    from1904,
    texts: texts ? readSharedTexts(parts, texts.target) : [],
    dateStyles: styles ? readDateStyles(parts, styles.target) : [],
    cells: 0,
  };
  if (sheets.length === 0 || sheets.length > xlsxLimits.sheets) {
    throw new Error("XLSX hat zu viele Arbeitsblätter");
  }
  return sheets.flatMap(({ name, relationship }, index) => {
    const sheet = relationships.get(relationship);
    if (!sheet?.type.endsWith("/worksheet")) throw new Error("XLSX-Arbeitsblatt fehlt");
    const grid = readGrid(workbook, sheet.target);
    onProgress?.((index + 1) / sheets.length);
    return tableOf(name, grid);
  });
}

function ofType(relationships: ReadonlyMap<string, Relationship>, type: string): Relationship[] {
  return [...relationships.values()].filter((relationship) => relationship.type.endsWith(`/${type}`));
}

/** Each part is looked at, also those that no sheet needs. */
function checkParts(parts: XmlParts): void {
  for (const name of parts.keys()) {
    if (/vbaProject|externalLinks|embeddings|activeX|connections|queryTables|customXml/i.test(name)) {
      throw new Error("Makros oder externe XLSX-Inhalte sind nicht erlaubt");
    }
    if (name.endsWith(".rels")) {
      const isOfPart = name.includes("/_rels/");
      readRelationships(parts, name, isOfPart ? name.replace("/_rels/", "/").replace(/\.rels$/, "") : "");
    } else if (name.endsWith(".xml")) {
      readXml(parts, name);
    }
  }
}

function checkContentTypes(parts: XmlParts): void {
  let hasWorkbook = false;
  readXml(parts, "[Content_Types].xml", {
    open({ name, attribute }) {
      if (name !== "Override") return;
      const type = attribute("ContentType") ?? "";
      if (/macroEnabled|vbaProject|externalLink/i.test(type)) {
        throw new Error("Makro-Arbeitsmappen sind nicht erlaubt");
      }
      hasWorkbook ||=
        attribute("PartName") === `/${WORKBOOK}` &&
        type === "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml";
    },
  });
  if (!hasWorkbook) throw new Error("Keine unterstützte XLSX-Arbeitsmappe");
}

function readSheetList(parts: XmlParts) {
  const sheets: { name: string; relationship: string }[] = [];
  let from1904 = false;
  readXml(parts, WORKBOOK, {
    open({ name, attribute, attributeIn }) {
      if (name === "workbookPr") from1904 ||= ["1", "true"].includes(attribute("date1904") ?? "");
      if (name === "sheet") {
        const relationship = attributeIn(RELATIONS, "id") ?? attribute("r:id") ?? "";
        sheets.push({ name: attribute("name") || "Tabelle", relationship });
      }
    },
  });
  return { sheets, from1904 };
}

function readSharedTexts(parts: XmlParts, name: string): string[] {
  const texts: string[] = [];
  let text = "";
  const path: string[] = [];
  readXml(parts, name, {
    open(element) {
      if (element.name === "si") text = "";
      path.push(element.name);
    },
    text(piece) {
      if (isWritten(path)) text += piece;
    },
    close(element) {
      path.pop();
      if (element !== "si") return;
      if (texts.length === xlsxLimits.sharedTexts) throw new Error("XLSX-Texttabelle zu groß");
      texts.push(decodeCellText(text));
    },
  });
  return texts;
}

/** Whether what stands here belongs to a text; how it is pronounced stands beside it in Japanese workbooks. */
function isWritten(path: readonly string[]): boolean {
  return path.at(-1) === "t" && !path.includes("rPh");
}

function readDateStyles(parts: XmlParts, name: string): boolean[] {
  const codes = new Map<number, string>();
  const formats: number[] = [];
  const path: string[] = [];
  readXml(parts, name, {
    open(element) {
      const format = Number(element.attribute("numFmtId") ?? 0);
      if (element.name === "numFmt") codes.set(format, element.attribute("formatCode") ?? "");
      if (path.at(-1) === "cellXfs") formats.push(format);
      path.push(element.name);
    },
    close: () => path.pop(),
  });
  return formats.map((format) => isDateFormat(format, codes.get(format)));
}

/** The texts by row and column; rows and columns without a cell are holes. */
type Grid = Map<number, string[]>;

function readGrid(workbook: Workbook, name: string): Grid {
  const grid: Grid = new Map();
  let cell: { type: string; style: string | undefined; column: number; row: number } | undefined;
  let value = "";
  let inline = "";
  const path: string[] = [];
  readXml(workbook.parts, name, {
    open(element) {
      if (element.name === "f" || element.name === "hyperlink" || element.name === "oleObject") {
        const line = cell ? cell.row + 1 : Number(/\d+/.exec(element.attribute("ref") ?? "")?.[0]);
        throw lineFault("Formeln, Links oder eingebettete Objekte sind nicht erlaubt", [line]);
      }
      path.push(element.name);
      if (element.name !== "c") return;
      const address = parseCellAddress(element.attribute("r"));
      cell = { type: element.attribute("t") ?? "n", style: element.attribute("s"), ...address };
      value = "";
      inline = "";
    },
    text(piece) {
      const inside = path.at(-1);
      if (inside === "v") value += piece;
      else if (isWritten(path) && path.includes("is")) inline += piece;
    },
    close(element) {
      path.pop();
      if (element !== "c" || !cell) return;
      const text = cell.type === "inlineStr" ? decodeCellText(inline) : cellText(workbook, cell, value);
      if (text.length > xlsxLimits.cellCharacters) throw new Error("XLSX-Feld zu lang");
      place(text, cell);
      cell = undefined;
    },
  });
  return grid;

  function place(text: string, { column, row }: { column: number; row: number }): void {
    const isOutside = column >= xlsxLimits.columns || row >= xlsxLimits.rows;
    // Who colours a line leaves an empty cell in each column that the program has.
    if (isOutside && text === "") return;
    const texts = grid.get(row) ?? [];
    if (isOutside || texts[column] !== undefined) {
      throw new Error("XLSX-Tabelle überschreitet die Grenzen oder enthält doppelte Zellen");
    }
    workbook.cells += 1;
    if (workbook.cells > xlsxLimits.cells) throw new Error("XLSX hat zu viele Zellen");
    texts[column] = text;
    grid.set(row, texts);
  }
}

export function parseCellAddress(text: string | undefined): { column: number; row: number } {
  const [, letters, digits] = /^([A-Z]{1,3})([1-9]\d*)$/.exec(text ?? "") ?? [];
  if (!letters || !digits) throw new Error("Ungültige XLSX-Zelladresse");
  let column = 0;
  for (const letter of letters) column = column * 26 + letter.charCodeAt(0) - 64;
  return { column: column - 1, row: Number(digits) - 1 };
}

function cellText(
  { texts, dateStyles, from1904 }: Workbook,
  { type, style }: { type: string; style: string | undefined },
  value: string,
): string {
  switch (type) {
    case "s": {
      const text = /^\d+$/.test(value) ? texts[Number(value)] : undefined;
      if (text === undefined) throw new Error("Ungültige XLSX-Textreferenz");
      return text;
    }
    case "str":
      return decodeCellText(value);
    case "d":
      return value;
    case "b":
      return value === "1" ? "true" : "false";
    case "n":
      if (value === "") return "";
      if (!/^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i.test(value)) throw new Error("Ungültige XLSX-Zahl");
      return style !== undefined && dateStyles[Number(style)]
        ? excelDate(Number(value), from1904)
        : shownNumber(value);
    default:
      throw new Error("Nicht unterstützter XLSX-Zelltyp");
  }
}

/** Some programs write all digits of the stored value: "1.1000000000000001" where everybody saw 1.1. */
function shownNumber(value: string): string {
  return value.includes(".") && value.length > 16 ? String(Number(value)) : value;
}

function tableOf(name: string, grid: Grid): WorkbookTable[] {
  const [headers, ...rows] = [...grid]
    .sort(([a], [b]) => a - b)
    .map(([, texts]) => Array.from(texts, (text) => text ?? ""))
    .filter((texts) => texts.some((text) => text !== ""));
  if (!headers) return [];
  const filled = rows.map((texts) => {
    while (texts.length < headers.length) texts.push("");
    return texts;
  });
  return [{ name, headers, rows: filled }];
}
