/** Brings the library from its files into memory, and says so. */
import { join } from "node:path";
import { dataNames } from "../shared/data-names";
import { errorCode } from "../shared/errors";
import { isPlainRecord } from "../shared/json";
import { readJson } from "./catalogue/documents";
import { findCatalogue, takeCatalogue } from "./catalogue/load";
import { moveMarks, readDevice, takeHomeFolders, takeWindowsMusic } from "./device-file";
import { checkedLanguageRules } from "./languages";
import type { Library } from "./library";
import { installOwnerIndex, takePreparedIndex } from "./prepared-index/take-index";
import { takePrivateMusic } from "./private-music/take-package";
import { sleepTurn, visitInTurns } from "./values";

export interface StartUp {
  /** Starts the library, also again after a failed start. Whoever waits for `ready` hears how it went. */
  begin(): void;
  /** Lets a start that still waits for the host end without having read anything. */
  release(): void;
}

const LANGUAGE_RULES_LIMIT = 1024 * 1024;

export function createStartUp(library: Library): StartUp {
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });

  async function run(): Promise<void> {
    reset(library);
    try {
      await Promise.race([library.options.startupReady3000, released]);
      if (!library.closed) await initialize(library);
    } catch (error) {
      library.initializationFailure = {
        phase: "seed",
        exceptionType: error instanceof Error ? error.name : "Error",
        code: errorCode(error) ?? "initialization_failed",
      };
      library.progress = { ...library.progress, running: false, phase: "failed", errors: 1 };
      library.publish();
      throw error;
    }
  }

  return {
    begin() {
      library.ready = run();
      library.ready.catch(() => undefined);
    },
    release,
  };
}

function reset(library: Library): void {
  const { catalogue, ratings } = library;
  library.initialized = false;
  library.initializationFailure = undefined;
  catalogue.records.clear();
  catalogue.locations.clear();
  catalogue.unsaved.clear();
  catalogue.caches = {};
  ratings.changes.clear();
  ratings.revision = 0;
  ratings.fileUnreadable = false;
  library.progress = { running: true, phase: "seed", done: 0, total: 0, errors: 0 };
  library.publish();
}

async function initialize(library: Library): Promise<void> {
  const { catalogue, extensions, options, schedule, sources } = library;
  await sources.loadDiscovery();
  const device = await readDevice(library);
  if (options.personalHome6800) await takeHomeFolders(library, device);
  const stored = await findCatalogue(library);
  if (!device.exists && !stored) await takeWindowsMusic(library);
  if (stored) await takeCatalogue(library, stored);

  const changes = [await takePrivateMusic(library, stored !== undefined)];
  if (!device.exists && library.isOwnerLibrary) await library.saveDevice();
  if (extensions.preparedIndex) {
    await installOwnerIndex(library, extensions.preparedIndex);
    changes.push(await takePreparedIndex(library, extensions.preparedIndex));
  }
  await addSuppliedRules(library);
  changes.push(await applyRoutes(library), await applyLanguageRules(library));
  await library.review.restoreScanReview100();
  changes.push(moveMarks(library, device.moved));
  await library.lists.readRatings();

  catalogue.touch();
  // On a full disk the library starts all the same: the next change saves this one, too.
  if (changes.includes(true)) await catalogue.save().catch(() => undefined);
  // What a start works out anew each time needs no place in the file.
  else if (stored && !stored.isSeed && library.ratings.changes.size === 0) {
    catalogue.persistedRevision = catalogue.revision;
  }

  if (options.personalHome6800) {
    await sources.checkNas6800(true);
    if (!library.closed) schedule.startProbing();
  }
  await sources.refreshVolumes(true);
  // A synced folder may take seconds to answer. What changes lists waits for it, the rest of the library doesn't.
  const lists = library.listTasks.run(extensions.listSync.initialize);
  library.initialized = true;
  const { size } = catalogue.records;
  library.progress = { running: false, phase: "idle", done: size, total: size, errors: 0 };
  library.publish();
  schedule.start();
  library.query
    .prepare()
    .then(() => mergeEqual(library))
    .catch(() => undefined)
    .then(schedule.noteRest);
  lists.then(
    () => extensions.listSync.folder !== undefined && !library.closed && library.publish(),
    () => undefined,
  );
}

/**
 * Merges what a scan that was interrupted or a new index left. Hardly ever there is anything, and looking for it takes a
 * quarter of a start, so nobody waits for it.
 */
async function mergeEqual(library: Library): Promise<void> {
  if (library.closed || (await library.merging.mergeVerified()) === 0 || library.closed) return;
  library.publish();
  await library.catalogue.save();
}

/** Rules that come with the program take the place of stored ones with the same id. */
async function addSuppliedRules({ catalogue, options }: Library): Promise<void> {
  if (!options.languageRulesPath) return;
  try {
    const supplied = await readJson(options.languageRulesPath, LANGUAGE_RULES_LIMIT);
    const rules = new Map(catalogue.languageRules.map((rule) => [rule.id, rule]));
    for (const rule of checkedLanguageRules(isPlainRecord(supplied) ? supplied.rules : [])) {
      rules.set(rule.id, rule);
    }
    catalogue.languageRules = [...rules.values()];
  } catch {
    // Without them the catalogue's own rules hold.
  }
}

async function applyRoutes({ catalogue, extensions, options }: Library): Promise<boolean> {
  const files = [join(options.dataPath, dataNames.musicRoutes), options.preparedRoutesPath];
  const before = catalogue.routesDigest1970;
  try {
    const { digest } = await extensions.applyPreparedRoutes1970(
      files.filter((file) => file !== undefined),
      before,
    );
    catalogue.routesDigest1970 = digest;
  } catch {
    // Then the locations stay where they were.
  }
  return catalogue.routesDigest1970 !== before;
}

async function applyLanguageRules({ catalogue, records }: Library): Promise<boolean> {
  let isChanged = false;
  if (catalogue.languageRules.length === 0) return false;
  await visitInTurns(catalogue.records.values(), sleepTurn, (record) => {
    isChanged = records.applyLanguageRules(record) || isChanged;
  });
  return isChanged;
}
