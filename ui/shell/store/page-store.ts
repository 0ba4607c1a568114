/** The page's store of everything that belongs to the collection. Each operation that writes is one transaction. */
import {
  catalogSteps,
  validateDiscogsCatalog,
  validateReleaseDetails,
} from "../../../documents/backup-document";
import {
  type KlangfachExcelCorrections,
  planShippedCorrections,
  processedPatchKey,
  validateExcelCorrections,
} from "../../../documents/corrections";
import type { CatalogRow, ReleaseDetails } from "../../../records/catalogue-kinds";
import { prepareRecord, validateCollectionItems } from "../../../records/collection-items";
import { markLocationConflicts } from "../../../records/location";
import type { MediaRecord } from "../../../records/record";
import { isWholeNumber } from "../../../shared/checks";
import { CodedError } from "../../../shared/errors";
import { isPlainRecord } from "../../../shared/json";
import { forEachInSlices, takeInSlices } from "../../../shared/slices";
import { type CollectionTransactions, createCollectionTransactions } from "./collection-transactions";
import { type DamagedState, findDamage } from "./damaged-state";
import { writeEarlierForm } from "./earlier-form";
import {
  createPreparedCollection,
  type PreparedCollection,
  type PrivateStartup1501,
  readPrivateStartup1501,
} from "./prepared-collection";
import { createReleaseStore, type ReleaseStore, writeReleaseDisplayIndex1210 } from "./release-store";
import { createRepairStore, type RepairStore } from "./repair-store";
import { createStateDatabase, type StateDatabase, type StateEntries } from "./state-database";
import {
  COLLECTION_CHANGED,
  type CollectionRevision,
  checkedRecords,
  collectionRevisionState,
  currentRecords,
  haveSameContent,
  readCollection,
  readRevision,
  type StoredCollection,
} from "./stored-collection";

export interface SaveCollectionOptions {
  /**
   * The list that the new one was made from, as the store gave it; none means an empty one. When the store holds other
   * records by now, nothing is written, so that a page that couldn't read its collection never replaces it.
   */
  replaces?: readonly MediaRecord[];
  /** Save only into a collection without media; otherwise fails with the code `not-empty`. */
  onlyIfEmpty?: boolean;
  /** The first creation from the shipped data, which counts as saved. */
  initialize?: boolean;
  /** Switches the Discogs catalogue off and removes it. */
  clearCatalog?: boolean;
  /** Switches the Discogs catalogue on; without new data the shipped one applies again. */
  restoreCatalog?: boolean;
  catalog?: CatalogRow[];
  releaseDetails?: ReleaseDetails;
}

export interface PageStore extends ReleaseStore, CollectionTransactions, RepairStore, PreparedCollection {
  /** The current records; the first call on a new store creates the collection. */
  loadCollection(): Promise<MediaRecord[]>;
  /** Stores a new list of records and gives it as it was stored. */
  saveCollection(items: readonly MediaRecord[], options?: SaveCollectionOptions): Promise<MediaRecord[]>;
  readCollectionRevision(): Promise<CollectionRevision>;
  /** Notes that a full backup of the given revision was written. */
  markBackedUp(revision: number): Promise<CollectionRevision>;
  /** Gives records of the time before conditions theirs. */
  migrateQuality1020(): Promise<void>;
  /** What is left when something that belongs to the collection can't be read or isn't valid. */
  findDamage(): Promise<DamagedState | undefined>;
  /** To be called before an earlier program takes over. This one can go on, too. */
  writeEarlierForm(): Promise<void>;
  /** The shared connection to the database. */
  openPageStore(): Promise<IDBDatabase>;
  readPageStoreKey(key: string): Promise<unknown>;
}

interface PageStoreOptions {
  state?: StateDatabase;
  /** Reads a text file that comes with the interface, by its path relative to the page. */
  readShippedText?(path: string, cache?: RequestCache): Promise<string>;
  /** The collection that this build brings along, if it does. */
  startup?: PrivateStartup1501;
}

