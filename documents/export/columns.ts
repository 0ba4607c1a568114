/** The columns of exported lists. Import and messages know them too, so this stands on nothing but the texts. */
import { type Language, reduceLanguage } from "../../shared/languages";
import { albumColumns, trackColumns } from "../../texts/export-columns";
import { keyedText } from "../../texts/read";

/** In the order of the file. */
export const albumFieldIds = [
  "shelf",
  "position",
  "kind",
  "artist",
  "title",
  "year",
  "discs",
  "id",
  "music_year",
  "discogs_year",
  "released",
  "genres",
  "styles",
  "labels",
  "discogs_country",
  "barcode",
  "discogs_id",
  "discogs_match",
  "availability",
  "notes",
  "series",
  "packaging",
  "tape_speed",
  "yearSource",
  "quality",
] as const;

export const trackFieldIds = [
  "trackPosition",
  "trackDisc",
  "trackTitle",
  "trackArtist",
  "duration",
  "group",
  "side",
  "counter",
  "trackYear",
  "trackId",
] as const;

export type AlbumField = (typeof albumFieldIds)[number];
export type TrackField = (typeof trackFieldIds)[number];

/** The language of an exported file: the interface's, or German. */
export function exportLanguage(language: string | undefined): Language {
  return reduceLanguage(language) ?? "de";
}

interface HeaderRows {
  album: string[];
  track: string[];
}

export function exportHeaderRows(language: string): HeaderRows {
  const known = exportLanguage(language);
  return {
    album: albumFieldIds.map((field) => keyedText(albumColumns, known, field)),
    track: trackFieldIds.map((field) => keyedText(trackColumns, known, field)),
  };
}

/** Headers of the columns that hold a record as it is stored, for the way back. */
export const RAW_PREFIX = "KF-";
export const RAW_SHELF = "KF-shelf-raw";
export const RAW_POSITION = "KF-position-raw";
export const RAW_TRACK_ARTIST = "KF-track-artist-raw";
export const RAW_TRACK = "KF-track-json";
/** Headers that mark a table as the program's own; its cells hold "1". */
export const CSV_MARKER = "KlangfachCSV1";
export const XLSX_MARKER = "KlangfachXLSX1";

/** The sheet for what no cell can hold: the text of a JSON object for each medium, cut into parts. */
export const DATA_HEADERS = ["KF-Album-ID", "KF-Teil", "KF-JSON"] as const;

/** Between the entries of a list in one cell. */
export const LIST_SEPARATOR = " | ";
