/** Writes the sheet that prints like the program's own list: pages by shelf, with logos in their header. */

import { LONGEST_LOGO, MAKER } from "../../records/settings/print-template";
import { base64ToBytes } from "../../shared/base64";
import { isDataImage } from "../../shared/data-image";
import { CELL_STYLES, cellXml, columnCount, columnWidths, rangeOf } from "./table-worksheet";
import type { HeaderLogo, PrintLayout, WorkbookSheet } from "./workbook-sheet";
import { encodePart } from "./write-zip";
import { columnLetters, element, escapeXlsxText, MAIN, RELATIONS, relationships } from "./xml-text";

/** Spreadsheets refuse a sheet with more page breaks; behind them pages break where they are full. */
const MOST_BREAKS = 1000;

const IMAGE_EXTENSIONS: Readonly<Record<string, string>> = { png: "png", jpeg: "jpg", webp: "webp" };

/** Adds the parts of the sheet at a position, from 0, to those of the workbook. */
export async function writePrintWorksheet1200(
  sheet: WorkbookSheet,
  layout: PrintLayout,
  index: number,
  parts: Map<string, string | Uint8Array>,
): Promise<void> {
  // The names of all parts carry this number, which counts from 1, so several printed sheets don't
  // overwrite each other's drawings and logos.
  const number = index + 1;
  const drawing = `vmlDrawing${number}.vml`;
  // Checked and decoded before the first part is set, so an invalid logo throws and leaves `parts`
  // as it was.
  const images = layout.logos.map((logo, place) => imageOf(logo, `header${number}-${place + 1}`));
  parts.set(`xl/worksheets/sheet${number}.xml`, await encodePart(worksheet(sheet, layout)));
  parts.set(
    `xl/worksheets/_rels/sheet${number}.xml.rels`,
    relationships([{ id: "rIdHeader", type: "vmlDrawing", target: `../drawings/${drawing}` }]),
  );
  parts.set(`xl/drawings/${drawing}`, headerDrawing(layout.logos));
  for (const { name, bytes } of images) parts.set(`xl/media/${name}`, bytes);
  // The ids count in the order of the logos, just as `headerDrawing` numbers its references: the
  // second logo is `rId2` in both.
  parts.set(
    `xl/drawings/_rels/${drawing}.rels`,
    relationships(
      images.map(({ name }, place) => ({ id: `rId${place + 1}`, type: "image", target: `../media/${name}` })),
    ),
  );
}

/**
 * Yields the sheet piece by piece. The order of the elements is laid down by the format, and
 * spreadsheets may reject or repair a sheet that breaks it, so a new element has to go into its
 * proper place.
 */
function* worksheet(sheet: WorkbookSheet, layout: PrintLayout): Iterable<string> {
  const { rows, widths = [], landscape = true } = sheet;
  const columns = columnCount(rows);
  const last = columnLetters(columns - 1);
  const shelves = new Set(layout.groupRows);
  // Keeps the first two rows in view; scrolling starts with the third.
  const pane = element("pane", { ySplit: 2, topLeftCell: "A3", activePane: "bottomLeft", state: "frozen" });
  yield `<worksheet xmlns="${MAIN}" xmlns:r="${RELATIONS}">`;
  // With fitting to the page switched off, the scale set in `pageSetup` counts; otherwise it would
  // be ignored.
  yield element("sheetPr", {}, element("pageSetUpPr", { fitToPage: 0, autoPageBreaks: 0 }));
  yield element("dimension", { ref: rangeOf(rows) });
  yield element("sheetViews", {}, element("sheetView", { workbookViewId: 0 }, pane));
  yield element("sheetFormatPr", { defaultRowHeight: 24 });
  yield columnWidths(columns, (column) => widths[column] ?? 20);
  yield "<sheetData>";
  for (const [index, row] of rows.entries()) {
    const isShelf = shelves.has(index);
    // A shelf row is written across all columns, even if it has only one cell, so that the whole
    // merged line gets the shelf style.
    const length = isShelf ? columns : row.length;
    const style = isShelf ? CELL_STYLES.shelf : CELL_STYLES.text;
    const cells = Array.from({ length }, (_, column) =>
      cellXml(row[column], `${columnLetters(column)}${index + 1}`, index === 1, style),
    );
    // `rowHeights` is looked up by the index from 0, while the row itself is numbered from 1.
    // `customHeight` makes spreadsheets keep the height instead of fitting it to the text.
    const height = layout.rowHeights[index] ?? 24;
    yield `<row r="${index + 1}" ht="${height}" customHeight="1">${cells.join("")}</row>`;
  }
  yield "</sheetData>";
  // The first row and each shelf row span the table. With six columns and `groupRows` [2, 9] this
  // gives A1:F1, A3:F3 and A10:F10.
  const merged = [0, ...layout.groupRows].map((row) =>
    element("mergeCell", { ref: `A${row + 1}:${last}${row + 1}` }),
  );
  yield element("mergeCells", { count: merged.length }, merged.join(""));
  yield element("printOptions", { horizontalCentered: 1 });
  // In inches. The header starts 0.15 from the edge and the table only at 1.5, which leaves the
  // space between them for the logos and the header text.
  yield element("pageMargins", {
    left: 0.35,
    right: 0.35,
    top: 1.5,
    bottom: 0.55,
    header: 0.15,
    footer: 0.2,
  });
  yield element("pageSetup", {
    paperSize: 9,
    scale: layout.scale,
    firstPageNumber: 1,
    orientation: landscape ? "landscape" : "portrait",
    useFirstPageNumber: 1,
  });
  const texts = [
    element("oddHeader", {}, escapeXlsxText(layout.header)),
    element("oddFooter", {}, escapeXlsxText(layout.footer)),
  ];
  // The header and footer keep their size whatever the scale of the table, so the logos don't
  // shrink with it.
  yield element("headerFooter", { scaleWithDoc: 0, alignWithMargins: 1 }, texts.join(""));
  // The id is the number, counted from 1, of the row above the break: 9 makes row 10, which has
  // index 9, the first of the next page.
  const breaks = layout.breakRows
    .slice(0, MOST_BREAKS)
    .map((row) => element("brk", { id: row, min: 0, max: 16383, man: 1 }));
  // Without breaks the element is left out altogether rather than written empty.
  if (breaks.length > 0) {
    yield element("rowBreaks", { count: breaks.length, manualBreakCount: breaks.length }, breaks.join(""));
  }
  // The id must be the one given in the sheet's relationships, or the header finds no drawing.
  yield element("legacyDrawingHF", { "r:id": "rIdHeader" });
  yield "</worksheet>";
}

