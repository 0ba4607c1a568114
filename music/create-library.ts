/** Makes the music library of all its modules. */
import type { MusicLibrary } from "../host/services";
import { createAlbums } from "./albums/albums";
import { createContext } from "./context";
import { neutralExtensions } from "./extensions";
import type { MusicLibraryOptions } from "./library";
import { createLists } from "./lists/lists";
import { createPlayback } from "./playback/playback";
import { createQueryEngine } from "./query/query";
import { createStatistics } from "./query/statistics";
import { createMerging } from "./scan/merging";
import { createScanReview } from "./scan/review";
import { createScan } from "./scan/scan";
import { createMusicService } from "./service";
import { createFileAccess } from "./sources/file-access";
import { createSources } from "./sources/sources";

export function createMusicLibrary1500(options: MusicLibraryOptions): MusicLibrary {
  return createMusicService(
    createContext(options, {
      sources: createSources,
      files: createFileAccess,
      scan: createScan,
      review: createScanReview,
      merging: createMerging,
      statistics: createStatistics,
      query: createQueryEngine,
      lists: createLists,
      albums: createAlbums,
      playback: createPlayback,
      extensions: () => neutralExtensions,
    }),
  );
}
