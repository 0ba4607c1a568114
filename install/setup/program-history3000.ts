/**
 * Up to three proven program states, kept in the program folder itself, between which the user can go back and forth.
 * They hold program files only: no collection, no music and no setting is ever part of one.
 */
import { lstatSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { plainPath1501 } from "../../host/files/plain-path";
import { isWholeNumber } from "../../shared/checks";
import type { PackageManifest } from "../package-contract";
import { PACKAGE_FOLDER } from "../package-paths";
import { assertInstallOrder1501, MOST_STATES, type ReleaseState, releaseState1501 } from "../versions";
import { HISTORY_FOLDER } from "./program-files";
import {
  historyError,
  identity,
  idFor,
  labelOf,
  type ProgramIdentity,
  type ProgramRelease,
  same,
  verifyIdentity,
} from "./program-identity";
import { readEntry, type SavedState, type StateReference } from "./saved-state";

export const FORMAT = "DIZ-PROGRAM-HISTORY-3000";
export const HISTORY_INDEX = `${HISTORY_FOLDER}/${FORMAT}.json`;
const MOST_INDEX_BYTES = 65_536;

/** Another state is kept on disk but can't work with the data as they lie now. */
export type Notice = "layout_incompatible";

export interface HistoryIndex {
  readonly format: string;
  readonly current: string;
  readonly entries: readonly StateReference[];
  readonly notices?: readonly Notice[];
}

export interface ProgramHistory {
  readonly current: string;
  /** The states that are whole. */
  readonly entries: readonly SavedState[];
  /** The others, from which virus scanners take old programs away. */
  readonly damaged: readonly { readonly reference: StateReference; readonly reason: unknown }[];
  readonly notices: readonly Notice[];
  readonly bytes: Buffer;
}

export async function readHistory(
  program: string,
  { verifyFiles = true }: { verifyFiles?: boolean } = {},
): Promise<ProgramHistory | undefined> {
  if (!lstatSync(join(program, HISTORY_INDEX), { throwIfNoEntry: false })) return undefined;
  const index = readIndex(program);
  if (!index) throw historyError("Ungültige Programmstand-Historie.");

  const entries: SavedState[] = [];
  const damaged: { reference: StateReference; reason: unknown }[] = [];
  for (const reference of index.entries) {
    try {
      entries.push(await readEntry(program, reference, verifyFiles));
    } catch (reason) {
      damaged.push({ reference, reason });
    }
  }
  const codes = entries.map((entry) => entry.identity.versionCode);
  const ids = new Set(index.entries.map(({ id }) => id));
  if (ids.size !== index.entries.length || new Set(codes).size !== codes.length || !ids.has(index.current)) {
    throw historyError("Widersprüchliche Programmstand-Historie.");
  }
  if (codes.some((code, place) => code < (codes[place - 1] ?? 0))) {
    throw historyError("Ungeordnete Programmstand-Historie.");
  }
  const { notices = [] } = index;
  if (!Array.isArray(notices) || notices.some((notice) => notice !== "layout_incompatible")) {
    throw historyError("Ungültige Programmstand-Hinweise.");
  }
  return { current: index.current, entries, damaged, notices, bytes: index.bytes };
}

/** The list alone; nothing when it is damaged. */
export function readIndex(program: string): (HistoryIndex & { readonly bytes: Buffer }) | undefined {
  const file = plainPath1501(join(program, HISTORY_INDEX), program);
  if (lstatSync(file).size > MOST_INDEX_BYTES) return undefined;
  const bytes = readFileSync(file);
  try {
    const index: HistoryIndex | null = JSON.parse(bytes.toString("utf8"));
    const valid =
      index?.format === FORMAT &&
      typeof index.current === "string" &&
      Array.isArray(index.entries) &&
      isWholeNumber(index.entries.length, 1, MOST_STATES);
    return valid ? { ...index, bytes } : undefined;
  } catch {
    return undefined;
  }
}

type ListedState = Pick<SavedState, "id" | "identity" | "label" | "manifestSHA256">;

/** The states that can be switched to, and the installed one among them, whatever became of its copy. */
function usableStates({ entries, damaged }: ProgramHistory, installed: ProgramRelease): ListedState[] {
  const installedId = idFor(installed);
  const usable: ListedState[] = entries.filter(({ id, compatible }) => compatible || id === installedId);
  for (const { reference } of damaged) {
    if (reference.id !== installedId) continue;
    usable.push({ ...reference, identity: identity(installed), label: labelOf(installed) });
  }
  return usable.sort((a, b) => a.identity.versionCode - b.identity.versionCode);
}

interface HistoricalOrder extends ReleaseState {
  readonly steps: number;
}

/** Lets a switch from one build to another through, or says why not. */
export async function historicalOrder(
  program: string,
  installed: ProgramRelease,
  incoming: ProgramRelease,
  /** Spares proving hundreds of megabytes once more. */
  knownHistory?: ProgramHistory,
): Promise<HistoricalOrder> {
  const [from, to] = [identity(installed), identity(incoming)];
  const [fromId, toId] = [idFor(installed), idFor(incoming)];
  const comparison = releaseState1501(from, to);
  const history = knownHistory ?? (await readHistory(program));
  if (history) {
    if (history.current !== fromId) {
      throw historyError("Der aktive Programmstand stimmt nicht mit der gesicherten Historie überein.");
    }
    if (toId !== fromId && history.entries.some(({ id, compatible }) => id === toId && !compatible)) {
      throw historyError(
        "Dieser Programmstand verwendet einen anderen Datenordner. Seine Sicherung bleibt erhalten; eine Rückmigration persönlicher Daten wird nicht durchgeführt.",
      );
    }
    const usable = usableStates(history, installed);
    const place = (id: string) => usable.findIndex((entry) => entry.id === id);
    if (place(toId) >= 0) {
      const acceptedVersionCodes = usable.map((entry) => entry.identity.versionCode);
      return {
        ...assertInstallOrder1501(from, to, { acceptedVersionCodes }),
        steps: place(toId) - place(fromId),
      };
    }
    const isKnownCode = history.entries.some((entry) => entry.identity.versionCode === to.versionCode);
    if (to.versionCode <= from.versionCode || isKnownCode) {
      throw historyError("Dieser ältere Programmstand ist nicht als geprüfter Stand gespeichert.");
    }
    if (usable.length - place(fromId) > 2) {
      throw historyError(
        "Bitte zuerst einen näheren gespeicherten Programmstand wählen. Es sind höchstens zwei Versionsstände pro Wechsel erlaubt.",
      );
    }
  } else if (to.versionCode < from.versionCode) {
    throw historyError("Dieser ältere Programmstand ist nicht als geprüfter Stand gespeichert.");
  }
  if (to.versionCode === from.versionCode && !same(from, to)) {
    throw historyError("Widersprüchliche Kennung bei einer Wiederholungsinstallation.");
  }
  return { ...comparison, historyAvailable: false, steps: toId === fromId ? 0 : 1 };
}

interface ProgramState extends ProgramIdentity {
  readonly id: string;
  readonly manifestSHA256: string;
  readonly label: string;
  readonly current: boolean;
  /** How many states away from the installed one; negative means older. */
  readonly steps: number;
}

export interface ProgramStates {
  /** Whether there is another state to go to. */
  readonly available: boolean;
  readonly current: ProgramIdentity;
  readonly notices: readonly Notice[];
  readonly states: readonly ProgramState[];
}

export async function status(program: string): Promise<ProgramStates> {
  const installed = verifyIdentity(program);
  const current = identity(installed);
  const history = await readHistory(program);
  if (!history) return { available: false, current, notices: [], states: [] };
  const installedId = idFor(installed);
  if (history.current !== installedId) {
    throw historyError("Der aktive Programmstand stimmt nicht mit der Historie überein.");
  }
  const usable = usableStates(history, installed);
  const notices = new Set(history.notices);
  if (history.entries.some(({ id, compatible }) => id !== installedId && !compatible)) {
    notices.add("layout_incompatible");
  }
  const installedPlace = usable.findIndex(({ id }) => id === installedId);
  const states = usable.map(({ id, manifestSHA256, identity, label }, place) => ({
    id,
    manifestSHA256,
    ...identity,
    label,
    current: id === installedId,
    steps: place - installedPlace,
  }));
  return { available: states.length > 1, current, notices: [...notices], states };
}

/** A program that can be installed: its description, its proven files and the folder in which they lie. */
export interface IncomingProgram {
  readonly meta: ProgramRelease & Pick<PackageManifest, "files">;
  readonly payload: string;
  /** Nothing stands for a saved state. */
  readonly manifestSHA256?: string;
  readonly historyEntry?: SavedState;
}

export async function restoreInput(
  program: string,
  id: string,
  manifestSHA256: string,
): Promise<IncomingProgram> {
  const installed = verifyIdentity(program);
  const history = await readHistory(program);
  const damaged = history?.damaged.find(({ reference }) => reference.id === id);
  if (damaged) throw damaged.reason;
  const entry = history?.entries.find((state) => state.id === id && state.manifestSHA256 === manifestSHA256);
  if (!entry) throw historyError("Der ausgewählte Programmstand ist nicht mehr unverändert verfügbar.");
  await historicalOrder(program, installed, entry.manifest.release, history);
  const files = Object.entries(entry.manifest.files).map(([path, proof]) => [PACKAGE_FOLDER + path, proof]);
  return {
    meta: { ...entry.manifest.release, files: Object.fromEntries(files) },
    payload: entry.payload,
    historyEntry: entry,
  };
}
