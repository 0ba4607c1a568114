/** What a change of the collection from outside leaves behind, so that it can be confirmed or taken back. */
import { type KlangfachBackup, validateBackup } from "../../../documents/backup-document";
import type { CatalogRow, ReleaseDetails } from "../../../records/catalogue-kinds";
import type { MediaRecord } from "../../../records/record";
import { isPlainRecord } from "../../../shared/json";
import type { StateEntries } from "./state-database";
import type { StoredCollection } from "./stored-collection";

/** The collection document without its records. */
export type CollectionFields = Omit<StoredCollection, "items">;

export interface Journal {
  format: "KlangfachCloudTransaction";
  version: 1 | 2;
  id: string;
  reason: "restore" | "merge" | "sync";
  createdAt: string;
  fromRevision: number;
  toRevision: number;
  phase: "local-applied" | "confirmed" | "rolled-back";
  confirmedAt?: string;
  /** Where the proposed base waits. */
  proposedBaseRef?: string;
  state: { collection: CollectionFields; backupId: string };
}

/** What an early journal holds instead of the name of a copy. */
interface EarlyState {
  collection: StoredCollection;
  catalog?: CatalogRow[];
  details?: ReleaseDetails;
  catalogEnabled?: boolean;
}

export interface SafetyCopy {
  format: "KlangfachInternalCloudSafety";
  version: 1;
  id: string;
  createdAt: string;
  /** A full backup, with the records as they were stored. Its Discogs catalogue has entries of its own. */
  backup: Omit<KlangfachBackup, "albums"> & { albums: unknown };
}

export const CURRENT_JOURNAL = "cloud-transaction-current";
export const SAFETY_PREFIX = "cloud-safety:";
export const SAFETY_CATALOG = "safety-catalog:";
export const SAFETY_RELEASES = "safety-releases:";
export const SAFETY_PARTS = [SAFETY_CATALOG, SAFETY_RELEASES];
export const journalKey = (id: string) => `cloud-transaction:${id}`;

export async function readCurrentJournal(entries: StateEntries, id: string): Promise<Journal | undefined> {
  const journal = await entries.get(CURRENT_JOURNAL);
  return isPlainRecord(journal) && journal.id === id ? (journal as unknown as Journal) : undefined;
}

/** Writes a journal in its last phase, in which no proposed base waits any more. */
export async function endJournal(
  entries: StateEntries,
  journal: Journal & { proposedBase?: unknown },
): Promise<void> {
  const { proposedBase: _, proposedBaseRef, ...ended } = journal;
  if (proposedBaseRef !== undefined) entries.deleteLarge(proposedBaseRef);
  await entries.put(journalKey(journal.id), ended);
  await entries.put(CURRENT_JOURNAL, ended);
}

export async function readStateBefore(
  entries: StateEntries,
  { version, id, state }: Journal,
): Promise<EarlyState> {
  if (version === 1) return state as unknown as EarlyState;
  const backup = state.backupId === id ? await readCopy(entries, id) : undefined;
  if (!backup) throw new Error("Die vollständige Schutzkopie fehlt.");
  validateBackup(backup);
  const { albums: items, catalog, releaseDetails: details, catalogEnabled } = backup;
  return { collection: { ...state.collection, items }, catalog, details, catalogEnabled };
}

/** With the records as they were stored, which may be damaged. */
export async function readCopy(entries: StateEntries, id: string): Promise<KlangfachBackup | undefined> {
  const copy = await entries.get(SAFETY_PREFIX + id);
  if (!isPlainRecord(copy) || copy.format !== "KlangfachInternalCloudSafety" || copy.id !== id)
    return undefined;
  const { backup } = copy as unknown as SafetyCopy;
  const albums = (await entries.readRecords(backup.albums)) as MediaRecord[];
  // An earlier copy holds them itself.
  const catalog = (await entries.get(SAFETY_CATALOG + id)) as CatalogRow[] | undefined;
  const releaseDetails = (await entries.get(SAFETY_RELEASES + id)) as ReleaseDetails | undefined;
  return { ...backup, albums, ...(catalog && { catalog }), ...(releaseDetails && { releaseDetails }) };
}