const LONGEST_CORRECTIONS = 8 * 1024 * 1024;

export function createPageStore({
  state = createStateDatabase(),
  readShippedText = fetchText,
  startup = readPrivateStartup1501(),
}: PageStoreOptions = {}): PageStore {
  const releases = createReleaseStore({ state, readShippedText });
  const { resetCatalogCaches } = releases;
  let shippedCorrections: Promise<KlangfachExcelCorrections | undefined> | undefined;

  async function loadCollection(): Promise<MediaRecord[]> {
    let collection = await state.read(readCollection);
    // Only then: a collection that can't be written now can still be read.
    if (collection && !haveQuality(collection.items)) {
      await migrateQuality1020();
      collection = await state.read(readCollection);
    }
    if (collection) {
      // Long photos take time, which the first look at them spreads.
      if (Array.isArray(collection.items)) await forEachInSlices(collection.items, prepareRecord);
      return applyShippedCorrections(checkedRecords(collection.items));
    }
    const items = await readShippedCollection();
    return saveCollection(items, { initialize: true, replaces: items });
  }

  async function readShippedCollection(): Promise<MediaRecord[]> {
    let items: unknown;
    try {
      items = JSON.parse(await readShippedText("data/collection.json"));
    } catch {
      throw new Error("Startbestand fehlt");
    }
    validateCollectionItems(items);
    return items;
  }

  async function applyShippedCorrections(items: MediaRecord[]): Promise<MediaRecord[]> {
    shippedCorrections ??= readShippedText("data/excel-corrections.json").then(
      parseCorrections,
      () => undefined,
    );
    const patches = (await shippedCorrections)?.patches ?? [];
    if (patches.length === 0) return items;
    return state.write(async (entries) => {
      const collection = await readCollection(entries);
      if (!collection) return items;
      const processed = new Set<string>();
      for (const { id } of patches) {
        if ((await entries.get(processedPatchKey(id))) !== undefined) processed.add(id);
      }
      const { revision } = collectionRevisionState(collection);
      const time = new Date().toISOString();
      const plan = planShippedCorrections({ collection, revision, patches, processed, time });
      for (const [key, value] of plan.writes) await entries.put(key, value);
      return markLocationConflicts(plan.items);
    }, "Bestandskorrektur abgebrochen");
  }

  async function saveCollection(
    given: readonly MediaRecord[],
    options: SaveCollectionOptions = {},
  ): Promise<MediaRecord[]> {
    const { catalog, releaseDetails } = options;
    const changes = given.filter((record, place) => record !== options.replaces?.[place]);
    await forEachInSlices(changes, prepareRecord);
    await takeInSlices(catalogSteps(catalog, releaseDetails));
    validateCollectionItems(given);
    if (catalog) validateDiscogsCatalog(catalog);
    if (releaseDetails) validateReleaseDetails(releaseDetails);
    const items = markLocationConflicts(given);
    const changesCatalog = Boolean(
      options.clearCatalog || options.restoreCatalog || catalog || releaseDetails,
    );

    await state.write(async (entries) => {
      const stored = await readCollection(entries);
      if (stored) checkReplaceable(stored, options);
      const before = collectionRevisionState(stored);
      const changed = !stored || changesCatalog || !haveSameContent(stored.items, items);
      const isFirst = !stored && options.initialize && !options.onlyIfEmpty;
      await entries.put("collection", {
        initialized: true,
        items,
        modified: new Date().toISOString(),
        schema: 2,
        revision: isFirst ? 0 : before.revision + (changed ? 1 : 0),
        backedUpRevision: before.backedUpRevision,
        lastBackupAt: before.lastBackupAt,
      } satisfies StoredCollection);
      await writeCatalog(entries, options);
    }, "Speichern abgebrochen");

    if (changesCatalog) resetCatalogCaches();
    return items;
  }

  function markBackedUp(backedUp: number): Promise<CollectionRevision> {
    return state.write(async (entries) => {
      const collection = await readCollection(entries);
      const { revision, backedUpRevision } = collectionRevisionState(collection);
      if (!collection || !isWholeNumber(backedUp, 0, revision)) throw new Error("Ungültiger Sicherungsstand");
      const marked: StoredCollection = {
        ...collection,
        revision,
        backedUpRevision: Math.max(backedUpRevision, backedUp),
        lastBackupAt: new Date().toISOString(),
      };
      await entries.put("collection", marked);
      return collectionRevisionState(marked);
    }, "Speichern abgebrochen");
  }

  function migrateQuality1020(): Promise<void> {
    return state.write(async (entries) => {
      const collection = await readCollection(entries);
      if (!collection || haveQuality(collection.items)) return;
      validateCollectionItems(collection.items);
      const modified = new Date().toISOString();
      // A whole collection, so it is looked at only here and not at every start.
      if ((await entries.get("quality1020-original")) === undefined) {
        const format = "KlangfachPreQuality1020";
        await entries.put("quality1020-original", { format, createdAt: modified, collection });
      }
      const items = markLocationConflicts(collection.items);
      const revision = collectionRevisionState(collection).revision + 1;
      await entries.put("collection", { ...collection, items, revision, modified });
    }, "Qualitätsumstellung abgebrochen");
  }

  return {
    ...releases,
    ...createCollectionTransactions({ state, resetCatalogCaches }),
    ...createRepairStore({ state, resetCatalogCaches }),
    ...createPreparedCollection({ state, startup, readShippedText, resetCatalogCaches }),
    loadCollection,
    saveCollection,
    readCollectionRevision: () => state.read(readRevision),
    markBackedUp,
    migrateQuality1020,
    findDamage: () => findDamage(state),
    writeEarlierForm: () => writeEarlierForm(state),
    openPageStore: state.open,
    readPageStoreKey: (key) => state.read((entries) => entries.get(key)),
  };
}

