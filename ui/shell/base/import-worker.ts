/** Reads a picked file beside the page, and keeps its tables for as long as the person maps their columns. */

import type { ImportSource1010 } from "../../../documents/import/candidate";
import { readImportFile, tableImportSource } from "../../../documents/import/read-file";
import { DAMAGED, type InflateFallback } from "../../../documents/sheets/read-zip";
import type { WorkbookTable } from "../../../documents/sheets/workbook-table";
import { base64ToBytes } from "../../../shared/base64";
import { errorMessage } from "../../../shared/errors";
import type { ReaderReply, ReaderRequest } from "./import-messages";

const CANDIDATES_AT_ONCE = 50;

/**
 * Pieces of the file being sent, in order of arrival, until the "file" message joins them.
 */
const parts: string[] = [];
/**
 * The tables of the last file read, with all their rows. A remap names one by its index, so the
 * order must stay as it was sent to the page.
 */
let tables: readonly WorkbookTable[] = [];
/**
 * Settles the inflate request that was made last.
 */
let takeInflated: ((bytes: Uint8Array<ArrayBuffer> | undefined) => void) | undefined;

const reply = (message: ReaderReply) => postMessage(message);

// `answer` is not awaited: while it reads a file, this listener must still take the "inflated"
// message for which that reading may be waiting.
addEventListener("message", ({ data }: MessageEvent<ReaderRequest>) => {
  if (data.kind === "part") parts.push(data.text);
  else if (data.kind === "inflated") takeInflated?.(data.bytes);
  else void answer(data);
});

async function answer(request: Extract<ReaderRequest, { kind: "file" | "remap" }>): Promise<void> {
  try {
    if (request.kind === "file") {
      const source = await readFile(request);
      tables = source.tables ?? [];
      send(source);
    } else {
      const table = tables[request.table];
      if (table) send(tableImportSource(table, request.mapping, request.mediaKind));
    }
  } catch (error) {
    // Only the text crosses over; the page makes a new error from it.
    reply({ kind: "fault", message: errorMessage(error) });
  }
}

function readFile({ name, isBinary, canInflate }: Extract<ReaderRequest, { kind: "file" }>) {
  // Emptying the list while joining it lets the next file start from nothing.
  const text = parts.splice(0).join("");
  return readImportFile({
    name,
    ...(isBinary ? { bytes: base64ToBytes(text) } : { text }),
    ...(canInflate && { inflateFallback: inflateInPage }),
    onProgress: (share) => reply({ kind: "progress", share }),
  });
}

/** Only the page reaches the host. */
const inflateInPage: InflateFallback = (packed, size) =>
  new Promise((resolve, reject) => {
    // Set before the request is posted, so that the answer finds its taker.
    takeInflated = (bytes) => (bytes ? resolve(bytes) : reject(new Error(DAMAGED)));
    reply({ kind: "inflate", packed, size });
  });

/**
 * Sends the candidates first and the source last, because the page settles its promise on the
 * source with the candidates collected so far.
 */
function send({ candidates, tables: all, ...source }: ImportSource1010): void {
  for (let start = 0; start < candidates.length; start += CANDIDATES_AT_ONCE) {
    reply({ kind: "candidates", part: candidates.slice(start, start + CANDIDATES_AT_ONCE) });
  }
  // Only the outline of a table goes to the page. Blank cells don't count as filled: the rows
  // ["a", " "] and ["b", ""] give [true, false].
  const outlines = all?.map(({ name, headers, rows }) => ({
    name,
    headers,
    rowCount: rows.length,
    isFilled: headers.map((_, column) => rows.some((row) => row[column]?.trim())),
  }));
  reply({ kind: "source", source: { ...source, ...(outlines && { tables: outlines }) } });
}
