/**
 * A build for one owner can bring a collection along. It becomes the owner's at the first start, once: whoever empties
 * it later doesn't get it again.
 */
import type { KlangfachBackup } from "../../../documents/backup-document";
import { isFullScope } from "../../../documents/backup-scope";
import {
  type AppPreferences,
  normalizePreferences,
  validatePreferences,
} from "../../../records/settings/preferences";
import { isWholeNumber } from "../../../shared/checks";
import { isPlainRecord } from "../../../shared/json";
import { readBackup } from "./build-backup";
import { writeReleaseDisplayIndex1210 } from "./release-store";
import type { StateDatabase } from "./state-database";
import type { StoredCollection } from "./stored-collection";

export interface PrivateStartup1501 {
  /** Names the prepared collection. */
  readonly id: string;
  /** Its file beside the interface. */
  readonly url: string;
  /**
   * From 1 to 100,000. It is compared with the albums in the file before anything is installed.
   */
  readonly albumCount: number;
}

/** Marks a prepared collection as used, for as long as the database lives. */
interface CollectionSeed {
  /**
   * Together with `seedId` this tells the entry from anything else stored under the key.
   */
  readonly format: "KlangfachPrivateCollectionSeed";
  readonly version: 1;
  readonly seedId: string;
  /**
   * The same instant as the `modified` time of the collection installed with it.
   */
  readonly installedAt: string;
  readonly albumCount: number;
  /** The preferences that came along were not taken over yet. */
  readonly preferencesPending: boolean;
  /**
   * Comes back from the database unchecked, so it is validated before it is handed out. It stays
   * here after it was taken over.
   */
  readonly preferences?: unknown;
  readonly preferencesAppliedAt?: string;
}

/**
 * The order matters: ensure first, then store the preferences it gives, then confirm. If the last
 * step is missed, the next start gives the same preferences again.
 */
export interface PreparedCollection {
  /** Whether this build brings one. */
  hasPrivateStartup(): boolean;
  /** To be called before the collection is read. Gives the preferences that are to be taken over. */
  ensurePreparedCollection(): Promise<AppPreferences | undefined>;
  /** To be called once they are. */
  confirmStartPreferences(): Promise<void>;
  /**
   * Reads and checks the file without writing, whether or not the collection was used before.
   */
  fetchPreparedCollection(): Promise<KlangfachBackup>;
}

interface PreparedCollectionOptions {
  readonly state: StateDatabase;
  readonly startup: PrivateStartup1501 | undefined;
  /** Reads a text file that comes with the interface. */
  readShippedText(path: string, cache: RequestCache): Promise<string>;
  /**
   * Called after the installing write has ended, and only if it wrote something.
   */
  resetCatalogCaches(): void;
}

/**
 * 1 to 128 characters, the first a letter or digit: "shelf-1" fits, ".shelf" doesn't.
 */
const ID = /^[A-Za-z0-9][A-Za-z0-9._-]{0,127}$/;
/**
 * One file directly in `data/`. No slash may follow and the name can't begin with a dot, so
 * "./data/prepared.json" fits, while "data/../prepared.json" and "data/a/b.json" don't.
 */
const FILE = /^(\.\/)?data\/[A-Za-z0-9][A-Za-z0-9._-]{0,127}\.json$/;

/** What the page's start script says; anything but the exact form counts as a public build. */
export function readPrivateStartup1501(page: object = globalThis): PrivateStartup1501 | undefined {
  // Inspecting an object can throw, for example when it is a Proxy; that too counts as a public
  // build.
  try {
    // The descriptor gives the value without running a getter and without looking at inherited
    // properties.
    const value: unknown = Object.getOwnPropertyDescriptor(page, "__KF_PRIVATE_STARTUP_1501__")?.value;
    if (!isPlainRecord(value) || ![Object.prototype, null].includes(Object.getPrototypeOf(value))) {
      return undefined;
    }
    // An accessor has no `value` in its descriptor, so a computed `id` arrives as undefined and
    // fails the checks below.
    const fields = Object.getOwnPropertyDescriptors(value);
    const [id, url, albumCount] = ["id", "url", "albumCount"].map((name) => fields[name]?.value);
    const valid =
      Reflect.ownKeys(value).length === 3 &&
      typeof id === "string" &&
      ID.test(id) &&
      typeof url === "string" &&
      FILE.test(url) &&
      isWholeNumber(albumCount, 1, 100_000);
    // A new object, so later changes to the page's own one have no effect here.
    return valid ? { id, url, albumCount } : undefined;
  } catch {
    return undefined;
  }
}

