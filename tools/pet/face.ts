/** What is drawn onto the roundness of the head: eyes, nose and mouth. */
import { INK, n } from "./ink";
import type { HeadPose, Pose } from "./pose";
import { add, type Seen, scale, seen, towards, turned, type Vector } from "./space";

/**
 * Half the depth, height and width of the head.
 */
export const HEAD: Vector = [0.15, 0.142, 0.168];

export const times = (a: Vector, b: Vector): Vector => [a[0] * b[0], a[1] * b[1], a[2] * b[2]];

/** The head's surface: places on it count in angles to the left and upwards. */
interface Surface {
  centre: Seen;
  /**
   * Angles are in radians from the middle of the face; an out above 1 lifts the point off the
   * surface.
   */
  at(left: number, up: number, out?: number): Seen;
  isSeen(left: number, up: number): boolean;
  /** An oval spot. */
  spot(left: number, up: number, wide: number, high: number): string;
  line(...points: [left: number, up: number][]): string;
  arc(left: number, up: number, wide: number, high: number): string;
}

/**
 * The middle must already count to right, up and near, as turned gives it; only the way from it to
 * a point is turned here.
 */
export function surfaceOf(head: HeadPose, middle: Vector): Surface {
  const at = (left: number, up: number, out = 1) =>
    seen(add(middle, turned(times(scale(towards(left, up), out), HEAD), head)));
  const centre = seen(middle);

  // Each of the 28 corners is placed on the head by itself, so the oval bends with the roundness
  // and narrows towards the rim.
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
        // Runs from -1 to 1 over 13 points: the ends lie at up and the middle at up + high, so a
        // negative high makes the line sag.
        const part = index / 6 - 1;
        return [left + part * wide, up + high * (1 - part * part)];
      }),
    );
  // The margin also leaves out places that lie just at the rim.
  const isSeen = (left: number, up: number) => at(left, up).near > centre.near + 0.012;

  return { centre, at, isSeen, spot, line, arc };
}

export function drawFeatures(surface: Surface, { eyes = "open", mouth = "calm" }: Pose): string {
  const { isSeen, spot } = surface;
  const cheeks = [1, -1]
    .filter((side) => isSeen(0.8 * side, -0.3))
    .map((side) => `<path d="${spot(0.78 * side, -0.36, 0.24, 0.17)}" fill="url(#blush)"/>`);
  const flat = mouth === "pressed" ? 1.6 : 1;
  const nose = `<path d="${spot(0, -0.2, 0.1 * flat, 0.07 * flat)}" fill="#e8788f"/>`;
  return [
    ...cheeks,
    ...[1, -1].filter((side) => isSeen(0.5 * side, 0)).map((side) => drawEye(surface, eyes, side)),
    nose,
    drawMouth(surface, mouth),
  ].join("");
}

function drawEye({ arc, at, centre, line, spot }: Surface, eyes: Pose["eyes"], side: number): string {
  const left = 0.47 * side;
  const stroke = `fill="none" stroke="${INK}" stroke-width="11" stroke-linecap="round" stroke-linejoin="round"`;
  if (eyes === "closed") return `<path d="${arc(left, -0.06, 0.19, -0.1)}" ${stroke}/>`;
  if (eyes === "squeezed") {
    // The middle corner lies on the inner side, so both eyes become wedges that point at the nose.
    return `<path d="${line([left + 0.16 * side, 0.14], [left - 0.13 * side, 0], [left + 0.16 * side, -0.14])}" ${stroke}/>`;
  }
  const isHalf = eyes === "half";
  const [wide, high] = eyes === "wide" ? [0.2, 0.29] : [0.185, isHalf ? 0.15 : 0.265];
  const shine = at(left, 0);
  // Seen from the side, an eye is narrow.
  const narrow = Math.min(1, (shine.near - centre.near) / 0.11);
  // Shifts count on the picture and not on the head, so the light falls from the same side in both
  // eyes. drawFeatures leaves out an eye that is turned away, which keeps narrow above zero. At a
  // narrow of 0.5 a glint of size 10.5 gets the radii 5.3 and 10.5.
  const glint = (right: number, down: number, size: number, colour: string) =>
    `<ellipse cx="${n(shine.x + right * narrow)}" cy="${n(shine.y + down)}" rx="${n(size * narrow)}" ry="${n(size)}" fill="${colour}"/>`;
  // The outer end is at 0.4 and the inner one at 0.16, so the brow falls towards the nose.
  const brow = `<path d="${line([left + 0.26 * side, 0.4], [left - 0.2 * side, 0.16])}" ${stroke}/>`;
  return [
    `<path d="${spot(left, isHalf ? -0.06 : 0, wide, high)}" fill="url(#eye)"/>`,
    isHalf ? glint(7, 1, 7, "#fff") : glint(8, -15, 10.5, "#fff") + glint(-8, 14, 5, "#d9c4ff"),
    eyes === "cross" ? brow : "",
  ].join("");
}

function drawMouth({ arc, line, spot }: Surface, mouth: Pose["mouth"]): string {
  const stroke = `fill="none" stroke="${INK}" stroke-width="8" stroke-linecap="round" stroke-linejoin="round"`;
  if (mouth === "growl") {
    // Two corners lie just under the mouth's upper edge and the tip at -0.53; the z closes the
    // triangle. Teeth follow the mouth, to lie over it.
    const tooth = (side: number) =>
      `<path d="${line([0.17 * side, -0.4], [0.12 * side, -0.53], [0.07 * side, -0.4])}z" fill="#fff"/>`;
    return `<path d="${spot(0, -0.47, 0.25, 0.12)}" fill="#6b2b52" stroke="${INK}" stroke-width="7"/>${tooth(1)}${tooth(-1)}`;
  }
  if (mouth === "cheer")
    return `<path d="${spot(0, -0.47, 0.15, 0.13)}" fill="#8a3560" stroke="${INK}" stroke-width="7"/>`;
  if (mouth === "pressed") {
    return `<path d="${line([-0.2, -0.46], [-0.1, -0.4], [0, -0.46], [0.1, -0.4], [0.2, -0.46])}" ${stroke}/>`;
  }
  // The two arcs meet at the middle under the nose, and each sags from -0.35 to -0.43.
  return `<path d="${arc(0.09, -0.35, 0.09, -0.08)}${arc(-0.09, -0.35, 0.09, -0.08)}" ${stroke}/>`;
}
