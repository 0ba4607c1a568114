/** What stands above the table on each printed page. */

import {
  type PrintHeaderLine1200,
  type PrintTemplate1200,
  printFontFamilies1200,
} from "../../../records/settings/print-template";
import { withColon } from "../../../texts/with-colon";
import { escapePrintHtml } from "./table";

/**
 * Just the parts of the template that the head needs, so a caller can do without the rest.
 */
type PrintHead = Pick<PrintTemplate1200, "left" | "right" | "lines" | "showDate" | "showCount">;

/** `scope` says what was chosen for the list. */
export function printHeaderHtml1200(
  template: PrintHead,
  translate: (german: string) => string,
  date: string,
  count: number,
  scope = "",
): string {
  // A line that is empty or holds nothing but spaces is left out and takes no room: of four lines
  // with two filled, two paragraphs remain.
  const lines = template.lines.filter(({ text }) => text.trim() !== "").map(lineHtml);
  const entries = template.showCount ? `${withColon(escapePrintHtml(translate("Einträge")))} ${count}` : "";
  // With an empty scope the && yields "" itself, so no paragraph is written. The two spans below
  // it stay even when date and count are switched off.
  return (
    `<div class="kfpr-head">${logoHtml(template, "left")}<div>${lines.join("")}</div>${logoHtml(template, "right")}</div>` +
    (scope && `<p class="kfpr-scope1200">${escapePrintHtml(scope)}</p>`) +
    `<div class="kfpr-meta"><span>${template.showDate ? escapePrintHtml(date) : ""}</span><span>${entries}</span></div>`
  );
}

function lineHtml({ text, font, size, bold, italic, color, align }: PrintHeaderLine1200): string {
  // A bold line of size 14 gets font-size:14pt and font-weight:700.
  const style =
    `font-family:${printFontFamilies1200[font]};font-size:${size}pt;font-weight:${bold ? 700 : 400};` +
    `font-style:${italic ? "italic" : "normal"};color:${color};text-align:${align}`;
  return `<p class="kfpr-line" style="${style}">${escapePrintHtml(text)}</p>`;
}

function logoHtml(template: PrintHead, side: "left" | "right"): string {
  const { data, width } = template[side];
  const art = `<div class="kfpr-logo-art kfpr-logo-${side}" style="width:${width}mm" role="img" aria-label="Logo"></div>`;
  // Empty data yields "" in place of the art, but the outer box is written all the same, so the
  // head keeps its three parts.
  return `<div class="kfpr-logo">${data && art}</div>`;
}
