/** What an installation writes into the list of program states, and the states that it saves for that. */
import { existsSync, lstatSync, readFileSync, rmdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { sha256Hex } from "../../host/files/sha256";
import type { ContentProof } from "../file-proof";
import { MOST_STATES } from "../versions";
import { legacyEntry } from "./earlier-fallback";
import { HISTORY_FOLDER, sourceFiles } from "./program-files";
import {
  FORMAT,
  HISTORY_INDEX,
  type HistoryIndex,
  historicalOrder,
  type Notice,
  type ProgramHistory,
  readHistory,
} from "./program-history3000";
import {
  canonical,
  historyError,
  idFor,
  layout2Compatible,
  METADATA_FILE,
  type ProgramRelease,
  verifyIdentity,
} from "./program-identity";
import {
  createSnapshot,
  readEntry,
  readManifest,
  referenceOf,
  type SavedState,
  type StateManifest,
  type StateReference,
} from "./saved-state";

const HELD_MS = 1000;

interface HistoryPlan {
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
  if (proof?.bytes !== content.length || proof.sha256 !== sha256Hex(content)) {
    throw historyError(`Das Paket weicht vom gespeicherten Programmstand ab: ${path}`);
  }
}
