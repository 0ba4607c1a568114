/** Makes the pages of a printed list: one document without scripts that holds all it shows. */

import { bookShelfLabel } from "../../../records/location";
import type { MediaRecord } from "../../../records/record";
import type { SearchFilters } from "../../../records/search-filters";
import {
  MAKER,
  normalizePrintTemplate1200,
  type PrintTemplate1200,
  printColumns1200,
} from "../../../records/settings/print-template";
import { usesTrackSort } from "../../../records/sort";
import { CULTURES, reduceLanguage } from "../../../shared/languages";
import { fromParts, type LongText } from "../../../shared/long-text";
import { answerOthers, forEachInSlices, takeInSlices } from "../../../shared/slices";
import type { Steps } from "../../../shared/steps";
import { utf8Length } from "../../../shared/utf8";
import { paperTexts } from "../../../texts/paper";
import { keyedText } from "../../../texts/read";
import { openPicture } from "../../shell/base/picture";
import { forcedColumns, isMixed } from "./columns-in-force";
import { defaultPrintLogo1200 } from "./default-logo";
import { printHeaderHtml1200 } from "./head";
import { MOST_LOGO_PIXELS } from "./load-logo";
import { measurePage, type PageMeasures } from "./page-measures";
import { type ShelfPage, shelfPages } from "./paginate";
import { choosesTracks, type PrintRow1200, printRows1200 } from "./rows";
import { scopeText } from "./scope";
import { printStyles1200 } from "./styles";
import { createTables, escapePrintHtml, printRowHtml1200, printTableHtml1200, shelfRowHtml } from "./table";

/** What a preview shows: each page for itself, so that only those in view need to be drawn. */
export interface PrintPreview1200 {
  /** Each belongs into an element of the class `kfpr-root`. */
  previewHtml: readonly string[];
  css: string;
}

export interface PrintDocument1200 extends PrintPreview1200 {
  /** In one piece it would take longer to join than all else. */
  html: LongText;
  pages: number;
  /** Without the headings of shelves. */
  rows: number;
}

/** What a list is made from. */
export type PrintOptions = [
  records: readonly MediaRecord[],
  template: unknown,
  translate: (german: string) => string,
  language: string,
  includeTracks: boolean,
  filters: SearchFilters | undefined,
  /** What else was chosen, in words. */
  summary: string,
];

const DEFAULT_LOGO_WIDTH = 26;
const SHELF_HEADING = 32;
const LEAST_ROOM = 50;
const MOST_BYTES = 15 * 1024 * 1024;
const TOO_LARGE = "Die Druckliste ist zu groß. Bitte die Auswahl eingrenzen oder die Logos entfernen.";
const POLICY = "default-src 'none'; img-src data:; style-src 'unsafe-inline';";

/**
 * The whole list, or an error that says in the interface's language why there is none. It is made in slices, so that the
 * interface goes on answering; the first page can be had as soon as it is there.
 */
export async function buildPrintDocument1200(
  records: readonly MediaRecord[],
  template: unknown,
  translate: (german: string) => string,
  language = "de",
  includeTracks = false,
  filters?: SearchFilters,
  summary = "",
  onFirstPage?: (preview: PrintPreview1200) => void,
): Promise<PrintDocument1200> {
  const list: PrintOptions = [records, template, translate, language, includeTracks, filters, summary];
  const { css, rows, title, bodies, pageEnd } = await layOutList(...list);
  let bytes = 0;
  function counted(part: string): string {
    bytes += utf8Length(part);
    if (bytes > MOST_BYTES) throw new Error(translate(TOO_LARGE));
    return part;
  }
  const start = counted(
    `<!doctype html><html lang="${escapePrintHtml(language)}"><head><meta charset="utf-8">` +
      `<meta name="viewport" content="width=device-width,initial-scale=1">` +
      `<meta http-equiv="Content-Security-Policy" content="${POLICY}">` +
      `<title>${escapePrintHtml(title)}</title><style>${css}</style></head><body><main class="kfpr-root">`,
  );
  const end = counted("</main></body></html>");
  const pages: string[] = [];
  await forEachInSlices(bodies, (body) => {
    if (pages.push(counted(body)) === 1) onFirstPage?.({ css, previewHtml: [body + pageEnd("1")] });
  });
  const previewHtml = pages.map((body, index) => body + counted(pageEnd(`${index + 1} / ${pages.length}`)));
  const html = fromParts([start, ...previewHtml, end]);
  return { html, previewHtml, css, pages: pages.length, rows: rows.length };
}

/** Only the first page, which takes a moment however long the list is. */
export async function buildFirstPage(...options: PrintOptions): Promise<PrintPreview1200> {
  const { css, bodies, pageEnd } = await layOutList(...options);
  const { value = "" } = bodies.next();
  return { css, previewHtml: [value + pageEnd("1")] };
}

interface PrintLayout {
  css: string;
  rows: readonly PrintRow1200[];
  title: string;
  /** The pages up to their footers, laid out one by one as they are asked for. */
  bodies: Generator<string, undefined>;
  pageEnd(numbers: string): string;
}

