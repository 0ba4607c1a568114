/** The portable form of the user's collection, as backups, restores and other devices read and write it. */

import { type CatalogRow, catalogForKinds, type ReleaseDetails } from "../records/catalogue-kinds";
import { prepareRecord, validateCollectionItems } from "../records/collection-items";
import { derived } from "../records/derived";
import { audioKinds, type MediaKind, mediaKinds } from "../records/kinds";
import { markLocationConflicts } from "../records/location";
import type { MediaRecord } from "../records/record";
import { validateDiscogsRelease } from "../records/release";
import {
  type AppPreferences,
  normalizePreferences,
  validatePreferences,
} from "../records/settings/preferences";
import { isListOf, isValidTrack } from "../records/validate";
import { isWholeNumber } from "../shared/checks";
import { isPlainRecord, objectOf, sameValue } from "../shared/json";
import { type Steps, takeAllSteps } from "../shared/steps";
import { isFullScope, normalizeScopeKinds } from "./backup-scope";

export interface KlangfachBackup {
  format: "Klangfach";
  /** 3 for a backup of some kinds. */
  schemaVersion: 1 | 2 | 3;
  edition?: string;
  exportedAt?: string;
  /** The revision of the stored collection that the backup was made from. */
  collectionRevision?: number;
  albums: MediaRecord[];
  /** Never in a partial backup. */
  preferences?: AppPreferences;
  catalogEnabled?: boolean;
  catalog?: CatalogRow[];
  releaseDetails?: ReleaseDetails;
  fullBackup?: boolean;
  scopeKinds?: MediaKind[];
}

/** What a new backup is made of: the stored state at one moment. */
export interface BackupContent {
  items: MediaRecord[];
  preferences: unknown;
  collectionRevision: number;
  catalogEnabled: boolean;
  catalog: CatalogRow[];
  releaseDetails: ReleaseDetails;
  /** Now, as ISO time. */
  exportedAt: string;
}

/** The backup of the given kinds, or of all. */
export function assembleBackup(content: BackupContent, kinds?: readonly MediaKind[]): KlangfachBackup {
  const { catalogEnabled } = content;
  const backup = restrictBackupToKinds(
    {
      format: "Klangfach",
      schemaVersion: 2,
      edition: "DEMO",
      exportedAt: content.exportedAt,
      collectionRevision: content.collectionRevision,
      albums: content.items,
      preferences: normalizePreferences(content.preferences),
      catalogEnabled,
      // Releases may still be stored while the catalogue is off, but a backup that holds them then can't be read.
      catalog: catalogEnabled ? content.catalog : [],
      releaseDetails: catalogEnabled ? content.releaseDetails : {},
    },
    kinds,
  );
  return { ...backup, fullBackup: isFullScope(kinds) };
}

/** The part of a full backup that belongs to the given kinds. */
export function restrictBackupToKinds(
  backup: KlangfachBackup,
  kinds?: readonly MediaKind[],
): KlangfachBackup {
  const scopeKinds = normalizeScopeKinds(kinds);
  if (isFullScope(scopeKinds)) return { ...backup, schemaVersion: 2, fullBackup: true, scopeKinds };
  const { preferences: _, ...rest } = backup;
  const albums = backup.albums.filter(({ kind }) => scopeKinds.includes(kind));
  return {
    ...rest,
    schemaVersion: 3,
    albums,
    ...catalogForKinds(albums, scopeKinds, backup.catalog, backup.releaseDetails),
    fullBackup: sameValue(scopeKinds, audioKinds),
    scopeKinds,
  };
}

/** A copy of a backup that can be worked with; fails with the first thing that is wrong. Unknown members stay. */
export function validateBackup(value: unknown): KlangfachBackup {
  return takeAllSteps(validateBackupInSteps(value));
}

export function* validateBackupInSteps(value: unknown): Steps<KlangfachBackup> {
  const backup = objectOf(value);
  if (backup.format === "KlangfachSelection" || backup.selection === true) {
    throw new Error("Ein Teilexport ist keine Vollsicherung");
  }
  if (backup.format !== "Klangfach") throw new Error("Ungültige Sicherungsdatei");
  const kinds = validateScope(backup);

  const { albums, preferences } = backup;
  // What a look at one of them finds is kept, so that a look at all of them takes a moment.
  for (const record of Array.isArray(albums) ? albums : []) yield prepareRecord(record);
  validateCollectionItems(albums);
  yield;
  if (backup.schemaVersion === 3 && !albums.every(({ kind }) => kinds.includes(kind))) {
    throw new Error("Ein Medium liegt außerhalb des Sicherungsumfangs.");
  }
  const [message] = preferences === undefined ? [] : validatePreferences(preferences);
  if (message !== undefined) throw new Error(message);
  yield* catalogSteps(backup.catalog, backup.releaseDetails);
  validateCatalogMembers(backup);
  yield;
  if (![backup.exportedAt, backup.edition].every((text) => text === undefined || typeof text === "string")) {
    throw new Error("Ungültige Sicherungsdatei");
  }
  return {
    ...(backup as unknown as KlangfachBackup),
    albums: markLocationConflicts(albums),
    ...(preferences !== undefined && { preferences: normalizePreferences(preferences) }),
  };
}

