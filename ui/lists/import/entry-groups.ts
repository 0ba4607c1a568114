/** The order in which a person goes through a long file: what needs care first, what is known already last. */
import type { ImportPlan, ImportPlanRow, ImportStatus } from "../../../documents/import/decide/plan";

/** Shorter files show in their own order. */
const SHORT_FILE = 25;
const ORDER: readonly ImportStatus[] = ["invalid", "conflict", "new", "unchanged"];

export interface EntryGroup {
  /** None for the one group of a short file. */
  status?: ImportStatus;
  /** Where its rows stand in the plan. */
  places: readonly number[];
  /** Then the rule for completing a medium stands above them. */
  hasConflicts: boolean;
}

/** From the plan before any decision, so that no entry moves while somebody works. */
export function groupEntries({ rows }: ImportPlan): EntryGroup[] {
  const all = [...rows.keys()];
  if (rows.length <= SHORT_FILE) {
    return [{ places: all, hasConflicts: rows.some((row) => groupOf(row) === "conflict") }];
  }
  const groups = Map.groupBy(all, (place) => groupOf(rows[place] as ImportPlanRow));
  return ORDER.flatMap((status) => {
    const places = groups.get(status);
    return places ? [{ status, places, hasConflicts: status === "conflict" }] : [];
  });
}

/** What the file says wrongly needs care first, whatever else the row is. */
const groupOf = ({ candidate, status, resolved }: ImportPlanRow): ImportStatus =>
  candidate.errors.length > 0 && !resolved ? "invalid" : status;

/** Behind a place, and from the beginning again; none when everything is decided. */
export function nextOpenEntry(
  { rows }: ImportPlan,
  groups: readonly EntryGroup[],
  place?: number,
): number | undefined {
  const order = groups.flatMap(({ places }) => places);
  const behind = place === undefined ? 0 : order.indexOf(place) + 1;
  const isOpen = (next: number) => !rows[next]?.resolved;
  return order.slice(behind).find(isOpen) ?? order.slice(0, behind).find(isOpen);
}
