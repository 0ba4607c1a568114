/** The columns of a printed table: their headings and how wide they are. */
import { type PrintColumn, trackColumns1200 } from "../../../records/settings/print-template";
import { pageSize, pointsToPixels, printText1200, type TableShape, toPixels } from "./print-text";

interface ColumnRule {
  weight: number;
  /** In millimetres at 9 points, for tables with tracks; the other columns share what is left. */
  fixed?: number;
  heading: string;
}

const COLUMNS: Readonly<Record<PrintColumn, ColumnRule>> = {
  shelf: { weight: 6, fixed: 10, heading: "Fach" },
  position: { weight: 5.71, fixed: 10, heading: "Nr." },
  kind: { weight: 7, fixed: 10, heading: "Med." },
  artist: { weight: 38.43, heading: "Interpret" },
  title: { weight: 47.86, heading: "Titel" },
  year: { weight: 8, fixed: 10, heading: "Jahr" },
  count: { weight: 5, fixed: 9, heading: "Stk." },
  genres: { weight: 17, heading: "Genres" },
  styles: { weight: 18, heading: "Stilrichtungen" },
  speed: { weight: 12, fixed: 17, heading: "cm/s" },
  song: { weight: 30, heading: "Liedtitel" },
  trackPosition: { weight: 9, fixed: 24, heading: "Liedposition" },
  trackArtist: { weight: 22, heading: "Liedinterpret" },
  duration: { weight: 9, fixed: 16, heading: "Laufzeit" },
  counter: { weight: 10, fixed: 24, heading: "Zählerstand" },
};
const WIDE_POSITION: ColumnRule = { weight: 10, fixed: 15, heading: "Nummer" };
/** The most that fixed columns take of a page on which others need room too. */
const MOST_FIXED = 0.76;
const STANDARD_FONT = 9;
/** What a heading takes besides its text, in pixels. */
const HEADING_EDGES = 6;
/** The inner distance of a cell on both sides, and its edge, in millimetres. */
export const CELL_EDGES = 1.38;

export function ruleOf(column: PrintColumn, { positionWide1200 }: TableShape): ColumnRule {
  return column === "position" && positionWide1200 ? WIDE_POSITION : COLUMNS[column];
}

/** In percent of the page. */
export function printColumnWidths1200(table: TableShape): number[] {
  const { columns, fontSize } = table;
  const zoom = fontSize / STANDARD_FONT;
  const rules = columns.map((column) => ruleOf(column, table));
  const weightOf = (rule: ColumnRule) => rule.weight * (rule === WIDE_POSITION ? zoom : 1);
  if (!columns.some((column) => trackColumns1200.includes(column))) {
    const total = sum(rules.map(weightOf));
    return rules.map((rule) => (weightOf(rule) / total) * 100);
  }

  const { width } = pageSize(table);
  const flexible = sum(rules.filter(({ fixed }) => fixed === undefined).map(weightOf));
  const fixed = sum(rules.map((rule) => (rule.fixed ?? 0) * zoom));
  const shrink = Math.min(1, (width * (flexible > 0 ? MOST_FIXED : 1)) / fixed);
  const rest = width - fixed * shrink;
  return rules.map((rule) => {
    const own = rule.fixed === undefined ? (rest * rule.weight) / flexible : rule.fixed * zoom * shrink;
    return (own / width) * 100;
  });
}

/** The most that the name of a shelf takes of a page, in percent. */
const MOST_SHELF = 15;

/**
 * The same with room for the words of the headings and the listed kinds, which would otherwise be cut apart, and for
 * the names of shelves: broken into two lines they would double the length of a list.
 */
export function printColumnPercentages1200(
  table: TableShape,
  headings: readonly string[],
  kinds: readonly string[],
  shelves: readonly string[],
): readonly number[] {
  const widths = printText1200.numberWidths(printColumnWidths1200(table), table);
  const font = `${pointsToPixels(table.fontSize)}px Arial`;
  const longest = (texts: readonly string[], fontOfTexts = font) =>
    Math.max(...texts.map(printText1200.browserMeasure(fontOfTexts)));
  // A slash stays with the word before it.
  const wordsOf = (text: string) => text.split(/ (?!\/)|(?<=-)/);
  const pageWidth = toPixels(pageSize(table).width);
  const edges = Math.ceil(toPixels(CELL_EDGES));
  const cells: Partial<Record<PrintColumn, number>> = {
    kind: longest(kinds.flatMap(wordsOf)) + edges,
    shelf: Math.min(longest(shelves) + edges, (pageWidth * MOST_SHELF) / 100),
  };
  const least = headings.map((heading, index) => {
    const width = longest(wordsOf(heading), `bold ${font}`) + HEADING_EDGES;
    return (Math.max(width, cells[table.columns[index] as PrintColumn] ?? 0) / pageWidth) * 100;
  });
  if (widths.every((width, index) => width >= (least[index] ?? 0)) || sum(least) > 100) return widths;
  const wished = widths.map((width, index) => Math.max(width, least[index] ?? 0));
  const share = (100 - sum(least)) / (sum(wished) - sum(least));
  return wished.map((width, index) => (least[index] ?? 0) + (width - (least[index] ?? 0)) * share);
}

function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}
