import { isNumberWithin, isText } from "../../shared/checks";
import { cutText } from "../../shared/cut-text";
import { isDataImage } from "../../shared/data-image";
import { objectOf } from "../../shared/json";
import {
  isValidSort,
  normalizeSort,
  type SortCriterion,
  type SortKey,
  sortKeys,
  trackSortKeys,
} from "../sort";

/** Stands in the head of every list, on paper and in a worksheet. */
export const MAKER = "Velquor Software";

/**
 * The user's layout of printed lists. Its sort is also the one order of the collection's list, exports and prints.
 * Stored templates have version 1, 2 or 3; `normalizePrintTemplate1200` makes version 3 of each.
 */
export interface PrintTemplate1200 {
  version: 3;
  sort: SortCriterion[];
  orientation: "portrait" | "landscape";
  /** Of the table, in points. */
  fontSize: number;
  /** Always four. */
  lines: PrintHeaderLine1200[];
  left: PrintLogo1200;
  right: PrintLogo1200;
  /** In the order of `printColumns1200`, beginning with shelf and position. */
  columns: PrintColumn[];
  showDate: boolean;
  showCount: boolean;
  showPageNumbers: boolean;
}

export interface PrintHeaderLine1200 {
  text: string;
  font: PrintFont;
  /** In points. */
  size: number;
  bold: boolean;
  italic: boolean;
  /** "#" and six hexadecimal digits. */
  color: string;
  align: "left" | "center" | "right";
}

export interface PrintLogo1200 {
  /** A data address; empty when there is no logo. */
  data: string;
  /** In millimetres. */
  width: number;
}

export type PrintFont = "sans" | "serif" | "mono";
export type PrintColumn = SortKey;

export const printFontFamilies1200: Readonly<Record<PrintFont, string>> = {
  sans: "Arial, sans-serif",
  serif: "Georgia, serif",
  mono: "Courier New, monospace",
};

/** What a list can be sorted by it can also show, in the same order. */
export const printColumns1200: readonly PrintColumn[] = sortKeys;
export const trackColumns1200: readonly PrintColumn[] = trackSortKeys;

/** German, for the choice of columns and of sort keys; screens translate them. */
export const printColumnLabels1200: Readonly<Record<PrintColumn, string>> = {
  shelf: "Fachnummer",
  position: "Mediennummer",
  kind: "Medium",
  artist: "Interpret",
  title: "Albumtitel",
  year: "Jahr",
  count: "Medienanzahl",
  genres: "Genres",
  styles: "Stilrichtungen",
  speed: "Bandgeschwindigkeit",
  song: "Liedtitel",
  trackPosition: "Liedposition",
  trackArtist: "Liedinterpret",
  duration: "Laufzeit",
  counter: "Zählerstand",
};

export const defaultPrintColumns1200: readonly PrintColumn[] = [
  "shelf",
  "position",
  "artist",
  "title",
  "year",
  "count",
];

/** The default columns of versions 1 and 2, which become today's. */
const legacyDefaultColumns1200: readonly PrintColumn[] = [
  "shelf",
  "position",
  "kind",
  "artist",
  "title",
  "year",
  "count",
];

interface NumberRule {
  least: number;
  most: number;
  standard: number;
}

const FONT_SIZE: NumberRule = { least: 8, most: 16, standard: 9 };
const LOGO_WIDTH: NumberRule = { least: 10, most: 40, standard: 24 };
const FIRST_LINE_SIZE: NumberRule = { least: 7, most: 28, standard: 20 };
const LINE_SIZE: NumberRule = { ...FIRST_LINE_SIZE, standard: 11 };
const LONGEST_LINE = 200;
export const LONGEST_LOGO = 700_000;
const STANDARD_COLOR = "#172b3a";

/** A complete template from any value; what is missing or wrong takes its default. */
export function normalizePrintTemplate1200(value: unknown): PrintTemplate1200 {
  const stored = objectOf(value);
  const { version, fontSize } = stored;
  const lines: unknown[] = Array.isArray(stored.lines) ? stored.lines : [];
  return {
    version: 3,
    sort: normalizeSort(version === 2 || version === 3 ? stored.sort : undefined),
    orientation: stored.orientation === "landscape" ? "landscape" : "portrait",
    // 10 was the default of versions 1 and 2.
    fontSize: clampNumber(version !== 3 && fontSize === 10 ? undefined : fontSize, FONT_SIZE),
    lines: [0, 1, 2, 3].map((index) => normalizeLine(lines[index], index === 0)),
    left: normalizeLogo(stored.left),
    right: normalizeLogo(stored.right),
    columns: normalizeColumns(stored.columns, version),
    showDate: stored.showDate !== false,
    showCount: stored.showCount !== false,
    showPageNumbers: stored.showPageNumbers !== false,
  };
}

