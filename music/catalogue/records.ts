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

/** Artists and albums come again and again. */
const sharedName = remember((text) => text, MOST_NAMES);

/** The record of a stored row, still without its locations. Fields that this version doesn't know stay. */
export function storedRecord(row: Readonly<Record<string, unknown>>): MusicRecord1500 {
  const disliked = row.disliked === true;
  const favourite = !disliked && Boolean(row.favourite);
  const genres = arr(row.genres);
  const languages = arr(row.languages);
  return {
    ...(row as unknown as MusicRecord1500),
    id: typeof row.id === "string" ? row.id : idFor(JSON.stringify(row.locations ?? row)),
    title: name(row.title),
    artist: sharedName(name(row.artist)),
    album: sharedName(name(row.album)),
    format: isAudioFormat(row.format) ? row.format : "mp3",
    durationSec: positive(row.durationSec),
    bitrate: positive(row.bitrate),
    genres: genres.length > 0 ? genres : arr(["unknown"]),
    languages: canonicalLanguages1501(languages),
    albumIds: arr(row.albumIds),
    originalGenres: row.originalGenres === undefined ? genres : arr(row.originalGenres),
    originalLanguages: row.originalLanguages === undefined ? languages : arr(row.originalLanguages),
    identityKind: identityKinds.includes(row.identityKind) ? (row.identityKind as IdentityKind) : "path",
    disliked,
    favourite,
    topFavourite110: favourite && row.topFavourite110 === true,
    locations: [],
  };
}

function sourceOf({ rootId, role }: Readonly<Record<string, unknown>>): MusicSourceId {
  if (rootId === "share1990" || isRootRole(rootId)) return rootId;
  return isRootRole(role) ? role : "primary";
}

/** The location of a stored row; nothing when it names no music file below a folder. */
export function storedLocation(
  row: Readonly<Record<string, unknown>>,
  record: MusicRecord1500,
): MusicLocation1500 | undefined {
  const { relativePath } = row;
  const format = typeof relativePath === "string" ? formatOf(relativePath) : undefined;
  if (format === undefined || !isRelative(relativePath)) return undefined;
  const rootId = sourceOf(row);
  const location: MusicLocation1500 = {
    ...(row as unknown as MusicLocation1500),
    id: typeof row.id === "string" ? row.id : idFor(`${rootId}|${relativePath}`),
    rootId,
    role: rootId,
    relativePath,
    format: isAudioFormat(row.format) ? row.format : format,
    size: positive(row.size),
    mtimeMs: positive(row.mtimeMs),
    durationSec: positive(row.durationSec),
    bitrate: "bitrate" in row ? positive(row.bitrate) : record.bitrate,
  };
  // No location ever holds the path of its folder, and a digest in a wrong form could join two recordings. Most rows
  // have nothing to drop: leaving fields out while copying, or dropping one, makes an object several times as large.
  if ("path" in location) delete location.path;
  if (row.sha256 && !isSha256InAnyCase(row.sha256)) delete location.sha256;
  if (row.audioHash && !isSha256InAnyCase(row.audioHash)) delete location.audioHash;
  if (row.soundHash && !isSha256InAnyCase(row.soundHash)) delete location.soundHash;
  if (location.errors) location.errors = arr(location.errors);
  if (location.metadata) location.metadata = storedTags(location.metadata, record);
  if (row.acoustic) {
    const { algorithm, cacheKey } = row.acoustic as { algorithm?: unknown; cacheKey?: unknown };
    if (algorithm === ALGORITHM && isSha256InAnyCase(cacheKey)) location.acoustic = { cacheKey, algorithm };
    else delete location.acoustic;
  }
  return location;
}

/** Nearly always the record has the same texts, of which one copy is enough. */
function storedTags(tags: FileTags, record: MusicRecord1500): FileTags {
  const { album, artist, genres, languages, title } = tags;
  return {
    ...tags,
    title: title === record.title ? record.title : title,
    artist: artist === record.artist ? record.artist : artist,
    album: album === record.album ? record.album : album,
    genres: arr(genres),
    languages: arr(languages),
  };
}