function checkReplaceable(stored: StoredCollection, options: SaveCollectionOptions): void {
  if (options.onlyIfEmpty) {
    if (!Array.isArray(stored.items) || stored.items.length > 0) {
      throw new CodedError(
        "not-empty",
        "Der Bestand ist nicht mehr leer. Es wurden keine Demodaten eingespielt.",
      );
    }
    return;
  }
  if (stored.items === options.replaces) return;
  // No list of this page can have come from a damaged collection.
  const current = currentRecords(stored);
  if (!current || !haveSameContent(current, options.replaces ?? [])) throw new Error(COLLECTION_CHANGED);
}

function haveQuality(items: unknown): boolean {
  return (
    Array.isArray(items) && items.every((record) => isPlainRecord(record) && record.quality !== undefined)
  );
}

async function writeCatalog(entries: StateEntries, options: SaveCollectionOptions): Promise<void> {
  const { clearCatalog, restoreCatalog, catalog, releaseDetails } = options;
  if (clearCatalog || restoreCatalog) {
    await entries.put("catalogEnabled", Boolean(restoreCatalog));
    entries.delete("catalog");
    await writeReleaseDisplayIndex1210(entries);
  }
  if (catalog) await entries.put("catalog", catalog);
  if (releaseDetails) await writeReleaseDisplayIndex1210(entries, releaseDetails);
}

function parseCorrections(text: string): KlangfachExcelCorrections | undefined {
  if (text.length > LONGEST_CORRECTIONS) return undefined;
  try {
    return validateExcelCorrections(JSON.parse(text));
  } catch {
    return undefined;
  }
}

async function fetchText(path: string, cache?: RequestCache): Promise<string> {
  const response = await fetch(path, cache && { cache });
  if (!response.ok) throw new Error(`${path}: ${response.status}`);
  return response.text();
}
