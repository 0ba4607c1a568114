/** Reads the catalogue file, or the prepared one that takes its place at a first start. */
import { join } from "node:path";
import { canBeRaised } from "../../shared/checks";
import { dataNames } from "../../shared/data-names";
import { CodedError, errorCode } from "../../shared/errors";
import { isPlainRecord, objectOf, recordsOf, textOf } from "../../shared/json";
import type { AlbumChoice, AlbumDescriptor1600, MusicGenre1500, MusicPlaylist1500 } from "../../shared/music";
import { checkedLanguageRules } from "../languages";
import type { Library } from "../library";
import { arr, remember, sleepTurn, visitInTurns } from "../values";
import type { CloudReference } from "./catalogue";
import { openLargeDocument, removeUnfinishedWrites } from "./documents";
import type { LargeDocument } from "./large-document";

interface StoredCatalogue extends LargeDocument {
  readonly isSeed: boolean;
}

/** A damaged catalogue ends the start, so that nothing ever takes its place. */
function unreadable(cause: unknown, isSeed: boolean): CodedError {
  return isSeed
    ? new CodedError("seed_unreadable", "Prepared music catalog cannot be read", { cause })
    : new CodedError("index_unreadable", "Music index cannot be read; restore its backup before continuing", {
        cause,
      });
}

async function openFrom(file: string, limit: number, isSeed: boolean): Promise<StoredCatalogue | undefined> {
  try {
    return { ...(await openLargeDocument(file, limit, "records")), isSeed };
  } catch (error) {
    if (errorCode(error) === "ENOENT") return undefined;
    throw unreadable(error, isSeed);
  }
}

/** Finds the catalogue; `takeCatalogue` reads it. */
export async function findCatalogue({ options }: Library): Promise<StoredCatalogue | undefined> {
  const { catalogLimitBytes, dataPath, seedPath } = options;
  const file = join(dataPath, dataNames.musicCatalogue);
  await removeUnfinishedWrites(file);
  const stored = await openFrom(file, catalogLimitBytes, false);
  return stored ?? (seedPath ? openFrom(seedPath, catalogLimitBytes, true) : undefined);
}

export async function takeCatalogue(library: Library, stored: StoredCatalogue): Promise<void> {
  const { catalogue, ratings } = library;
  const { isSeed } = stored;
  const fields = await readRecords(library, stored);
  catalogue.albumChoices = mapOf<AlbumChoice>(fields.albumChoices);
  catalogue.albumSources = mapOf<AlbumDescriptor1600>(fields.albumSources);
  catalogue.genres = recordsOf(fields.genres)
    .filter((genre): genre is Record<string, unknown> & { id: string; name: string } =>
      Boolean(typeof genre.id === "string" && typeof genre.name === "string"),
    )
    .map(
      ({ id, name, enabled, tagAliases }): MusicGenre1500 => ({
        id,
        name,
        enabled: enabled !== false,
        tagAliases: arr(tagAliases),
      }),
    );
  catalogue.playlists = recordsOf(fields.playlists) as unknown as MusicPlaylist1500[];
  const aliases = Object.entries(objectOf(fields.aliases));
  catalogue.aliases = new Map(
    aliases.filter((alias): alias is [string, string] => typeof alias[1] === "string"),
  );
  for (const playlist of catalogue.playlists) {
    playlist.recordIds = await catalogue.queueIdsInTurns(playlist.recordIds, playlist.albumMode);
  }
  catalogue.seeded = numberOf(fields.seeded) ?? (isSeed ? catalogue.records.size : 0);
  catalogue.indexDigest6800 = textOf(fields.indexDigest6800);
  catalogue.importDigest6800 = textOf(fields.importDigest6800);
  catalogue.routesDigest1970 = textOf(fields.routesDigest1970);
  catalogue.cloudReference3000 = cloudReferenceOf(fields.cloudReference3000);
  catalogue.languageRules = checkedLanguageRules(fields.languageRules);
  ratings.revision = canBeRaised(fields.ratingRevision) ? fields.ratingRevision : 0;
  await mapGenres(library);
}

/** Takes the records into the catalogue and gives the document's other fields. */
async function readRecords(
  { catalogue }: Library,
  { isSeed, items, rest }: StoredCatalogue,
): Promise<Readonly<Record<string, unknown>>> {
  try {
    for await (const some of items) await catalogue.loadRecords(some);
    const fields = rest();
    // A catalogue may be nothing but its records.
    if (Array.isArray(fields)) return {};
    if (isPlainRecord(fields)) return fields;
  } catch (error) {
    throw unreadable(error, isSeed);
  }
  throw unreadable(undefined, isSeed);
}

/** Genres that are stored as tags wrote them get their place in the list of genres. */
async function mapGenres({ catalogue, records }: Library): Promise<void> {
  const mapped = remember((genres: readonly string[]) => arr(genres.map(records.genreForTag)));
  await visitInTurns(catalogue.records.values(), sleepTurn, (record) => {
    if (!record.userGenres) record.genres = mapped(record.genres);
  });
}

function mapOf<Value>(value: unknown): Map<string, Value> {
  const pairs = Array.isArray(value) ? value : [];
  return new Map(pairs.filter((pair) => Array.isArray(pair) && typeof pair[0] === "string"));
}

function numberOf(value: unknown): number | undefined {
  return typeof value === "number" ? value : undefined;
}

function cloudReferenceOf(value: unknown): CloudReference | undefined {
  if (!isPlainRecord(value)) return undefined;
  const { checkedAt, identity, total } = value;
  const isReference = typeof identity === "string" && Number.isInteger(total) && Number.isFinite(checkedAt);
  return isReference ? (value as unknown as CloudReference) : undefined;
}
