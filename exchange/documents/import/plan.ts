/** Plans an import: what each candidate adds to the collection or completes in it, and where a person must decide. */
import { sameValue } from "../../../shared/json";
import type { MediaRecord } from "../../../ui/collection/rules/record";
import { forEachInSlices } from "../../../ui/shell/base/slices";
import type { ImportCandidate, ImportSource1010 } from "./candidate";
import { type ImportDecision, type Outcome, outcomeOf } from "./candidate-outcome";
import { importLimits } from "./fields";
import { albumKey, locationOf, registerCollection, registerRecord } from "./register";

export type { ImportDecision } from "./candidate-outcome";

/** By the key of the candidate. */
export type ImportDecisions = ReadonlyMap<string, ImportDecision>;

export type ImportStatus = "new" | "unchanged" | "conflict" | "invalid";

export interface ImportPlanRow {
  candidate: ImportCandidate;
  /** The medium of the collection that the candidate meets. */
  targetId?: string;
  status: ImportStatus;
  /** German. */
  issues: readonly string[];
  decision?: ImportDecision;
  /** Nothing more is needed from the user. */
  resolved: boolean;
}

/** Nobody changes what a plan was made from, so it keeps the objects themselves and no copies. */
export interface ImportPlan {
  snapshot: readonly MediaRecord[];
  sourceSnapshot: readonly ImportCandidate[];
  choicesSnapshot: ImportDecisions;
  /** The whole collection after the import. */
  items: readonly MediaRecord[];
  /** One for each candidate, in their order; the same objects as before where nothing changed. */
  rows: readonly ImportPlanRow[];
  added: number;
  updated: number;
  skipped: number;
  unresolved: number;
  canCommit: boolean;
}

export type PlannedSource = Pick<ImportSource1010, "candidates">;

const ACTIONS: readonly unknown[] = ["skip", "add", "update"];
const INVALID = "Ungültiger Datenbestand";

/** Does the long part of a first plan while the page goes on; plans are made at once afterwards. */
export async function preparePlan(
  items: readonly MediaRecord[],
  { candidates }: PlannedSource,
  onProgress?: (share: number) => void,
): Promise<void> {
  await forEachInSlices(items, registerRecord);
  let done = 0;
  await forEachInSlices(candidates, (candidate) => {
    outcomeOf(items, candidate, undefined);
    done += 1;
    if (done % 100 === 0) onProgress?.(done / candidates.length);
  });
}

