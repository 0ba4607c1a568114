/** Makes the rows of a prepared music index from a table of music files. */
import { extname } from "node:path/posix";
import { sha256Hex } from "../../host/files/sha256";
import type { PreparedIndexRecord1990 } from "../extensions";
import { AUDIO_EXTENSIONS } from "../formats";
import { isPortablePath } from "../paths";
import { readCsv6800 } from "./csv";
import { MOST_INDEXED } from "./index-file";

const BYTES_PER_PIECE = 1024 * 1024;
const LONGEST_TEXT = 1000;
/** A list of files tells where they lie on one drive, in the one folder that counts. */
const LISTED_PATH = /^[a-z]:[\\/](?:!!-)?Klangfach[\\/]([^\0-\x1f]+)$/i;

/**
 * Reads one cell of the current row by its lower-case column name. A column that the table lacks
 * gives "", so the optional ones need no check of their own.
 */
type Column = (name: string) => string;

/** The rows of the index, each as its line. */
export function* convertCsv(bytes: Uint8Array): Generator<string> {
  const pieces = decodePieces(bytes);
  // The delimiter must be known before the reader starts, so the first piece is taken out here and
  // handed on ahead of the rest.
  const first = pieces.next().value ?? "";
  const records = readCsv6800(
    (function* () {
      yield first;
      yield* pieces;
    })(),
    findDelimiter(first),
  );
  const names = (records.next().value ?? []).map((name: string) => name.trim().toLowerCase());
  // A cell is looked up with indexOf, which would silently prefer the first of two columns with
  // the same name.
  if (new Set(names).size < names.length) throw new Error("Die CSV enthält doppelte Spalten.");
  const pathOf = readLayout(names);

  // The size of each path already given out, under its lower-case form, because names that differ
  // by case alone count as one file.
  const sizes = new Map<string, number>();
  // Rows leave while later lines are still unread, so a bad line can throw after good ones have
  // gone out. The caller has to discard its output then, as convertIndexFile does.
  for (const fields of records) {
    if (fields.length !== names.length)
      throw new Error("Die CSV enthält eine Zeile mit falscher Spaltenzahl.");
    const column: Column = (name) => fields[names.indexOf(name)] ?? "";
    // The extname used here is the POSIX one, which knows only "/" as a separator, so backslashes
    // have to be turned first.
    const path = pathOf(column)?.replaceAll("\\", "/");
    // Skipped before the checks below, so an odd path or size of a picture doesn't refuse the
    // whole table.
    if (path === undefined || !AUDIO_EXTENSIONS.has(extname(path).toLowerCase())) continue;
    if (!isPortablePath(path)) throw new Error("Die Musikindex-CSV enthält einen ungültigen Musikpfad.");
    const size = readSize(column("bytes"));
    if (size < 1) throw new Error("Eine Musikdatei hat keine gültige Bytezahl.");
    const key = path.toLowerCase();
    const known = sizes.get(key);
    // A file listed twice with the same size gives one row, and the first one wins. With two sizes
    // nobody can tell which is right, so the table is refused.
    if (known === size) continue;
    if (known !== undefined) throw new Error("Ein Musikpfad enthält widersprüchliche Bytezahlen.");
    if (sizes.size === MOST_INDEXED) throw new Error("Der Musikindex ist zu groß.");
    sizes.set(key, size);
    // JSON.stringify escapes line breaks inside a title, which keeps the row on one line.
    yield `${JSON.stringify(convertRow(column, path, size))}\n`;
  }
  if (sizes.size === 0) throw new Error("Der Musikindex enthält keine passenden Musikdateien.");
}

function* decodePieces(bytes: Uint8Array): Generator<string, undefined> {
  // UTF-16 is known by its byte order mark or, without one, by zeros in the second and fourth
  // byte, as "Re" gives 52 00 65 00.
  const isWide = (bytes[0] === 0xff && bytes[1] === 0xfe) || (bytes[1] === 0 && bytes[3] === 0);
  const decoder = new TextDecoder(isWide ? "utf-16le" : "utf-8", { fatal: true });
  for (let start = 0; start < bytes.length; start += BYTES_PER_PIECE) {
    // With `stream`, the decoder holds back a character that the end of a piece cuts in two and
    // completes it with the next piece.
    yield decoder.decode(bytes.subarray(start, start + BYTES_PER_PIECE), { stream: true });
  }
  // The closing call throws if the bytes end in the middle of a character.
  yield decoder.decode();
}

