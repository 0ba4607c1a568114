import type { MusicRecord1500 } from "../../shared/music";
import type { RecordTest } from "../albums/media-filter";
import type { OverviewSnapshot } from "../overview/snapshot";
import type { SearchData } from "./search-data";
import type { UsableRecords } from "./statistics";

/** What was worked out for the catalogue as it is. */
export interface QueryCaches {
  usableRecords?: UsableRecords;
  searchData?: SearchData;
  /** The last filter by media, with its answers until now. */
  mediaTest?: { readonly passes: RecordTest; readonly answers: Map<MusicRecord1500, boolean> };
  /** The overview of albums by folder. */
  overview?: OverviewSnapshot;
}
