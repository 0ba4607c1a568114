/**
 * Replaces the collection with data from outside. Each change checks that the collection is still the one that its
 * preview was made from, keeps a copy of all that it replaces, and can be taken back until it is confirmed.
 */
import {
  catalogSteps,
  type KlangfachBackup,
  validateBackup,
  validateBackupInSteps,
  validateDiscogsCatalog,
  validateReleaseDetails,
} from "../../../documents/backup-document";
import { isFullBackupFile } from "../../../documents/backup-scope";
import type { CatalogRow, ReleaseDetails } from "../../../records/catalogue-kinds";
import { prepareRecord, validateCollectionItems } from "../../../records/collection-items";
import type { MediaKind } from "../../../records/kinds";
import { markLocationConflicts } from "../../../records/location";
import type { MediaRecord } from "../../../records/record";
import { isText } from "../../../shared/checks";
import { isPlainRecord, sameValue } from "../../../shared/json";
import { answerOthers, forEachInSlices, takeInSlices } from "../../../shared/slices";
import { type DamagedState, setDamageAside } from "./damaged-state";
import { writeReleaseDisplayIndex1210 } from "./release-store";
import type { StateDatabase, StateEntries } from "./state-database";
import {
  COLLECTION_CHANGED,
  collectionRevisionState,
  currentRecords,
  haveSameContent,
  readCollection,
  readRevision,
  type StoredCollection,
} from "./stored-collection";
import {
  type CollectionFields,
  CURRENT_JOURNAL,
  endJournal,
  type Journal,
  journalKey,
  readCopy,
  readCurrentJournal,
  readStateBefore,
  SAFETY_CATALOG,
  SAFETY_PARTS,
  SAFETY_PREFIX,
  SAFETY_RELEASES,
  type SafetyCopy,
} from "./transaction-journal";

export interface CollectionTransactionRequest {
  /** The revision that the preview was made from. */
  expectedRevision: number;
  /** A full backup of the same state. */
  priorBackup: KlangfachBackup;
  reason: Journal["reason"];
  catalog?: CatalogRow[];
  releaseDetails?: ReleaseDetails;
  catalogEnabled?: boolean;
  /** Restored with the collection. The page makes them its own, and finds them here if it ends before it has. */
  preferences?: unknown;
  /** Asked just before the first write; false refuses the change. */
  canApply?: () => boolean;
  /** Nothing outside has to succeed as well, so there is nothing to take back. */
  localConfirmed?: boolean;
  /** What a sync will start from once it is confirmed. */
  proposedBase?: unknown;
  /** Kinds whose stored records must come through unchanged. */
  preserveKinds?: readonly MediaKind[];
  /** Keep equal records as they are stored, and refuse when the Discogs catalogue changed as well. */
  preserveUnchangedRaw?: boolean;
  /** What is stored can't be read as a whole. The backup holds the rest of it, and all of it is kept besides. */
  damaged?: DamagedState;
}

export const RESTORED_PREFERENCES = "restored-preferences";
export interface RestoredPreferences {
  /** Of the change that brought them. */
  id: string;
  preferences: unknown;
}

export interface CollectionTransactionResult {
  /** As they were written. */
  items: MediaRecord[];
  revision: number;
  journalId: string;
}

export interface StoredSyncState {
  base: unknown;
  revision: number;
  journal: unknown;
}

export interface SafetyCopyEntry {
  id: string;
  createdAt: string;
}

export interface CollectionTransactions {
  applyCollectionTransaction(
    items: readonly MediaRecord[],
    request: CollectionTransactionRequest,
  ): Promise<CollectionTransactionResult>;
  confirmCollectionTransaction(
    journalId: string,
    toRevision: number,
    base?: unknown,
    baseKey?: string,
  ): Promise<void>;
  /** Tells whether there was anything to take back. */
  rollBackCollectionTransaction(journalId: string): Promise<boolean>;
  readSyncState(baseKey?: string): Promise<StoredSyncState>;
  /** The newest first. Each holds a whole collection, so it is read by itself. */
  listSafetyCopies(): Promise<SafetyCopyEntry[]>;
  readSafetyCopy(id: string): Promise<KlangfachBackup>;
  /** Lets the next exchange with another device start from this state. */
  saveExchangeBase(base: unknown, revision: number, items: readonly MediaRecord[]): Promise<void>;
}

