/** What the page and the worker that reads files say to each other. Long things go in parts, a moment each. */

import type { ImportCandidate, ImportSource1010 } from "../../../documents/import/candidate";
import type { ColumnMapping } from "../../../documents/import/understand/fields";
import type { WorkbookTable } from "../../../documents/sheets/workbook-table";
import type { MediaKind } from "../../../records/kinds";

/** A table as the page needs it; its lines stay with the worker. */
export interface TableOutline extends Pick<WorkbookTable, "name" | "headers"> {
  rowCount: number;
  /** By column: whether any line has something there. */
  isFilled: readonly boolean[];
}

export interface OpenedSource extends Omit<ImportSource1010, "tables"> {
  tables?: readonly TableOutline[];
}

export type ReaderRequest =
  /** A piece of the file's text, or of its bytes as base64. */
  | { kind: "part"; text: string }
  /** The whole file was sent. */
  | { kind: "file"; name: string; isBinary: boolean; canInflate: boolean }
  | { kind: "remap"; table: number; mapping: ColumnMapping; mediaKind: MediaKind | undefined }
  | { kind: "inflated"; bytes: Uint8Array<ArrayBuffer> | undefined };

export type ReaderReply =
  | { kind: "progress"; share: number }
  | { kind: "candidates"; part: ImportCandidate[] }
  | { kind: "source"; source: Omit<OpenedSource, "candidates"> }
  | { kind: "fault"; message: string }
  | { kind: "inflate"; packed: Uint8Array<ArrayBuffer>; size: number };
