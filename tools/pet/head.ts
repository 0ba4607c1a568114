/** The head: a round face under a cap of wool, between ears and horns. */
import { drawFeatures, HEAD, surfaceOf, times } from "./face";
import { INK, n, OUTLINE } from "./ink";
import type { Pose } from "./pose";
import { add, mix, type Seen, SIDE, scale, seen, turned, type Vector } from "./space";
import { apart, directions, wool } from "./wool";

/**
 * Keeps the top and the back and leaves the face bare. A direction with forward -0.3 and up -0.7
 * falls out, since places that low count only when forward is below -0.5.
 */
const CAP = directions(60).filter(
  ([forward, up]) => up > 0.5 || (forward < -0.05 && (up > -0.62 || forward < -0.5)),
);
const CAP_CURLS = apart(CAP, 0.8);

export function drawHead(pose: Pose, middle: Vector): string {
  const { head, ears = 0.3 } = pose;
  const surface = surfaceOf(head, middle);
  const { at, centre } = surface;
  const cap = CAP.map((direction, index) => ({
    curl: CAP_CURLS.has(direction),
    ...seen(add(middle, turned(times(scale(direction, 0.92), HEAD), head))),
    r: (0.046 + 0.006 * Math.sin(index * 1.9)) * SIDE,
  }));
  // The two filters are exact opposites, so no tuft is lost or drawn twice: this part goes under
  // the face, the other over it and over the nearer horns.
  const backCap = cap.filter(({ near }) => near <= centre.near + 0.03);
  const frontCap = cap.filter(({ near }) => near > centre.near + 0.03);
  // The face keeps this outline however the head turns; the features, wool, ears and horns show
  // the turn.
  const radius = SIDE * HEAD[2];
  const face = `<ellipse cx="${n(centre.x)}" cy="${n(centre.y)}" rx="${n(radius * 0.97 + OUTLINE)}" ry="${n(HEAD[1] * SIDE + OUTLINE)}" fill="${INK}"/>
    <ellipse cx="${n(centre.x)}" cy="${n(centre.y)}" rx="${n(radius * 0.97)}" ry="${n(HEAD[1] * SIDE)}" fill="url(#skin)"/>`;

  const drawnEars = [1, -1].map((side) => {
    const base = at(1.35 * side, 0.42, 1.02);
    // Ears below 0 or above 1 carry on along the same line, and the poses use that. At 0.3 the
    // angle is -0.16, and the tip stands about 0.026 above the head's middle.
    const tipAngle = mix(-0.55, 0.75, ears);
    const tip = seen(
      add(
        middle,
        turned([-0.03, 0.05 + 0.15 * Math.sin(tipAngle), side * (0.15 + 0.13 * Math.cos(tipAngle))], head),
      ),
    );
    return { svg: ear(base, tip), near: base.near };
  });
  const horns = [1, -1].map((side) => {
    const base = at(0.95 * side, 1.0, 1);
    const tip = seen(add(middle, turned([-0.005, 0.178, side * 0.105], head)));
    return { svg: horn(base, tip), near: base.near };
  });
  // The comparison with isBehind is made last, so a part belongs to exactly one of the two calls.
  // Its base decides, and a base level with the head's middle counts as in front.
  const behind = (parts: { svg: string; near: number }[], isBehind: boolean) =>
    parts
      .filter(({ near }) => near < centre.near === isBehind)
      .map(({ svg }) => svg)
      .join("");

  const size = head.size ?? 1;
  // Takes back what the growth would move the middle: at x 500 and a size of 1.38 the shift is
  // -190, and 500 * 1.38 - 190 = 500.
  const [x, y] = [n(centre.x * (1 - size)), n(centre.y * (1 - size))];
  return [
    `<g transform="translate(${x} ${y}) scale(${size})">`,
    behind(drawnEars, true),
    behind(horns, true),
    backCap.length ? wool(backCap) : "",
    face,
    drawFeatures(surface, pose),
    behind(horns, false),
    frontCap.length ? wool(frontCap) : "",
    behind(drawnEars, false),
    "</g>",
  ].join("");
}

function ear(base: Seen, tip: Seen): string {
  const [dx, dy] = [tip.x - base.x, tip.y - base.y];
  // A tip seen straight over its base has a length of 0, and the 1 keeps the division finite.
  const length = Math.hypot(dx, dy) || 1;
  const [px, py] = [(-dy / length) * 0.055 * SIDE, (dx / length) * 0.055 * SIDE];
  // Two curves run from the base to the tip and back. A smaller part makes the leaf narrower and a
  // smaller end makes it shorter, which gives the inner ear.
  const leaf = (part: number, end: number) => {
    const at = (along: number, across: number) =>
      `${n(base.x + dx * along + px * across * part)} ${n(base.y + dy * along + py * across * part)}`;
    return `M${at(0, 0.45)}C${at(0.3, 1.35)} ${at(0.85, 1.2)} ${at(end, 0)}C${at(0.85, -1.2)} ${at(0.3, -1.35)} ${at(0, -0.45)}z`;
  };
  return `<path d="${leaf(1, 1)}" fill="#bfaef0" stroke="${INK}" stroke-width="${2 * OUTLINE}" stroke-linejoin="round" paint-order="stroke"/>
    <path d="${leaf(0.55, 0.86)}" fill="#f3a9b8"/>`;
}

/** A blunt nub with a ring, as young animals have them. */
function horn(base: Seen, tip: Seen): string {
  const at = (part: number) => `${n(mix(base.x, tip.x, part))} ${n(mix(base.y, tip.y, part))}`;
  const bend = `${n(mix(base.x, tip.x, 0.75))} ${n(mix(base.y, tip.y, 0.4))}`;
  const line = (from: number) => `M${at(from)}Q${bend} ${at(1)}`;
  const width = 0.047 * SIDE;
  // From wide to narrow: the ink shows as an edge around the horn, and the lightest stroke begins
  // 45% of the way to the tip.
  return `<g fill="none" stroke-linecap="round"><path d="${line(0)}" stroke="${INK}" stroke-width="${width + 2 * OUTLINE}"/>
    <path d="${line(0)}" stroke="#eda55a" stroke-width="${width}"/>
    <path d="${line(0.45)}" stroke="#ffd795" stroke-width="${width * 0.62}"/></g>`;
}
