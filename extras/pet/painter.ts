/** Paints the guest, and what it leaves behind, into the one window that a canvas belongs to. */
import type { PetWindowRect2000 } from "../../shared/bridge";
import type { PetImages } from "./images";
import { petRandom2000 } from "./random";
import { clamp, type RoomPoint } from "./rooms";

/** From one number to the other as a share goes from 0 to 1. */
export const lerp = (a: number, b: number, share: number) => a + (b - a) * share;
/** Begins and ends slowly. */
export const smooth = (share: number) => share * share * (3 - 2 * share);

export interface Sprite {
  /** Its feet stand here, in the screen's pixels. */
  x: number;
  y: number;
  size: number;
  /**
   * Below 0 the picture is mirrored.
   */
  face?: number;
  atlas?: "walk" | "rest" | "front";
  /**
   * Counted from 0, row by row through the sheet.
   */
  frame?: number;
  /**
   * In radians, turning about the feet.
   */
  angle?: number;
  shade?: number;
  /** How much of it is the close-up. */
  closeUp?: number;
}

type Polyline = readonly RoomPoint[];

export interface PetPainter {
  sprite(room: number, sprite: Sprite): void;
  cracks(room: number, pattern: readonly Polyline[], alpha: number, scale: number): void;
  stars(room: number, progress: number): void;
  sleep(room: number, place: RoomPoint, progress: number): void;
}

interface PainterOptions {
  context: CanvasRenderingContext2D;
  images: PetImages;
  rooms: readonly PetWindowRect2000[];
  /** The canvas shows this one. */
  own: number;
}

const COLUMNS = 4;
/** Where the feet stand in a picture. */
const FEET = 0.88;

export const pointIn = ({ x, y, w, h }: PetWindowRect2000, [right, down]: RoomPoint): RoomPoint => [
  x + w * right,
  y + h * down,
];

/** How large the guest may be in a window. */
export const petBase = ({ w, h }: PetWindowRect2000) => Math.min(0.94 * w, 0.89 * h, 440);

/**
 * Each call names its room and only the own one is painted, so every window can run the same
 * scene. The context must already be shifted so that screen coordinates fit the canvas, because
 * the clip and the places use them.
 */
