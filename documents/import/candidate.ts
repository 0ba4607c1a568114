/** What a file says about the media that may enter the collection. */
import type { MediaKind } from "../../records/kinds";
import type { MediaRecord, MediaTrack } from "../../records/record";
import type { WorkbookTable } from "../sheets/workbook-table";
import type { SongField } from "./join/track-origins";

export type AlbumFields = Partial<Omit<MediaRecord, "tracks">>;

/** What tells a song from the others of its medium. */
export type TrackName = Pick<MediaTrack, "position" | "title" | "id">;

/** What a song was called when the program wrote the file. */
export interface TrackOrigin extends TrackName {
  /** What was filled then, and is empty now. */
  emptied?: readonly SongField[];
  /** It had no artist of its own, and the file shows another than its medium's. */
  shownArtist?: string;
}

/** Beside each track of a file. None: somebody has added it. */
export type TrackOrigins = readonly (TrackOrigin | undefined)[];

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
  /** What others with its id are called, of which one may be the medium that had it first. */
  rivals?: readonly string[];
  /** The id of such a one, which it has only if the collection calls that medium the same. */
  writtenId?: string;
  /** Somebody gave it another place in one of the program's own tables. */
  isMoved?: boolean;
  /** What is empty in a table of the program: columns of the medium, or details of a book or video cassette. */
  emptied?: readonly string[];
  /** What somebody has written where the program's tables have a word that is worked out for people. */
  packagingWords?: readonly string[];
  /** What another sheet of the workbook says otherwise, one entry for each of its lines. */
  elsewhere?: readonly AlbumFields[];
  /** What further lines of the medium say otherwise, one entry for each. */
  others?: readonly AlbumFields[];
  /** The fields in which at least one of all these lines says the same. */
  confirmed?: ReadonlySet<string>;
  /** The program didn't write the table: ids in it may be those of other media. */
  isForeign?: boolean;
  /** Columns in which the file says something that wasn't understood, or that belongs to no song. */
  unread?: readonly string[];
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

/** These end in the field. */
export const DIFFERS = "Vorhandene Angaben weichen ab: ";
export const UNEVEN = "Nicht in allen Zeilen gleich: ";
export const UNKNOWN_KIND = "Unbekannte Medienart";
/** Ends in the column that somebody has emptied. */
export const CLEARED = "Leer in der Datei, bleibt erhalten: ";
export const CONTRARY_LINES = "Widersprüchliche Zeilen derselben internen Kennung";

/** As a person says of many media at once. */
export function withKind(candidate: ImportCandidate, kind: MediaKind): ImportCandidate {
  return {
    ...candidate,
    album: { ...candidate.album, kind },
    present: [...new Set([...candidate.present, "kind"])],
    errors: candidate.errors.filter((error) => error !== UNKNOWN_KIND),
  };
}
