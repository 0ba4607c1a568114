/**
 * The one drawing of the little guest: a woolly animal with a lamb's ears, made of round parts that stand in a space. So it
 * can be seen from every side, and each picture of it shows the same animal.
 */
import {
  add,
  GROUND,
  mix,
  type Seen,
  SIDE,
  scale,
  seen,
  type Turn,
  towards,
  turned,
  type Vector,
} from "./space";

export interface Pose {
  /** The body. */
  body: Turn & { place: Vector /** Taller above 1, flatter below. */; stretch?: number };
  /** The head's middle counts from the body's. */
  head: Turn & { place: Vector /** Larger when it comes close to the viewer. */; size?: number };
  /** Front left, front right, back left, back right. */
  feet: readonly Vector[];
  /** The front paws are stretched towards the viewer, so large, and show their pads. */
  paws?: number;
  /** From hanging (0) to lifted (1). */
  ears?: number;
  eyes?: "open" | "half" | "closed" | "cross" | "squeezed" | "wide";
  mouth?: "calm" | "growl" | "cheer" | "pressed";
  tail?: number;
}

const INK = "#4b3768";
const COLOURS = `
  <radialGradient id="wool" cx=".62" cy=".3" r=".78"><stop offset="0" stop-color="#ebe3ff"/><stop offset=".6" stop-color="#d8cbfa"/><stop offset="1" stop-color="#bfaeec"/></radialGradient>
  <radialGradient id="shade" cx=".66" cy=".2" r=".95"><stop offset=".35" stop-color="#6b4fae" stop-opacity="0"/><stop offset="1" stop-color="#5a3f9c" stop-opacity=".62"/></radialGradient>
  <radialGradient id="skin" cx=".62" cy=".3" r=".8"><stop offset="0" stop-color="#fffaf1"/><stop offset=".6" stop-color="#ffe9d2"/><stop offset="1" stop-color="#eebfae"/></radialGradient>
  <radialGradient id="paw" cx=".6" cy=".2" r=".9"><stop offset="0" stop-color="#fff3e2"/><stop offset=".6" stop-color="#f8d9c2"/><stop offset="1" stop-color="#d69f9b"/></radialGradient>
  <linearGradient id="leg" x1="0" x2="0" y1="0" y2="1"><stop offset="0" stop-color="#b98a9c"/><stop offset="1" stop-color="#f3cdb8"/></linearGradient>
  <linearGradient id="horn" x1="0" x2="0" y1="0" y2="1"><stop offset="0" stop-color="#ffdf9a"/><stop offset="1" stop-color="#e59a4e"/></linearGradient>
  <radialGradient id="eye" cx=".5" cy=".8" r=".8"><stop offset="0" stop-color="#7a4fb8"/><stop offset=".55" stop-color="#37215f"/><stop offset="1" stop-color="#21133f"/></radialGradient>
  <radialGradient id="under"><stop offset=".72" stop-color="#513893" stop-opacity=".42"/><stop offset="1" stop-color="#513893" stop-opacity="0"/></radialGradient>
  <radialGradient id="blush"><stop offset="0" stop-color="#ff8f9c" stop-opacity=".55"/><stop offset="1" stop-color="#ff8f9c" stop-opacity="0"/></radialGradient>`;
export const colours = `<defs>${COLOURS}</defs>`;

const BODY: Vector = [0.2, 0.155, 0.165];
const HEAD: Vector = [0.15, 0.142, 0.168];
const OUTLINE = 5.5;
/** How much of a picture it fills. */
const SIZE = 1.2;

const n = (value: number) => Math.round(value * 10) / 10;

interface Puff extends Seen {
  r: number;
  curl?: boolean;
}

/** Evenly spread over a ball, by the golden angle. */
function directions(count: number): Vector[] {
  return Array.from({ length: count }, (_, index) => {
    const up = 1 - (2 * (index + 0.5)) / count;
    const round = Math.sqrt(1 - up * up);
    const angle = index * Math.PI * (3 - Math.sqrt(5));
    return [round * Math.cos(angle), up, round * Math.sin(angle)];
  });
}

/** Those that stand apart from each other. */
function apart(all: readonly Vector[], distance: number): ReadonlySet<Vector> {
  const chosen: Vector[] = [];
  for (const each of all) {
    if (chosen.every((other) => Math.hypot(...add(each, scale(other, -1))) > distance)) chosen.push(each);
  }
  return new Set(chosen);
}

