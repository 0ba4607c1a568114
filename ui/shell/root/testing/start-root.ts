/** The real root over a collection in memory, for tests of what screens and services do together. */
import { vi } from "vitest";
import type { MediaRecord } from "../../../../records/record";
import { waitUntil } from "../../../../shared/testing/wait";
import { createJsonParser } from "../../base/large-json";
import { createVoice } from "../../base/voice";
import type { PageStore } from "../../store/page-store";
import type { StoredRelease } from "../../store/release-store";
import { createRoot, type RootServices } from "../create-root";

/**
 * What a test may replace. Left out, the collection is empty, there are no samples, and both file
 * pickers reject with "aborted" as if the person had cancelled.
 */
interface TestRootOptions {
  items?: MediaRecord[];
  /**
   * Replaces reading altogether: `items` and later saves then no longer show in what is loaded.
   */
  loadCollection?: () => Promise<MediaRecord[]>;
  loadDemoExamples?: () => Promise<MediaRecord[]>;
  /** In place of the one in memory. */
  store?: PageStore;
  pickFileContent?: RootServices["pickFileContent"];
  openImportFile?: RootServices["openImportFile"];
}

/**
 * The store's functions share the three variables below, so a save is seen by the next load and
 * revision check. With `options.store` the root uses that one, and the returned `store` is left
 * without calls from it.
 */
export function createTestServices(options: TestRootOptions = {}) {
  let items = options.items ?? [];
  // Starts one ahead of the backup, so even an untouched collection is dirty: 1 > 0. After one
  // save, `markBackedUp(2)` gives 2 > 2, which is no longer dirty.
  let revision = 1;
  let backedUpRevision = 0;
  const readRevision = async () => {
    return { revision, backedUpRevision, lastBackupAt: null, dirty: revision > backedUpRevision };
  };
  const store = {
    loadCollection: vi.fn(options.loadCollection ?? (async () => items)),
    saveCollection: vi.fn(async (next: readonly MediaRecord[]) => {
      // Copied, so that a caller who changes its array afterwards doesn't change the stored
      // collection.
      items = [...next];
      revision += 1;
      return items;
    }),
    readCollectionRevision: readRevision,
    readPageStoreKey: async () => undefined,
    hasPrivateStartup: () => false,
    ensurePreparedCollection: async () => undefined,
    loadRelease: vi.fn(async (id: number): Promise<StoredRelease> => {
      throw new Error(`No release ${id}`);
    }),
    // Takes the revision that the backup holds, not the current one: marking 1 after a save has
    // made it 2 leaves the collection dirty.
    async markBackedUp(backedUp: number) {
      backedUpRevision = backedUp;
      return readRevision();
    },
  };
  const services = {
    store: options.store ?? (store as unknown as PageStore),
    voice: createVoice(),
    buildBackupText: vi.fn<RootServices["buildBackupText"]>(async (albums) => JSON.stringify(albums)),
    exportTextFile: vi.fn<RootServices["exportTextFile"]>(async () => {}),
    exportBinaryFile: vi.fn<RootServices["exportBinaryFile"]>(async () => {}),
    printHtmlDocument: vi.fn<RootServices["printHtmlDocument"]>(async () => {}),
    pickFileContent: options.pickFileContent ?? (() => Promise.reject(new Error("aborted"))),
    openImportFile: options.openImportFile ?? (() => Promise.reject(new Error("aborted"))),
    parseJson: createJsonParser(),
    loadDemoExamples: options.loadDemoExamples ?? (async () => []),
  } satisfies RootServices;
  return { store, services };
}

/** Starts the root and waits for its collection. Call `stop` at the test's end. */
export async function startTestRoot(options?: TestRootOptions) {
  const { store, services } = createTestServices(options);
  const closeApp = vi.fn();
  // Set before the root is created. A test in root.test.ts expects the same 3.0.0 in a backup's
  // file name.
  window.KFNative = { closeApp, appInfo: () => '{"version":"3.0.0"}' };

  const root = createRoot(services);
  let stopListening = root.start();
  await waitUntil(() => root.state.get().loaded);
  return {
    root,
    store,
    services,
    closeApp,
    // Starts the same root again with its state kept, and holds on to the newest stop function so
    // that `stop` ends the listening that is in force.
    restart() {
      stopListening();
      stopListening = root.start();
    },
    // Undoes what a start leaves on the shared window: the listeners, the host object and the
    // stored preferences.
    stop() {
      stopListening();
      delete window.KFNative;
      localStorage.clear();
    },
  };
}

/**
 * Derived from the function, so the spies keep their mock types and tests can call
 * `mockImplementationOnce` on them.
 */
export type TestRoot = Awaited<ReturnType<typeof startTestRoot>>;
