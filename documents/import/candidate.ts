/** What a file says about the media that may enter the collection. */
import type { MediaKind } from "../../records/kinds";
import type { MediaRecord, MediaTrack } from "../../records/record";
import type { WorkbookTable } from "../sheets/workbook-table";

export type AlbumFields = Partial<Omit<MediaRecord, "tracks">>;

/** Which of its medium's songs a line of the program's own tables was, and what somebody has changed in it since. */
export interface TrackOrigin extends Pick<MediaTrack, "position" | "title" | "duration" | "id"> {
  /** Also what is empty now. */
  edited: readonly (keyof MediaTrack)[];
}

/** Beside each track of a file. None: somebody has added it. */
export type TrackOrigins = readonly (TrackOrigin | undefined)[];

/** What some lines of a medium say of a field, and how many. */
export interface Said {
  value: unknown;
  lines: number;
}

/** One medium of the file. */
export interface ImportCandidate {
  /** Its place in the file, by which decisions name it. */
  key: string;
  album: AlbumFields;
  /** The fields that the file gives and that passed their tests. */
  present: readonly string[];
  /** Absent: the file says nothing about tracks. Empty: none was chosen. */
  tracks?: readonly MediaTrack[];
  /** German; a medium with any can't be taken over. */
  errors: readonly string[];
  /** The first line of a table is the one with its headers. */
  sourceRows: readonly number[];
  /** The file has all identifiers of the medium, not only its barcode. */
  identifiersComplete: boolean;
  /**
   * Fields, and details of books and video cassettes, that somebody has edited since the program wrote the file. Absent: the
   * file doesn't tell.
   */
  edited?: readonly string[];
  /** Somebody has edited the file, if not this medium. */
  isOfEditedFile?: boolean;
  /** What cells show may be edited as well: a text table doesn't have it twice. */
  isUnsure?: boolean;
  /** Absent: the file doesn't tell. */
  origins?: TrackOrigins;
  /** Fields of which its lines say different things. */
  uneven?: Readonly<Record<string, readonly Said[]>>;
  /** What is empty in a table of the program: columns of the medium, or details of a book or video cassette. */
  emptied?: readonly string[];
  /** What all media of the file are called that may be the one with this id: somebody has made copies of it. */
  namesakes?: readonly string[];
  /** The program didn't write the table: ids in it may be those of other media. */
  isForeign?: boolean;
  /** Columns in which the file says something that wasn't understood, or that belongs to no song. */
  unread?: readonly string[];
  /** It was a text table, where programs take texts for numbers and dates. */
  isRetyped?: boolean;
  /** Something that the program stores was too long for a cell, or has gone with its line. */
  isCutOff?: boolean;
}

export interface ImportSource1010 {
  format: "xlsx" | "csv" | "json";
  /** It can also come back whole; an exported selection can't. */
  isBackup?: boolean;
  candidates: readonly ImportCandidate[];
  /** German. */
  warnings: readonly string[];
  /** All tables of the file, also those that gave no candidates. */
  tables?: readonly WorkbookTable[];
}

/** These end in the field. */
export const DIFFERS = "Vorhandene Angaben weichen ab: ";
export const UNEVEN = "Nicht in allen Zeilen gleich: ";
export const UNKNOWN_KIND = "Unbekannte Medienart";
/** Ends in the column that somebody has emptied. */
export const CLEARED = "Leer in der Datei, bleibt erhalten: ";
export const CONTRARY_LINES = "Widersprüchliche Zeilen derselben internen Kennung";
export const AMBIGUOUS_SONG = "Liedzuordnung ist mehrdeutig";
export const REPEATED_SONG = "Doppelte Liedzeile in der Importdatei";

/** As a person says of many media at once. */
export function withKind(candidate: ImportCandidate, kind: MediaKind): ImportCandidate {
  return {
    ...candidate,
    album: { ...candidate.album, kind },
    present: [...new Set([...candidate.present, "kind"])],
    errors: candidate.errors.filter((error) => error !== UNKNOWN_KIND),
  };
}
