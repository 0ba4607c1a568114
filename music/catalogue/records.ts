/** Brings stored records and locations into the form that the library relies on. */
import { ALGORITHM } from "../../audio/fingerprint";
import { isSha256InAnyCase } from "../../shared/checks";
import {
  type FileTags,
  type IdentityKind,
  MUSIC_ROOT_ROLES,
  type MusicLocation1500,
  type MusicRecord1500,
  type MusicRootRole,
  type MusicSourceId,
} from "../../shared/music";
import { formatOf, isAudioFormat } from "../formats";
import { canonicalLanguages1501 } from "../languages";
import { isRelative } from "../paths";
import { arr, idFor, positive, remember } from "../values";

const LONGEST_NAME = 2000;
const MOST_NAMES = 100_000;
const identityKinds: readonly unknown[] = ["bytes", "audio", "acoustic"] satisfies IdentityKind[];

export function isRootRole(value: unknown): value is MusicRootRole {
  return (MUSIC_ROOT_ROLES as readonly unknown[]).includes(value);
}

function name(value: unknown): string {
  return String(value ?? "").slice(0, LONGEST_NAME);
}

/** Artists, albums and music folders come again and again. */
const sharedName = remember((text) => text, MOST_NAMES);
const canonicalLanguages = remember(
  (languages: readonly string[]) => canonicalLanguages1501(languages),
  MOST_NAMES,
);

/**
 * Makes the row itself a record, still without its locations: V8 gives every object that was copied with `...` and gets
 * another field later a hidden class of its own, which takes more memory than the object. Fields that this version
 * doesn't know stay.
 */
export function storedRecord(row: Record<string, unknown>): MusicRecord1500 {
  const record = row as unknown as MusicRecord1500;
  const genres = arr(row.genres);
  const languages = arr(row.languages);
  record.id = typeof row.id === "string" ? row.id : idFor(JSON.stringify(row.locations ?? row));
  record.title = name(row.title);
  record.artist = sharedName(name(row.artist));
  record.album = sharedName(name(row.album));
  record.format = isAudioFormat(row.format) ? row.format : "mp3";
  record.durationSec = positive(row.durationSec);
  record.bitrate = positive(row.bitrate);
  record.genres = genres.length > 0 ? genres : arr(["unknown"]);
  record.languages = canonicalLanguages(languages);
  record.albumIds = arr(row.albumIds);
  record.originalGenres = row.originalGenres === undefined ? genres : arr(row.originalGenres);
  record.originalLanguages = row.originalLanguages === undefined ? languages : arr(row.originalLanguages);
  record.identityKind = identityKinds.includes(row.identityKind)
    ? (row.identityKind as IdentityKind)
    : "path";
  record.disliked = row.disliked === true;
  record.favourite = !record.disliked && Boolean(row.favourite);
  record.topFavourite110 = record.favourite && row.topFavourite110 === true;
  record.locations = [];
  return record;
}

function sourceOf({ rootId, role }: Readonly<Record<string, unknown>>): MusicSourceId {
  if (rootId === "share1990" || isRootRole(rootId)) return rootId;
  return isRootRole(role) ? role : "primary";
}

/** Makes the row itself a location; gives nothing when it names no music file below a folder. */
export function storedLocation(
  row: Record<string, unknown>,
  record: MusicRecord1500,
): MusicLocation1500 | undefined {
  const { relativePath } = row;
  const format = typeof relativePath === "string" ? formatOf(relativePath) : undefined;
  if (format === undefined || !isRelative(relativePath)) return undefined;
  const location = row as unknown as MusicLocation1500;
  location.rootId = sourceOf(row);
  location.role = location.rootId;
  location.id = typeof row.id === "string" ? row.id : idFor(`${location.rootId}|${relativePath}`);
  location.format = isAudioFormat(row.format) ? row.format : format;
  location.size = positive(row.size);
  location.mtimeMs = positive(row.mtimeMs);
  location.durationSec = positive(row.durationSec);
  location.bitrate = "bitrate" in row ? positive(row.bitrate) : record.bitrate;
  // No location ever holds the path of its folder, and a digest in a wrong form could join two recordings. Most rows
  // have nothing to drop: dropping a field makes an object several times as large.
  if ("path" in location) delete location.path;
  if (row.sha256 && !isSha256InAnyCase(row.sha256)) delete location.sha256;
  if (row.audioHash && !isSha256InAnyCase(row.audioHash)) delete location.audioHash;
  if (row.soundHash && !isSha256InAnyCase(row.soundHash)) delete location.soundHash;
  if (location.checkedRoot) location.checkedRoot = sharedName(location.checkedRoot);
  if (location.errors) location.errors = arr(location.errors);
  if (location.metadata) shareTexts(location.metadata, record);
  if (row.acoustic) {
    const { algorithm, cacheKey } = row.acoustic as { algorithm?: unknown; cacheKey?: unknown };
    if (algorithm === ALGORITHM && isSha256InAnyCase(cacheKey)) location.acoustic = { cacheKey, algorithm };
    else delete location.acoustic;
  }
  return location;
}

/** Nearly always the record has the same texts, of which one copy is enough. */
function shareTexts(tags: FileTags, record: MusicRecord1500): void {
  if (tags.title === record.title) tags.title = record.title;
  if (tags.artist === record.artist) tags.artist = record.artist;
  if (tags.album === record.album) tags.album = record.album;
  tags.genres = arr(tags.genres);
  tags.languages = arr(tags.languages);
}