export function createPreparedCollection(options: PreparedCollectionOptions): PreparedCollection {
  const { state, startup, readShippedText, resetCatalogCaches } = options;
  // The id is part of the key, so a build with another id doesn't find this seed. It still
  // installs nothing over an existing collection.
  const key = `private-collection-seed:${startup?.id}`;

  function isOwnSeed(value: unknown): value is CollectionSeed {
    return (
      isPlainRecord(value) &&
      value.format === "KlangfachPrivateCollectionSeed" &&
      value.seedId === startup?.id
    );
  }

  async function fetchPreparedCollection(): Promise<KlangfachBackup> {
    if (!startup) throw new Error("In dieser Ausgabe ist kein vorbereiteter Bestand enthalten.");
    // Failed reading and broken JSON end in the same message. `readBackup` comes after the catch,
    // so its own errors get through unchanged.
    const value: unknown = await readShippedText(startup.url, "no-store")
      .then(JSON.parse)
      .catch(() => {
        throw new Error("Der vorbereitete Bestand konnte nicht gelesen werden.");
      });
    const backup = await readBackup(value);
    // With an `albumCount` of 2 and one album in the file this throws, and `install` is not
    // reached.
    if (backup.albums.length !== startup.albumCount) {
      throw new Error("Der vorbereitete Bestand ist unvollständig.");
    }
    return backup;
  }

  /** Looks again whether there is a collection: another window may have been faster. */
  async function install(seedId: string, backup: KlangfachBackup): Promise<boolean> {
    const { albums: items, catalog, catalogEnabled, releaseDetails, preferences } = backup;
    // Schema 3 has to say `fullBackup: true`; a backup of another schema is accepted without that
    // flag. This runs before the write, so a refused backup leaves the database untouched.
    const isWhole = backup.schemaVersion !== 3 || backup.fullBackup === true;
    if (!isWhole || !isFullScope(backup.scopeKinds) || !catalog || !releaseDetails) {
      throw new Error("Der vorbereitete Bestand muss eine vollständige Sicherung enthalten.");
    }
    // Collection, catalogue, releases and seed go into one write. Were the seed written
    // separately, a break in between could leave a collection whose preferences are never handed
    // out.
    const isInstalled = await state.write(async (entries) => {
      // Anything under the key stops the installation, not only a well-formed seed. Of two windows
      // that both fetched the file, the later one finds the entries of the first here and gets
      // false.
      if ((await entries.get(key)) !== undefined || (await entries.getDocument()) !== undefined) return false;
      const installedAt = new Date().toISOString();
      // Equal revisions mean that nothing waits to be backed up: the new owner starts with
      // revision 0 and a clean backup status.
      await entries.put("collection", {
        initialized: true,
        items,
        modified: installedAt,
        schema: 2,
        revision: 0,
        backedUpRevision: 0,
        lastBackupAt: null,
      } satisfies StoredCollection);
      // A backup that says nothing about it gets the catalogue switched on; only an explicit false
      // keeps it off.
      await entries.put("catalogEnabled", catalogEnabled !== false);
      await entries.put("catalog", catalog);
      await writeReleaseDisplayIndex1210(entries, releaseDetails);
      await entries.put(key, {
        format: "KlangfachPrivateCollectionSeed",
        version: 1,
        seedId,
        installedAt,
        albumCount: items.length,
        preferencesPending: preferences !== undefined,
        ...(preferences && { preferences }),
      } satisfies CollectionSeed);
      return true;
    }, "Startbestand wurde nicht gespeichert.");
    // Waits for the write to end, since a cache emptied earlier could fill up with the old
    // catalogue again.
    if (isInstalled) resetCatalogCaches();
    return isInstalled;
  }

  return {
    hasPrivateStartup: () => startup !== undefined,
    fetchPreparedCollection,

    async ensurePreparedCollection() {
      if (!startup) return undefined;
      const [seed, collection] = await state.read(
        (entries) => Promise.all([entries.get(key), entries.getDocument()]),
        "Startbestand konnte nicht geprüft werden.",
      );
      // The collection was installed at an earlier start, but its preferences weren't confirmed.
      // They are taken from the seed, without fetching the file.
      if (isOwnSeed(seed) && seed.preferencesPending === true) {
        if (validatePreferences(seed.preferences).length > 0) {
          throw new Error("Die ausstehenden Starteinstellungen sind ungültig.");
        }
        return normalizePreferences(seed.preferences);
      }
      // One of the two is enough to stop. A collection without a seed is one the owner made or
      // restored, and it must not be replaced.
      if (seed !== undefined || collection !== undefined) return undefined;
      // If this throws, nothing has been written and the next start tries again.
      const backup = await fetchPreparedCollection();
      const isInstalled = await install(startup.id, backup);
      // Undefined also when another window was faster; the preferences are then left to that
      // window.
      return isInstalled && backup.preferences ? normalizePreferences(backup.preferences) : undefined;
    },

    confirmStartPreferences: () =>
      state.write(async (entries) => {
        const seed = await entries.get(key);
        if (!isOwnSeed(seed)) throw new Error("Der Einstellungsbeleg des Startbestands fehlt.");
        // A repeated call changes nothing, so `preferencesAppliedAt` keeps the time of the first.
        if (!seed.preferencesPending) return;
        const preferencesAppliedAt = new Date().toISOString();
        await entries.put(key, { ...seed, preferencesPending: false, preferencesAppliedAt });
      }, "Die Starteinstellungen konnten nicht bestätigt werden."),
  };
}
