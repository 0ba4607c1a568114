/** The file that remembers where the windows stand. */
import { mkdirSync, readFileSync, renameSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import type { Rectangle } from "../../desktop/desktop";
import type { WindowMode, WindowRole } from "../../shared/bridge";
import { settingsNames } from "../../shared/data-names";
import { isPlainRecord, objectOf } from "../../shared/json";
import { writeNewFile } from "../files/atomic-write";

const LARGEST = 1024 * 1024;

/** Where a window stands. */
export interface WindowPlacement110 {
  /** Its place while it is neither maximised nor full-screen. */
  bounds: Rectangle;
  displayId: number;
  displayBounds: Rectangle;
  fullscreen: boolean;
  maximized: boolean;
}

type Placements = Record<string, Record<string, WindowPlacement110>>;

interface LayoutFile {
  mode: WindowMode;
  /** Windows that were left open. */
  open: { r2: { spectrum: boolean; library: boolean } };
  /** Places that were noted by themselves, by the mode and the displays with their ids. */
  profiles: Placements;
  /** Places that the user confirmed, by the arrangement of the displays. */
  confirmedPositions: Placements;
}

/** What a place in the file holds; only its use shows whether it is one. */
export function placementIn(
  placements: unknown,
  key: string,
  role: WindowRole,
): Partial<WindowPlacement110> | undefined {
  const roles = isPlainRecord(placements) && Object.hasOwn(placements, key) ? placements[key] : undefined;
  const placement = isPlainRecord(roles) && Object.hasOwn(roles, role) ? roles[role] : undefined;
  return isPlainRecord(placement) ? placement : undefined;
}

export function readLayoutFile(directory: string): LayoutFile {
  const stored = readRecord(join(directory, settingsNames.windowLayout));
  const open = objectOf(objectOf(stored.open).r2);
  const placements = (value: unknown) => (isPlainRecord(value) ? (value as Placements) : {});
  return {
    mode: stored.mode === undefined || stored.mode === "dj" ? "dj" : "r2",
    open: { r2: { spectrum: open.spectrum === true, library: open.library === true } },
    profiles: placements(stored.profiles),
    confirmedPositions: placements(stored.confirmedPositions),
  };
}

/** Places from the time before there were modes, by role. */
export function readFormerPlaces(directory: string): Record<string, unknown> {
  return readRecord(join(directory, settingsNames.formerWindowLayout));
}

/** Whether the file could be written. The answer to a confirmation waits for it. */
export function writeLayoutFile(directory: string, layout: LayoutFile): boolean {
  const { confirmedPositions, mode, open, profiles } = layout;
  const text = JSON.stringify({ mode, open, profiles, confirmedPositions });
  if (Buffer.byteLength(text) > LARGEST) return false;
  const file = join(directory, settingsNames.windowLayout);
  const temporary = `${file}.tmp`;
  try {
    mkdirSync(directory, { recursive: true });
    // One may be left of a program that was ended.
    rmSync(temporary, { force: true });
    writeNewFile(temporary, text);
    renameSync(temporary, file);
    return true;
  } catch {
    try {
      rmSync(temporary, { force: true });
    } catch {
      // It goes with the next write.
    }
    return false;
  }
}

function readRecord(file: string): Record<string, unknown> {
  try {
    if (statSync(file).size > LARGEST) return {};
    return objectOf(JSON.parse(readFileSync(file, "utf8")));
  } catch {
    return {};
  }
}