interface ChangeToRecord {
  id: string;
  time: string;
  fields: CollectionFields;
  prior: KlangfachBackup;
  request: CollectionTransactionRequest;
}

/** Where the state waits that a sync starts from. */
export const BASE_PREFIX = "cloud-sync-base:";
export const baseKeyOf = (name: string) => BASE_PREFIX + name;
/** The base of the exchange with the phone. */
export const PHONE_BASE = "cross-kf-v1";
const PROPOSED_PREFIX = "cloud-proposed:";

interface CollectionTransactionsOptions {
  state: StateDatabase;
  resetCatalogCaches(): void;
}

export function createCollectionTransactions({
  state,
  resetCatalogCaches,
}: CollectionTransactionsOptions): CollectionTransactions {
  async function applyCollectionTransaction(
    items: readonly MediaRecord[],
    request: CollectionTransactionRequest,
  ): Promise<CollectionTransactionResult> {
    const { catalog, releaseDetails, catalogEnabled } = request;
    await forEachInSlices(items, prepareRecord);
    await takeInSlices(catalogSteps(catalog, releaseDetails));
    validateCollectionItems(items);
    await answerOthers();
    const marked = markLocationConflicts(items);
    await answerOthers();
    const prior = await takeInSlices(validateBackupInSteps(request.priorBackup));
    if (!isFullBackupFile(prior)) throw new Error("Die Schutzkopie muss vollständig sein.");
    if (catalog) validateDiscogsCatalog(catalog);
    if (releaseDetails) validateReleaseDetails(releaseDetails);
    await answerOthers();
    const journalId = crypto.randomUUID();
    const modified = new Date().toISOString();

    const result = await state.write(async (entries) => {
      if (request.damaged) await setDamageAside(entries, request.damaged, { id: journalId, time: modified });
      const { stored, current } = await readUnchanged(entries, prior, request);
      const { dirty: _, ...marks } = collectionRevisionState(stored);
      const { items: before, ...fields } = { ...stored, ...marks };
      const revision = fields.revision + 1;
      const written = recordsToWrite({ items, marked }, before, current, request);

      const writes = await recordChange(entries, { id: journalId, time: modified, fields, prior, request });
      const collection: StoredCollection = { ...fields, items: written, modified, schema: 2, revision };
      writes.set("collection", collection);
      if (catalogEnabled !== undefined) writes.set("catalogEnabled", catalogEnabled);
      if (catalog) writes.set("catalog", catalog);
      if (request.preferences) {
        const { preferences } = request;
        writes.set(RESTORED_PREFERENCES, { id: journalId, preferences } satisfies RestoredPreferences);
      }
      for (const [key, value] of writes) {
        const isLarge = [PROPOSED_PREFIX, ...SAFETY_PARTS].some((prefix) => key.startsWith(prefix));
        await (isLarge ? entries.putLarge(key, value) : entries.put(key, value));
      }
      if (releaseDetails) {
        await writeReleaseDisplayIndex1210(entries, releaseDetails);
        writes.set("details", releaseDetails);
      }
      for (const [key, value] of writes) {
        if (!(await entries.holds(key, value))) throw new Error("Sicherungsprüfung fehlgeschlagen");
      }
      return { items: written, revision, journalId };
    }, "Datenanwendung abgebrochen");
    resetCatalogCaches();
    return result;
  }

  function confirmCollectionTransaction(
    journalId: string,
    toRevision: number,
    base?: unknown,
    baseKey = "default",
  ): Promise<void> {
    return state.write(async (entries) => {
      const { revision } = collectionRevisionState(await readCollection(entries));
      const journal = await readCurrentJournal(entries, journalId);
      if (journal?.toRevision !== toRevision || revision !== toRevision) {
        throw new Error("Bestand wurde während der Bestätigung geändert");
      }
      const confirmed = { ...journal, phase: "confirmed", confirmedAt: new Date().toISOString() } as const;
      await endJournal(entries, confirmed);
      if (base !== undefined) await entries.putLarge(baseKeyOf(baseKey), base);
      const written = await readCurrentJournal(entries, journalId);
      if (written?.phase !== "confirmed") throw new Error("Bestätigung fehlgeschlagen");
    }, "Bestätigung abgebrochen");
  }

  async function rollBackCollectionTransaction(journalId: string): Promise<boolean> {
    const isRolledBack = await state.write(async (entries) => {
      const { dirty: _, ...marks } = collectionRevisionState(await readCollection(entries));
      const journal = await readCurrentJournal(entries, journalId);
      if (journal?.phase !== "local-applied" || marks.revision !== journal.toRevision) return false;
      const before = await readStateBefore(entries, journal);
      validateCollectionItems(before.collection.items);
      await entries.put("collection", {
        ...before.collection,
        ...marks,
        revision: marks.revision + 1,
        modified: new Date().toISOString(),
      } satisfies StoredCollection);
      for (const key of ["catalog", "catalogEnabled"] as const) {
        if (before[key] === undefined) entries.delete(key);
        else await entries.put(key, before[key]);
      }
      await writeReleaseDisplayIndex1210(entries, before.details);
      await endJournal(entries, { ...journal, phase: "rolled-back" });
      return true;
    }, "Rücknahme abgebrochen");
    if (isRolledBack) resetCatalogCaches();
    return isRolledBack;
  }

  return {
    applyCollectionTransaction,
    confirmCollectionTransaction,
    rollBackCollectionTransaction,

    readSyncState: (baseKey = "default") =>
      state.read(async (entries) => ({
        base: await entries.get(baseKeyOf(baseKey)),
        revision: (await readRevision(entries)).revision,
        journal: await entries.get(CURRENT_JOURNAL),
      })),

    listSafetyCopies: () =>
      state.read(async (entries) => {
        const copies: SafetyCopyEntry[] = [];
        for (const key of await entries.keys(SAFETY_PREFIX)) {
          const id = key.slice(SAFETY_PREFIX.length);
          // The journal of the same change is small.
          const entry = (await entries.get(journalKey(id))) ?? (await entries.get(key));
          if (isPlainRecord(entry) && typeof entry.createdAt === "string") {
            copies.push({ id, createdAt: entry.createdAt });
          }
        }
        return copies.sort((a, b) => (a.createdAt < b.createdAt ? 1 : -1));
      }, "Sicherungen nicht gelesen"),

    async readSafetyCopy(id) {
      if (!isText(id, 200) || id === "") throw new Error("Ungültige Schutzkopie");
      const backup = await state.read((entries) => readCopy(entries, id));
      if (!backup) throw new Error("Schutzkopie nicht gefunden");
      return validateBackup(backup);
    },

    saveExchangeBase: (base, revision, items) =>
      state.write(async (entries) => {
        const stored = await readCollection(entries);
        const current = stored && currentRecords(stored);
        const isSame = collectionRevisionState(stored).revision === revision;
        if (!current || !isSame || !haveSameContent(current, items)) {
          throw new Error("Daten haben sich geändert. Austausch erneut starten.");
        }
        await entries.putLarge(baseKeyOf(PHONE_BASE), base);
      }, "Austauschstand nicht gespeichert"),
  };
}

