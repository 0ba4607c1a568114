/** Makes the music library of all its modules. */

import { createAlbums } from "./albums/albums";
import { createContext } from "./context";
import type { MusicLibrary } from "./contract";
import { createAcousticPass } from "./duplicates/acoustic-pass";
import { createDuplicateReport } from "./duplicates/report";
import type { Extensions } from "./extensions";
import type { Library, MusicLibraryOptions } from "./library";
import { createLists } from "./lists/lists";
import { createOneDriveListSync } from "./lists/sharing/list-sync";
import { createOverview } from "./overview/overview";
import { createPlayback } from "./playback/playback";
import { preparedIndexReader } from "./prepared-index/index-file";
import { stageImport6800 } from "./prepared-index/stage-import";
import { createPreparedRoutes } from "./prepared-routes";
import { createQueryEngine } from "./query/query";
import { createStatistics } from "./query/statistics";
import { createFileRecords } from "./scan/file-records";
import { createMerging } from "./scan/merging";
import { createScanReview } from "./scan/review";
import { createScan } from "./scan/scan";
import { createMusicService } from "./service";
import { createCatalogueListing } from "./share/catalogue-listing";
import { createFileAccess } from "./sources/file-access";
import { createSources } from "./sources/sources";
import { createTrackFiles } from "./track-file";

export function createMusicLibrary1500(options: MusicLibraryOptions): MusicLibrary {
  return createMusicService(
    createContext(options, {
      sources: createSources,
      files: createFileAccess,
      records: createFileRecords,
      scan: createScan,
      review: createScanReview,
      merging: createMerging,
      statistics: createStatistics,
      query: createQueryEngine,
      lists: createLists,
      albums: createAlbums,
      overview: createOverview,
      playback: createPlayback,
      extensions: createExtensions,
    }),
  );
}

function createExtensions(library: Library): Extensions {
  const trackFiles = createTrackFiles(library);
  const cloud = createCatalogueListing(library);
  return {
    applyPreparedRoutes1970: createPreparedRoutes(library),
    refreshCloud1990: cloud.refreshCloud1990,
    cancelCloud: cloud.cancelCloud,
    cloudListed: cloud.cloudListed,
    mergeCloudMirrors3000: cloud.mergeCloudMirrors3000,
    get isListingCloud() {
      return cloud.isListingCloud;
    },
    get isTrashing() {
      return trackFiles.isTrashing;
    },
    acousticPass: createAcousticPass(library),
    preparedIndex: preparedIndexReader,
    stageImport6800,
    listSync: createOneDriveListSync({
      userDataPath: library.options.userDataPath,
      collect: (...lists) => library.lists.collect(...lists),
      apply: (...lists) => library.lists.apply(...lists),
      ignoreExistingPlaylists: library.options.programDirectory !== undefined,
    }),
    actions: { trackFile3100: trackFiles.request, ...createDuplicateReport(library) },
  };
}
