/**
 * Up to three proven program states, kept in the program folder itself, between which the user can go back and forth.
 * They hold program files only: no collection, no music and no setting is ever part of one.
 */
import { existsSync, lstatSync, readFileSync, rmdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { plainPath1501 } from "../../host/files/plain-path";
import { isWholeNumber } from "../../shared/checks";
import type { ContentProof } from "../file-proof";
import type { PackageManifest } from "../package-contract";
import { PACKAGE_FOLDER } from "../package-paths";
import { assertInstallOrder1501, type ReleaseState, releaseState1501 } from "../versions";
import { legacyEntry } from "./earlier-fallback";
import { HISTORY_FOLDER, sourceFiles } from "./program-files";
import {
  canonical,
  historyError,
  identity,
  idFor,
  labelOf,
  layout2Compatible,
  METADATA_FILE,
  type ProgramIdentity,
  type ProgramRelease,
  same,
  verifyIdentity,
} from "./program-identity";
import {
  createSnapshot,
  digest,
  readEntry,
  readManifest,
  referenceOf,
  type SavedState,
  type StateManifest,
  type StateReference,
} from "./saved-state";

export { allowed, sourceFiles } from "./program-files";
export { identity, idFor, layout2Compatible, same, verifyIdentity } from "./program-identity";

const FORMAT = "DIZ-PROGRAM-HISTORY-3000";
export const HISTORY_INDEX = `${HISTORY_FOLDER}/${FORMAT}.json`;
const MOST_INDEX_BYTES = 65_536;
const MOST_STATES = 3;
const HELD_MS = 1000;

/** Another state is kept on disk but can't work with the data as they lie now. */
type Notice = "layout_incompatible";

interface HistoryIndex {
  readonly format: string;
  readonly current: string;
  readonly entries: readonly StateReference[];
  readonly notices?: readonly Notice[];
}

interface ProgramHistory {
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

export interface HistoricalOrder extends ReleaseState {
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

export interface HistoryPlan {
  /** The index, which the installer writes as its last file. */
  readonly relative: string;
  readonly bytes: Buffer;
  readonly changed: boolean;
  /** Keeps the states that the plan saved. */
  commit(): void;
  /** Removes them, unless they are kept. */
  cleanup(): void;
}

/** Saves what an installation needs to be undone later, and says how the index will read. */
export async function prepareHistory(
  program: string,
  source: string,
  incoming: ProgramRelease,
  manifestSHA256: string | null,
): Promise<HistoryPlan> {
  const folder = join(program, HISTORY_FOLDER);
  const existed = existsSync(folder);
  const created: string[] = [];
  let committed = false;
  const cleanup = () => {
    if (committed) return;
    try {
      for (const state of created) rmSync(state, { recursive: true, force: true, maxRetries: 5 });
      if (!existed) rmdirSync(folder);
    } catch {
      // It doesn't exist, it holds something by now, or nothing may be changed here. Why the installer gave up counts more.
    }
  };
  try {
    const { bytes, changed } = await planIndex({ program, source, incoming, manifestSHA256, created });
    return {
      relative: HISTORY_INDEX,
      bytes,
      changed,
      commit: () => {
        committed = true;
      },
      cleanup,
    };
  } catch (error) {
    cleanup();
    throw error;
  }
}

interface PlanOptions {
  readonly program: string;
  readonly source: string;
  readonly incoming: ProgramRelease;
  readonly manifestSHA256: string | null;
  readonly created: string[];
}

async function planIndex(options: PlanOptions): Promise<{ bytes: Buffer; changed: boolean }> {
  const { program, source, incoming, manifestSHA256, created } = options;
  const incomingId = idFor(incoming);
  const hasProgram = lstatSync(join(program, METADATA_FILE), { throwIfNoEntry: false }) !== undefined;
  const installed = hasProgram ? verifyIdentity(program) : undefined;
  let history = await readHistory(program);
  if (history && history.damaged.length > 0) {
    // Another program may only have held a file for a moment, and what is damaged leaves the list for good.
    await pause(HELD_MS);
    history = await readHistory(program);
  }
  if (installed) await historicalOrder(program, installed, incoming, history);

  const notices = new Set<Notice>(history?.notices);
  let entries: StateReference[] = [];
  for (const entry of history?.entries ?? []) {
    if (entry.compatible || entry.id === incomingId) entries.push(referenceOf(entry));
    else notices.add("layout_incompatible");
  }
  if (!history && installed) {
    const fallback = await legacyEntry(program, created);
    if (fallback === "incompatible") notices.add("layout_incompatible");
    else if (fallback && fallback.id !== idFor(installed)) entries.push(fallback);
  }
  if (installed && idFor(installed) !== incomingId) {
    const saved = history
      ? await saveAgain(program, installed, history, created)
      : await createSnapshot(program, program, created, null);
    if (saved && layout2Compatible(program)) entries.push(saved);
    else if (saved) notices.add("layout_incompatible");
  }

  const known = entries.find(({ id }) => id === incomingId);
  if (known) await requireSameProgram(await readEntry(program, known, true), source, manifestSHA256);
  else entries.push(await createSnapshot(program, source, created, manifestSHA256));

  const codes = new Map<string, number>();
  for (const entry of entries) {
    codes.set(entry.id, (await readEntry(program, entry, false)).identity.versionCode);
  }
  entries = entries.sort((a, b) => (codes.get(a.id) ?? 0) - (codes.get(b.id) ?? 0)).slice(-MOST_STATES);
  if (!entries.some(({ id }) => id === incomingId)) {
    throw historyError("Der gewählte Programmstand liegt außerhalb der zwei gespeicherten Schritte.");
  }
  const index: HistoryIndex = {
    format: FORMAT,
    current: incomingId,
    entries,
    ...(notices.size > 0 && { notices: [...notices] }),
  };
  const bytes = Buffer.from(`${JSON.stringify(index)}\n`);
  return { bytes, changed: !history?.bytes.equals(bytes) };
}

/** Where the installed build lost its copy, but no file of its own, it is copied once more. */
async function saveAgain(
  program: string,
  installed: ProgramRelease,
  { damaged }: ProgramHistory,
  created: string[],
): Promise<StateReference | undefined> {
  const copy = damaged.find(({ reference }) => reference.id === idFor(installed));
  if (!copy) return undefined;
  let manifest: StateManifest;
  try {
    ({ manifest } = await readManifest(program, copy.reference));
    for (const [path, proof] of Object.entries(manifest.files)) requireSameFile(program, path, proof);
  } catch {
    return undefined;
  }
  const { files, originManifestSHA256 } = manifest;
  return createSnapshot(program, program, created, originManifestSHA256, Object.keys(files));
}

/** One build has one content: whoever changed it has to give it another number. */
async function requireSameProgram(
  state: SavedState,
  source: string,
  manifestSHA256: string | null,
): Promise<void> {
  const { files, originManifestSHA256 } = state.manifest;
  if (originManifestSHA256 && manifestSHA256 && originManifestSHA256 !== manifestSHA256) {
    throw historyError("Das Paket gehört nicht zu dem bereits geprüften Programmstand.");
  }
  const paths = sourceFiles(source);
  if (paths.length !== Object.keys(files).length) {
    throw historyError("Das Paket weicht vom gespeicherten Programmstand ab.");
  }
  for (const path of paths) requireSameFile(source, path, files[path]);
}

function requireSameFile(source: string, path: string, proof: ContentProof | undefined): void {
  const content = canonical(path, readFileSync(join(source, path)));
  if (proof?.bytes !== content.length || proof.sha256 !== digest(content)) {
    throw historyError(`Das Paket weicht vom gespeicherten Programmstand ab: ${path}`);
  }
}

export interface ProgramState extends ProgramIdentity {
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
