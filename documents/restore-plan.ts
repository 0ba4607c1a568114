/** What the collection and its Discogs catalogue become when a backup is restored, wholly or for some kinds. */

import {
  type CatalogRow,
  catalogEntryOrReleaseInKinds,
  catalogForKinds,
  type ReleaseDetails,
  releaseInKinds,
  releaseKey,
  rowsByRelease,
} from "../records/catalogue-kinds";
import { type MediaKind, mediaKinds } from "../records/kinds";
import type { MediaRecord } from "../records/record";
import type { DiscogsRelease } from "../records/release";
import type { AppPreferences } from "../records/settings/preferences";
import { sameValue } from "../shared/json";
import { type Steps, takeAllSteps } from "../shared/steps";
import type { KlangfachBackup } from "./backup-document";
import { backupKindsOf, isFullBackupFile, isFullScope, normalizeScopeKinds } from "./backup-scope";

export interface RestorePlan extends CatalogPlan {
  items: MediaRecord[];
  /** What the restore replaces. */
  selectedKinds: MediaKind[];
  /** The whole collection is replaced. */
  fullRestore: boolean;
  /** Only a full restore brings them. */
  preferences?: AppPreferences;
  /**
   * Kept records count as unchanged, so added, edited and unchanged together make up the length of
   * `items`.
   */
  added: number;
  edited: number;
  deleted: number;
  unchanged: number;
}

interface CatalogPlan {
  catalog: CatalogRow[];
  releaseDetails: ReleaseDetails;
  catalogEnabled: boolean;
  /** Data that other kinds use as well: what is there stays. */
  conflicts: RestoreConflict[];
}

/**
 * There is one catalogue conflict for each incoming row without an equal, so several can share a
 * `releaseId`. `current` then lists all stored rows of that release, even those that matched
 * another incoming row.
 */
export type RestoreConflict = { releaseId: string; resolution: "keep-current" } & (
  | { type: "catalog"; current: CatalogRow[]; incoming: CatalogRow }
  | { type: "release"; current: DiscogsRelease; incoming: DiscogsRelease }
);

export const OF_OTHER_KIND = "Eine interne Kennung gehört zu einer nicht ausgewählten Medienart.";

/**
 * Takes the same arguments as the stepwise version, whose defaults and errors apply here too.
 */
export function planRestore(...state: Parameters<typeof planRestoreInSteps>): RestorePlan {
  return takeAllSteps(planRestoreInSteps(...state));
}

/**
 * Settles the scope first, then the records, then the catalogue, which needs to know the records
 * that come, stay and go. It pauses between items and hands over the plan only at its end; the
 * current lists aren't changed.
 */
export function* planRestoreInSteps(
  currentItems: readonly MediaRecord[],
  currentCatalog: readonly CatalogRow[],
  currentReleases: ReleaseDetails,
  backup: KlangfachBackup,
  selectedKinds?: readonly MediaKind[],
  currentCatalogEnabled = true,
): Steps<RestorePlan> {
  // Without a selection, all kinds of the backup are restored. A kind that the backup doesn't hold
  // is refused with an error.
  const kinds = normalizeScopeKinds(selectedKinds, backupKindsOf(backup));
  // Both are needed: a backup of some kinds, or a full one of which only some are chosen, must
  // leave the other records alone.
  const fullRestore = isFullBackupFile(backup) && isFullScope(kinds);
  const isSelected = ({ kind }: MediaRecord) => kinds.includes(kind);
  const current = new Map(currentItems.map((record) => [record.id, record]));
  yield;
  const incoming: MediaRecord[] = [];
  for (const record of yield* pick(backup.albums, isSelected)) {
    const before = current.get(record.id);
    // The record of the other kind stays, so accepting this one would put the same id into the
    // collection twice.
    if (before && !isSelected(before)) {
      throw new Error(OF_OTHER_KIND);
    }
    // An unchanged record stays the same object.
    incoming.push(before && sameValue(before, record) ? before : record);
    yield;
  }

  // The restored records go where the first replaced one stood, or to the end if there was none
  // (-1).
  const place = currentItems.findIndex(isSelected);
  const kept = yield* pick(currentItems, (record) => !isSelected(record));
  // Before its first record everything is kept.
  const items = fullRestore ? incoming : kept.toSpliced(place < 0 ? kept.length : place, 0, ...incoming);
  const { length: added } = yield* pick(items, ({ id }) => !current.has(id));
  // Compares objects, which works only because equal records were taken over from the current
  // collection above. What is neither added nor unchanged counts as edited.
  const { length: unchanged } = yield* pick(items, (record) => current.get(record.id) === record);
  const state: CatalogState = {
    catalog: currentCatalog,
    releaseDetails: currentReleases,
    catalogEnabled: currentCatalogEnabled,
  };
  return {
    items,
    ...(fullRestore
      ? replaceCatalog(state, backup)
      : yield* mergeCatalog(state, backup, {
          kinds,
          incoming,
          kept,
          replaced: currentItems.filter(isSelected),
        })),
    selectedKinds: kinds,
    fullRestore,
    ...(fullRestore && backup.preferences && { preferences: backup.preferences }),
    added,
    edited: items.length - added - unchanged,
    deleted: currentItems.length - (items.length - added),
    unchanged,
  };
}

interface CatalogState {
  catalog: readonly CatalogRow[];
  releaseDetails: ReleaseDetails;
  catalogEnabled: boolean;
}

function holdsAnything(catalog: readonly CatalogRow[], releaseDetails: ReleaseDetails): boolean {
  return catalog.length + Object.keys(releaseDetails).length > 0;
}

