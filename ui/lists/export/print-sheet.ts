/** The first sheet of a workbook: the selection by shelf, laid out so that it can be printed as it is. */
import { LONGEST_CELL } from "../../../documents/export/cells";
import type { Selection, SelectionExportOptions } from "../../../documents/export/selection";
import { placeNames } from "../../../documents/export/workbook-tables";
import { type HeaderLogo, sheetName, type WorkbookSheet } from "../../../documents/sheets/workbook-sheet";
import { displayTitle, recordArtist, trackArtist } from "../../../records/display";
import { genreSelectionLabel } from "../../../records/genres";
import { kindLabel } from "../../../records/kinds";
import { locationNumber } from "../../../records/location";
import type { MediaRecord } from "../../../records/record";
import type { ListRow } from "../../../records/rows";
import type { SearchFilters } from "../../../records/search-filters";
import {
  normalizePrintTemplate1200,
  type PrintLogo1200,
  type PrintTemplate1200,
} from "../../../records/settings/print-template";
import { packagingInfo } from "../../../records/statistics";
import { cutText } from "../../../shared/cut-text";
import { CULTURES, cultureOf } from "../../../shared/languages";
import { forEachInSlices } from "../../../shared/slices";
import { paperTexts } from "../../../texts/paper";
import { keyedText } from "../../../texts/read";
import { withColon } from "../../../texts/with-colon";
import { defaultPrintLogo1200 } from "../print/default-logo";
import { shelfPages } from "../print/paginate";
import { printText1200 } from "../print/print-text";
import { headerCodes } from "./header-codes";

type Translate = (german: string) => string;
type Cells = readonly (string | number)[];

/** All heights in points. */
const HEADING = 25;
const COLUMN_NAMES = 34;
const LINE = 14;
const LEAST_ROW = 24;
/** No spreadsheet shows a higher row. */
const HIGHEST_ROW = 409;
/** As wide as a digit gets in any program; with less the last column would need a sheet of its own. */
const POINTS_PER_CHARACTER = 5.6;
const POINTS_PER_MILLIMETRE = 2.8346;
const A4 = { short: 595, long: 842 };
const HEADER_AND_FOOTER = 120 + 42;

export async function buildPrintSheet1200(
  { rows, records, language }: Selection,
  { printTemplate, filters }: Pick<SelectionExportOptions, "printTemplate" | "filters">,
  translateText: Translate,
): Promise<WorkbookSheet> {
  const template = normalizePrintTemplate1200(printTemplate);
  const locale = CULTURES[language];
  const byTrack = rows.some(({ track }) => track !== null);
  const { shelf = "Fach", position = "Medien-Nr." } = placeNames(records);
  const isLandscape = template.orientation === "landscape";
  const widths = [shelf === "Fach" ? 9 : 24, 14, 11, 29, 48, 9, 15];
  const scope = scopeText(records, filters, translateText);

  const tableWidth = widths.reduce((sum, width) => sum + width) * POINTS_PER_CHARACTER;
  const scale = Math.min(100, Math.floor(((isLandscape ? 782 : 535) / tableWidth) * 100));
  const scopeHeight = Math.min(HIGHEST_ROW, Math.max(28, Math.ceil(scope.length / 105) * 13 + 8));
  const page = isLandscape ? A4.short : A4.long;
  const body = (page - HEADER_AND_FOOTER) / (scale / 100) - scopeHeight - COLUMN_NAMES;

  const laidOut = new Map<ListRow, { cells: Cells; height: number }>();
  const highest = Math.min(HIGHEST_ROW, body - HEADING);
  await forEachInSlices(rows, (row) => {
    const cells = printText1200
      .exportRow(rowCells(row, byTrack), widths)
      .map((cell) => (typeof cell === "string" ? cutText(cell, LONGEST_CELL) : cell));
    laidOut.set(row, { cells, height: Math.min(highest, rowHeight(cells, widths)) });
  });

  const columns = byTrack
    ? ["Person / Interpret / Autor", "Titel / Inhalt", "Jahr", "Zählerstand"]
    : ["Person / Interpret / Autor", "Titel", "Jahr", "Medienanzahl"];
  const sheetRows: Cells[] = [
    [`${withColon(translateText("Auswahl"))} ${scope}`],
    [shelf, position, "Medium", ...columns].map(translateText),
  ];
  const rowHeights = [scopeHeight, COLUMN_NAMES];
  const groupRows: number[] = [];
  const breakRows: number[] = [];
  const pages = shelfPages(
    rows,
    ({ album }) => album.shelf,
    (row) => laidOut.get(row)?.height ?? LEAST_ROW,
    body,
    HEADING,
    locale,
  );
  await forEachInSlices(pages, (items) => {
    if (sheetRows.length > 2) breakRows.push(sheetRows.length);
    for (const item of items) {
      if (item.kind === "heading") {
        const continued = item.continued ? ` – ${translateText("Fortsetzung")}` : "";
        groupRows.push(sheetRows.length);
        sheetRows.push([
          `${translateText(shelf)} ${item.shelf || translateText("Noch nicht zugeordnet")}${continued}`,
        ]);
        rowHeights.push(HEADING);
      } else {
        const { cells, height } = laidOut.get(item.row) ?? { cells: [], height: LEAST_ROW };
        sheetRows.push(cells);
        rowHeights.push(height);
      }
    }
  });

  return {
    name: sheetName(translateText("Druckliste")),
    filter: false,
    landscape: isLandscape,
    widths,
    printColumns: [0, 6],
    rows: sheetRows,
    professional1200: {
      scale,
      rowHeights,
      groupRows,
      breakRows,
      repeatRows: 2,
      header: headerCodes({
        lines: template.lines,
        title: translateText("Sammlung"),
        hasLeftLogo: template.left.data !== "",
        hasRightLogo: template.right.data !== "",
      }),
      footer: footerCodes(rows.length, language, translateText),
      logos: headerLogos(template),
    },
  };
}