const COAT = directions(44);
const COAT_CURLS = apart(COAT, 0.72);
const TAIL = directions(9);
const CAP = directions(60).filter(
  ([forward, up]) => up > 0.5 || (forward < -0.05 && (up > -0.62 || forward < -0.5)),
);
const CAP_CURLS = apart(CAP, 0.8);

const times = (a: Vector, b: Vector): Vector => [a[0] * b[0], a[1] * b[1], a[2] * b[2]];

let clips = 0;
/** Puffs of wool that have grown together. */
function wool(puffs: readonly Puff[], shadow?: Puff): string {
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

/** Draws the animal into a picture of `SIDE`. */
export function drawAnimal(pose: Pose): string {
  const { body } = pose;
  const stretch = body.stretch ?? 1;
  const onBody = (point: Vector) =>
    add(
      turned([body.place[0], 0, body.place[2]], { turn: body.turn }),
      add([0, body.place[1], 0], turned(point, body)),
    );
  const size: Vector = [BODY[0] / Math.sqrt(stretch), BODY[1] * stretch, BODY[2] / Math.sqrt(stretch)];
  const coat = COAT.map((direction, index) => ({
    curl: COAT_CURLS.has(direction),
    ...seen(onBody(times(scale(direction, 0.86), size))),
    r: (0.056 + 0.009 * Math.sin(index * 2.4)) * SIDE,
  }));
  const tailEnd: Vector = [-size[0] - 0.045, 0.075 + 0.02 * (pose.tail ?? 0), 0.035 * (pose.tail ?? 0)];
  const tail = TAIL.map((direction) => ({
    ...seen(onBody(add(tailEnd, scale(direction, 0.032)))),
    r: 0.03 * SIDE,
  }));
  const legs = pose.feet
    .map((foot, index) => drawLeg(foot, index, onBody, body))
    .toSorted((a, b) => a.near - b.near);
  const { paws = 0 } = pose;
  const behind = paws ? legs.filter(({ isFront }) => !isFront) : legs;
  const chin = seen(onBody(pose.head.place));
  const isTailSeen = Math.cos(body.turn) < 0;
  const svg = (parts: { svg: string }[]) => parts.map((part) => part.svg).join("");
  return [
    `<g transform="translate(${n((SIDE / 2) * (1 - SIZE))} ${n(GROUND * (1 - SIZE))}) scale(${SIZE})">`,
    isTailSeen ? "" : wool(tail),
    svg(behind),
    wool(coat, { x: chin.x - 0.02 * SIDE, y: chin.y + 0.045 * SIDE, r: 0.165 * SIDE, near: chin.near }),
    isTailSeen ? wool(tail) : "",
    drawHead(pose, onBody(pose.head.place)),
    paws
      ? pose.feet
          .slice(0, 2)
          .map((paw) => drawPaw(seen(turned(paw, { turn: body.turn })), paws))
          .join("")
      : "",
    "</g>",
  ].join("");
}

/** The underside of a paw. */
function drawPaw({ x, y }: Seen, size: number): string {
  const r = 0.058 * SIDE * size;
  const pads = [-0.58, 0, 0.58].map(
    (part) =>
      `<circle cx="${n(x + part * r)}" cy="${n(y - (0.42 + 0.2 * (1 - Math.abs(part) / 0.58)) * r)}" r="${n(0.2 * r)}"/>`,
  );
  return `<ellipse cx="${n(x)}" cy="${n(y)}" rx="${n(1.06 * r)}" ry="${n(r)}" fill="url(#paw)" stroke="${INK}" stroke-width="${2 * OUTLINE}" paint-order="stroke"/>
    <g fill="#ef8fa0">${pads.join("")}<ellipse cx="${n(x)}" cy="${n(y + 0.28 * r)}" rx="${n(0.46 * r)}" ry="${n(0.34 * r)}"/></g>`;
}

/** Its face alone. */
export function drawFace(): string {
  const face = drawHead(
    { body: { turn: 0, place: [0, 0, 0] }, head: { turn: 0, place: [0, 0, 0] }, feet: [], ears: 0.85 },
    [0, 0.36, 0],
  );
  return `<g transform="translate(-330 -345) scale(1.66)">${face}</g>`;
}

function drawLeg(foot: Vector, index: number, onBody: (point: Vector) => Vector, body: Pose["body"]) {
  const isFront = index < 2;
  const side = index % 2 === 0 ? 1 : -1;
  const hip = seen(onBody([isFront ? 0.1 : -0.115, -0.06, 0.085 * side]));
  const end = seen(turned(foot, { turn: body.turn }));
  const [w, h] = [0.05 * SIDE, 0.036 * SIDE];
  const ahead = Math.sin(body.turn) * 0.012 * SIDE;
  const top = end.y - h;
  const line = `M${n(hip.x)} ${n(hip.y)}Q${n(mix(hip.x, end.x, 0.35))} ${n(mix(hip.y, top, 0.75))} ${n(end.x)} ${n(top)}`;
  const toes = [-0.34, 0.34].map((part) => {
    const x = end.x + ahead + part * w + Math.sin(body.turn) * 0.2 * w;
    return `M${n(x)} ${n(end.y - 0.95 * h)}q${n(Math.sin(body.turn) * 5)} ${n(0.35 * h)} 0 ${n(0.62 * h)}`;
  });
  const svg = `<g stroke-linecap="round" fill="none"><path d="${line}" stroke="${INK}" stroke-width="${0.068 * SIDE + 2 * OUTLINE}"/>
    <ellipse cx="${n(end.x + ahead)}" cy="${n(end.y - h)}" rx="${w + OUTLINE}" ry="${h + OUTLINE}" fill="${INK}"/>
    <path d="${line}" stroke="#e9bfb3" stroke-width="${0.068 * SIDE}"/></g>
    <ellipse cx="${n(end.x + ahead)}" cy="${n(end.y - h)}" rx="${w}" ry="${h}" fill="url(#paw)"/>
    <path d="${toes.join("")}" fill="none" stroke="${INK}" stroke-opacity=".55" stroke-width="5" stroke-linecap="round"/>`;
  return { svg, near: end.near, isFront };
}

function drawHead(pose: Pose, middle: Vector): string {
  const { head, eyes = "open", ears = 0.3 } = pose;
  const at = (left: number, up: number, out = 1) =>
    seen(add(middle, turned(times(scale(towards(left, up), out), HEAD), head)));
  const centre = seen(middle);

  /** A spot on the face, as the roundness of the head lets it be seen. */
  const spot = (left: number, up: number, wide: number, high: number) => {
    const points = Array.from({ length: 28 }, (_, index) => {
      const angle = (index / 28) * 2 * Math.PI;
      const { x, y } = at(left + Math.cos(angle) * wide, up + Math.sin(angle) * high);
      return `${n(x)} ${n(y)}`;
    });
    return `M${points.join("L")}z`;
  };
  const line = (...points: [number, number][]) =>
    `M${points
      .map(([left, up]) => at(left, up))
      .map(({ x, y }) => `${n(x)} ${n(y)}`)
      .join("L")}`;
  const arc = (left: number, up: number, wide: number, high: number) =>
    line(
      ...Array.from({ length: 13 }, (_, index): [number, number] => {
        const part = index / 6 - 1;
        return [left + part * wide, up + high * (1 - part * part)];
      }),
    );
  const isSeen = (left: number, up: number) => at(left, up).near > centre.near + 0.012;

  const cap = CAP.map((direction, index) => ({
    curl: CAP_CURLS.has(direction),
    ...seen(add(middle, turned(times(scale(direction, 0.92), HEAD), head))),
    r: (0.046 + 0.006 * Math.sin(index * 1.9)) * SIDE,
  }));
  const backCap = cap.filter(({ near }) => near <= centre.near + 0.03);
  const frontCap = cap.filter(({ near }) => near > centre.near + 0.03);
  const radius = SIDE * HEAD[2];
  const face = `<ellipse cx="${n(centre.x)}" cy="${n(centre.y)}" rx="${n(radius * 0.97 + OUTLINE)}" ry="${n(HEAD[1] * SIDE + OUTLINE)}" fill="${INK}"/>
    <ellipse cx="${n(centre.x)}" cy="${n(centre.y)}" rx="${n(radius * 0.97)}" ry="${n(HEAD[1] * SIDE)}" fill="url(#skin)"/>`;

  const drawnEars = [1, -1].map((side) => {
    const base = at(1.35 * side, 0.42, 1.02);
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
  const behind = (parts: { svg: string; near: number }[], isBehind: boolean) =>
    parts
      .filter(({ near }) => near < centre.near === isBehind)
      .map(({ svg }) => svg)
      .join("");

  const eyeParts = [1, -1].filter((side) => isSeen(0.5 * side, 0)).map((side) => drawEye(side));
  function drawEye(side: number): string {
    const left = 0.47 * side;
    const stroke = `fill="none" stroke="${INK}" stroke-width="11" stroke-linecap="round" stroke-linejoin="round"`;
    if (eyes === "closed") return `<path d="${arc(left, -0.06, 0.19, -0.1)}" ${stroke}/>`;
    if (eyes === "squeezed") {
      return `<path d="${line([left + 0.16 * side, 0.14], [left - 0.13 * side, 0], [left + 0.16 * side, -0.14])}" ${stroke}/>`;
    }
    const isHalf = eyes === "half";
    const [wide, high] = eyes === "wide" ? [0.2, 0.29] : [0.185, isHalf ? 0.15 : 0.265];
    const shine = at(left, 0);
    // Seen from the side, an eye is narrow.
    const narrow = Math.min(1, (shine.near - centre.near) / 0.11);
    const glint = (right: number, down: number, size: number, colour: string) =>
      `<ellipse cx="${n(shine.x + right * narrow)}" cy="${n(shine.y + down)}" rx="${n(size * narrow)}" ry="${n(size)}" fill="${colour}"/>`;
    const brow = `<path d="${line([left + 0.26 * side, 0.4], [left - 0.2 * side, 0.16])}" ${stroke}/>`;
    return [
      `<path d="${spot(left, isHalf ? -0.06 : 0, wide, high)}" fill="url(#eye)"/>`,
      isHalf ? glint(7, 1, 7, "#fff") : glint(8, -15, 10.5, "#fff") + glint(-8, 14, 5, "#d9c4ff"),
      eyes === "cross" ? brow : "",
    ].join("");
  }
  const cheeks = [1, -1]
    .filter((side) => isSeen(0.8 * side, -0.3))
    .map((side) => `<path d="${spot(0.78 * side, -0.36, 0.24, 0.17)}" fill="url(#blush)"/>`);
  const flat = pose.mouth === "pressed" ? 1.6 : 1;
  const nose = `<path d="${spot(0, -0.2, 0.1 * flat, 0.07 * flat)}" fill="#e8788f"/>`;
  const mouth = drawMouth();
  function drawMouth(): string {
    const stroke = `fill="none" stroke="${INK}" stroke-width="8" stroke-linecap="round" stroke-linejoin="round"`;
    if (pose.mouth === "growl") {
      const tooth = (side: number) =>
        `<path d="${line([0.17 * side, -0.4], [0.12 * side, -0.53], [0.07 * side, -0.4])}z" fill="#fff"/>`;
      return `<path d="${spot(0, -0.47, 0.25, 0.12)}" fill="#6b2b52" stroke="${INK}" stroke-width="7"/>${tooth(1)}${tooth(-1)}`;
    }
    if (pose.mouth === "cheer")
      return `<path d="${spot(0, -0.47, 0.15, 0.13)}" fill="#8a3560" stroke="${INK}" stroke-width="7"/>`;
    if (pose.mouth === "pressed") {
      return `<path d="${line([-0.2, -0.46], [-0.1, -0.4], [0, -0.46], [0.1, -0.4], [0.2, -0.46])}" ${stroke}/>`;
    }
    return `<path d="${arc(0.09, -0.35, 0.09, -0.08)}${arc(-0.09, -0.35, 0.09, -0.08)}" ${stroke}/>`;
  }
  const size = head.size ?? 1;
  const [x, y] = [n(centre.x * (1 - size)), n(centre.y * (1 - size))];
  return [
    `<g transform="translate(${x} ${y}) scale(${size})">`,
    behind(drawnEars, true),
    behind(horns, true),
    backCap.length ? wool(backCap) : "",
    face,
    ...cheeks,
    ...eyeParts,
    nose,
    mouth,
    behind(horns, false),
    frontCap.length ? wool(frontCap) : "",
    behind(drawnEars, false),
    "</g>",
  ].join("");
}

function ear(base: Seen, tip: Seen): string {
  const [dx, dy] = [tip.x - base.x, tip.y - base.y];
  const length = Math.hypot(dx, dy) || 1;
  const [px, py] = [(-dy / length) * 0.055 * SIDE, (dx / length) * 0.055 * SIDE];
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
  return `<g fill="none" stroke-linecap="round"><path d="${line(0)}" stroke="${INK}" stroke-width="${width + 2 * OUTLINE}"/>
    <path d="${line(0)}" stroke="#eda55a" stroke-width="${width}"/>
    <path d="${line(0.45)}" stroke="#ffd795" stroke-width="${width * 0.62}"/></g>`;
}
