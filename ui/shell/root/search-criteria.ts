import type { MediaKind } from "../../../records/kinds";
import type { MatchMode } from "../../../records/names";
import type { RecordFormat } from "../../../records/record";

/** What the collection page looks for. */
export interface SearchCriteria {
  /** Free text; only a spoken question gives one. */
  query: string;
  kind: MediaKind | "all";
  /** Only `Schallplatte` has one. */
  recordFormat: RecordFormat | "all";
  shelf: string;
  position: string;
  /** A filter value of the genre rules. */
  genre: string;
  /** As typed. */
  yearFrom: string;
  yearTo: string;
  onlyAvailable: boolean;
  artist: string;
  track: string;
  album: string;
  includeCompilations: boolean;
  /** Unset until a search was started; then the texts' own hits decide. */
  matchMode: MatchMode | undefined;
}

export const noCriteria: SearchCriteria = {
  query: "",
  kind: "all",
  recordFormat: "all",
  shelf: "all",
  position: "",
  genre: "all",
  yearFrom: "",
  yearTo: "",
  onlyAvailable: false,
  artist: "",
  track: "",
  album: "",
  includeCompilations: true,
  matchMode: undefined,
};
