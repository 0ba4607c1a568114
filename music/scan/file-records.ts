/** How the reading of a file goes into its record. */
import { posix } from "node:path";
import type { FileStatus } from "../../audio/file-status";
import type { MusicMetadata1500 } from "../../audio/record";
import { isSha256InAnyCase } from "../../shared/checks";
import { CodedError } from "../../shared/errors";
import type { MusicLocation1500, MusicRecord1500, MusicRootRole } from "../../shared/music";
import { formatOf } from "../formats";
import { createTagGenres, type TagGenres } from "../genres";
import { applyLanguageRules, canonicalLanguages1501 } from "../languages";
import type { CataloguedLocation, Library } from "../library";
import { keyPath, pathKey } from "../paths";
import { applyPrivateTags6800 } from "../private-music/apply-tags";
import { matchKey6800 } from "../private-music/load-package";
import { arr, clone, positive } from "../values";
import { holds, mayBeSame } from "./same-recording";

export interface FileRecords extends TagGenres {
  /** Adds a record for a file that the catalogue doesn't know; its location's id derives from the text. */
  addFile(rootId: MusicRootRole, relativePath: string, locationText?: string): CataloguedLocation;
  /** Writes what was read from a file into its location and record, and notes the change if there is one. */
  applyMetadata(
    record: MusicRecord1500,
    location: MusicLocation1500,
    metadata: MusicMetadata1500,
    status: FileStatus,
  ): void;
  /** The record that a read belongs to: a new one when the file now holds another recording. */
  recordForMetadata(
    record: MusicRecord1500,
    location: MusicLocation1500,
    metadata: MusicMetadata1500,
  ): CataloguedLocation;
  /** Takes format, bitrate, duration and tags of the best file into the record. */
  refreshRepresentative(record: MusicRecord1500): void;
  /** Applies the owner's package of tags to a file's record. */
  enrich6800(record: MusicRecord1500, location: MusicLocation1500): void;
  /** Gives records without a language that of their folder; tells whether it did. */
  applyLanguageRules(record: MusicRecord1500): boolean;
}

/** The sources whose files an owner's package of tags may know. */
const PACKAGE_SOURCES: readonly unknown[] = ["primary", "fallback", "additional", "share1990"];

const [UNKNOWN, NONE] = [arr(["unknown"]), arr([])];

/** A file's name without its extension. */
export function fileTitle(relativePath: string): string {
  return posix.parse(relativePath.replaceAll("\\", "/")).name;
}

/** The record of a file of which no more than its name is known, still without its location. */
export function unreadRecord(id: string, relativePath: string, title: string, artist = ""): MusicRecord1500 {
  return {
    id,
    title,
    artist,
    album: "",
    format: formatOf(relativePath) ?? "mp3",
    durationSec: null,
    bitrate: null,
    genres: UNKNOWN,
    languages: UNKNOWN,
    originalGenres: NONE,
    originalLanguages: NONE,
    albumIds: NONE,
    identityKind: "path",
    favourite: false,
    topFavourite110: false,
    disliked: false,
    locations: [],
  };
}

/**
 * A file of which no more than its path is known. It has all fields from the beginning: an object that gets many of them
 * later on takes several times as much memory.
 */
function unreadLocation(id: string, rootId: MusicRootRole, relativePath: string): Partial<MusicLocation1500> {
  return {
    id,
    rootId,
    role: rootId,
    relativePath,
    format: formatOf(relativePath) ?? "mp3",
    size: null,
    mtimeMs: null,
    durationSec: null,
    bitrate: null,
    acoustic: undefined,
    available: undefined,
    scanned: undefined,
    checkedRoot: undefined,
    isNew: true,
    sampleRate: undefined,
    bitDepth: undefined,
    channels: undefined,
    errors: undefined,
    codec: undefined,
    bitrateMode: undefined,
    sha256: undefined,
    audioHash: undefined,
    soundHash: undefined,
    metadata: undefined,
  };
}