/** The stored collection, if it is still the one that the change was prepared for and may be replaced. */
async function readUnchanged(
  entries: StateEntries,
  prior: KlangfachBackup,
  { expectedRevision, canApply, preserveUnchangedRaw }: CollectionTransactionRequest,
): Promise<{ stored: StoredCollection; current: MediaRecord[] }> {
  const stored = await readCollection(entries);
  const isSameCatalog = !preserveUnchangedRaw || (await holdsCatalogOf(entries, prior));
  if (canApply?.() === false) throw new Error("Offenen Entwurf zuerst abschließen oder abbrechen");
  const current = stored && currentRecords(stored);
  const isSameRevision = collectionRevisionState(stored).revision === expectedRevision;
  if (!stored || !current || !isSameRevision || !isSameCatalog || !sameValue(current, prior.albums)) {
    throw new Error(COLLECTION_CHANGED);
  }
  return { stored, current };
}

/** What has to be written beside the change, so that it can be taken back: by key, in this order. */
async function recordChange(
  entries: StateEntries,
  { id, time, fields, prior, request }: ChangeToRecord,
): Promise<Map<string, unknown>> {
  const { reason, localConfirmed, proposedBase } = request;
  const writes = new Map<string, unknown>();
  const former = await entries.get(CURRENT_JOURNAL);
  // Of a change that was interrupted. Nobody can confirm it any more, and it is as large as the collection.
  if (isPlainRecord(former) && typeof former.proposedBaseRef === "string")
    entries.deleteLarge(former.proposedBaseRef);
  const baseRef = proposedBase === undefined || localConfirmed ? undefined : PROPOSED_PREFIX + id;
  if (baseRef !== undefined) writes.set(baseRef, proposedBase);
  const { catalog, releaseDetails, ...rest } = prior;
  writes.set(SAFETY_PREFIX + id, {
    format: "KlangfachInternalCloudSafety",
    version: 1,
    id,
    createdAt: time,
    backup: { ...rest, albums: await entries.keepRecords() },
  } satisfies SafetyCopy);
  if (catalog) writes.set(SAFETY_CATALOG + id, catalog);
  if (releaseDetails) writes.set(SAFETY_RELEASES + id, releaseDetails);
  const journal: Journal = {
    format: "KlangfachCloudTransaction",
    version: 2,
    id,
    reason,
    createdAt: time,
    fromRevision: fields.revision,
    toRevision: fields.revision + 1,
    phase: localConfirmed ? "confirmed" : "local-applied",
    ...(localConfirmed && { confirmedAt: time }),
    ...(baseRef !== undefined && { proposedBaseRef: baseRef }),
    state: { collection: fields, backupId: id },
  };
  writes.set(journalKey(id), journal);
  writes.set(CURRENT_JOURNAL, journal);
  return writes;
}

