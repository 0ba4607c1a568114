/** One visit of the little guest, as all windows know it. Each works out the same animation from it. */
import type { PetWindowRect2000 } from "../../shared/bridge";
import { isNumberWithin, isText, isWholeNumber } from "../../shared/checks";
import { isPlainRecord } from "../../shared/json";

export type PetRole = PetWindowRect2000["role"];

export const petScenes2000 = ["patrol", "peek", "approach", "impact"] as const;
type RandomScene = (typeof petScenes2000)[number];

export interface PetVisit2000 {
  id: string;
  /** The first visit after the switch is `intro`. */
  scene: RandomScene | "intro";
  /** What every random choice of the scene follows from. */
  seed: number;
  /** The window in which the scene begins. */
  start: PetRole;
  /** How many windows a patrol walks through. */
  count: number;
  /** Where the windows lie on the screen. */
  rooms: readonly PetWindowRect2000[];
  /** When it begins, by the wall clock. */
  at: number;
}

export const PET_CHANNEL = "kf-krallmor2000";

export type PetMessage =
  /** From the main window. */
  | { kind: "visit"; visit: PetVisit2000 }
  | { kind: "clear" }
  /** From the display window: it came; the user sends the guest away. */
  | { kind: "hello" }
  | { kind: "dismiss"; id: string };

const ROLES: readonly unknown[] = ["main", "spectrum", "library", "queue"] satisfies PetRole[];
const SCENES: readonly unknown[] = [...petScenes2000, "intro"];
/** A visit that begins further away was meant for another time, or the clock was set. */
const NEAR_MS = 60_000;

const isRole = (value: unknown): value is PetRole => ROLES.includes(value);

/** What of a value can be walked through, with one room for each role. */
export function normalizePetRooms2000(value: unknown): PetWindowRect2000[] {
  const rooms = new Map<PetRole, PetWindowRect2000>();
  for (const room of Array.isArray(value) ? value : []) {
    if (!isPlainRecord(room)) continue;
    const { role, x, y, w, h } = room;
    if (!isRole(role) || rooms.has(role)) continue;
    if (isNumber(x) && isNumber(y) && isNumber(w) && isNumber(h) && w > 0 && h > 0) {
      rooms.set(role, { role, x, y, w, h });
    }
  }
  return [...rooms.values()];
}

const isNumber = (value: unknown): value is number => Number.isFinite(value);

/** A visit that another window tells of, or nothing when it can't be shown now. */
export function receivedPetVisit(value: unknown, now = Date.now()): PetVisit2000 | undefined {
  if (!isPlainRecord(value)) return undefined;
  const { id, scene, seed, start, count, at } = value;
  if (!isText(id, 60) || !SCENES.includes(scene) || !Number.isInteger(seed) || !isRole(start))
    return undefined;
  if (!isWholeNumber(count, 1, 4) || !isNumberWithin(at, now - NEAR_MS, now + NEAR_MS)) return undefined;
  return { ...(value as unknown as PetVisit2000), rooms: normalizePetRooms2000(value.rooms) };
}
