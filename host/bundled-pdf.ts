/** Hands a PDF that ships with the program to its user: a copy where they like, opened by the system's viewer. */
import { stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { saveChosenFile } from "./files/atomic-write";
import { readFileBounded } from "./files/read-bounded";
import type { ServiceFactories } from "./services";

type Options = Parameters<NonNullable<ServiceFactories["bundledPdf"]>>[0];

const MOST_BYTES = 32 * 1024 * 1024;
const LEAST_BYTES = 8;
/** How far before its end a PDF may hold its end mark. */
const END_BYTES = 2048;
const PDF = /\.pdf$/i;

export async function openBundledPdf1604(
  options: Options,
): Promise<{ saved: true; opened: true } | { cancelled: true }> {
  const { dialog, documentsPath, file, parent, shell, title } = options;
  const content = await readPdf(file);
  const { canceled, filePath } = await dialog.showSaveDialog(parent, {
    title,
    defaultPath: join(documentsPath, basename(file)),
    filters: [{ name: "PDF", extensions: ["pdf"] }],
    properties: ["createDirectory", "showOverwriteConfirmation"],
  });
  if (canceled || !filePath) return { cancelled: true };
  const target = PDF.test(filePath) ? filePath : `${filePath}.pdf`;
  await saveChosenFile(target, content);
  if (await shell.openPath(target)) throw new Error("PDF saved but the system viewer could not open it");
  return { saved: true, opened: true };
}

async function readPdf(file: string): Promise<Buffer> {
  const status = await stat(file);
  const isRightSize = status.size >= LEAST_BYTES && status.size <= MOST_BYTES;
  if (!status.isFile() || !isRightSize || !PDF.test(file)) throw new Error("Invalid PDF document");
  const content = await readFileBounded(file, MOST_BYTES);
  const begins = content.subarray(0, 5).toString("latin1") === "%PDF-";
  if (!begins || !content.subarray(-END_BYTES).includes("%%EOF")) throw new Error("Invalid PDF contents");
  return content;
}
