/** What a file says about the media that may enter the collection. */
import type { MediaRecord, MediaTrack } from "../../../ui/collection/rules/record";
import type { WorkbookTable } from "../sheets/workbook-table";
import type { ImportField } from "./fields";

export type AlbumFields = Partial<Omit<MediaRecord, "tracks">>;

/** What tells a song from the others of its medium. */
export type TrackName = Pick<MediaTrack, "position" | "title" | "id">;

/** Beside each track of a file: what it was called when the program wrote the file. None: somebody has added it. */
export type TrackOrigins = readonly (TrackName | undefined)[];

/** One medium of the file. */
export interface ImportCandidate {
  /** Its place in the file, by which decisions name it. */
  key: string;
  album: AlbumFields;
  /** The fields that the file gives and that passed their tests. */
  present: readonly string[];
  /** Absent: the file says nothing about tracks. Empty: none was chosen. */
  tracks?: readonly MediaTrack[];
  /** Absent: the file doesn't tell. */
  origins?: TrackOrigins;
  /** German; a medium with any can't be taken over. */
  errors: readonly string[];
  /** The first line of a table is the one with its headers. */
  sourceRows: readonly number[];
  /** The file has all identifiers of the medium, not only its barcode. */
  identifiersComplete: boolean;
  /** Somebody gave it another place in one of the program's own tables. */
  isMoved?: boolean;
  /** What further lines of the medium say otherwise. */
  others?: readonly AlbumFields[];
  /** The program didn't write the table: ids in it may be those of other media. */
  isForeign?: boolean;
  /** Fields of which the file says something that wasn't understood. */
  unread?: readonly ImportField[];
  /** It was a text table, where programs take texts for numbers and dates. */
  isRetyped?: boolean;
  /** Something was too long for a program's cells, and is left out. */
  isCutOff?: boolean;
}

export interface ImportSource1010 {
  format: "xlsx" | "csv" | "json";
  candidates: readonly ImportCandidate[];
  /** German. */
  warnings: readonly string[];
  /** All tables of the file, also those that gave no candidates. */
  tables?: readonly WorkbookTable[];
}

export const UNKNOWN_KIND = "Unbekannte Medienart";
export const CONTRARY_LINES = "Widersprüchliche Zeilen derselben internen Kennung";
