/** Makes a backup of the stored collection, as a document and as the text of a file. */
import {
  assembleBackup,
  catalogSteps,
  type KlangfachBackup,
  validateBackupInSteps,
  validateReleaseDetails,
} from "../../../documents/backup-document";
import type { ReleaseDetails } from "../../../records/catalogue-kinds";
import { validateCollectionItems } from "../../../records/collection-items";
import type { MediaKind } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import { validatePreferences } from "../../../records/settings/preferences";
import { maxTextFileBytes } from "../../../shared/base64";
import { isPlainRecord, sameValue } from "../../../shared/json";
import type { LongText } from "../../../shared/long-text";
import { takeInSlices } from "../../../shared/slices";
import { utf8ByteLength } from "../base/file-transfer";
import { stringifyLarge } from "../base/large-json";
import { checkBackupText } from "./check-backup";
import type { DamagedState } from "./damaged-state";
import type { PageStore } from "./page-store";
import { collectionRevisionState, currentRecords, type StoredCollection } from "./stored-collection";

const CHANGED = "Daten haben sich während der Sicherung geändert. Bitte erneut sichern.";

/** The items are those that `loadCollection` gave, and must still be the stored ones when the backup is done. */
export async function buildBackup(
  store: PageStore,
  items: MediaRecord[],
  preferences: unknown,
  kinds?: readonly MediaKind[],
): Promise<KlangfachBackup> {
  validateCollectionItems(items);
  const [message] = validatePreferences(preferences);
  if (message !== undefined) throw new Error(message);
  const collectionRevision = await readRevisionOf(store, items);
  const catalogEnabled = (await store.readPageStoreKey("catalogEnabled")) !== false;
  const catalog = [...(await store.loadDiscogsCatalog())];
  const releaseDetails = catalogEnabled ? await readReleases(store) : {};
  if ((await readRevisionOf(store, items)) !== collectionRevision) throw new Error(CHANGED);
  const exportedAt = new Date().toISOString();
  const content = {
    items,
    preferences,
    collectionRevision,
    catalogEnabled,
    catalog,
    releaseDetails,
    exportedAt,
  };
  return assembleBackup(content, kinds);
}

/** A backup of a damaged state, with all of it that can still be used. */
export async function backUpDamaged(
  store: PageStore,
  { items, stored }: DamagedState,
  preferences: unknown,
): Promise<KlangfachBackup> {
  const catalogEnabled = stored.catalogEnabled !== false;
  return assembleBackup({
    items,
    preferences,
    collectionRevision: collectionRevisionState(stored.collection).revision,
    catalogEnabled,
    catalog: [...(await store.loadDiscogsCatalog().catch(() => []))],
    releaseDetails: catalogEnabled ? await readReleases(store).catch(() => ({})) : {},
    exportedAt: new Date().toISOString(),
  });
}

/** The revision of the stored collection, which must hold just these records. */
async function readRevisionOf(store: PageStore, items: readonly MediaRecord[]): Promise<number> {
  const stored = await store.readPageStoreKey("collection");
  const isCollection = isPlainRecord(stored) && stored.initialized;
  const current = isCollection ? currentRecords(stored as unknown as StoredCollection) : undefined;
  if (!current || !sameValue(current, items)) throw new Error(CHANGED);
  return collectionRevisionState(stored).revision;
}

/** The stored releases, or else all that come with the program. */
async function readReleases(store: PageStore): Promise<ReleaseDetails> {
  const stored = await store.readReleaseDetailsMap();
  if (stored !== undefined) {
    await takeInSlices(catalogSteps(undefined, stored));
    validateReleaseDetails(stored);
    return stored;
  }
  const ids = [...new Set(await store.readShippedReleaseIds())];
  const releases: ReleaseDetails[string][] = [];
  for (let start = 0; start < ids.length; start += 20) {
    releases.push(...(await Promise.all(ids.slice(start, start + 20).map(store.loadRelease))));
  }
  return Object.fromEntries(releases.map((release) => [release.id, release]));
}

/** The text of a backup's file. It was read again, so it can be restored. */
export async function writeBackupText(
  backup: KlangfachBackup,
  createWorker?: () => Worker,
): Promise<LongText> {
  let left = maxTextFileBytes;
  const text = await stringifyLarge(backup, (piece) => {
    left -= utf8ByteLength(piece, left);
  });
  await checkBackupText(text, createWorker);
  return text;
}

/** `validateBackup` for documents of any size: the page goes on while the records are looked at. */
export function readBackup(value: unknown): Promise<KlangfachBackup> {
  return takeInSlices(validateBackupInSteps(value));
}