/** No message for a valid stored template of any version, else one. */
export function validatePrintTemplate1200(value: unknown): string[] {
  return isValidTemplate(objectOf(value)) ? [] : ["Druckvorlage ungültig"];
}

export function isPrintLogoDataUrl(value: unknown): value is string {
  return isDataImage(value, ["png", "jpeg", "webp"], LONGEST_LOGO);
}

function normalizeLine(value: unknown, isFirst: boolean): PrintHeaderLine1200 {
  const { text, font, size, bold, italic, color, align } = objectOf(value);
  return {
    text:
      typeof text === "string"
        ? cutText(text.replace(/[\r\n]+/g, " "), LONGEST_LINE)
        : isFirst
          ? "Klangfach"
          : "",
    font: font === "serif" || font === "mono" ? font : "sans",
    size: clampNumber(size, isFirst ? FIRST_LINE_SIZE : LINE_SIZE),
    bold: typeof bold === "boolean" ? bold : isFirst,
    italic: italic === true,
    color: isColor(color) ? color : STANDARD_COLOR,
    align: align === "left" || align === "right" ? align : "center",
  };
}

function normalizeLogo(value: unknown): PrintLogo1200 {
  const { data, width } = objectOf(value);
  return { data: isPrintLogoDataUrl(data) ? data : "", width: clampNumber(width, LOGO_WIDTH) };
}

function normalizeColumns(stored: unknown, version: unknown): PrintColumn[] {
  let chosen: readonly unknown[] = Array.isArray(stored) ? stored : defaultPrintColumns1200;
  if (version !== 3 && chosen.length === 7 && legacyDefaultColumns1200.every((key) => chosen.includes(key))) {
    chosen = defaultPrintColumns1200;
  }
  return printColumns1200.filter((key) => key === "shelf" || key === "position" || chosen.includes(key));
}

function clampNumber(value: unknown, { least, most, standard }: NumberRule): number {
  return typeof value === "number" && Number.isFinite(value)
    ? Math.min(most, Math.max(least, value))
    : standard;
}

function isValidTemplate(value: Record<string, unknown>): boolean {
  const { version, sort, columns, lines } = value;
  return (
    (version === 1
      ? sort === undefined
      : (version === 2 || version === 3) &&
        isValidSort(sort) &&
        Array.isArray(columns) &&
        columns[0] === "shelf" &&
        columns[1] === "position") &&
    (value.orientation === "portrait" || value.orientation === "landscape") &&
    isWithin(value.fontSize, FONT_SIZE) &&
    isColumnList(columns) &&
    Array.isArray(lines) &&
    lines.length === 4 &&
    lines.every(isValidLine) &&
    isValidLogo(value.left) &&
    isValidLogo(value.right) &&
    [value.showDate, value.showCount, value.showPageNumbers].every((shown) => typeof shown === "boolean")
  );
}

function isColumnList(value: unknown): boolean {
  return (
    Array.isArray(value) &&
    value.length > 0 &&
    new Set(value).size === value.length &&
    value.every((key) => printColumns1200.includes(key))
  );
}

function isValidLine(value: unknown): boolean {
  const { text, font, size, bold, italic, color, align } = objectOf(value);
  return (
    isText(text, LONGEST_LINE) &&
    !/[\r\n]/.test(text) &&
    (font === "sans" || font === "serif" || font === "mono") &&
    isWithin(size, LINE_SIZE) &&
    typeof bold === "boolean" &&
    typeof italic === "boolean" &&
    isColor(color) &&
    (align === "left" || align === "center" || align === "right")
  );
}

function isValidLogo(value: unknown): boolean {
  const { data, width } = objectOf(value);
  return (data === "" || isPrintLogoDataUrl(data)) && isWithin(width, LOGO_WIDTH);
}

function isWithin(value: unknown, { least, most }: NumberRule): boolean {
  return isNumberWithin(value, least, most);
}

function isColor(value: unknown): value is string {
  return typeof value === "string" && /^#[0-9a-f]{6}$/i.test(value);
}
