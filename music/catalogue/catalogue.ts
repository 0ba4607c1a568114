import type {
  AlbumChoice1600,
  AlbumDescriptor1600,
  MusicGenre1500,
  MusicLanguageRule1501,
  MusicLocation1500,
  MusicPlaylist1500,
  MusicRecord1500,
} from "../../shared/music";
import type { CataloguedLocation } from "../library";
import type { QueryCaches } from "../query/caches";

/** The last listing of the shared folder. */
export interface CloudReference3000 {
  identity: string;
  total: number;
  checkedAt: number;
  stale?: true;
}

/** What the catalogue file holds beside the records. */
export interface CatalogueState {
  /** The records by id, in the order in which they entered the catalogue. */
  readonly records: Map<string, MusicRecord1500>;
  /** All locations by id. */
  readonly locations: Map<string, CataloguedLocation>;
  /** From the id of a record that was merged away to the id that it went into. */
  aliases: Map<string, string>;
  genres: MusicGenre1500[];
  playlists: MusicPlaylist1500[];
  languageRules: MusicLanguageRule1501[];
  /** How many records came with the program. */
  seeded: number;
  albumChoices: Map<string, AlbumChoice1600>;
  albumSources: Map<string, AlbumDescriptor1600>;
  routesDigest1970: string;
  indexDigest6800: string;
  importDigest6800: string;
  cloudReference3000?: CloudReference3000 | undefined;
  /** Rises with every change. */
  revision: number;
  /** The revision that the catalogue file holds. */
  persistedRevision: number;
  /** What searches and statistics keep until the next change. */
  caches: QueryCaches;
}

export interface Catalogue extends CatalogueState {
  /** Notes a change: raises the revision and drops the caches. Call it only when something really changed. */
  touch(): void;
  /** Notes a change of ratings alone, which leaves the caches good. */
  touchRatings(): void;
  /** The id that a record has now, after all merges. */
  canonical(id: string): string;
  findRecord(id: unknown): MusicRecord1500 | undefined;
  /** A copy for the page, without anything that tells where a folder lies. */
  expose(record: MusicRecord1500): MusicRecord1500;
  /** The files that are no history, by source and path (`pathKey`). */
  bySource(): Map<string, CataloguedLocation>;
  /** The id derived from the text, or a further one where a record or an alias has it already. */
  freshRecordId(text: string): string;
  /** The same for a location's id. */
  freshLocationId(text: string): string;
  /** The records of a queue or playlist as they are now. */
  queueIds(values: unknown, albumMode: boolean): string[];
  /** Follows merges and removals in all playlists. */
  canonicalPlaylists(): void;
  /** Checks stored records and adds them. */
  loadRecords(rows: readonly unknown[]): Promise<void>;
  /** Checks a location, and adds it to its record and to the index; drops it when it can't be one. */
  indexLocation(record: MusicRecord1500, location: Partial<MusicLocation1500>): void;
  /** Writes the catalogue file after all earlier writes; nothing is written when it holds this revision already. */
  save(): Promise<void>;
}