function findDelimiter(text: string): string {
  // Without a line break, or with one at the very start, the first 2000 characters stand in for
  // the heading line.
  const line = text.slice(0, Math.max(0, text.search(/[\r\n]/))) || text.slice(0, 2000);
  return line.includes(";") ? ";" : ",";
}

/** How the path below the music folder is found; nothing for files that lie elsewhere. */
function readLayout(names: readonly string[]): (column: Column) => string | undefined {
  const has = (...wanted: string[]) => wanted.every((name) => names.includes(name));
  if (has("relativerpfad", "bytes") && (has("metadatenstatus") || has("titel", "interpret"))) {
    return (column) => column("relativerpfad");
  }
  // "D:\!!-Klangfach\A\Lied.mp3" gives "A\Lied.mp3", while "D:\Musik\C.mp3" gives undefined and is
  // passed over.
  if (has("pfad", "bytes", "dateierweiterung")) return (column) => LISTED_PATH.exec(column("pfad"))?.[1];
  throw new Error("Erwartet wird die Musikindex-CSV oder ein Klangfach-Dateiexport mit Bytezahl.");
}

/** Spreadsheets write large numbers in groups of three digits. */
function readSize(text: string): number {
  // "1.234.567" becomes 1234567. "1,5" fits neither form and becomes 0, which convertCsv refuses.
  const isNumber = /^(?:\d+|\d{1,3}(?:[., ]\d{3})+)$/.test(text);
  const size = isNumber ? Number(text.replace(/[., ]/g, "")) : 0;
  return Number.isSafeInteger(size) ? size : 0;
}

function readPositive(text: string): number | null {
  // "203,5" becomes 203.5. The check for a finite value below is for digits so many that Number
  // gives Infinity.
  const value = /^\d+(?:[.,]\d+)?$/.test(text) ? Number(text.replace(",", ".")) : 0;
  return value > 0 && Number.isFinite(value) ? value : null;
}

function readYear(text: string): number | null {
  const year = /^\d{4}/.test(text) ? Number(text.slice(0, 4)) : 0;
  return year >= 1800 && year <= 2200 ? year : null;
}

function convertRow(column: Column, relativePath: string, bytes: number): PreparedIndexRecord1990 {
  const text = (value: string) => value.trim().slice(0, LONGEST_TEXT);
  // The end counts back from the extension, so an empty extension would make it 0 and leave no
  // name. convertCsv has checked the extension before.
  const name = relativePath.slice(relativePath.lastIndexOf("/") + 1, -extname(relativePath).length);
  // "Mira Tal - Nacht - live" gives the artist "Mira Tal" and the title "Nacht - live". A name
  // without " - " becomes the title alone.
  const [before = "", ...after] = name.split(" - ");
  const code = (column("sprache_dateitag") || column("sprachecode")).toLowerCase();
  const source = column("sprachequelle") || (column("sprache_dateitag") ? "Datei-Tag" : "");
  // Only a code from the file's tag counts as the language. One guessed from the title, with the
  // source "Titelname", goes no further than the hint.
  const isLanguage = source === "Datei-Tag" && /^(?:[a-z]{2,3}|instrumental)$/.test(code);
  // The id comes from the lower-case path and the size, so the same file gets the same id in a
  // later import.
  return {
    sourceFileId: sha256Hex(`${relativePath.toLowerCase()}\0${bytes}`),
    source: { relativePath, bytes },
    metadataStatus: column("metadatenstatus") || "InventoryOnly",
    artist: text(column("interpret") || (after.length > 0 ? before : "")),
    title: text(column("titel") || (after.length > 0 ? after.join(" - ") : name)),
    album: text(column("album")),
    genre: text(column("genre")),
    year: readYear(column("jahr")),
    language: isLanguage ? { code, source } : null,
    languageHint: text(column("sprache_hinweis") || (source === "Titelname" ? code : "")),
    audio: {
      bitrateBps: readPositive(column("bitrate_bps")),
      durationSeconds: readPositive(column("dauer_sekunden")),
    },
    track: readPositive(column("tracknummer").split("/")[0] ?? ""),
    disc: readPositive(column("discnummer").split("/")[0] ?? ""),
  };
}
