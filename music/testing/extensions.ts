/** Stands for all that a test doesn't look at: each part has a neutral answer. */
import type { Extensions, ListSync } from "../extensions";

const noListSync: ListSync = {
  folder: undefined,
  status: () => ({
    enabled: false,
    folder: null,
    pending: 0,
    unresolved: 0,
    localOnlyPlaylists: 0,
    error: null,
  }),
  initialize: async () => {},
  enable: async () => {},
  disable: async () => {},
  remember: async () => {},
  reapply: async () => {},
  needsFlush: false,
  flush: async () => {},
};

export const neutralExtensions: Extensions = {
  applyPreparedRoutes1970: async (_files, digest) => ({ digest, changed: 0, matched: 0 }),
  refreshCloud1990: async () => {},
  cancelCloud: () => {},
  cloudListed: async () => {},
  isListingCloud: false,
  mergeCloudMirrors3000: async () => 0,
  acousticPass: async () => {},
  isTrashing: false,
  listSync: noListSync,
  actions: {},
};
