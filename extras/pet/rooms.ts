/** The way of a patrol: which windows it leads through, and where it passes from one into the next. */
import type { PetWindowRect2000 } from "../../shared/bridge";
import type { PetRole } from "./visit";

/** A place in a window: parts of its width and height, beyond its edges below 0 and above 1. */
export type RoomPoint = readonly [x: number, y: number];

interface PetPassage {
  from: RoomPoint;
  to: RoomPoint;
  face: 1 | -1;
}

export const clamp = (value: number, least = 0, most = 1) => Math.max(least, Math.min(most, value));

const centreOf = ({ x, y, w, h }: PetWindowRect2000): RoomPoint => [x + w / 2, y + h / 2];

/** The windows' places in the list: always on to the nearest one that is left. */
export function petRoute2000(rooms: readonly PetWindowRect2000[], start: PetRole, count: number): number[] {
  const first = rooms.findIndex(({ role }) => role === start);
  if (first < 0) return [];
  const route = [first];
  let candidates = rooms.map((_, index) => index).filter((index) => index !== first);
  while (candidates.length > 0 && route.length < count) {
    const [x, y] = centreOf(rooms[route.at(-1) as number] as PetWindowRect2000);
    const distance = (index: number) => {
      const [otherX, otherY] = centreOf(rooms[index] as PetWindowRect2000);
      return Math.hypot(otherX - x, otherY - y);
    };
    const [next, ...others] = candidates.toSorted((a, b) => distance(a) - distance(b));
    route.push(next as number);
    candidates = others;
  }
  return route;
}

/** Out of one window and into the next, at the height or breadth that they share. */
export function petRoomPassage2000(from: PetWindowRect2000, to: PetWindowRect2000): PetPassage {
  const [fromX, fromY] = centreOf(from);
  const [toX, toY] = centreOf(to);
  const isHorizontal = Math.abs(toX - fromX) >= Math.abs(toY - fromY);
  const isForward = (isHorizontal ? toX - fromX : toY - fromY) >= 0;
  const sideOf = ({ x, y, w, h }: PetWindowRect2000) =>
    isHorizontal ? { start: y, size: h } : { start: x, size: w };
  const [a, b] = [sideOf(from), sideOf(to)];
  const low = Math.max(a.start, b.start);
  const high = Math.min(a.start + a.size, b.start + b.size);
  const crossing = low + (high - low) * (high > low ? 0.74 : 0.5);
  const place = (edge: number, { start, size }: { start: number; size: number }): RoomPoint => {
    const along = clamp((crossing - start) / size, 0.25, 0.88);
    return isHorizontal ? [edge, along] : [along, edge];
  };
  return { from: place(isForward ? 1 : 0, a), to: place(isForward ? 0 : 1, b), face: isForward ? 1 : -1 };
}
