/** Plans an import: what each candidate adds to the collection or completes in it, and where a person must decide. */

import { derived } from "../../../records/derived";
import type { MediaRecord } from "../../../records/record";
import { sameValue } from "../../../shared/json";
import { takeInSlices } from "../../../shared/slices";
import { type Steps, takeAllSteps } from "../../../shared/steps";
import type { ImportCandidate, ImportSource1010 } from "../candidate";
import { createIdGiver } from "../compare/find-target";
import { leftOutTracks } from "../compare/merge-tracks";
import type { Doubt } from "../compare/settled-album";
import { importLimits } from "../understand/fields";
import { type ImportDecision, nextVersion, type Outcome, outcomeOf } from "./candidate-outcome";
import { type CollectionRegister, registerCollection, registerInSteps } from "./register";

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
  /** What lines of the file say differently, for the person to choose from. */
  doubts: readonly Doubt[];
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
const ROWS_OF_STEP = 20;

/** Makes the first plan while the page goes on; it is at hand afterwards, and the next ones are made at once. */
export async function preparePlan(
  items: readonly MediaRecord[],
  source: PlannedSource,
  onProgress?: (share: number) => void,
): Promise<void> {
  await takeInSlices(registerInSteps(items));
  const plan = await takeInSlices(planInSteps(items, source, noDecisions, onProgress));
  firstPlans.set(source.candidates, plan);
}

/** Before the person has decided anything. */
export const noDecisions: ImportDecisions = new Map();
const firstPlans = new WeakMap<readonly ImportCandidate[], ImportPlan>();
const lastPlans = new WeakMap<readonly ImportCandidate[], ImportPlan>();

/** Whoever asks again for the first or the last plan gets the same one. */
export function planImport(
  items: readonly MediaRecord[],
  source: PlannedSource,
  decisions = noDecisions,
): ImportPlan {
  for (const plans of [firstPlans, lastPlans]) {
    const known = plans.get(source.candidates);
    if (known?.snapshot === items && known.choicesSnapshot === decisions) return known;
  }
  const plan = takeAllSteps(planInSteps(items, source, decisions));
  lastPlans.set(source.candidates, plan);
  return plan;
}

function* planInSteps(
  items: readonly MediaRecord[],
  { candidates }: PlannedSource,
  decisions: ImportDecisions,
  onProgress?: (share: number) => void,
): Steps<ImportPlan> {
  if (candidates.length > importLimits.media) throw new Error(INVALID);
  const register = registerCollection(items);
  const known = knownRows(candidates);
  const planned = [...items];
  const addedIds = new Set<string>();
  const addedLocations = new Set<string>();
  const completed = new Set<string>();
  const counts = { added: 0, updated: 0, skipped: 0, unresolved: 0 };
  const isTaken = (id: string) => register.places.has(id) || addedIds.has(id);
  const freeId = createIdGiver(isTaken);

  function planRow(candidate: ImportCandidate, place: number): ImportPlanRow {
    const decision = decisions.get(candidate.key);
    const action = decision?.action;
    if (decision && !ACTIONS.includes(action)) throw new Error("Ungültige Importentscheidung");
    const last = known[place];
    const outcome =
      last?.decision === decision && last?.register === register
        ? last.outcome
        : outcomeOf(items, register, candidate, decision);
    const { target, record, location, isChanged } = outcome;
    const isOccupied = outcome.isOccupied || addedLocations.has(location);
    const isCopy = action === "add" && isTaken(candidate.album.id ?? "");
    const isRepeated = action === "update" && completed.has(target?.id ?? "");
    let row = last?.row;
    const saysTheSame =
      last?.outcome === outcome &&
      last.isOccupied === isOccupied &&
      last.isCopy === isCopy &&
      last.isRepeated === isRepeated;
    if (!row || !saysTheSame) {
      row = makeRow(candidate, decision, outcome, { isOccupied, isCopy, isRepeated });
      known[place] = { decision, register, outcome, isOccupied, isCopy, isRepeated, row };
    }
    if (action === "skip") counts.skipped += 1;
    if (!row.resolved) {
      counts.unresolved += 1;
    } else if (action === "add") {
      const id = freeId(candidate);
      addedIds.add(id);
      if (location !== "") addedLocations.add(location);
      planned.push(record.id === id ? record : { ...record, id });
      counts.added += 1;
    } else if (action === "update" && target) {
      completed.add(target.id);
      if (isChanged) {
        planned[register.places.get(target.id) ?? -1] = raiseVersion(outcome);
        counts.updated += 1;
      }
    }
    return row;
  }

  const rows: ImportPlanRow[] = [];
  for (const candidate of candidates) {
    rows.push(planRow(candidate, rows.length));
    if (rows.length % ROWS_OF_STEP > 0) continue;
    onProgress?.(rows.length / candidates.length);
    yield;
  }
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

/** What the rest of the collection and of the import means for a candidate. */
interface Surroundings {
  /** Another medium stands at its place. */
  isOccupied: boolean;
  /** Another medium has its id. */
  isCopy: boolean;
  /** An earlier candidate has completed the same medium. */
  isRepeated: boolean;
}

interface KnownRow extends Surroundings {
  decision: ImportDecision | undefined;
  register: CollectionRegister;
  outcome: Outcome;
  row: ImportPlanRow;
}

/** The last plan of a list of candidates. What says the same again stays the same object: nothing is drawn anew for it. */
const knownRows = derived((_candidates: readonly ImportCandidate[]): KnownRow[] => []);

function makeRow(
  candidate: ImportCandidate,
  decision: ImportDecision | undefined,
  { target, isNew, isChanged, isSimilar, errors, doubts, differences, faults }: Outcome,
  { isOccupied, isCopy, isRepeated }: Surroundings,
): ImportPlanRow {
  const action = decision?.action;
  if (action === "skip") {
    const status = errors.length > 0 ? "invalid" : "unchanged";
    return { candidate, status, issues: errors, doubts, decision, resolved: true };
  }
  const lacksTarget = action === "update" && !target;
  const found = [...errors];
  if (lacksTarget) found.push("Zieleintrag ist nicht mehr vorhanden");
  if (isCopy) {
    found.push(
      "Interne Kennung existiert bereits. Für ein weiteres Exemplar wird eine neue Kennung vergeben.",
    );
  }
  found.push(...differences, ...faults);
  if (isOccupied) {
    found.push("Fach und Mediennummer sind bereits belegt. Bitte einen freien Standort eintragen.");
  }
  if (isSimilar) {
    found.push("Ähnliches Album vorhanden: ein weiteres Exemplar bleibt ein eigener Eintrag.");
  }
  const issues = found.length > 1 ? [...new Set(found)] : found;

  let status: ImportStatus = target ? "unchanged" : "new";
  if (!isNew && (isChanged || issues.length > 0)) status = "conflict";
  if (faults.length > 0 || isOccupied) status = "invalid";
  const isBlocked =
    faults.length > 0 ||
    errors.length > 0 ||
    isOccupied ||
    lacksTarget ||
    issues.some((issue) => leftOutTracks.has(issue));
  if (isRepeated && !isBlocked) {
    issues.push("Ein Zieleintrag darf nicht mehrfach in einem Import geändert werden");
    status = "invalid";
  }
  return {
    candidate,
    ...(target && { targetId: target.id }),
    status,
    issues,
    doubts,
    ...(decision && { decision }),
    resolved: !isBlocked && !isRepeated && (status === "unchanged" || decision !== undefined),
  };
}

function raiseVersion({ record, target }: Outcome): MediaRecord {
  return { ...record, version: nextVersion(target?.version) };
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
