import { createSerialQueue } from "../../shared/async";
import { isPlainRecord } from "../../shared/json";
import type {
  AlbumChoice,
  AlbumDescriptor1600,
  MusicGenre1500,
  MusicLanguageRule1501,
  MusicLocation1500,
  MusicPlaylist1500,
  MusicRecord1500,
} from "../../shared/music";
import type { CataloguedLocation, Library } from "../library";
import { pathKey } from "../paths";
import type { QueryCaches } from "../query/caches";
import { clone, idFor, sleepTurn, visitInTurns } from "../values";
import { storedLocation, storedRecord } from "./records";
import { writeCatalogue } from "./writer";

/** The last listing of the shared folder. */
export interface CloudReference {
  identity: string;
  total: number;
  checkedAt: number;
  stale?: true;
}

/** What the catalogue file holds beside the records. */
interface CatalogueState {
  /** The records by id, in the order in which they entered the catalogue. */
  readonly records: Map<string, MusicRecord1500>;
  /** All locations by id. */
  readonly locations: Map<string, CataloguedLocation>;
  /** From the id of a record that was merged away to the id that it went into; that of a removed one leads to itself. */
  aliases: Map<string, string>;
  genres: MusicGenre1500[];
  playlists: MusicPlaylist1500[];
  languageRules: MusicLanguageRule1501[];
  /** How many records came with the program. */
  seeded: number;
  albumChoices: Map<string, AlbumChoice>;
  albumSources: Map<string, AlbumDescriptor1600>;
  routesDigest1970: string;
  indexDigest6800: string;
  importDigest6800: string;
  cloudReference3000?: CloudReference | undefined;
  /** Rises with every change. */
  revision: number;
  /** Rises with changes of several entries that only make sense together. */
  groupRevision: number;
  /** The revision that the catalogue file holds. */
  persistedRevision: number;
  /** The records that the file lacks, or has without others that went into them. */
  readonly unsaved: Set<string>;
  /** What searches and statistics keep until the next change, which begins with a new object. */
  caches: QueryCaches;
}

export interface Catalogue extends CatalogueState {
  /** Notes a change: raises the revision and drops the caches. Call it only when something really changed. */
  touch(): void;
  /**
   * Notes changes of several entries that only make sense together, such as a merge, a removal or a file that went to
   * a new record: a save that runs then starts over, so that the file never holds one half of them.
   */
  touchTogether(): void;
  /** Notes a change of what the caches don't hold: ratings, playlists, album choices. */
  touchLists(): void;
  /** The id that a record has now, after all merges. */
  canonical(id: string): string;
  findRecord(id: unknown): MusicRecord1500 | undefined;
  /** A copy for the page, without anything that tells where a folder lies. */
  expose(record: MusicRecord1500): MusicRecord1500;
  /** The files that are no history, by source and path (`pathKey`). */
  bySource(): Promise<Map<string, CataloguedLocation>>;
  /** The id derived from the text, or a further one where a record or an alias has it already. */
  freshRecordId(text: string): string;
  /** The same for a location's id. */
  freshLocationId(text: string): string;
  /** The records of a queue or playlist as they are now. */
  queueIds(values: unknown, albumMode: boolean): string[];
  /** The same for a list that may hold the whole library. */
  queueIdsInTurns(values: unknown, albumMode: boolean): Promise<string[]>;
  /** Follows merges and removals in all playlists. */
  canonicalPlaylists(): void;
  /** Checks stored records and adds them; the rows themselves become the records. */
  loadRecords(rows: Iterable<unknown>): Promise<void>;
  /** Makes the given object a location of the record and of the index; gives nothing when it can't be one. */
  indexLocation(record: MusicRecord1500, location: Partial<MusicLocation1500>): MusicLocation1500 | undefined;
  /** Writes the catalogue file after all earlier writes; nothing is written when it holds this revision already. */
  save(): Promise<void>;
}

/** The most titles of a queue or playlist. */
export const MOST_QUEUED = 200_000;
const IDS_PER_TURN = 5000;

function emptyState(): CatalogueState {
  return {
    records: new Map(),
    locations: new Map(),
    aliases: new Map(),
    genres: [],
    playlists: [],
    languageRules: [],
    seeded: 0,
    albumChoices: new Map(),
    albumSources: new Map(),
    routesDigest1970: "",
    indexDigest6800: "",
    importDigest6800: "",
    revision: 0,
    groupRevision: 0,
    persistedRevision: 0,
    unsaved: new Set(),
    caches: {},
  };
}

