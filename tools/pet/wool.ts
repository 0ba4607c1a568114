/** Wool is made of round puffs, so it looks woolly from every side. */
import { INK, n, OUTLINE } from "./ink";
import { add, type Seen, scale, type Vector } from "./space";

interface Puff extends Seen {
  r: number;
  curl?: boolean;
}

/** Evenly spread over a ball, by the golden angle. */
export function directions(count: number): Vector[] {
  return Array.from({ length: count }, (_, index) => {
    const up = 1 - (2 * (index + 0.5)) / count;
    const round = Math.sqrt(1 - up * up);
    const angle = index * Math.PI * (3 - Math.sqrt(5));
    return [round * Math.cos(angle), up, round * Math.sin(angle)];
  });
}

/** Those that stand apart from each other. */
export function apart(all: readonly Vector[], distance: number): ReadonlySet<Vector> {
  const chosen: Vector[] = [];
  for (const each of all) {
    if (chosen.every((other) => Math.hypot(...add(each, scale(other, -1))) > distance)) chosen.push(each);
  }
  return new Set(chosen);
}

/** Each clip of a picture needs a name of its own. */
let clips = 0;

/** Puffs of wool that have grown together. */
export function wool(puffs: readonly Puff[], shadow?: Puff): string {
  const sorted = puffs.toSorted((a, b) => a.near - b.near);
  const circles = (more: number) =>
    sorted.map(({ x, y, r }) => `<circle cx="${n(x)}" cy="${n(y)}" r="${n(r + more)}"/>`).join("");
  const left = Math.min(...puffs.map(({ x, r }) => x - r));
  const right = Math.max(...puffs.map(({ x, r }) => x + r));
  const top = Math.min(...puffs.map(({ y, r }) => y - r));
  const bottom = Math.max(...puffs.map(({ y, r }) => y + r));
  const middle = sorted.reduce((sum, { near }) => sum + near, 0) / sorted.length + 0.03;
  const clip = `wool${clips++}`;
  const curls = sorted
    .filter(({ curl, near }) => curl && near > middle)
    .map(
      ({ x, y, r }) =>
        `M${n(x - 0.5 * r)} ${n(y + 0.25 * r)}a${n(0.5 * r)} ${n(0.5 * r)} 0 1 0 ${n(0.42 * r)} ${n(-0.72 * r)}`,
    );
  return `<g fill="${INK}">${circles(OUTLINE)}</g><g fill="url(#wool)">${circles(0)}</g>
    <clipPath id="${clip}">${circles(0)}</clipPath>
    <rect clip-path="url(#${clip})" fill="url(#shade)" x="${n(left)}" y="${n(top)}" width="${n(right - left)}" height="${n(bottom - top)}"/>
    ${shadow ? `<circle clip-path="url(#${clip})" cx="${n(shadow.x)}" cy="${n(shadow.y)}" r="${n(shadow.r)}" fill="url(#under)"/>` : ""}
    <path d="${curls.join("")}" fill="none" stroke="#7c63bd" stroke-opacity=".42" stroke-width="5" stroke-linecap="round"/>`;
}
