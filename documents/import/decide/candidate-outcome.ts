/** What becomes of one candidate, as far as no other candidate plays a part. */

import { displayTitle, trackArtist } from "../../../records/display";
import type { MediaRecord, MediaTrack } from "../../../records/record";
import { LONGEST_LIST, LONGEST_NAME, validateMediaRecord } from "../../../records/validate";
import { canBeRaised } from "../../../shared/checks";
import { sameValue } from "../../../shared/json";
import { kindCode } from "../../backup-scope";
import { isBarcode, padLocation } from "../../export/cells";
import {
  type AlbumFields,
  CONTRARY_LINES,
  DIFFERS,
  type ImportCandidate,
  UNEVEN,
  UNKNOWN_KIND,
} from "../candidate";
import { clearedCells, columnOf, detailTitles, differingColumns } from "../compare/emptied-cells";
import { asText, bookParts } from "../compare/exported-fields";
import { findTarget, importedId, sheetOf } from "../compare/find-target";
import { mergeTrackLists } from "../compare/merge-tracks";
import { type Doubt, isFormer, isOlder, settleAlbum } from "../compare/settled-album";
import { importRecordDefaults } from "../understand/fields";
import { sameTextIn } from "../understand/retyped-cells";
import { albumKey, type CollectionRegister, hasPlace, locationOf } from "./register";

export interface ImportDecision {
  action: "skip" | "add" | "update";
  /** The medium to complete; empty or absent: the one with the candidate's id. */
  targetId?: string;
  /** Typed by the user for a new medium. */
  album?: AlbumFields;
}

export interface Outcome {
  /** The medium of the collection that the candidate meets. */
  target?: MediaRecord;
  /** As it would be stored; a new one gets another id when its own is taken. */
  record: MediaRecord;
  /** It is a medium of its own, whether or not it meets another. */
  isNew: boolean;
  /** It differs from the medium that it completes. */
  isChanged: boolean;
  /** What is wrong in the file. */
  errors: readonly string[];
  /** What the person has to choose from, or has chosen from, since its lines say different things. */
  doubts: readonly Doubt[];
  /** Between the file and the collection. */
  differences: readonly string[];
  /** Why the record can't be stored. */
  faults: readonly string[];
  /** Where a new one would stand; empty without a whole place. */
  location: string;
  /** A new one whose place is taken in the collection. */
  isOccupied: boolean;
  /** A new one of which the collection has another copy. */
  isSimilar: boolean;
}

/** These stay as they are in the collection, or follow rules of their own. */
export const PROTECTED: ReadonlySet<string> = new Set([
  "id",
  "shelf",
  "position",
  "kind",
  "tracks",
  "version",
  "location_conflict",
]);

export const CUT_OFF =
  "Ein Cover oder eine andere gespeicherte Angabe fehlt: Ihre Zelle ist abgeschnitten oder gelöscht.";

export function outcomeOf(
  items: readonly MediaRecord[],
  register: CollectionRegister,
  candidate: ImportCandidate,
  decision: ImportDecision | undefined,
): Outcome {
  const chosen = decision?.action === "update" ? decision.targetId : undefined;
  const target = findTarget(items, register, candidate, chosen);
  const isNew = !target || decision?.action === "add";
  const { album, ...settled } = settleAlbum(candidate, target);
  const doubts = settled.doubts.filter(({ field }) => isNew || !PROTECTED.has(field));
  const typed: AlbumFields = decision?.album ?? {};
  const values: AlbumFields = { ...album, ...typed };
  // Who says what a medium is called needs none of its lines for it.
  const isOpen = (field: string) => !Object.hasOwn(typed, field);
  const uneven = doubts.filter(({ field }) => candidate.uneven?.[field] && isOpen(field));
  const differences = [
    ...uneven.flatMap((doubt) => unevenColumns(doubt).map((column) => UNEVEN + column)),
    // Of other people's lists the columns are named instead.
    ...(candidate.isForeign ? [] : (candidate.unread ?? [])).map((field) => DIFFERS + field),
  ];
  const record = isNew
    ? newRecord(candidate, values, differences)
    : completeRecord(target, candidate, values, differences, decision?.action === "update");
  // What is in the collection was looked at before.
  const faults = record === target ? [] : validateMediaRecord(record);
  const errors = openErrors(candidate.errors, isNew, values);
  if (isNew && !values.kind && !errors.includes(UNKNOWN_KIND)) {
    faults.push("Medienart für das neue Exemplar fehlt");
  }
  const isNamed = displayTitle(record).trim() !== "" || record.title === target?.title;
  if (!isNamed) faults.push("Albumtitel fehlt");
  if (candidate.tracks && record.tracks.length > LONGEST_LIST) faults.push("Liedliste ist zu groß");
  const location = isNew && hasPlace(record) ? locationOf(record) : "";
  return {
    ...(target && { target }),
    errors: doubts.some(({ field }) => isOpen(field)) ? [...errors, CONTRARY_LINES] : errors,
    doubts,
    record,
    isNew,
    isChanged: !isNew && record !== target,
    differences,
    faults,
    location,
    isOccupied: location !== "" && register.locations.has(location),
    isSimilar: isNew && register.albums.has(albumKey(record)),
  };
}

const unevenColumns = ({ field, details }: Doubt): readonly string[] =>
  details?.map((detail) => detailTitles[detail] ?? detail) ?? [columnOf(field)];

