/** The Discogs catalogue and its releases in the page's database. */
import { catalogSteps, validateDiscogsCatalog } from "../../../documents/backup-document";
import type { CatalogRow, ReleaseDetails } from "../../../records/catalogue-kinds";
import { type DiscogsRelease, validateDiscogsRelease } from "../../../records/release";
import { workAhead } from "../../../shared/async";
import { isWholeNumber } from "../../../shared/checks";
import { isPlainRecord } from "../../../shared/json";
import { takeInSlices } from "../../../shared/slices";
import type { StateDatabase, StateEntries } from "./state-database";

const INDEX_KEY = "release-display-index1210";
const DISPLAY_PREFIX = "release-display1210:";
const GALLERY_PREFIX = "release-gallery1210:";
const displayKey = (id: number) => `${DISPLAY_PREFIX}${id}`;
const galleryKey = (id: number) => `${GALLERY_PREFIX}${id}`;
/** Releases that are being written: the page can draw in between, and the database always has some to go on with. */
const AT_ONCE = 100;

interface ReleaseDisplayIndex {
  format: "KlangfachReleaseDisplayIndex";
  version: 1;
  /** Ascending. */
  ids: number[];
}

export interface StoredRelease extends DiscogsRelease {
  /** Pictures of the inside, which only the booklet needs. */
  kf_gallery?: unknown;
}

interface ReleaseStoreOptions {
  state: StateDatabase;
  /** Reads a text file that comes with the interface. */
  readShippedText(path: string): Promise<string>;
}

export interface ReleaseStore {
  /** The catalogue to show; the shipped one while the user has none. */
  loadDiscogsCatalog(): Promise<readonly CatalogRow[]>;
  /** One release of the catalogue, with all that is known of it. */
  loadRelease(id: number): Promise<StoredRelease>;
  /** All stored releases; nothing while the shipped ones apply. */
  readReleaseDetailsMap(): Promise<ReleaseDetails | undefined>;
  /** The numbers of the releases that come with the interface. */
  readShippedReleaseIds(): Promise<number[]>;
  /** To be called when a transaction that wrote catalogue or releases has ended. */
  resetCatalogCaches(): void;
}

const NOT_STORED = "Diese Discogs-Ausgabe ist noch nicht hinterlegt";

export function createReleaseStore({ state, readShippedText }: ReleaseStoreOptions): ReleaseStore {
  // Failures aren't remembered, or one would stand in the way of every later backup.
  const caches = new Map<unknown, Promise<unknown>>();

  function cached<Value>(key: unknown, read: () => Promise<Value>): Promise<Value> {
    const known = caches.get(key);
    if (known) return known as Promise<Value>;
    const reading = read();
    caches.set(key, reading);
    reading.catch(() => {
      if (caches.get(key) === reading) caches.delete(key);
    });
    return reading;
  }

  async function readCatalog(): Promise<readonly CatalogRow[]> {
    const [enabled, stored] = await state.read((entries) =>
      Promise.all([entries.get("catalogEnabled"), entries.get("catalog")]),
    );
    if (enabled === false) return [];
    const rows = stored ?? (await readShippedJson("data/discogs-index.json", "Discogs-Katalog fehlt"));
    await takeInSlices(catalogSteps(rows));
    validateDiscogsCatalog(rows);
    return rows;
  }

  async function readShippedJson(path: string, whenMissing: string): Promise<unknown> {
    try {
      return JSON.parse(await readShippedText(path));
    } catch {
      throw new Error(whenMissing);
    }
  }

  function readReleaseDetailsMap(): Promise<ReleaseDetails | undefined> {
    return cached("details", () =>
      state.read(async (entries) => (await entries.get("details")) as ReleaseDetails | undefined),
    );
  }

  async function readRelease(id: number): Promise<StoredRelease> {
    const { indexed, detail } = await readReleaseDisplay1210(state, id);
    const release = indexed ? detail : await readUnindexedRelease(id);
    if (release === undefined) throw new Error(NOT_STORED);
    if (!isPlainRecord(release) || release.id !== id || validateDiscogsRelease(release).length > 0) {
      throw new Error("Ungültige Discogs-Ausgabe");
    }
    return release as unknown as StoredRelease;
  }

  async function readUnindexedRelease(id: number): Promise<unknown> {
    const details = await readReleaseDetailsMap();
    return details ? details[id] : readShippedJson(`data/releases/${id}.json`, NOT_STORED);
  }

  return {
    loadDiscogsCatalog: () => cached("catalog", readCatalog),

    async loadRelease(id) {
      if (!isWholeNumber(id, 1)) throw new Error("Ungültige Discogs-Nummer");
      const enabled = await state.read((entries) => entries.get("catalogEnabled"));
      if (enabled === false) throw new Error("Discogs-Katalog wurde geleert");
      return cached(id, () => readRelease(id));
    },

    readReleaseDetailsMap,

    async readShippedReleaseIds() {
      const ids = await readShippedJson("data/release-ids.json", "Discogs-Katalog fehlt");
      if (!Array.isArray(ids) || !ids.every((id) => isWholeNumber(id, 1))) {
        throw new Error("Ungültiger Discogs-Katalog");
      }
      return ids;
    },

    resetCatalogCaches: () => caches.clear(),
  };
}