export function createPetPainter({ context, images, own, rooms }: PainterOptions): PetPainter {
  /** Paints only in the own room, and leaves nothing set. */
  function inside(room: number, paint: (area: PetWindowRect2000) => void): void {
    const area = rooms[room];
    // A room that isn't in the list is skipped too, so an `own` of -1 paints nothing.
    if (room !== own || !area) return;
    context.save();
    context.beginPath();
    context.rect(area.x, area.y, area.w, area.h);
    context.clip();
    paint(area);
    context.restore();
  }

  return {
    sprite(room, { x, y, size, face = 1, atlas = "walk", frame = 8, angle = 0, shade = 1, closeUp = 0 }) {
      inside(room, () => {
        context.globalAlpha = shade;
        context.fillStyle = "#08051263";
        context.beginPath();
        // The shadow comes before the turning and mirroring, so it stays flat while the figure
        // tilts.
        context.ellipse(x, y + 0.015 * size, 0.37 * size, 0.043 * size, 0, 0, 2 * Math.PI);
        context.fill();
        // The origin moves to the feet first. Turning and mirroring then leave them where they
        // stand.
        context.translate(x, y);
        context.rotate(angle);
        if (face < 0) context.scale(-1, 1);
        const sheet = images[atlas];
        // With a size of 100 the picture reaches 50 to either side, 88 above the feet and 12 below
        // them.
        const square = [-size / 2, -FEET * size, size, size] as const;
        const cell = sheet.width / COLUMNS;
        // The two pictures share the opacity: a closeUp of 0.25 leaves the sheet three quarters of
        // the shade and gives the close-up one quarter. At 0 or 1 just one of them is drawn.
        if (closeUp < 1) {
          context.globalAlpha = shade * (1 - closeUp);
          // Frame 11 lies in column 3 and row 2, both counted from 0.
          const [column, row] = [frame % COLUMNS, Math.floor(frame / COLUMNS)];
          context.drawImage(sheet, column * cell, row * cell, cell, cell, ...square);
        }
        if (closeUp > 0) {
          context.globalAlpha = shade * closeUp;
          context.drawImage(images.impact, ...square);
        }
      });
    },

    cracks(room, pattern, alpha, scale) {
      if (alpha <= 0) return;
      inside(room, (area) => {
        const [x, y] = pointIn(area, [0.51, 0.51]);
        // Stretches the pattern, which is made for a reach of 1, by the window's longer side. In
        // 600 by 400 pixels with a scale of 1, a unit is 438 pixels.
        const unit = Math.max(area.w, area.h) * 0.73 * scale;
        context.globalAlpha = alpha;
        context.lineJoin = "round";
        context.beginPath();
        for (const line of pattern) {
          for (const [index, [right, down]] of line.entries()) {
            const point = [x + right * unit, y + down * unit] as const;
            if (index === 0) context.moveTo(...point);
            else context.lineTo(...point);
          }
        }
        // The same path is drawn twice, wide and dark, then thin and light on top. In the other
        // order the dark line would cover the light one.
        context.strokeStyle = "#10172fb3";
        context.lineWidth = 2.7;
        context.stroke();
        context.strokeStyle = "#e5f7ffea";
        context.lineWidth = 0.85;
        context.stroke();
      });
    },

    stars(room, progress) {
      inside(room, (area) => {
        const [x, y] = pointIn(area, [0.53, 0.29]);
        const orbit = Math.min(46, petBase(area) * 0.34);
        // Full for about 73 percent of the time, since 3.7 × 0.27 is roughly 1, then fading to 0.
        context.globalAlpha = clamp(3.7 * (1 - progress));
        context.fillStyle = "#ffe299";
        context.shadowColor = "#35225f";
        context.shadowBlur = 5;
        for (let star = 0; star < 5; star++) {
          // Spreads the five evenly over the orbit and turns them all by 10.5 radians in the whole
          // time, about one and two thirds rounds.
          const angle = (2 * Math.PI * star) / 5 + 10.5 * progress;
          const outer = 5 + (star % 3);
          context.beginPath();
          // Ten corners, far and near by turns, make five points. The first one points straight
          // up, as a canvas counts downwards.
          for (let corner = 0; corner < 10; corner++) {
            const reach = corner % 2 === 0 ? outer : 0.41 * outer;
            const turn = -Math.PI / 2 + (corner * Math.PI) / 5;
            context.lineTo(
              x + Math.cos(angle) * orbit + Math.cos(turn) * reach,
              y + Math.sin(angle) * orbit * 0.31 + Math.sin(turn) * reach,
            );
          }
          context.closePath();
          context.fill();
        }
      });
    },

    sleep(room, place, progress) {
      inside(room, (area) => {
        const [x, y] = pointIn(area, place);
        // Nothing at the start, full in the middle and nothing again at the end.
        context.globalAlpha = Math.sin(progress * Math.PI);
        context.fillStyle = "#dfcefa";
        context.font = "600 14px Segoe UI, sans-serif";
        context.fillText("z z", x, y);
      });
    },
  };
}

const RAYS = 16;
/** Where a ray bends on its way out. */
const BENDS = [0, 0.12, 0.24, 0.47, 0.72, 1];

/** A pane's cracks around the place that was hit, for a reach of 1. */
export function crackPattern(seed: number): Polyline[] {
  // Adding, dropping or reordering a draw shifts all later numbers and so changes the pattern that
  // a seed gives.
  const draw = petRandom2000(seed);
  const rays = Array.from({ length: RAYS }, (_, ray) => {
    // Each ray lies in the first 76 percent of its own sixteenth of the circle, so no two share an
    // angle before the bends shift it.
    const angle = (2 * Math.PI * (ray + 0.76 * draw())) / RAYS;
    const reach = 0.3 + 0.9 * draw();
    // The first bend is at distance 0, so all rays start in one point.
    return BENDS.map((distance): RoomPoint => {
      const turn = angle + (draw() - 0.5) * 0.29;
      return [Math.cos(turn) * distance * reach, Math.sin(turn) * distance * reach];
    });
  });
  // The ray after the last is the first again, which lets the rings close.
  const at = (ray: number, bend: number) => rays[ray % RAYS]?.[bend] as RoomPoint;
  // Three rings between neighbouring rays, with about a quarter of the pieces left out.
  const links = [1, 2, 3].flatMap((bend) =>
    rays.flatMap((_, ray) => (draw() >= 0.25 ? [[at(ray, bend), at(ray + 1, bend)]] : [])),
  );
  // One side crack for each ray, from its fourth or fifth bend by turns, ending near a point a
  // good half of the way to the tip.
  const branches = rays.map((_, ray) => {
    const [x, y] = at(ray, ray % 2 === 0 ? 3 : 4);
    const [tipX, tipY] = at(ray, BENDS.length - 1);
    const right = lerp(x, tipX, 0.55) + (draw() - 0.5) * 0.19;
    const down = lerp(y, tipY, 0.64) + (draw() - 0.5) * 0.19;
    return [
      [x, y],
      [right, down],
    ] satisfies Polyline;
  });
  return [...rays, ...links, ...branches];
}