/** Whether the Discogs catalogue is stored as the backup describes it. */
async function holdsCatalogOf(entries: StateEntries, backup: KlangfachBackup): Promise<boolean> {
  const isEnabled = (await entries.get("catalogEnabled")) !== false;
  if (isEnabled !== (backup.catalogEnabled !== false)) return false;
  // A backup holds nothing of a catalogue that is switched off, whatever is left of it.
  if (!isEnabled) return true;
  const isAbsentOr = async (key: string, value: unknown) =>
    (await entries.holds(key, undefined)) || (await entries.holds(key, value));
  return (
    (await isAbsentOr("catalog", backup.catalog ?? [])) &&
    (await isAbsentOr("details", backup.releaseDetails ?? {}))
  );
}

/** The new records, and in place of some of them the stored ones. */
function recordsToWrite(
  { items, marked }: Record<"items" | "marked", readonly MediaRecord[]>,
  stored: readonly MediaRecord[],
  current: readonly MediaRecord[],
  { preserveKinds = [], preserveUnchangedRaw }: CollectionTransactionRequest,
): MediaRecord[] {
  const kinds = new Map(items.map(({ id, kind }) => [id, kind]));
  if (stored.some(({ id, kind }) => preserveKinds.includes(kind) && kinds.get(id) !== kind)) {
    throw new Error("Eine nicht ausgewählte Medienart darf nicht gelöscht oder geändert werden.");
  }
  const places = new Map(stored.map(({ id }, place) => [id, place]));
  return marked.map((record, index) => {
    const place = places.get(record.id);
    const before = place === undefined ? undefined : stored[place];
    if (place === undefined || !before) return record;
    const isPreserved =
      preserveKinds.includes(record.kind) ||
      (preserveUnchangedRaw && (sameValue(items[index], before) || sameValue(items[index], current[place])));
    return isPreserved ? before : record;
  });
}
