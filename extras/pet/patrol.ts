/** The guest walks from window to window. */
import type { PetWindowRect2000 } from "../../shared/bridge";
import { lerp, petBase, pointIn } from "./painter";
import { clamp, petRoomPassage2000, petRoute2000, type RoomPoint } from "./rooms";
import { type PetSceneStep2000, type Stage, walking } from "./steps";

/** Where a way that ends at a window's edge really ends: so far outside that nothing is seen any more. */
function beyondEdge(
  [right, down]: RoomPoint,
  { w, h }: PetWindowRect2000,
  size: number,
  upright: number,
): RoomPoint {
  // In a window of 600 by 400 the patrol's size is about 246, so across is 0.19 and an entry at 0
  // begins at -0.19. Places that aren't exactly 0 or 1 stay as they are.
  const across = (size / (2 * w)) * 0.95;
  const along = (size / h) * upright;
  const push = (place: number, by: number) => (place === 0 ? -by : place === 1 ? 1 + by : place);
  return [push(right, across), push(down, along)];
}

/** Walks through one window or several. */
export function patrol({ draw, paint, visit: { count, rooms, start } }: Stage): PetSceneStep2000[] {
  // Without the start window the route is empty and there are no steps. Fewer windows than `count`
  // give a shorter route.
  const route = petRoute2000(rooms, start, count);
  // All three are drawn in this order, whether or not they matter for the route. Windows with the
  // same seed agree on the way only as long as that stays so.
  const fromTop = draw() < 0.3;
  const enterLeft = draw() < 0.5;
  const bobs = draw() < 0.68;
  const areas = route.map((index) => rooms[index] as PetWindowRect2000);
  // The passage at an index leads from that window of the route into the next, so a window's
  // arrival is found at index - 1. The first window has no arrival and the last no departure.
  const passages = areas
    .slice(1)
    .map((next, index) => petRoomPassage2000(areas[index] as PetWindowRect2000, next));
  const firstEntry: RoomPoint = fromTop ? [0.34, 0] : [enterLeft ? 0 : 1, 0.73];
  const lastExit: RoomPoint = [enterLeft ? 1 : 0, 0.76];
  let before = 0;
  return route.map((room, index) => {
    const area = areas[index] as PetWindowRect2000;
    const base = petBase(area);
    const size = base * 0.69;
    const [arrival, departure] = [passages[index - 1], passages[index]];
    const entry = arrival?.to ?? firstEntry;
    const exit = departure?.from ?? lastExit;
    // Straight up or down gives 0, and then the passage decides.
    const face = Math.sign(exit[0] - entry[0]) || (departure ?? arrival)?.face || 1;
    const from = pointIn(area, beyondEdge(entry, area, size, entry[1] === 0 ? 1.05 : 0.95));
    const to = pointIn(area, beyondEdge(exit, area, size, exit[1] === 1 ? 1.05 : 0.95));
    const turn = turningPoint(entry, exit);
    const way = turn ? [from, pointIn(area, turn), to] : [from, to];
    // At 0.47 pixels a millisecond, 940 pixels take 2000. Beyond the limits the pace gives way:
    // 5000 pixels are done in 4700.
    const duration = Math.round(clamp(lengthOf(way) / 0.47, 1200, 4700));
    // Kept for each window, as `before` has moved on by the time paint() runs.
    const walked = before;
    before += duration;
    return {
      name: "kontrollgang",
      duration,
      paint(progress, elapsed) {
        // Zero at the start, the middle and the end, so the feet cross the edges at the height
        // that was agreed.
        const bob = bobs ? Math.sin(2 * Math.PI * progress) * Math.sin(Math.PI * progress) * base * 0.11 : 0;
        const { ahead, x, y } = placeOn(way, progress);
        paint.sprite(room, {
          x,
          y: y + bob,
          size,
          face: (turn && Math.sign(ahead)) || face,
          frame: walking(elapsed + walked),
        });
      },
    };
  });
}

/** Who leaves a window at the edge where it came in has a look around first. Otherwise nobody would see it there. */
function turningPoint(entry: RoomPoint, exit: RoomPoint): RoomPoint | undefined {
  const isEdge = (place: number) => place === 0 || place === 1;
  // In on the left at 0.73 and out there at 0.5 turns at 0.5 across and 0.615 down.
  if (entry[0] === exit[0] && isEdge(entry[0])) return [0.5, (entry[1] + exit[1]) / 2];
  if (entry[1] === exit[1] && isEdge(entry[1])) return [(entry[0] + exit[0]) / 2, 0.75];
  return undefined;
}

type Way = readonly RoomPoint[];

const distance = (from: RoomPoint, to: RoomPoint) => Math.hypot(to[0] - from[0], to[1] - from[1]);
const lengthOf = (way: Way) =>
  way.slice(1).reduce((sum, point, index) => sum + distance(way[index] as RoomPoint, point), 0);

/** Where a share of the way ends, and how far it leads to the right there. */
function placeOn(way: Way, share: number): { x: number; y: number; ahead: number } {
  const [from, to, ...rest] = way as [RoomPoint, RoomPoint, ...RoomPoint[]];
  const whole = lengthOf(way);
  const first = distance(from, to) / whole;
  // Drops the finished leg and scales the share to the rest: with legs of 300 and 700, a share of
  // 0.65 becomes 0.35 / 0.7, half of the second leg.
  if (rest.length > 0 && share > first) return placeOn([to, ...rest], (share - first) / (1 - first));
  const part = share / first;
  return { x: lerp(from[0], to[0], part), y: lerp(from[1], to[1], part), ahead: to[0] - from[0] };
}