async function layOutList(
  ...[records, template, translate, language, includeTracks, filters, summary]: PrintOptions
): Promise<PrintLayout> {
  // Each step takes some time in a large collection, so what the person sees and hears goes on in between.
  await answerOthers();
  const locale = CULTURES[reduceLanguage(language) ?? "de"];
  const layout = fillTemplate(normalizePrintTemplate1200(template), records);
  const byTrack = includeTracks || usesTrackSort(layout.sort);
  const leastBytes = countRows(records, byTrack, filters) * leastMarkup(layout);
  if (leastBytes > MOST_BYTES) throw new Error(translate(TOO_LARGE));
  const rows = await takeInSlices(printRows1200(records, locale, byTrack, layout.sort, filters));
  await answerOthers();
  const css = printStyles1200(layout);
  const date = new Intl.DateTimeFormat(locale, { dateStyle: "medium" }).format(new Date());
  const scope = scopeText(records, filters, summary, translate);
  const head = printHeaderHtml1200(layout, translate, date, rows.length, scope);
  const pageWord = escapePrintHtml(keyedText(paperTexts, reduceLanguage(language) ?? "de", "page"));
  const footer = (numbers: string) => `<div class="kfpr-footer">${pageWord} ${numbers}</div>`;

  const logos = [layout.left, layout.right].filter(({ data }) => data);
  await Promise.all(logos.map(({ data }) => openPicture(data, MOST_LOGO_PIXELS))).catch(() => {
    throw new Error(translate("Logo konnte nicht geladen werden."));
  });
  await document.fonts.ready;
  await answerOthers();
  const listed = (column: "kind" | "shelf") => [...new Set(rows.map((row) => row[column]))];
  const names = { kinds: listed("kind"), shelves: listed("shelf") };
  const tables = await takeInSlices(createTables(names, layout, translate));
  await answerOthers();
  const measures = measurePage({ css, head, tables: tables.all, footer: footer("1 / 1") }, layout);
  if (measures.available < LEAST_ROOM) {
    throw new Error(translate("Seitenkopf ist zu hoch. Bitte Schrift oder Logos verkleinern."));
  }
  await answerOthers();
  const length = await takeInSlices(leastLength(rows, layout, head, measures));
  if (length > MOST_BYTES) throw new Error(translate(TOO_LARGE));

  const onlyBooks = records.length > 0 && records.every(({ kind }) => kind === "Buch");
  const shelfWord = translate(onlyBooks ? bookShelfLabel : "Fach");
  const shelfHeading = (shelf: string, continued: boolean) =>
    `${shelfWord} ${shelf || translate("Noch nicht zugeordnet")}${continued ? ` – ${translate("Fortsetzung")}` : ""}`;
  function pageBody(page: ShelfPage<PrintRow1200>): string {
    const table = tables.forKinds(page.flatMap((item) => (item.kind === "row" ? [item.row.kind] : [])));
    const shown = page.map((item) =>
      item.kind === "row"
        ? printRowHtml1200(table.breakRow(item.row))
        : shelfRowHtml(shelfHeading(item.shelf, item.continued), table),
    );
    return `<section class="kfpr-page">${head}${printTableHtml1200(table, shown)}`;
  }
  function* layOutPages(): Generator<string, undefined> {
    const heightOf = (row: PrintRow1200) => measures.rowHeight(tables.countLines(row));
    const shelfOf = ({ shelf }: PrintRow1200) => shelf;
    for (const page of shelfPages(rows, shelfOf, heightOf, measures.available, SHELF_HEADING, locale)) {
      yield pageBody(page);
    }
  }
  return {
    css,
    rows,
    title: layout.lines[0]?.text || "Klangfach",
    bodies: layOutPages(),
    pageEnd: (numbers) => `${footer(numbers)}</section>`,
  };
}

/** Adds what every printed list shows: the crest, the maker, and the columns without which it can't be read. */
function fillTemplate(template: PrintTemplate1200, records: readonly MediaRecord[]): PrintTemplate1200 {
  const left = template.left.data ? template.left : { data: defaultPrintLogo1200, width: DEFAULT_LOGO_WIDTH };
  const isNamed = template.lines.some(({ text }) => text.toLowerCase().includes(MAKER.toLowerCase()));
  const free = isNamed ? -1 : template.lines.findIndex(({ text }) => text.trim() === "");
  const lines = template.lines.map((line, index) => (index === free ? { ...line, text: MAKER } : line));

  const needed = [...template.columns, ...forcedColumns(template), ...(isMixed(records) ? ["kind"] : [])];
  return { ...template, left, lines, columns: printColumns1200.filter((column) => needed.includes(column)) };
}

/** As many rows as there are in any case: listing hundreds of thousands of songs takes long. */
function countRows(records: readonly MediaRecord[], byTrack: boolean, filters?: SearchFilters): number {
  if (!byTrack || choosesTracks(filters)) return records.length;
  return records.reduce((count, { tracks }) => count + Math.max(1, tracks.length), 0);
}

/** What a row takes besides its texts. */
function leastMarkup({ columns }: PrintTemplate1200): number {
  return "<tr></tr>".length + columns.length * "<td><span style=white-space:nowrap></span></td>".length;
}

/** The least that the document can take, known before anything is laid out. */
function* leastLength(
  rows: readonly PrintRow1200[],
  layout: PrintTemplate1200,
  head: string,
  { available, rowHeight }: PageMeasures,
): Steps<number> {
  const { columns } = layout;
  const pages = (rows.length * rowHeight(1)) / available;
  let length = pages * head.length + rows.length * leastMarkup(layout);
  for (const row of rows) {
    for (const column of columns) length += row[column].length;
    yield;
  }
  return length;
}
