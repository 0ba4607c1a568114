/** Puts what several lines of a table say of one medium together. */
import type { MediaTrack, ReleaseIdentifier } from "../../../records/record";
import { joinBarcodes } from "../../export/cells";
import type { AlbumFields, ImportCandidate, TrackOrigin } from "../candidate";
import { sameJson } from "../compare/same-json";
import { shownBarcodes } from "../understand/album-cells";
import { withShownBarcodes } from "../understand/edited-cells";
import { sameTextIn } from "../understand/retyped-cells";

/** A candidate while lines still join it. */
export interface Draft extends ImportCandidate {
  album: Record<string, unknown>;
  present: readonly string[];
  tracks?: MediaTrack[];
  origins?: (TrackOrigin | undefined)[];
  errors: string[];
  sourceRows: number[];
  identifiersComplete: boolean;
  emptied?: readonly string[];
  packagingWords?: readonly string[];
  others?: AlbumFields[];
  confirmed?: Set<string>;
  isCutOff?: boolean;
}

/** Adds a further line of a medium, or several that have come together. */
export function join(medium: Draft, line: Draft): void {
  joinAlbum(medium, line, compareCells(medium, line));
  medium.tracks ??= line.tracks && [];
  medium.tracks?.push(...(line.tracks ?? []));
  medium.origins ??= line.origins && [];
  medium.origins?.push(...(line.origins ?? []));
  medium.sourceRows.push(...line.sourceRows);
  medium.errors = [...new Set([...medium.errors, ...line.errors])];
  if (line.isCutOff) medium.isCutOff = true;
  if (line.isMoved) medium.isMoved = true;
}

function joinAlbum(medium: Draft, line: Draft, contrary: Record<string, unknown>): void {
  const shown = identifiersOf(medium);
  medium.album = { ...line.album, ...medium.album };
  // What is stored beside the cells stands in only one line of a medium, and people sort them.
  if (shown && line.identifiersComplete) {
    const stored = identifiersOf(line) ?? shown;
    medium.album.identifiers = withShownBarcodes(stored, shownBarcodes(shown), sameTextIn(line));
  }
  medium.present = [...new Set([...medium.present, ...line.present])];
  medium.identifiersComplete ||= line.identifiersComplete;
  medium.emptied = joinLists(medium.emptied, line.emptied);
  medium.packagingWords = joinLists(medium.packagingWords, line.packagingWords);
  if (line.isMoved && !medium.isMoved) moveTo(medium, line.album, contrary);
  const repeated = Object.entries(contrary).filter(([field]) => line.confirmed?.has(field));
  for (const other of [contrary, Object.fromEntries(repeated), ...(line.others ?? [])]) {
    if (Object.keys(other).length === 0) continue;
    medium.others ??= [];
    medium.others.push(other);
  }
}

/** Most lines say the same: then the list stays. */
function joinLists(known: readonly string[] = [], added: readonly string[] = []): readonly string[] {
  const isKnown = known === added || added.every((entry) => known.includes(entry));
  return isKnown ? known : [...new Set([...known, ...added])];
}

const identifiersOf = ({ album }: Draft) => album.identifiers as ReleaseIdentifier[] | undefined;

/** What the line says otherwise than the medium's first ones; the rest of what both say is confirmed. */
function compareCells(medium: Draft, line: Draft): Record<string, unknown> {
  const contrary: Record<string, unknown> = {};
  medium.confirmed ??= new Set();
  for (const [field, value] of Object.entries(line.album)) {
    if (!Object.hasOwn(medium.album, field)) continue;
    if (field === "identifiers" ? hasSameBarcodes(medium, line) : sameJson(medium.album[field], value)) {
      medium.confirmed.add(field);
    } else {
      contrary[field] = field === "identifiers" ? shownBarcodes(identifiersOf(line) ?? []) : value;
    }
  }
  return contrary;
}

/** Only the barcodes among a medium's identifiers are shown in each line. */
function hasSameBarcodes(medium: Draft, line: Draft): boolean {
  const [whole, part] = line.identifiersComplete ? [line, medium] : [medium, line];
  return sameTextIn(line)(joinBarcodes(identifiersOf(whole)), joinBarcodes(identifiersOf(part)));
}

/** Who gives some of its lines another place has moved the medium. */
function moveTo(medium: Draft, place: AlbumFields, contrary: Record<string, unknown>): void {
  for (const field of ["shelf", "position"] as const) {
    if (!Object.hasOwn(contrary, field)) continue;
    medium.album[field] = place[field];
    medium.confirmed?.delete(field);
    delete contrary[field];
  }
}