export function planImport(
  items: readonly MediaRecord[],
  { candidates }: PlannedSource,
  decisions: ImportDecisions = new Map(),
): ImportPlan {
  if (candidates.length > importLimits.media) throw new Error(INVALID);
  const register = registerCollection(items);
  const planned = [...items];
  const addedIds = new Set<string>();
  const addedLocations = new Set<string>();
  const completed = new Set<string>();
  const counts = { added: 0, updated: 0, skipped: 0, unresolved: 0 };
  const isTaken = (id: string) => register.places.has(id) || addedIds.has(id);

  function isLocationTaken(record: MediaRecord, id: string): boolean {
    if (record.shelf.trim() === "" || record.position.trim() === "") return false;
    const key = locationOf(record);
    return addedLocations.has(key) || (register.locations.get(key) ?? []).some((other) => other !== id);
  }

  /** Decides what only the candidates before this one can tell. */
  function planRow(candidate: ImportCandidate): ImportPlanRow {
    const decision = decisions.get(candidate.key);
    const action = decision?.action;
    if (decision && !ACTIONS.includes(action)) throw new Error("Ungültige Importentscheidung");
    if (action === "skip") {
      counts.skipped += 1;
      return rowOf(candidate, decision, undefined, {
        status: candidate.errors.length > 0 ? "invalid" : "unchanged",
        issues: candidate.errors,
        resolved: true,
      });
    }
    const outcome = outcomeOf(items, candidate, decision);
    const { target, record, givenId, isNew, isChanged, differences, faults } = outcome;
    const lacksTarget = action === "update" && !target;
    const isCopy = action === "add" && isTaken(candidate.album.id ?? "");
    const id = isNew ? freeId(givenId, candidate.key, isTaken) : record.id;
    const isOccupied = isNew && isLocationTaken(record, id);
    const issues = new Set(candidate.errors);
    if (lacksTarget) issues.add("Zieleintrag ist nicht mehr vorhanden");
    if (isCopy) {
      issues.add(
        "Interne Kennung existiert bereits. Für ein weiteres Exemplar wird eine neue Kennung vergeben.",
      );
    }
    for (const message of [...differences, ...faults]) issues.add(message);
    if (isOccupied) {
      issues.add("Fach und Mediennummer sind bereits belegt. Bitte einen freien Standort eintragen.");
    }
    if (isNew && register.albums.has(albumKey(record))) {
      issues.add("Ähnliches Album vorhanden: ein weiteres Exemplar bleibt ein eigener Eintrag.");
    }

    let status: ImportStatus = target ? "unchanged" : "new";
    if (!isNew && (isChanged || issues.size > 0)) status = "conflict";
    if (faults.length > 0 || isOccupied) status = "invalid";
    const isBlocked =
      faults.length > 0 ||
      candidate.errors.length > 0 ||
      isOccupied ||
      lacksTarget ||
      [...issues].some((issue) => issue.includes("Doppelte Lied") || issue.includes("mehrdeutig"));
    let resolved = !isBlocked && status === "unchanged";
    if (action === "update" && target && !isBlocked) {
      resolved = !completed.has(target.id);
      if (resolved) {
        completed.add(target.id);
        if (isChanged) {
          planned[register.places.get(target.id) ?? -1] = raiseVersion(outcome);
          counts.updated += 1;
        }
      } else {
        issues.add("Ein Zieleintrag darf nicht mehrfach in einem Import geändert werden");
        status = "invalid";
      }
    }
    if (action === "add" && !isBlocked) {
      addedIds.add(id);
      addedLocations.add(locationOf(record));
      planned.push(record.id === id ? record : { ...record, id });
      counts.added += 1;
      resolved = true;
    }
    return rowOf(candidate, decision, target, { status, issues: [...issues], resolved });
  }

  const rows = candidates.map((candidate) => {
    const row = planRow(candidate);
    if (!row.resolved) counts.unresolved += 1;
    return row;
  });
  return {
    snapshot: items,
    sourceSnapshot: candidates,
    choicesSnapshot: decisions,
    items: planned,
    rows,
    ...counts,
    canCommit: counts.unresolved === 0 && counts.added + counts.updated > 0,
  };
}

const lastRows = new WeakMap<ImportCandidate, ImportPlanRow>();

/** The row of the last plan when it says the same, so that nothing is drawn anew for it. */
function rowOf(
  candidate: ImportCandidate,
  decision: ImportDecision | undefined,
  target: MediaRecord | undefined,
  result: Pick<ImportPlanRow, "status" | "issues" | "resolved">,
): ImportPlanRow {
  const last = lastRows.get(candidate);
  const isSame =
    last?.decision === decision &&
    last?.targetId === target?.id &&
    last?.status === result.status &&
    last.resolved === result.resolved &&
    last.issues.join("\n") === result.issues.join("\n");
  if (last && isSame) return last;
  const row = { candidate, ...(target && { targetId: target.id }), ...result, ...(decision && { decision }) };
  lastRows.set(candidate, row);
  return row;
}

function raiseVersion({ record, target }: Outcome): MediaRecord {
  return { ...record, version: (target?.version ?? 0) + 1 };
}

function freeId(wanted: string, key: string, isTaken: (id: string) => boolean): string {
  if (wanted !== "" && !isTaken(wanted)) return wanted;
  const base = `kf-import-${key.replace(/[^\p{L}\p{Nd}_.:-]/gu, "_")}`;
  let id = base;
  for (let number = 2; isTaken(id); number += 1) id = `${base}-${number}`;
  return id;
}

/** Fails unless the plan is complete and was made from just this. */
export function guardImportCommit(
  items: readonly MediaRecord[],
  plan: ImportPlan,
  source: PlannedSource = { candidates: plan.sourceSnapshot },
  decisions: ImportDecisions = plan.choicesSnapshot,
): void {
  const isSame =
    sameValue(items, plan.snapshot) &&
    sameValue(source.candidates, plan.sourceSnapshot) &&
    sameValue([...decisions], [...plan.choicesSnapshot]);
  if (!isSame) throw new Error("Daten haben sich geändert. Bitte Vorschau neu laden.");
  if (!plan.canCommit) throw new Error("Importentscheidungen sind noch nicht vollständig");
}
