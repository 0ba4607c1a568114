/**
 * Writes the catalogue file. With a hundred thousand records its text takes seconds to make, so it is made and written
 * in pieces, and other work gets its turns between them.
 */
import { join } from "node:path";
import { dataNames } from "../../shared/data-names";
import type { Library } from "../library";
import { writeDocument } from "./documents";
import { jsonTexts, pieces, TORN } from "./json-texts";

const SCHEMA = 1500;

/** Writes everything that the catalogue holds now; the revisions that the file then has are noted. */
export async function writeCatalogue(library: Library): Promise<void> {
  const { catalogue, options, ratings } = library;
  const file = join(options.dataPath, dataNames.musicCatalogue);
  for (;;) {
    const { revision, groupRevision } = catalogue;
    const ratingRevision = ratings.revision;
    const unsaved = [...catalogue.unsaved];
    const isTorn = () => catalogue.groupRevision !== groupRevision;
    try {
      await writeDocument(
        file,
        pieces(documentTexts(library, ratingRevision), isTorn),
        options.catalogLimitBytes,
      );
    } catch (error) {
      if (error === TORN) continue;
      throw error;
    }
    catalogue.persistedRevision = revision;
    if (!isTorn()) for (const id of unsaved) catalogue.unsaved.delete(id);
    for (const { id, revision } of [...ratings.changes.values()]) {
      if (revision <= ratingRevision) ratings.changes.delete(id);
    }
    return;
  }
}

function* documentTexts(
  { catalogue, device, isOwnerLibrary }: Library,
  ratingRevision: number,
): Iterable<string> {
  const { routesDigest1970, indexDigest6800, importDigest6800 } = catalogue;
  yield `{"schema":${SCHEMA},"ratingRevision":${ratingRevision}`;
  yield* members({ routesDigest1970, indexDigest6800, importDigest6800 });
  yield* list("albumChoices", catalogue.albumChoices);
  yield* list("albumSources", catalogue.albumSources);
  // In lines of their own they are read in half the time.
  yield* list("records", catalogue.records.values(), (record) => ["\n", JSON.stringify(record)]);
  yield* list("genres", catalogue.genres);
  yield* list("playlists", catalogue.playlists);
  yield* list("languageRules", catalogue.languageRules);
  yield ',"aliases":{';
  let separator = "";
  for (const [from, to] of catalogue.aliases) {
    yield `${separator}${JSON.stringify(from)}:${JSON.stringify(to)}`;
    separator = ",";
  }
  yield "}";
  yield* members({
    seeded: catalogue.seeded,
    cloudReference3000: catalogue.cloudReference3000,
    privateSourceOrder: isOwnerLibrary ? device.privateSourceOrder : undefined,
    updatedAt: new Date().toISOString(),
  });
  yield "}";
}

function* members(values: Readonly<Record<string, unknown>>): Iterable<string> {
  for (const [name, value] of Object.entries(values)) {
    if (value !== undefined) yield `,"${name}":${JSON.stringify(value)}`;
  }
}

function* list<Item>(
  name: string,
  items: Iterable<Item>,
  textsOf: (item: Item) => Iterable<string> = jsonTexts,
): Iterable<string> {
  yield `,"${name}":[`;
  let separator = "";
  for (const item of items) {
    yield separator;
    yield* textsOf(item);
    separator = ",";
  }
  yield "]";
}