export function createFileRecords(library: Library): FileRecords {
  const { catalogue } = library;
  const tagGenres = createTagGenres(catalogue);

  function addFile(rootId: MusicRootRole, relativePath: string, locationText?: string): CataloguedLocation {
    const key = pathKey(rootId, relativePath);
    const record = unreadRecord(catalogue.freshRecordId(key), relativePath, fileTitle(relativePath));
    const id = catalogue.freshLocationId(locationText ?? `loc|${key}`);
    const location = catalogue.indexLocation(record, unreadLocation(id, rootId, relativePath));
    if (!location) throw new CodedError("invalid_path", "Invalid relative music path");
    catalogue.records.set(record.id, record);
    catalogue.unsaved.add(record.id);
    catalogue.touch();
    return { record, location };
  }

  function recordForMetadata(
    given: MusicRecord1500,
    location: MusicLocation1500,
    metadata: MusicMetadata1500,
  ): CataloguedLocation {
    const record = catalogue.findRecord(given.id) ?? given;
    const isSame = mayBeSame(location, metadata) || record.locations.some((file) => holds(file, metadata));
    if (isSame) return { record, location };

    const replaced = replacingRecord(record, location, metadata);
    Object.assign(location, { superseded: true, available: false, lastError: "source_replaced" });
    refreshRepresentative(record);
    const [file] = replaced.locations;
    if (!file) throw new Error("A record without a file");
    catalogue.records.set(replaced.id, replaced);
    catalogue.unsaved.add(replaced.id);
    catalogue.locations.set(file.id, { record: replaced, location: file });
    catalogue.touchTogether();
    return { record: replaced, location: file };
  }

  /** The record of another recording that took a file's place. */
  function replacingRecord(
    old: MusicRecord1500,
    { acoustic: _acoustic, lastError: _lastError, ...location }: MusicLocation1500,
    metadata: MusicMetadata1500,
  ): MusicRecord1500 {
    const { acousticEvidence: _evidence, locations: _locations, ...record } = old;
    const id = catalogue.freshRecordId(`changed|${location.id}|${metadata.sha256 ?? Date.now()}`);
    const file = {
      ...location,
      id: catalogue.freshLocationId(`changed-location|${id}`),
      available: undefined,
      superseded: false,
      scanned: false,
      isNew: true,
    };
    return clone({
      ...record,
      id,
      title: metadata.title || fileTitle(location.relativePath),
      artist: metadata.artist ?? "",
      album: metadata.album ?? "",
      year: metadata.year,
      trackNumber: metadata.trackNumber,
      discNumber: metadata.discNumber,
      // Genres and languages stay only until tags tell better, as when nothing but a title was corrected.
      originalGenres: [],
      originalLanguages: [],
      identityKind: "path",
      verification: "changed-source-detached",
      albumIds: [],
      favourite: false,
      topFavourite110: false,
      disliked: false,
      userGenres: false,
      userLanguages: false,
      locations: [file],
    });
  }

  function applyMetadata(
    record: MusicRecord1500,
    location: MusicLocation1500,
    metadata: MusicMetadata1500,
    status: FileStatus,
  ): void {
    // A recording may have thousands of files, and only one of them was read.
    const textOf = () => JSON.stringify([{ ...record, locations: undefined }, location]);
    const before = location.scanned ? textOf() : undefined;
    Object.assign(location, fileFields(location, metadata, status), {
      checkedRoot: checkedRootOf(location),
    });
    takeTags(record, metadata);
    takeGenres(record);
    takeLanguages(record);
    record.bitrate = location.bitrate;
    record.durationSec = location.durationSec;
    record.format = location.format;
    if (location.codec) record.codec = location.codec;
    refreshRepresentative(record);
    enrich6800(record, location);
    if (before === undefined || textOf() !== before) catalogue.touch();
  }

  function checkedRootOf({ rootId }: MusicLocation1500): string | undefined {
    const root = rootId === "share1990" ? undefined : library.sources.rootOf(rootId);
    return root && keyPath(root);
  }

  function takeGenres(record: MusicRecord1500): void {
    if (record.userGenres) return;
    const genres = new Set(record.originalGenres.map(tagGenres.genreForTag));
    genres.delete("unknown");
    if (genres.size > 0) record.genres = arr([...genres]);
    else if (record.genres.length === 0) record.genres = arr(["unknown"]);
  }

  function takeLanguages(record: MusicRecord1500): void {
    if (record.userLanguages) return;
    const languages = canonicalLanguages1501(record.originalLanguages).filter(
      (language) => language !== "unknown",
    );
    if (languages.length > 0) {
      record.languages = languages;
      record.languageAssignment = undefined;
    } else if (record.languages.length === 0) {
      record.languages = ["unknown"];
    }
    applyLanguageRules(record, catalogue.languageRules);
  }

  function enrich6800(record: MusicRecord1500, location: MusicLocation1500): void {
    const { relativePath, rootId, size, superseded } = location;
    const music = library.privateMusic;
    if (!music || !size || superseded || !PACKAGE_SOURCES.includes(rootId)) return;
    const row = music.byLocation.get(matchKey6800(relativePath, size));
    applyPrivateTags6800(record, row, music.artwork, tagGenres.genreForTag, canonicalLanguages1501);
  }

  return {
    ...tagGenres,
    addFile,
    applyMetadata,
    recordForMetadata,
    refreshRepresentative,
    enrich6800,
    applyLanguageRules: (record) => applyLanguageRules(record, catalogue.languageRules),
  };
}

