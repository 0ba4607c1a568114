/** Printing to files, and to paper by way of the person's viewer: Chromium's own print dialog needs a browser tab. */
import { mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { PdfSetup, PrintSetup } from "../desktop";
import type { DevToolsSession } from "./devtools";

const A4_INCHES = { paperWidth: 210 / 25.4, paperHeight: 297 / 25.4 };

export async function renderPdf(tools: DevToolsSession, setup: PdfSetup): Promise<Buffer> {
  const { margins = {}, landscape, preferCSSPageSize, printBackground } = setup;
  const { data } = await tools.send("Page.printToPDF", {
    ...A4_INCHES,
    landscape,
    preferCSSPageSize,
    printBackground,
    marginTop: margins.top,
    marginBottom: margins.bottom,
    marginLeft: margins.left,
    marginRight: margins.right,
    // As on Electron: the marks for readers of tables would make a long list ten times as large.
    generateTaggedPDF: false,
  });
  return Buffer.from(data, "base64");
}

/** Gives an empty text, or why the page could not be handed to a viewer. */
export async function printToViewer(
  tools: DevToolsSession,
  setup: PrintSetup,
  openFile: (path: string) => Promise<string>,
): Promise<string> {
  const pdf = await renderPdf(tools, setup);
  // The viewer may need it longer than the program runs; the system clears its temporary folder.
  const file = join(await mkdtemp(join(tmpdir(), "klangfach-print-")), "Klangfach.pdf");
  await writeFile(file, pdf, { mode: 0o600 });
  return openFile(file);
}