export function createCatalogue(library: Library): Catalogue {
  const writes = createSerialQueue();

  function freshId(text: string, isTaken: (id: string) => boolean): string {
    let id = idFor(text);
    for (let number = 2; isTaken(id); number++) id = idFor(`${text}|${number}`);
    return id;
  }

  const catalogue: Catalogue = {
    ...emptyState(),

    touch() {
      catalogue.revision++;
      catalogue.caches = {};
    },

    touchTogether() {
      catalogue.touch();
      catalogue.groupRevision++;
    },

    touchLists() {
      catalogue.revision++;
    },

    canonical(id) {
      if (!catalogue.aliases.has(id)) return id;
      const seen = new Set<string>();
      let current = id;
      for (;;) {
        const next = catalogue.aliases.get(current);
        seen.add(current);
        if (next === undefined) return current;
        current = next;
        // A damaged file may lead in a circle: then it is the first id that comes again.
        if (seen.has(current)) return current;
      }
    },

    findRecord: (id) => (typeof id === "string" ? catalogue.records.get(catalogue.canonical(id)) : undefined),

    expose(record) {
      const copy = clone(record);
      for (const location of copy.locations) delete location.checkedRoot;
      return copy;
    },

    async bySource() {
      const files = new Map<string, CataloguedLocation>();
      await visitInTurns(catalogue.locations.values(), sleepTurn, (entry) => {
        const { rootId, relativePath, superseded } = entry.location;
        if (!superseded) files.set(pathKey(rootId, relativePath), entry);
      });
      return files;
    },

    freshRecordId: (text) => freshId(text, (id) => catalogue.records.has(id) || catalogue.aliases.has(id)),
    freshLocationId: (text) => freshId(text, (id) => catalogue.locations.has(id)),

    queueIds(values, albumMode) {
      const ids: string[] = [];
      const seen = new Set<string>();
      for (const value of Array.isArray(values) ? values.slice(0, MOST_QUEUED) : []) {
        // The record's own id, for each copy of the text would take as much memory.
        const id = catalogue.findRecord(value)?.id;
        if (id === undefined || seen.has(id)) continue;
        if (!albumMode) seen.add(id);
        ids.push(id);
      }
      return ids;
    },

    async queueIdsInTurns(values, albumMode) {
      const all = Array.isArray(values) ? values.slice(0, MOST_QUEUED) : [];
      const ids: string[] = [];
      for (let start = 0; start < all.length; start += IDS_PER_TURN) {
        ids.push(...catalogue.queueIds(all.slice(start, start + IDS_PER_TURN), true));
        await sleepTurn();
      }
      return albumMode ? ids : [...new Set(ids)];
    },

    canonicalPlaylists() {
      for (const playlist of catalogue.playlists) {
        playlist.recordIds = catalogue.queueIds(playlist.recordIds, playlist.albumMode);
      }
    },

    async loadRecords(rows) {
      await visitInTurns(rows, sleepTurn, (row) => {
        if (!isPlainRecord(row)) return;
        const locations = Array.isArray(row.locations) ? row.locations : [];
        const record = storedRecord(row);
        for (const location of locations) {
          if (isPlainRecord(location)) catalogue.indexLocation(record, location);
        }
        if (record.locations.length > 0) catalogue.records.set(record.id, record);
      });
      library.progress.done = catalogue.records.size;
    },

    indexLocation(record, row) {
      const location = storedLocation(row as Record<string, unknown>, record);
      if (!location) return undefined;
      if (catalogue.locations.has(location.id)) {
        location.id = catalogue.freshLocationId(`${location.rootId}|${location.relativePath}`);
      }
      // A list that grows makes room for sixteen more, and nearly all keep their first file.
      if (record.locations.length === 0) record.locations = [location];
      else record.locations.push(location);
      catalogue.locations.set(location.id, { record, location });
      return location;
    },

    save: () =>
      writes.run(async () => {
        if (catalogue.revision !== catalogue.persistedRevision) await writeCatalogue(library);
      }),
  };
  return catalogue;
}