/**
 * Takes the catalogue and the release details from the backup independently: a part that it lacks
 * stays as it is now. There are no conflicts, as no other kind is left to protect.
 */
function replaceCatalog(state: CatalogState, backup: KlangfachBackup): CatalogPlan {
  // A catalogue that was switched off empties the current one, even if the backup holds rows.
  if (backup.catalogEnabled === false) {
    return { catalog: [], releaseDetails: {}, catalogEnabled: false, conflicts: [] };
  }
  const catalog = backup.catalog ?? [...state.catalog];
  const releaseDetails = backup.releaseDetails ?? state.releaseDetails;
  // An early backup doesn't say whether it is on, and what it brings would be lost in one that is off.
  const catalogEnabled =
    backup.catalogEnabled ?? (state.catalogEnabled || holdsAnything(catalog, releaseDetails));
  return { catalog, releaseDetails, catalogEnabled, conflicts: [] };
}

interface RecordsOfRestore {
  kinds: readonly MediaKind[];
  incoming: readonly MediaRecord[];
  /** The current records of the other kinds. */
  kept: readonly MediaRecord[];
  replaced: readonly MediaRecord[];
}

/** Replaces what belongs to the selected kinds and to no other. */
function* mergeCatalog(
  state: CatalogState,
  backup: KlangfachBackup,
  { kinds, incoming, kept, replaced }: RecordsOfRestore,
): Steps<CatalogPlan> {
  const { catalog: rows, releaseDetails: releases } = state;
  const others = mediaKinds.filter((kind) => !kinds.includes(kind));
  // Judged by the row or its stored release, so a box set that also belongs to another kind counts
  // as protected.
  const protectedRows = yield* pick(rows, (row) => catalogEntryOrReleaseInKinds(row, others, releases));
  // Three things protect a release: a link from a record that stays, a row of another kind, or
  // details of another kind. Protection goes by id, so it covers all rows and the details of that
  // release.
  const protectedIds = new Set([
    ...linkedReleases(kept),
    ...protectedRows.map(releaseKey),
    ...(yield* pick(Object.keys(releases), (id) => releaseInKinds(releases[id] as DiscogsRelease, others))),
  ]);
  yield;
  // Catches releases whose format doesn't tell a selected kind but which a replaced record links
  // to.
  const replacedIds = new Set(linkedReleases(replaced));
  // An early backup knows nothing of a catalogue, so it has nothing to put in its place.
  const replaces = (data: unknown) => data !== undefined || backup.catalogEnabled === false;
  // With CD chosen, the row of a CD release goes, unless a VC that stays links to it. If the
  // backup lacks this part of the data, everything stays.
  const stays = (id: string, isOfKinds: boolean, data: unknown) =>
    !replaces(data) || protectedIds.has(id) || !(isOfKinds || replacedIds.has(id));
  const brought =
    backup.catalogEnabled === false
      ? { catalog: [], releaseDetails: {} }
      : catalogForKinds(incoming, kinds, backup.catalog, backup.releaseDetails);

  const conflicts: RestoreConflict[] = [];
  yield;
  const catalog = yield* pick(rows, (row) =>
    stays(releaseKey(row), catalogEntryOrReleaseInKinds(row, kinds, releases), backup.catalog),
  );
  // Built twice because the loop takes matched rows out of `unmatched`, while a conflict has to
  // show all rows that stay. Both are made before new rows are pushed, so incoming rows are never
  // compared with each other.
  const stayingRows = rowsByRelease(catalog);
  const unmatched = rowsByRelease(catalog);
  for (const row of brought.catalog) {
    yield;
    const id = releaseKey(row);
    const current = protectedIds.has(id) ? stayingRows.get(id) : undefined;
    const twins = unmatched.get(id) ?? [];
    const twin = twins.findIndex((other) => sameValue(other, row));
    if (!current) catalog.push(row);
    else if (twin >= 0) twins.splice(twin, 1);
    else
      conflicts.push({ type: "catalog", releaseId: id, current, incoming: row, resolution: "keep-current" });
  }

  const releaseDetails = new Map(
    yield* pick(Object.entries(releases), ([id, release]) =>
      stays(id, releaseInKinds(release, kinds), backup.releaseDetails),
    ),
  );
  for (const [id, release] of Object.entries(brought.releaseDetails)) {
    yield;
    // Only a protected release is compared; any other is overwritten, or added if it is new.
    const current = protectedIds.has(id) ? releases[id] : undefined;
    if (!current) releaseDetails.set(id, release);
    else if (!sameValue(current, release)) {
      conflicts.push({
        type: "release",
        releaseId: id,
        current,
        incoming: release,
        resolution: "keep-current",
      });
    }
  }
  const merged = Object.fromEntries(releaseDetails);
  // Turns the catalogue on if anything is left in it, since it would otherwise be hidden. A backup
  // with its catalogue off doesn't turn it on, but doesn't turn off one that is on either, as
  // other kinds may still use it.
  const isBrought = backup.catalogEnabled !== false && holdsAnything(catalog, merged);
  return { catalog, releaseDetails: merged, catalogEnabled: state.catalogEnabled || isBrought, conflicts };
}

function linkedReleases(records: readonly MediaRecord[]): string[] {
  // Ids become strings to match `releaseKey` and the keys of the release details; a record without
  // an id adds nothing.
  return records.flatMap(({ discogs_id }) => (discogs_id ? [String(discogs_id)] : []));
}

function* pick<Item>(items: readonly Item[], isWanted: (item: Item) => boolean): Steps<Item[]> {
  const picked: Item[] = [];
  for (const item of items) {
    if (isWanted(item)) picked.push(item);
    // Pauses after unwanted items too, so a long list with few matches doesn't block.
    yield;
  }
  return picked;
}
