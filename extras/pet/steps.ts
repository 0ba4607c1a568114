/** What the scenes have in common: their steps, and which picture of the guest shows when. */
import type { PetWindowRect2000 } from "../../shared/bridge";
import type { PetPainter, Sprite } from "./painter";
import type { RoomPoint } from "./rooms";
import type { PetVisit2000 } from "./visit";

export interface PetSceneStep2000 {
  name: string;
  /** In milliseconds. */
  duration: number;
  /** How it looks at a share of the duration, and after so many milliseconds. */
  paint(progress: number, elapsed: number): void;
  /** The sound that begins with it. */
  effect?: "growl" | "impact";
}

/** What a scene is made with. */
export interface Stage {
  paint: PetPainter;
  visit: PetVisit2000;
  /** The start room. */
  home: number;
  area: PetWindowRect2000;
  base: number;
  draw(): number;
  /** Paints a sprite at a place of the start room. */
  show(place: RoomPoint, sprite: Omit<Sprite, "x" | "y">): void;
}

export const walking = (elapsed: number) => Math.floor(elapsed / 111) % 8;
export const running = (elapsed: number) => Math.floor(elapsed / 80) % 8;
export function blinking(elapsed: number): number {
  if (elapsed >= 260 && elapsed < 415) return 11;
  return elapsed >= 415 && elapsed < 545 ? 10 : 8;
}
