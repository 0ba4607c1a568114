import type { MediaRecord, MediaTrack } from "../../collection/rules/record";
import type { Store } from "../store";

export type MatchMode = "start" | "text";

/** The criteria of the collection page; they stay when another page opens. */
export interface SearchState {
  query: string;
  kind: string;
  recordFormat: string;
  shelf: string;
  position: string;
  genre: string;
  yearFrom: string;
  yearTo: string;
  onlyAvailable: boolean;
  artist: string;
  track: string;
  album: string;
  includeCompilations: boolean;
  matchMode: MatchMode | undefined;
  /** Rows that are drawn. */
  shown: number;
  searchModeChoice: { query: string; filters: unknown; startCount: number; textCount: number } | undefined;
}

export interface Search {
  readonly state: Store<SearchState>;
  startSearch(query: string, filters?: Partial<SearchState>): void;
  runSearch(query: string, filters: Partial<SearchState>, mode: MatchMode): void;
  submitSearchForm(values: { artist?: string; track?: string; album?: string }): void;
  resetSearch(): void;
  dictateSearchField(field: "artist" | "track" | "album"): Promise<void>;

  numberLabelFor(record: MediaRecord): string;
  countLabelFor(record: MediaRecord): string;
  pluralKindLabel(record: MediaRecord): string;
  showsCounters(record: MediaRecord): boolean;
  tapeSpeedText(record: MediaRecord): string;
  locationPhrase(record: MediaRecord): string;
  discLabelOf(record: MediaRecord, track: MediaTrack): string;
  coverAddress(url: string): string;
  showsCover(url: string): boolean;
}