function imageOf({ data }: HeaderLogo, name: string): { name: string; bytes: Uint8Array } {
  // Has to come first: it bounds the length and admits only types from `IMAGE_EXTENSIONS`, so the
  // lookup below finds an extension.
  if (!isDataImage(data, Object.keys(IMAGE_EXTENSIONS), LONGEST_LOGO)) {
    throw new Error("Ungültiges Drucklogo");
  }
  // From "data:image/jpeg;base64,…" this takes "jpeg", so the name "header1-2" becomes
  // "header1-2.jpg".
  const type = data.slice("data:image/".length, data.indexOf(";"));
  const bytes = base64ToBytes(data.slice(data.indexOf(",") + 1));
  return { name: `${name}.${IMAGE_EXTENSIONS[type]}`, bytes };
}

/** How a picture keeps its proportions; the same in every drawing. */
const FRAME_FORMULAS = [
  "if lineDrawn pixelLineWidth 0",
  "sum @0 1 0",
  "sum 0 0 @1",
  "prod @2 1 2",
  "prod @3 21600 pixelWidth",
  "prod @3 21600 pixelHeight",
  "sum @0 0 1",
  "prod @6 1 2",
  "prod @7 21600 pixelWidth",
  "sum @8 21600 0",
  "prod @7 21600 pixelHeight",
  "sum @10 21600 0",
];

function headerDrawing(logos: readonly HeaderLogo[]): string {
  const frame = [
    element("v:stroke", { joinstyle: "miter" }),
    element("v:formulas", {}, FRAME_FORMULAS.map((eqn) => element("v:f", { eqn })).join("")),
    element("v:path", { "o:extrusionok": "f", gradientshapeok: "t", "o:connecttype": "rect" }),
    element("o:lock", { "v:ext": "edit", aspectratio: "t" }),
  ];
  // Spreadsheets tell by the id of a shape which section of the header its picture belongs to, so
  // `slot` has to name that section. Width and height are in points.
  const shapes = logos.map(({ slot, width, height }, place) => {
    const content = [
      element("v:imagedata", { "o:relid": `rId${place + 1}`, "o:title": MAKER }),
      element("o:lock", { "v:ext": "edit", rotation: "t" }),
    ];
    return element(
      "v:shape",
      {
        id: slot,
        "o:spid": `_x0000_s${1025 + place}`,
        type: "#_x0000_t75",
        style: `position:absolute;margin-left:0;margin-top:0;width:${width}pt;height:${height}pt;z-index:${place + 1}`,
      },
      content.join(""),
    );
  });
  // The frame is defined once as a shape type, and each logo refers to it by "#_x0000_t75"; the
  // two ids must stay the same. Without logos the drawing is still written, only without shapes.
  return element(
    "xml",
    {
      "xmlns:v": "urn:schemas-microsoft-com:vml",
      "xmlns:o": "urn:schemas-microsoft-com:office:office",
      "xmlns:x": "urn:schemas-microsoft-com:office:excel",
    },
    [
      element("o:shapelayout", { "v:ext": "edit" }, element("o:idmap", { "v:ext": "edit", data: 1 })),
      element(
        "v:shapetype",
        {
          id: "_x0000_t75",
          coordsize: "21600,21600",
          "o:spt": 75,
          "o:preferrelative": "t",
          path: "m@4@5l@4@11@9@11@9@5xe",
          filled: "f",
          stroked: "f",
        },
        frame.join(""),
      ),
      ...shapes,
    ].join(""),
  );
}
