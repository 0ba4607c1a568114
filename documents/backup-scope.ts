/** The kinds of media that a backup covers, and what it is called. */
import { isMediaKind, type MediaKind, mediaKinds } from "../records/kinds";
import { FORMER_COLLECTION } from "../shared/former-collection";

/** The chosen kinds in their order; all allowed ones when none are given. */
export function normalizeScopeKinds(
  kinds?: unknown,
  allowed: readonly MediaKind[] = mediaKinds,
): MediaKind[] {
  const chosen = kinds === undefined ? allowed : kinds;
  const isScope =
    Array.isArray(chosen) &&
    chosen.length > 0 &&
    chosen.every((kind) => isMediaKind(kind) && allowed.includes(kind)) &&
    new Set(chosen).size === chosen.length;
  if (!isScope) throw new Error("Bitte mindestens eine gültige Medienart auswählen.");
  return mediaKinds.filter((kind) => chosen.includes(kind));
}

export function isFullScope(kinds?: readonly MediaKind[]): boolean {
  return normalizeScopeKinds(kinds).length === mediaKinds.length;
}

/** What a medium without a format of its own gets as one, in every language. */
export function kindCode(kind: MediaKind): string {
  return kind === "Schallplatte" ? "LP" : kind;
}

/** The kinds of a backup; early ones name none and cover all. */
export function backupKindsOf(backup: { readonly scopeKinds?: readonly MediaKind[] }): MediaKind[] {
  return normalizeScopeKinds(backup.scopeKinds);
}

export function isFullBackupFile(backup: {
  readonly schemaVersion: number;
  readonly fullBackup?: boolean;
}): boolean {
  return backup.schemaVersion !== 3 || backup.fullBackup === true;
}

/** For example "DI-Z-3.0.0-Sicherung-2026-01-31-09-05-07.json", in local time. */
export function backupFileName(prefix: string, full: boolean, time = new Date(), isFormer = false): string {
  if (Number.isNaN(time.getTime())) throw new Error("Ungültige Sicherungszeit");
  const parts = [
    time.getMonth() + 1,
    time.getDate(),
    time.getHours(),
    time.getMinutes(),
    time.getSeconds(),
  ].map((part) => String(part).padStart(2, "0"));
  const stamp = [time.getFullYear(), ...parts].join("-");
  const former = isFormer ? `-${FORMER_COLLECTION}` : "";
  return `${prefix}-${full ? "Sicherung" : "Teilsicherung"}${former}-${stamp}.json`;
}
