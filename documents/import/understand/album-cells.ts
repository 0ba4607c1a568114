/** What the cells of a table's line say about its medium. */

import type { Packaging } from "../../../records/record";
import { tapeSpeeds } from "../../../records/tape-speeds";
import { errorMessage } from "../../../shared/errors";
import type { ExportCell } from "../../export/cells";
import { type AlbumField, LIST_SEPARATOR } from "../../export/columns";
import { UNKNOWN_KIND } from "../candidate";
import {
  type ImportField,
  importFieldNames,
  matchImportWord,
  parseImportNumber,
  parseKindName,
  songFields,
} from "./fields";
import { couldBecome } from "./retyped-cells";
import type { TableLine } from "./table-line";

/** All that describe the medium but its barcode, which becomes an identifier. */
export const albumFields = importFieldNames.filter((field) => !songFields.has(field) && field !== "barcode");

/** What the album cells of an exported table say about a medium. */
export function readAlbumCells(
  cells: Readonly<Record<AlbumField, ExportCell>>,
): Readonly<Record<string, unknown>> {
  return readAlbum((field) => (field in cells ? String(cells[field as AlbumField]) : undefined)).album;
}

export interface AlbumCells {
  album: Record<string, unknown>;
  errors: string[];
  /** The fields whose words weren't understood, and stay in the list. */
  unread: ImportField[];
}

export function readAlbum(textOf: TableLine["value"]): AlbumCells {
  const album: Record<string, unknown> = {};
  const errors: string[] = [];
  const unread: ImportField[] = [];
  for (const field of albumFields) {
    const text = textOf(field);
    if (!text) continue;
    try {
      const value = readField(field, text);
      if (value === undefined) unread.push(field);
      else album[field] = value;
    } catch (error) {
      errors.push(errorMessage(error));
    }
  }
  const barcodes = textOf("barcode");
  if (barcodes) album.identifiers = splitList(barcodes).map((value) => ({ type: "Barcode", value }));
  return { album, errors, unread };
}

export function splitList(text: string): string[] {
  return text.split(LIST_SEPARATOR).filter((entry) => entry !== "");
}

/** What a cell says about the medium; nothing for a packaging that isn't known. */
export function readField(field: ImportField, text: string): unknown {
  switch (field) {
    case "kind":
      return found(parseKindName(text), UNKNOWN_KIND);
    case "discs":
    case "discogs_id": {
      const number = parseImportNumber(text, field);
      if (!Number.isSafeInteger(number)) throw new Error("Ungültige Ganzzahl");
      return number;
    }
    case "tape_speed":
      // In some countries 19.05 is a day in May.
      return tapeSpeeds.find((speed) => couldBecome(String(speed), text)) ?? parseImportNumber(text, field);
    case "genres":
    case "styles":
    case "labels":
      return splitList(text);
    case "availability":
      return found(matchImportWord(text, ["available", "missing"]), "Ungültige Verfügbarkeit");
    case "discogs_match":
      return found(matchImportWord(text, ["reference", "confirmed"]), "Ungültige Discogs-Zuordnung");
    case "packaging":
      return readPackaging(text);
    default:
      return text;
  }
}

/** By the words that tables have for them, which also tell how many discs there are. */
const packagings = {
  Box: "box",
  Einzelalbum: "album",
  Doppelalbum: "album",
  Mehrfachalbum: "album",
  suspected: "auto",
} as const;

function readPackaging(text: string): Packaging | undefined {
  const word = matchImportWord(text, Object.keys(packagings) as (keyof typeof packagings)[]);
  return word ? packagings[word] : (["auto", "album", "box"] as const).find((stored) => stored === text);
}

function found<Value>(value: Value | undefined, message: string): Value {
  if (value === undefined) throw new Error(message);
  return value;
}
