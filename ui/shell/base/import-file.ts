/** Opens a picked file for an import: read beside the page, which goes on meanwhile. */

import type { ImportCandidate } from "../../../documents/import/candidate";
import type { ColumnMapping } from "../../../documents/import/understand/fields";
import type { PickedFile } from "../../../documents/picked-file";
import type { MediaKind } from "../../../records/kinds";
import { base64ToBytes, bytesToBase64 } from "../../../shared/base64";
import { ABORTED, FILE_NOT_READ } from "../../../shared/errors";
import { textParts } from "../../../shared/long-text";
import { forEachInSlices } from "../../../shared/slices";
import type { OpenedSource, ReaderReply, ReaderRequest } from "./import-messages";

export interface OpenFile {
  source: OpenedSource;
  /** Reads one of the tables anew, with other columns, and perhaps with one kind for all of its media. */
  remap(table: number, mapping: ColumnMapping, mediaKind?: MediaKind): Promise<OpenedSource>;
  close(): void;
}

export type OpenImportFile = (
  file: PickedFile,
  signal: AbortSignal,
  onProgress: (share: number) => void,
) => Promise<OpenFile>;

/**
 * Each opened file gets its own worker, which lives on after the first source so that `remap` can
 * ask it again. It ends when the caller uses `close`, or at once when the opening fails.
 */
export function createFileOpener(createWorker = () => new Worker("importWorker.js")): OpenImportFile {
  return async (file, signal, onProgress) => {
    const worker = createWorker();
    const post = (request: ReaderRequest) => worker.postMessage(request);
    const close = () => worker.terminate();
    /** The next source, or why there is none. */
    const receive = () =>
      new Promise<OpenedSource>((resolve, reject) => {
        // Candidates arrive in batches ahead of the source, so 120 of them come as 50, 50 and 20.
        // Each call starts with an empty list, otherwise a remap would repeat those of the reading
        // before it.
        const candidates: ImportCandidate[] = [];
        signal.addEventListener("abort", () => reject(new Error(ABORTED)));
        // What the browser says of it is in English, or nothing.
        worker.onerror = () => reject(new Error(FILE_NOT_READ));
        // This replaces the handler of an earlier call, so replies go to the latest promise only.
        worker.onmessage = ({ data }: MessageEvent<ReaderReply>) => {
          if (data.kind === "progress") onProgress(data.share);
          else if (data.kind === "candidates") candidates.push(...data.part);
          else if (data.kind === "source") resolve({ ...data.source, candidates });
          else if (data.kind === "fault") reject(new Error(data.message));
          else post({ kind: "inflated", bytes: inflateInHost(data.packed, data.size) });
        };
      });

    try {
      // The handlers have to be in place before the first part goes out, or an early fault would
      // be missed.
      const source = receive();
      // Nobody awaits the source while the parts are being sent. Without this handler a failure in
      // that time would count as unhandled; the `await` further down still throws it.
      source.catch(() => {});
      const isBinary = file.base64 !== undefined;
      await forEachInSlices(textParts(file.base64 ?? file.content), (text) => {
        if (!signal.aborted) post({ kind: "part", text });
      });
      // Has to follow the last part, because the worker joins what it holds when this message
      // comes.
      post({
        kind: "file",
        name: file.name,
        isBinary,
        canInflate: Boolean(window.KFNative?.inflateXlsx1010),
      });
      return {
        source: await source,
        remap(table, mapping, mediaKind) {
          const remapped = receive();
          post({ kind: "remap", table, mapping, mediaKind });
          return remapped;
        },
        close,
      };
    } catch (error) {
      close();
      throw error;
    }
  };
}

/**
 * Gives undefined when the host's call throws. The worker needs some answer in any case, since its
 * reading waits for one, and it turns undefined into the error for a damaged file.
 */
function inflateInHost(packed: Uint8Array, size: number): Uint8Array<ArrayBuffer> | undefined {
  try {
    return base64ToBytes(window.KFNative?.inflateXlsx1010?.(bytesToBase64(packed), size) ?? "");
  } catch {
    return undefined;
  }
}
