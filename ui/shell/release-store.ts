/** The Discogs catalogue and its releases in the page's database. */
import { validateDiscogsCatalog } from "../../exchange/backup-document";
import type { CatalogRow, ReleaseDetails } from "../../exchange/catalogue-kinds";
import { isWholeNumber } from "../../shared/checks";
import { isPlainRecord } from "../../shared/json";
import type { DiscogsRelease } from "../collection/rules/release";
import type { StateDatabase, StateEntries } from "./state-database";

const INDEX_KEY = "release-display-index1210";

interface ReleaseDisplayIndex {
  format: "KlangfachReleaseDisplayIndex";
  version: 1;
  /** Ascending. */
  ids: number[];
}

interface StoredRelease extends DiscogsRelease {
  /** Pictures of the inside, which only the booklet needs. */
  kf_gallery?: unknown;
}

export interface ReleaseStoreOptions {
  state: StateDatabase;
  /** Reads a text file that comes with the interface. */
  readShippedText(path: string): Promise<string>;
}

export interface ReleaseStore {
  /** The catalogue to show; the shipped one while the user has none. */
  loadDiscogsCatalog(): Promise<readonly CatalogRow[]>;
  /** To be called when a transaction that wrote catalogue or releases has ended. */
  resetCatalogCaches(): void;
}

export function createReleaseStore({ state, readShippedText }: ReleaseStoreOptions): ReleaseStore {
  let catalog: Promise<readonly CatalogRow[]> | undefined;

  function loadDiscogsCatalog(): Promise<readonly CatalogRow[]> {
    if (catalog) return catalog;
    const reading = readCatalog();
    catalog = reading;
    // The next visit reads again, or one failure would stand in the way of every backup.
    reading.catch(() => {
      if (catalog === reading) catalog = undefined;
    });
    return reading;
  }

  async function readCatalog(): Promise<readonly CatalogRow[]> {
    const [enabled, stored] = await state.read((entries) =>
      Promise.all([entries.get("catalogEnabled"), entries.get("catalog")]),
    );
    if (enabled === false) return [];
    const rows = stored ?? (await readShippedCatalog());
    validateDiscogsCatalog(rows);
    return rows;
  }

  async function readShippedCatalog(): Promise<unknown> {
    try {
      return JSON.parse(await readShippedText("data/discogs-index.json"));
    } catch {
      throw new Error("Discogs-Katalog fehlt");
    }
  }

  return {
    loadDiscogsCatalog,
    resetCatalogCaches() {
      catalog = undefined;
    },
  };
}

/**
 * Stores the releases, or removes all when none are given. Besides the whole map each release has an entry of its own,
 * so that one can be read without the others.
 */
export async function writeReleaseDisplayIndex1210(
  entries: StateEntries,
  releases?: ReleaseDetails,
): Promise<void> {
  const previous = await entries.get(INDEX_KEY);
  for (const id of isReleaseDisplayIndex(previous) ? previous.ids : []) {
    if (releases?.[id]) continue;
    entries.delete(displayKey(id));
    entries.delete(galleryKey(id));
  }
  if (!releases) {
    entries.delete("details");
    entries.delete(INDEX_KEY);
    return;
  }
  await entries.put("details", releases);
  for (const release of Object.values(releases)) {
    const { kf_gallery, ...display }: StoredRelease = release;
    await entries.put(displayKey(release.id), display);
    if (kf_gallery === undefined) entries.delete(galleryKey(release.id));
    else await entries.put(galleryKey(release.id), kf_gallery);
  }
  const ids = Object.keys(releases).map(Number);
  const index: ReleaseDisplayIndex = {
    format: "KlangfachReleaseDisplayIndex",
    version: 1,
    ids: ids.sort((a, b) => a - b),
  };
  await entries.put(INDEX_KEY, index);
}

function displayKey(id: number): string {
  return `release-display1210:${id}`;
}

function galleryKey(id: number): string {
  return `release-gallery1210:${id}`;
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