function rowCells({ album, track }: ListRow, byTrack: boolean): Cells {
  const title = [album.series, album.book?.volume_label, displayTitle(album)].filter(Boolean).join(" · ");
  return [
    album.shelf,
    locationNumber(album),
    kindLabel(album),
    track ? trackArtist(album, track) : recordArtist(album),
    track ? track.title : title,
    track?.year || album.year,
    byTrack ? (track?.counter ?? "") : (packagingInfo(album).count ?? ""),
  ];
}

/** What a cell needs in a font that nobody can measure here: the program that opens the file chooses it. */
function rowHeight(cells: Cells, widths: readonly number[]): number {
  const heights = cells.map((cell, column) => {
    const room = (widths[column] ?? 0) - 1;
    const lines = String(cell)
      .split("\n")
      .map((line) => Math.max(1, Math.ceil(weight(line) / room)));
    return lines.reduce((sum, count) => sum + count) * LINE + 8;
  });
  return Math.max(LEAST_ROW, ...heights);
}

function weight(line: string): number {
  let sum = 0;
  for (const letter of line) sum += /[MW@]/.test(letter) ? 1.6 : /[il.,: ]/.test(letter) ? 0.5 : 1;
  return sum;
}

const scopeLabels = {
  kind: "Medium",
  shelf: "Fach",
  genre: "Genre",
  yearFrom: "Jahr von",
  yearTo: "Jahr bis",
  artist: "Person",
  track: "Inhalt",
  album: "Titel",
  query: "Suche",
  onlyAvailable: "Nur vorhandene Medien",
} as const satisfies Partial<Record<keyof SearchFilters, string>>;

/** What the search asked for. */
function scopeText(
  records: readonly MediaRecord[],
  filters: SearchFilters = {},
  translateText: Translate,
): string {
  const entries = Object.entries(filters).flatMap(([name, value]) => {
    const label = scopeLabels[name as keyof typeof scopeLabels];
    if (!label || value === undefined || value === "" || value === "all" || value === false) return [];
    const shown =
      name === "genre" ? genreSelectionLabel(String(value), records, translateText, withColon) : value;
    return [`${withColon(translateText(label))} ${shown}`];
  });
  return entries.join(" · ") || translateText("Gesamter sichtbarer Bestand");
}

function footerCodes(count: number, language: string, translateText: Translate): string {
  const date = new Intl.DateTimeFormat(cultureOf(language), { dateStyle: "medium" }).format(new Date());
  const page = `${keyedText(paperTexts, language, "page")} &P ${translateText("von")} &N`;
  return `&L${withColon(translateText("Stand"))} ${date}&C${count} ${translateText("Einträge")}&R${page}`;
}

function headerLogos({ left, right }: PrintTemplate1200): HeaderLogo[] {
  const logo = (slot: HeaderLogo["slot"], { data, width }: PrintLogo1200, height: number): HeaderLogo[] =>
    data === "" ? [] : [{ slot, data, width: Math.min(64, width * POINTS_PER_MILLIMETRE), height }];
  return [
    { slot: "LH", data: defaultPrintLogo1200, width: 64, height: 70 },
    ...logo("CH", left, 40),
    ...logo("RH", right, 55),
  ];
}