function digestOf(value: string | null): string | undefined {
  return isSha256InAnyCase(value) ? value.toLowerCase() : undefined;
}

function fileFields(
  location: MusicLocation1500,
  metadata: MusicMetadata1500,
  { mtimeMs, size }: FileStatus,
): Partial<MusicLocation1500> {
  const { album, artist, title, year } = metadata;
  const format = metadata.format ?? location.format;
  const sha256 = digestOf(metadata.sha256);
  return {
    acoustic: sha256 === location.sha256 ? location.acoustic : undefined,
    size: positive(size),
    mtimeMs: positive(mtimeMs),
    available: true,
    scanned: true,
    format,
    bitrate: positive(metadata.bitrate),
    durationSec: positive(metadata.durationSec),
    sampleRate: positive(metadata.sampleRate),
    bitDepth: positive(metadata.bitDepth),
    channels: positive(metadata.channels),
    errors: arr(metadata.errors),
    codec: metadata.codec ?? format,
    bitrateMode: metadata.bitrateMode ?? (format === "wav" ? "cbr" : "average"),
    sha256,
    audioHash: digestOf(metadata.audioHash),
    soundHash: metadata.soundHash === null ? null : digestOf(metadata.soundHash),
    metadata: {
      title,
      artist,
      album,
      year,
      genres: arr(metadata.genres),
      languages: arr(metadata.languages),
    },
  };
}

function takeTags(record: MusicRecord1500, metadata: MusicMetadata1500): void {
  for (const name of ["title", "artist", "album"] as const) record[name] = metadata[name] || record[name];
  record.year = metadata.year ?? record.year;
  record.trackNumber = metadata.trackNumber || record.trackNumber;
  record.discNumber = metadata.discNumber || record.discNumber;
  record.originalGenres = arr([...record.originalGenres, ...metadata.genres]);
  const languages = record.locations.flatMap((file) =>
    file.superseded ? [] : (file.metadata?.languages ?? []),
  );
  record.originalLanguages = arr([...record.originalLanguages, ...languages]);
}

function refreshRepresentative(record: MusicRecord1500): void {
  const present = record.locations.filter(({ available, superseded }) => !superseded && available !== false);
  const [first, ...others] = present;
  if (!first) return;
  const best = others.reduce((a, b) => ((b.bitrate ?? 0) > (a.bitrate ?? 0) ? b : a), first);
  record.format = best.format;
  record.bitrate = best.bitrate;
  record.durationSec = best.durationSec ?? record.durationSec;
  for (const name of ["title", "artist", "album"] as const) {
    record[name] = best.metadata?.[name] || record[name];
  }
}