/** The kinds that the backup says it covers. */
function validateScope({
  schemaVersion,
  fullBackup,
  scopeKinds,
  preferences,
}: Record<string, unknown>): MediaKind[] {
  if (schemaVersion === 1 || schemaVersion === 2) {
    if (fullBackup === false) throw new Error("Eine Teilsicherung benötigt Sicherungsversion 3.");
    const kinds = normalizeScopeKinds(scopeKinds);
    if (kinds.length !== audioKinds.length && kinds.length !== mediaKinds.length) {
      throw new Error("Ungültiger Sicherungsumfang");
    }
    return kinds;
  }
  if (schemaVersion !== 3) throw new Error("Diese Sicherungsversion wird nicht unterstützt");
  if (typeof fullBackup !== "boolean" || !Array.isArray(scopeKinds)) {
    throw new Error("Der Sicherungsumfang fehlt.");
  }
  const kinds = normalizeScopeKinds(scopeKinds);
  // Backups of exactly the audio kinds exist under both names.
  const mayBeEither = sameValue(kinds, audioKinds);
  if (!sameValue(kinds, scopeKinds) || (!mayBeEither && fullBackup !== isFullScope(kinds))) {
    throw new Error("Ungültiger Sicherungsumfang");
  }
  if (!fullBackup && preferences !== undefined) {
    throw new Error("Eine Teilsicherung darf keine globalen Einstellungen ersetzen.");
  }
  return kinds;
}

function validateCatalogMembers({ catalogEnabled, catalog, releaseDetails }: Record<string, unknown>): void {
  const isSwitch = catalogEnabled === undefined || typeof catalogEnabled === "boolean";
  if (!isSwitch) throw new Error("Ungültige Sicherungsdatei");
  if (catalog !== undefined) validateDiscogsCatalog(catalog);
  if (releaseDetails !== undefined) validateReleaseDetails(releaseDetails);
  const size = (catalog?.length ?? 0) + Object.keys(releaseDetails ?? {}).length;
  if (catalogEnabled === false && size > 0) throw new Error("Ungültige Sicherungsdatei");
}

const MOST_RELEASES = 100_000;

export function validateDiscogsCatalog(value: unknown): asserts value is CatalogRow[] {
  if (!Array.isArray(value) || value.length > MOST_RELEASES || !value.every(isSoundRow)) {
    throw new Error("Ungültiger Discogs-Katalog");
  }
}

/** Rows and releases are looked at once: they are never changed in place, and there may be many. */
const isCatalogRow = derived(
  (row: Record<string, unknown>): boolean =>
    [row.Artist, row.Title, row.Format].every((text) => typeof text === "string") &&
    (typeof row.release_id === "number" || typeof row.release_id === "string") &&
    isWholeNumber(Number(row.release_id), 1) &&
    isListOf(row.tracks, isValidTrack) &&
    [row.Released, row.Label, row["Catalog#"], row.cover].every(
      (text) => text === undefined || typeof text === "string",
    ),
);
const isRelease = derived((release: object) => validateDiscogsRelease(release).length === 0);

const isSoundRow = (value: unknown): boolean => isPlainRecord(value) && isCatalogRow(value);
const isSoundRelease = (value: unknown): boolean => isPlainRecord(value) && isRelease(value);

/** Looks at all of them one by one, so that a check of the whole afterwards takes a moment. */
export function* catalogSteps(catalog: unknown, releaseDetails?: unknown): Steps<void> {
  for (const row of Array.isArray(catalog) ? catalog : []) yield isSoundRow(row);
  for (const release of isPlainRecord(releaseDetails) ? Object.values(releaseDetails) : []) {
    yield isSoundRelease(release);
  }
}

/** Fails unless the value holds valid releases under their ids. */
export function validateReleaseDetails(value: unknown): asserts value is ReleaseDetails {
  const entries = isPlainRecord(value) ? Object.entries(value) : undefined;
  if (entries === undefined || entries.length > MOST_RELEASES || !entries.every(isReleaseEntry)) {
    throw new Error("Ungültige Discogs-Ausgabe");
  }
}

function isReleaseEntry([key, release]: [string, unknown]): boolean {
  return (
    /^[1-9]\d*$/.test(key) && isPlainRecord(release) && release.id === Number(key) && isSoundRelease(release)
  );
}
