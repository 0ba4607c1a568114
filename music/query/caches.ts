import type { MusicRecord1500 } from "../../shared/music";
import type { FormatsOf } from "../albums/media-filter";
import type { OverviewSnapshot } from "../overview/snapshot";
import type { FoundLists } from "./found-lists";
import type { NearRows } from "./near-rows";
import type { SearchData } from "./search-data";
import type { UsableRecords } from "./statistics";

/** What was worked out for the catalogue as it is. */
export interface QueryCaches {
  usableRecords?: UsableRecords;
  searchData?: SearchData;
  found?: FoundLists;
  near?: NearRows;
  /** In which formats the told collection has the recordings that were asked for until now. */
  mediaFormats?: { readonly formatsOf: FormatsOf; readonly known: Map<MusicRecord1500, number> };
  /** The overview of albums by folder. */
  overview?: OverviewSnapshot;
  /** Equal recordings were looked for. */
  isMerged?: boolean;
}
