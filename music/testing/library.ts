import { join } from "node:path";
import { onTestFinished } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import type { MusicSettings1500, MusicStats1500 } from "../../shared/music";
import { createContext, type Modules } from "../context";
import type { Library, MusicLibraryOptions } from "../library";
import type { Sources } from "../sources/sources";
import { neutralExtensions } from "./extensions";

export type Stands = { readonly [Name in keyof Modules]?: (library: Library) => Partial<Library[Name]> };

/** Sources that are all switched on and there. */
const openSources: Partial<Sources> = {
  loadDiscovery: async () => {},
  kind: () => "local",
  carrySwitch: () => {},
  sourceEnabled3000: () => ({}),
  publicSettings: () => ({}) as MusicSettings1500,
  isEnabled: () => true,
  isPermitted: () => true,
  isValidRoot: () => true,
  requireEnabled3000: () => {},
  readSource3000: async (_source, context, work) => work(context),
  changedSources3000: () => {},
  checkNas6800: async () => {},
  refreshVolumes: async () => {},
  sourceAvailability: () => (location) => location.available === true && !location.superseded,
};

const standIns: Stands = {
  sources: () => openSources,
  records: () => ({ genreForTag: (text) => text, applyLanguageRules: () => false }),
  // A start lets a scan follow after some seconds, when its test may be over.
  scan: () => ({ startScan: async () => ({ jobId: "" }) }),
  review: () => ({ restoreScanReview100: async () => {}, pendingReview: () => undefined }),
  merging: () => ({ mergeVerified: async () => 0 }),
  lists: () => ({ readRatings: async () => {}, dropRatingsFile: async () => {} }),
  statistics: () => ({ getStats: async () => ({}) as MusicStats1500 }),
  query: () => ({ prepare: async () => {}, cancelQuery: () => ({ cancelled: false }), close: () => {} }),
  albums: () => ({}),
  overview: () => ({}),
  playback: () => ({
    dropRequestTokens: () => {},
    dropTokens: () => {},
    forgetRootFailures: () => {},
    abort: () => {},
  }),
  extensions: () => neutralExtensions,
};

/**
 * A library's context on folders of its own, ready for requests. Only what the test gives is there beside the frame:
 * each module by the function that makes it, or by the members that the test needs.
 */
export function testLibrary(options: Partial<MusicLibraryOptions> = {}, modules: Stands = {}): Library {
  const folder = testFolder();
  const library = createContext(
    { dataPath: join(folder, "Daten"), userDataPath: join(folder, "Daten/Einstellungen"), ...options },
    { ...standIns, ...modules } as Modules,
  );
  // It makes its folder in its own time, which must not be after the test's has gone.
  onTestFinished(() => library.completeAudio.ready);
  library.initialized = true;
  library.progress = { running: false, phase: "idle", done: 0, total: 0, errors: 0 };
  return library;
}