/** Tells a medium from what files that were written before say of it. */
export const nextVersion = (version: unknown): number => (canBeRaised(version) ? version + 1 : 1);

/** The kind has to be known only of a new medium, and the person may have chosen it. */
function openErrors(errors: readonly string[], isNew: boolean, { kind }: AlbumFields): readonly string[] {
  return isNew && !kind ? errors : errors.filter((error) => error !== UNKNOWN_KIND);
}

/** The medium itself when the file adds nothing to it. */
function completeRecord(
  target: MediaRecord,
  candidate: ImportCandidate,
  values: AlbumFields,
  differences: string[],
  apply: boolean,
): MediaRecord {
  const changes: Record<string, unknown> = {};
  for (const [field, value] of Object.entries(values)) {
    const isNews = value !== "" && !sameValue(value, target[field as keyof MediaRecord]);
    if (!isNews || PROTECTED.has(field)) continue;
    const part = target.kind === "Buch" ? bookParts.get(field) : undefined;
    if (part && value === values.book?.[part]) continue;
    for (const column of differingColumns(target, field, value)) differences.push(DIFFERS + column);
    if (part && target.book?.[part] && !values.book) {
      changes.book = { ...target.book, ...(changes.book ?? {}), [part]: asText(value) };
      continue;
    }
    changes[field] =
      field === "identifiers" && !candidate.identifiersComplete
        ? [
            ...(target.identifiers ?? []).filter((identifier) => !isBarcode(identifier)),
            ...(values.identifiers ?? []),
          ]
        : value;
  }
  // An old text table just doesn't know yet what a release has brought since.
  const isOfRelease = candidate.album.synced_at === target.synced_at;
  if (isOfRelease || (candidate.edited && !candidate.isUnsure))
    differences.push(...clearedCells(target, candidate));
  // Other people's lists say each time again what isn't known.
  const isUnknown = !candidate.isForeign && candidate.errors.includes(UNKNOWN_KIND);
  if (isUnknown || (values.kind && values.kind !== target.kind)) {
    differences.push("Medienart des vorhandenen Exemplars bleibt erhalten");
  }
  const isMoved = (["shelf", "position"] as const).some(
    (field) => values[field] && padLocation(values[field]) !== padLocation(target[field]),
  );
  if (isMoved) differences.push("Vorhandener Standort bleibt erhalten");
  const tracks = candidate.tracks
    ? mergeTrackLists(target.tracks, candidate.tracks, differences, apply, {
        isSame: sameTextIn(candidate),
        artistOf: (track) => trackArtist(target, track),
        origins: candidate.origins,
        isFormer: candidate.isUnsure ? isOlder(candidate, target) : isFormer(candidate, target),
        isUnsure: candidate.isUnsure === true,
      })
    : target.tracks;
  if (Object.keys(changes).length === 0 && sameValue(tracks, target.tracks)) return target;
  return itemizeVideo({ ...target, ...changes, tracks: tracks as MediaTrack[] });
}

/** A cassette with a clip on its list isn't without one any more. */
function itemizeVideo(record: MediaRecord): MediaRecord {
  const { kind, video, tracks } = record;
  const isListed = tracks.some(({ video_kind }) => video_kind === "clip");
  if (kind !== "VC" || video?.contents_state !== "not_itemized" || !isListed) return record;
  return { ...record, video: { ...video, contents_state: "partial" } };
}

function newRecord(candidate: ImportCandidate, values: AlbumFields, differences: string[]): MediaRecord {
  const { key, sourceRows, identifiersComplete, isForeign, isCutOff, uneven } = candidate;
  const id = candidate.album.id || importedId(candidate);
  let record: MediaRecord = {
    ...importRecordDefaults(id),
    ...values,
    id,
    tracks: [...(candidate.tracks ?? [])],
  };
  // Tables show a cassette without a title under its contents, which may be too long for a name.
  const isTooLong = record.title.length > LONGEST_NAME;
  if (isTooLong && record.title === displayTitle({ ...record, title: "" })) record.title = "";
  if (!Object.hasOwn(values, "source_sheet")) record.source_sheet = sheetOf(key);
  if (!Object.hasOwn(values, "source_row")) record.source_row = sourceRows[0] ?? 0;
  if (!Object.hasOwn(values, "format")) record.format = kindCode(record.kind);
  if (isCutOff) differences.push(CUT_OFF);
  // Whoever writes a line knows nothing of what is stored beside the cells.
  if (record.kind === "Buch" && !record.book && !identifiersComplete) record = asBook(record, values.format);
  if (isForeign) return record;
  differences.push(...clearedCells(record, candidate));
  // The medium isn't quite what the file says then, which may come again.
  return differences.length > 0 || uneven ? { ...record, version: nextVersion(record.version) } : record;
}

const ISBN = /^97[89]|^(?:\d[- ]?){9}[\dX]$/i;
/** Says nothing of how it is bound. */
const JUST_A_BOOK = /^(?:buch|books?|boek|livre|libro|livro|книга|βιβλίο)$/i;

function asBook({ labels, ...record }: MediaRecord, format = ""): MediaRecord {
  const isbn = record.identifiers?.find(({ value }) => ISBN.test(value))?.value;
  return {
    ...record,
    artist: "",
    format: kindCode(record.kind),
    book: {
      author: record.artist,
      ...(labels && { publisher: asText(labels) }),
      ...(format && !JUST_A_BOOK.test(format) && { binding: format }),
      ...(isbn && { isbn }),
    },
  };
}
