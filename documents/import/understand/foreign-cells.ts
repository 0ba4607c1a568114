/**
 * Reads the cells of lists that people keep themselves or that other programs write. Only the kind of a medium has to be
 * understood, for the person is asked for it; any other word that isn't stays in the list.
 */
import { type ConditionGrade, conditionGrades, conditionNames } from "../../../records/condition";
import { UNKNOWN_KIND } from "../candidate";
import { type AlbumCells, albumFields, readField, splitList } from "./album-cells";
import { type ImportField, parseKindName } from "./fields";
import { formatInWords } from "./kind-words";
import type { TableLine } from "./table-line";

/** Nothing more than the kind. */
const JUST_A_KIND = /^(?:CD|LP|Vinyl|Schallplatte|MC|TB|MD|VC|VHS|Videokassette|Buch|Bücher ?\/ ?Comics)$/i;

export function readForeignAlbum(textOf: TableLine["value"]): AlbumCells {
  const album: Record<string, unknown> = {};
  const errors: string[] = [];
  const unread: ImportField[] = [];
  for (const field of albumFields) {
    const text = textOf(field) ?? "";
    // A dash says nothing, but albums and artists have odder names.
    if (text === "" || (/^[-–—]$/.test(text) && field !== "title" && field !== "artist")) continue;
    if (field === "kind") {
      const kind = parseKindName(text);
      if (!JUST_A_KIND.test(text)) Object.assign(album, formatInWords(text));
      if (kind) {
        album.kind = kind;
      } else {
        errors.push(UNKNOWN_KIND);
        unread.push(field);
      }
      continue;
    }
    const value = readForeignField(field, text);
    if (value === undefined) unread.push(field);
    else if (value !== "") album[field] = value;
  }
  const barcodes = splitList(textOf("barcode") ?? "").filter((code) => !isUnknown(code));
  if (barcodes.length > 0) album.identifiers = barcodes.map((value) => ({ type: "Barcode", value }));
  return { album, errors, unread };
}

/** Programs write 0 where they know no year or number. */
const isUnknown = (text: string) => /^(?:[^\p{L}1-9]*|n\/?a)$/iu.test(text);

/** Empty where the cell says nothing; absent where it isn't understood. */
function readForeignField(field: ImportField, text: string): unknown {
  switch (field) {
    case "year":
    case "music_year":
    case "discogs_year":
    case "released":
      if (isUnknown(text)) return "";
      if (!/\d/.test(text)) return undefined;
      return field === "released" ? text : yearOf(text);
    case "quality":
      return gradeOf(text);
    case "genres":
    case "styles":
      // "Folk, World, & Country" is one.
      return text.split(/\s*[|;]\s*|,(?! ?World, &| ?& ) ?/);
    default:
      try {
        // Many people write "2 LPs" for how many there are.
        return readField(field, field === "discs" ? text.replace(/^(\d+)[ x×]*\p{L}+$/u, "$1") : text) ?? "";
      } catch {
        return undefined;
      }
  }
}

/** Of a whole date the year; anything else as the person wrote it. */
function yearOf(text: string): string {
  const date = /^(?:\d{1,2}[-./]\d{1,2}[-./])?(\d{4})(?:\.0|-\d\d(?:-\d\d(?:[T ].*)?)?)?$/.exec(text);
  return date?.[1] ?? text;
}

/** "VG+", "Very Good Plus" and "Very Good Plus (VG+)" are one grade. */
function gradeOf(text: string): ConditionGrade | undefined {
  const word = text.replace(/ ?\(.*/s, "").toLowerCase();
  return conditionGrades.find((grade) =>
    [grade, conditionNames[grade]].some((name) => name.toLowerCase() === word),
  );
}
