import type { MusicHandlers } from "../library";

export interface Lists {
  readonly actions: MusicHandlers<
    "update" | "updateMany" | "playlist" | "genres" | "export" | "oneDriveListSync"
  >;
  /** Takes the ratings that the catalogue file lacks from their journal. */
  readRatings(): Promise<void>;
  /** Deletes the journal when the catalogue file holds all of it. */
  dropRatingsFile(): Promise<void>;
}
