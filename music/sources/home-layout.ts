/** The home layout: two fixed network folders, and other sources only while travelling without them. */
import { constants } from "node:fs";
import { access, lstat } from "node:fs/promises";
import { joinRunning } from "../../shared/async";
import type { MusicSourceId, MusicSourceKind, SourceMode } from "../../shared/music";
import { HOME_FOLDERS } from "../device";
import type { Library } from "../library";
import { folderKey } from "./one-drive-folders";
import type { SourceState } from "./state";

const PROBE_MS = 8000;
const STEP_MS = 1600;

/** Whether the folder is the fixed one of its place. */
export function homeLocation(role: MusicSourceId, root: string | null | undefined): boolean {
  if (role !== "primary" && role !== "fallback") return false;
  return typeof root === "string" && folderKey(root) === folderKey(HOME_FOLDERS[role]);
}

export function allowedInMode6800({
  role,
  root,
  mode,
  nas,
  sourceKind,
}: {
  role: MusicSourceId;
  root?: string | null | undefined;
  mode?: SourceMode | undefined;
  nas?: SourceState["nas"];
  /** The kind of the folder. */
  sourceKind?: MusicSourceKind | undefined;
}): boolean {
  if (homeLocation(role, root)) return true;
  const isAway = mode === "travel" && nas !== undefined && !nas.primary && !nas.fallback;
  return isAway && (role === "share1990" || (role === "additional" && sourceKind === "onedrive"));
}

/** Looks whether the two network folders are there; never fails. */
export function createHomeProbe(library: Library, state: SourceState): (force?: boolean) => Promise<void> {
  let lastEnd = Number.NEGATIVE_INFINITY;

  async function isReachable(folder: string): Promise<boolean> {
    try {
      const entry = await library.deadline(folder, () => lstat(folder), STEP_MS);
      if (!entry.isDirectory()) return false;
      await library.deadline(folder, () => access(folder, constants.R_OK), STEP_MS);
      return true;
    } catch {
      return false;
    }
  }

  const probe = joinRunning(async () => {
    const [primary, fallback] = await Promise.all([
      isReachable(HOME_FOLDERS.primary),
      isReachable(HOME_FOLDERS.fallback),
    ]);
    if (library.closed) return;
    const before = state.nas;
    state.nas = { primary, fallback };
    lastEnd = performance.now();
    if (before?.primary === primary && before.fallback === fallback) return;
    library.sources.changedSources3000();
    const isAway = !primary && !fallback && library.device.settings.sourceMode6800 === "travel";
    if (isAway && library.initialized) library.extensions.refreshCloud1990().catch(() => undefined);
  });

  return async (force = false) => {
    if (!library.options.personalHome6800 || library.closed) return;
    if (force || performance.now() - lastEnd >= PROBE_MS) await probe();
  };
}
