import type { MusicRecord1500, MusicStats1500 } from "../../shared/music";

/** What was worked out for one revision of the catalogue. */
export interface QueryCaches {
  statistics?: {
    revision: number;
    readonly stats: MusicStats1500;
    readonly list: readonly MusicRecord1500[];
  };
  queryData?: { revision: number };
}
