/**
 * The one drawing of the little guest: a woolly animal with a lamb's ears, made of round parts that stand in a space. So it
 * can be seen from every side, and each picture of it shows the same animal.
 */
import { times } from "./face";
import { drawHead } from "./head";
import { INK, n, OUTLINE } from "./ink";
import type { BodyPose, Pose } from "./pose";
import { add, GROUND, mix, type Seen, SIDE, scale, seen, turned, type Vector } from "./space";
import { apart, directions, wool } from "./wool";

const BODY: Vector = [0.2, 0.155, 0.165];
/** How much of a picture it fills. */
const SIZE = 1.2;
const COAT = directions(44);
const COAT_CURLS = apart(COAT, 0.72);
const TAIL = directions(9);

/** Draws the animal into a picture of `SIDE`. */
export function drawAnimal(pose: Pose): string {
  const { body } = pose;
  const stretch = body.stretch ?? 1;
  // A point counts from the body's middle and takes the whole turn with pitch and roll. The middle
  // itself swings by turn alone and keeps its height, so a pitch tips the body without moving it
  // over the floor.
  const onBody = (point: Vector) =>
    add(
      turned([body.place[0], 0, body.place[2]], { turn: body.turn }),
      add([0, body.place[1], 0], turned(point, body)),
    );
  // The product of the three stays the same: at a stretch of 0.9 the height falls from 0.155 to
  // 0.1395 and the length grows from 0.2 to about 0.211.
  const size: Vector = [BODY[0] / Math.sqrt(stretch), BODY[1] * stretch, BODY[2] / Math.sqrt(stretch)];
  // The sine varies the radius between 47 and 65 units without chance, so a tuft keeps its size
  // from picture to picture.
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
  // Later parts cover earlier ones, so legs with farther feet come first.
  const legs = pose.feet
    .map((foot, index) => drawLeg(foot, index, onBody, body))
    .toSorted((a, b) => a.near - b.near);
  const { paws = 0 } = pose;
  // With paws the front legs are left out, and the paws are drawn last, over the head.
  const behind = paws ? legs.filter(({ isFront }) => !isFront) : legs;
  const chin = seen(onBody(pose.head.place));
  // Less than a quarter turn from the viewer, the tail lies behind the coat and is drawn before
  // it; beyond that it is drawn over it.
  const isTailSeen = Math.cos(body.turn) < 0;
  const svg = (parts: { svg: string }[]) => parts.map((part) => part.svg).join("");
  // Grows about the point (500, 880), so the middle and the ground line stay in place: 880 * 1.2 -
  // 176 = 880.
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

/** Its face alone. */
export function drawFace(): string {
  const face = drawHead(
    { body: { turn: 0, place: [0, 0, 0] }, head: { turn: 0, place: [0, 0, 0] }, feet: [], ears: 0.85 },
    [0, 0.36, 0],
  );
  // The head's middle lies near (500, 523), and the shift keeps it there: 500 * 1.66 - 330 = 500.
  return `<g transform="translate(-330 -345) scale(1.66)">${face}</g>`;
}

/**
 * The hip follows pitch and roll of the body, but the foot only its turn, so a foot stays where
 * the pose puts it while the body sinks or tips.
 */
function drawLeg(foot: Vector, index: number, onBody: (point: Vector) => Vector, body: BodyPose) {
  const isFront = index < 2;
  const side = index % 2 === 0 ? 1 : -1;
  const hip = seen(onBody([isFront ? 0.1 : -0.115, -0.06, 0.085 * side]));
  const end = seen(turned(foot, { turn: body.turn }));
  const [w, h] = [0.05 * SIDE, 0.036 * SIDE];
  const ahead = Math.sin(body.turn) * 0.012 * SIDE;
  // The foot's oval is centred here, so that its lower edge and not its middle touches the floor.
  const top = end.y - h;
  const line = `M${n(hip.x)} ${n(hip.y)}Q${n(mix(hip.x, end.x, 0.35))} ${n(mix(hip.y, top, 0.75))} ${n(end.x)} ${n(top)}`;
  const toes = [-0.34, 0.34].map((part) => {
    const x = end.x + ahead + part * w + Math.sin(body.turn) * 0.2 * w;
    return `M${n(x)} ${n(end.y - 0.95 * h)}q${n(Math.sin(body.turn) * 5)} ${n(0.35 * h)} 0 ${n(0.62 * h)}`;
  });
  // Both dark shapes come before both light ones, so that no line is left where the leg joins its
  // foot.
  const svg = `<g stroke-linecap="round" fill="none"><path d="${line}" stroke="${INK}" stroke-width="${0.068 * SIDE + 2 * OUTLINE}"/>
    <ellipse cx="${n(end.x + ahead)}" cy="${n(end.y - h)}" rx="${w + OUTLINE}" ry="${h + OUTLINE}" fill="${INK}"/>
    <path d="${line}" stroke="#e9bfb3" stroke-width="${0.068 * SIDE}"/></g>
    <ellipse cx="${n(end.x + ahead)}" cy="${n(end.y - h)}" rx="${w}" ry="${h}" fill="url(#paw)"/>
    <path d="${toes.join("")}" fill="none" stroke="${INK}" stroke-opacity=".55" stroke-width="5" stroke-linecap="round"/>`;
  return { svg, near: end.near, isFront };
}

/** The underside of a paw. */
function drawPaw({ x, y }: Seen, size: number): string {
  const r = 0.058 * SIDE * size;
  // The middle pad sits higher, 0.62 of r above the paw's centre, the outer ones 0.42.
  const pads = [-0.58, 0, 0.58].map(
    (part) =>
      `<circle cx="${n(x + part * r)}" cy="${n(y - (0.42 + 0.2 * (1 - Math.abs(part) / 0.58)) * r)}" r="${n(0.2 * r)}"/>`,
  );
  return `<ellipse cx="${n(x)}" cy="${n(y)}" rx="${n(1.06 * r)}" ry="${n(r)}" fill="url(#paw)" stroke="${INK}" stroke-width="${2 * OUTLINE}" paint-order="stroke"/>
    <g fill="#ef8fa0">${pads.join("")}<ellipse cx="${n(x)}" cy="${n(y + 0.28 * r)}" rx="${n(0.46 * r)}" ry="${n(0.34 * r)}"/></g>`;
}