/** Reads one release without the others. Not indexed means that only the whole map can tell. */
async function readReleaseDisplay1210(
  state: StateDatabase,
  id: number,
): Promise<{ indexed: boolean; detail?: StoredRelease }> {
  const [index, release, kf_gallery] = await state.read(
    (entries) => Promise.all([INDEX_KEY, displayKey(id), galleryKey(id)].map(entries.get)),
    "Die Ausgabe konnte nicht gelesen werden.",
  );
  if (!isReleaseDisplayIndex(index)) return { indexed: false };
  if (!index.ids.includes(id)) return { indexed: true };
  if (!isPlainRecord(release) || release.id !== id) return { indexed: false };
  const detail = release as unknown as StoredRelease;
  return { indexed: true, detail: kf_gallery === undefined ? detail : { ...detail, kf_gallery } };
}

/**
 * Stores the releases, or removes all when none are given. Besides the whole map each release has an entry of its own,
 * so that one can be read without the others.
 */
export async function writeReleaseDisplayIndex1210(
  entries: StateEntries,
  releases?: ReleaseDetails,
): Promise<void> {
  entries.deleteAll(DISPLAY_PREFIX);
  entries.deleteAll(GALLERY_PREFIX);
  if (!releases) {
    entries.delete("details");
    entries.delete(INDEX_KEY);
    return;
  }
  await entries.put("details", releases);
  await writeReleases(entries, Object.values(releases));
  const ids = Object.keys(releases).map(Number);
  const index: ReleaseDisplayIndex = {
    format: "KlangfachReleaseDisplayIndex",
    version: 1,
    ids: ids.sort((a, b) => a - b),
  };
  await entries.put(INDEX_KEY, index);
}

async function writeReleases(entries: StateEntries, releases: readonly StoredRelease[]): Promise<void> {
  async function write({ kf_gallery, ...display }: StoredRelease): Promise<void> {
    if (kf_gallery !== undefined) await entries.put(galleryKey(display.id), kf_gallery);
    await entries.put(displayKey(display.id), display);
  }

  for await (const { result } of workAhead(releases, AT_ONCE, write)) await result;
}

function isReleaseDisplayIndex(value: unknown): value is ReleaseDisplayIndex {
  return (
    isPlainRecord(value) &&
    value.format === "KlangfachReleaseDisplayIndex" &&
    value.version === 1 &&
    Array.isArray(value.ids) &&
    value.ids.every((id) => isWholeNumber(id, 1))
  );
}
