/**
 * Media that were of a restored kind when the backup was made, and are now of one that stays as it is. As long as there
 * are some, their former kind can't be restored.
 */
import type { MediaKind } from "../records/kinds";
import type { KlangfachBackup } from "./backup-document";
import { backupKindsOf } from "./backup-scope";

export interface KindChange {
  title: string;
  before: MediaKind;
  now: MediaKind;
}

/** Those that keep these kinds of the backup from being restored. */
export function changesInTheWay(
  changes: readonly KindChange[],
  kinds: readonly MediaKind[],
): readonly KindChange[] {
  return changes.filter(({ before, now }) => kinds.includes(before) && !kinds.includes(now));
}

/** All kinds of the backup that can be restored, and what stands in the way of the others. */
export function restorableKinds(allChanges: readonly KindChange[], backup: KlangfachBackup) {
  let kinds = backupKindsOf(backup);
  const changes: KindChange[] = [];
  for (;;) {
    const found = changesInTheWay(allChanges, kinds);
    if (found.length === 0) return { kinds, changes };
    changes.push(...found);
    // Each kind that drops out may bar the way of another.
    kinds = kinds.filter((kind) => !found.some(({ before }) => before === kind));
  }
}

const MOST_NAMED = 5;

/** A line for each of the first of them. */
export function kindChangeLines(
  changes: readonly KindChange[],
  nameOf: (kind: MediaKind) => string,
): string[] {
  const lines = changes
    .slice(0, MOST_NAMED)
    .map(({ title, before, now }) => `${title || "–"}: ${nameOf(before)} → ${nameOf(now)}`);
  return changes.length > MOST_NAMED ? [...lines, "…"] : lines;
}
