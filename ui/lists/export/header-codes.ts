/** The header of a printed worksheet, in the codes that spreadsheets understand. */

import { MAKER, type PrintFont, type PrintHeaderLine1200 } from "../../../records/settings/print-template";
import { cutText } from "../../../shared/cut-text";

const LONGEST_HEADER = 255;
const LONGEST_LINE = 65;
const LARGEST_SIZE = 16;

const fonts: Readonly<Record<PrintFont, string>> = {
  sans: "Calibri",
  serif: "Georgia",
  mono: "Courier New",
};

interface HeaderContent {
  lines: readonly PrintHeaderLine1200[];
  /** Stands in for the first line. */
  title: string;
  hasLeftLogo: boolean;
  hasRightLogo: boolean;
}

export function headerCodes({ lines, title, hasLeftLogo, hasRightLogo }: HeaderContent): string {
  const [first, second, ...others] = lines.filter(({ text }) => text.trim() !== "");
  const right = hasRightLogo ? "&R&G" : "";
  const coded = [
    first ? lineCode(first) : textCode("Regular", 12, title),
    second ? lineCode(second) : textCode("Regular", 12, MAKER),
    ...others.map(lineCode),
  ];
  const header = `&L&G&C${hasLeftLogo ? "&G\n" : ""}${coded.join("\n")}${right}`;
  if (header.length <= LONGEST_HEADER) return header;
  return `&L&G&C${textCode("Bold", 14, first?.text ?? title)}\n&10${MAKER}${right}`;
}

function lineCode({ text, font, size, bold, italic, color }: PrintHeaderLine1200): string {
  const style = `${bold ? "Bold" : "Regular"}${italic ? " Italic" : ""}`;
  return textCode(style, Math.min(LARGEST_SIZE, size), text, font, `&K${color.slice(1).toUpperCase()}`);
}

function textCode(style: string, size: number, text: string, font: PrintFont = "sans", colour = ""): string {
  const written = escapeCodes(text);
  // A digit would make the size another one.
  const gap = colour === "" && /^\d/.test(written) ? " " : "";
  return `&"${fonts[font]},${style}"&${size}${colour}${gap}${written}`;
}

function escapeCodes(text: string): string {
  const cut = cutText(text.replaceAll("&", "&&").replace(/[\r\n]/g, " "), LONGEST_LINE);
  // Half an escaped sign would begin a code.
  const signs = /&*$/.exec(cut)?.[0].length ?? 0;
  return signs % 2 === 0 ? cut : cut.slice(0, -1);
}
