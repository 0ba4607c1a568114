/** How much room a page has, found by drawing one where nobody sees it. */
import type { PrintTemplate1200 } from "../../../records/settings/print-template";
import { pageSize } from "./print-text";
import { type PrintTable, printRowHtml1200, printTableHtml1200 } from "./table";

interface PageParts {
  css: string;
  /** What stands above the table. */
  head: string;
  /** Each table that a page of this list can show. */
  tables: readonly PrintTable[];
  footer: string;
}

export interface PageMeasures {
  /** For the rows of a table, in pixels. */
  available: number;
  /** Of a row whose fullest cell has so many lines. */
  rowHeight(lines: number): number;
}

const SEVERAL_LINES = 11;
/** What rounding may add to a page, and to each row. */
const PAGE_RESERVE = 8;
const ROW_RESERVE = 0.1;

export function measurePage(
  { css, head, tables, footer }: PageParts,
  template: Pick<PrintTemplate1200, "orientation">,
): PageMeasures {
  const stage = document.createElement("div");
  stage.style.cssText =
    "position:fixed;top:0;left:-100000px;visibility:hidden;contain:strict;width:400mm;height:400mm";
  stage.ariaHidden = "true";
  // Its own styles stay inside, and those of the interface outside.
  const inside = stage.attachShadow({ mode: "closed" });
  const { height } = pageSize(template);
  inside.innerHTML =
    `<style>${css}</style><div class="kfpr-root"><section class="kfpr-page kfpr-measure">${head}` +
    `<div id="tables">${tables.map(sampleTable).join("")}</div>${footer}</section></div>` +
    `<div id="page" style="height:${height}mm"></div>`;
  const heightOf = (selector: string) => inside.querySelector(selector)?.getBoundingClientRect().height ?? 0;
  const topOf = (selector: string) => inside.querySelector(selector)?.getBoundingClientRect().top ?? 0;
  document.body.append(stage);
  try {
    const headings = Array.from(
      inside.querySelectorAll("thead"),
      (row) => row.getBoundingClientRect().height,
    );
    const above = topOf("#tables") - topOf(".kfpr-page");
    const oneLine = heightOf("tbody tr");
    const nextLine = (heightOf("tbody tr + tr") - oneLine) / (SEVERAL_LINES - 1);
    // A screen with many dots draws thinner edges than paper has.
    const edge = Number.parseFloat(getComputedStyle(inside.querySelector("td") as Element).borderTopWidth);
    const thicker = Math.max(0, 1 - edge);
    return {
      available: heightOf("#page") - above - Math.max(...headings) - heightOf(".kfpr-footer") - PAGE_RESERVE,
      rowHeight: (lines) => oneLine + (lines - 1) * nextLine + thicker + ROW_RESERVE,
    };
  } finally {
    stage.remove();
  }
}

/** The first one has a row of one line and one of several; of the others only the headings matter. */
function sampleTable(table: PrintTable, index: number): string {
  const rows = [1, SEVERAL_LINES].map((count) =>
    printRowHtml1200(table.columns.map(() => Array<string>(count).fill("M"))),
  );
  return printTableHtml1200(table, index === 0 ? rows : []);
}
