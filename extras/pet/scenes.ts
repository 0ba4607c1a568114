/**
 * What the guest does in a visit, step by step. Every window that takes part works out the same steps, since all random
 * choices are drawn in one order from the visit's seed.
 */
import type { PetImages } from "./images";
import {
  crackPattern,
  createPetPainter,
  lerp,
  type PetPainter,
  petBase,
  pointIn,
  type Sprite,
  smooth,
} from "./painter";
import { patrol } from "./patrol";
import { petRandom2000 } from "./random";
import { clamp } from "./rooms";
import { blinking, type PetSceneStep2000, running, type Stage, walking } from "./steps";
import type { PetVisit2000 } from "./visit";

/** Shows nothing, for whoever only needs to know what happens when. */
const unseen: PetPainter = { sprite() {}, cracks() {}, stars() {}, sleep() {} };

/** Without a canvas the steps paint nothing. `own` is the place of the canvas's window among the visit's rooms. */
export function buildPetScene2000(
  visit: PetVisit2000,
  context?: CanvasRenderingContext2D,
  own = -1,
  images?: PetImages,
  reducedMotion = false,
): PetSceneStep2000[] {
  const { rooms, scene, seed, start } = visit;
  const home = rooms.findIndex(({ role }) => role === start);
  const area = rooms[home];
  if (!area) return [];
  const paint = context && images ? createPetPainter({ context, images, rooms, own }) : unseen;
  const stage: Stage = {
    paint,
    visit,
    home,
    area,
    base: petBase(area),
    draw: petRandom2000(seed),
    show(place, sprite) {
      const [x, y] = pointIn(area, place);
      paint.sprite(home, { x, y, ...sprite });
    },
  };
  if (reducedMotion) return [stillVisit(stage)];
  const side = stage.draw() < 0.5 ? 1 : -1;
  if (scene === "peek") return [peek(stage, side)];
  if (scene === "patrol") return patrol(stage);
  return scene === "approach" ? approach(stage) : impact(stage);
}

function stillVisit({ base, show, visit: { scene } }: Stage): PetSceneStep2000 {
  const isLoud = scene === "intro" || scene === "impact";
  return {
    name: "blinzeln",
    duration: 2300,
    paint: (_, elapsed) => show([0.53, 0.78], { size: base * 0.68, frame: blinking(elapsed - 700) }),
    ...(isLoud && { effect: "growl" }),
  };
}

/** Looks in from an edge of the window. */
function peek({ area, base, home, paint }: Stage, face: number, duration = 2200): PetSceneStep2000 {
  const size = base * 0.96;
  return {
    name: "blinzeln",
    duration,
    paint(progress, elapsed) {
      const arrived = smooth(clamp(progress / 0.26));
      const left = smooth(clamp((progress - 0.78) / 0.22));
      const offset = lerp(-0.53 * size, -0.055 * size, arrived * (1 - left));
      const x = face === 1 ? area.x + offset : area.x + area.w - offset;
      const frame = blinking(elapsed - 0.43 * duration);
      paint.sprite(home, { x, y: area.y + 0.77 * area.h, size, face, frame });
    },
  };
}

/** Comes running from afar, has a look at the user, and takes a nap. */
function approach(stage: Stage): PetSceneStep2000[] {
  const { base, draw, home, paint, show } = stage;
  const last = 2 + Math.floor(draw() * 2);
  const direction = draw() < 0.5 ? 1 : -1;
  const faceOf = (run: number) => direction * (-1) ** run;
  const runs = Array.from({ length: last + 1 }, (_, run): PetSceneStep2000 => {
    const face = faceOf(run);
    const depth = run / last;
    const from = face === 1 ? -0.62 : 1.62;
    const to = run === last ? 0.56 : 1 - from;
    return {
      name: "anlauf-aus-der-tiefe",
      duration: 1700 + 100 * run,
      paint(progress, elapsed) {
        const hop = Math.sin(3.6 * Math.PI * progress) * Math.sin(Math.PI * progress) * 0.14;
        show([lerp(from, to, smooth(progress)), lerp(0.48, 0.92, depth) + hop], {
          size: base * lerp(0.23, 1.02, depth),
          face,
          frame: running(elapsed),
          shade: lerp(0.6, 1, depth),
        });
      },
    };
  });
  const face = faceOf(last);
  const corner = face === 1 ? 0.77 : 0.23;
  const steps: PetSceneStep2000[] = [
    ...runs,
    {
      name: "er-schaut-dich-an",
      duration: 1200,
      paint: (_, elapsed) => show([0.56, 0.92], { size: base * 1.02, face, frame: blinking(elapsed - 180) }),
    },
    {
      name: "in-die-ecke",
      duration: 850,
      paint: (progress, elapsed) =>
        show([lerp(0.56, corner, smooth(progress)), 0.92], {
          size: base * lerp(1.02, 0.7, progress),
          face: Math.sign(corner - 0.56),
          frame: walking(elapsed),
        }),
    },
    {
      name: "kurzes-nickerchen",
      duration: 2250,
      paint(progress, elapsed) {
        show([corner, 0.92], { size: base * 0.7, face, atlas: "rest", frame: napping(elapsed) });
        const asleep = (progress - 0.33) / 0.38;
        if (asleep <= 0 || asleep >= 1) return;
        const raised = (13 * progress) / stage.area.h;
        paint.sleep(home, [corner + 0.1 * face, 0.58 - raised], asleep);
      },
    },
    {
      name: "leiser-abgang",
      duration: 1250,
      paint: (progress, elapsed) =>
        show([lerp(corner, face === 1 ? 1.62 : -0.62, progress), 0.92], {
          size: base * 0.7,
          face,
          frame: walking(elapsed),
        }),
    },
  ];
  return draw() < 0.65 ? [...steps, peek(stage, -face, 1450)] : steps;
}

/** Lies down, breathes, and gets up. */
function napping(elapsed: number): number {
  if (elapsed < 650) return Math.min(7, Math.floor(elapsed / 90));
  if (elapsed < 1680) return 8 + (Math.floor(elapsed / 340) % 3);
  return Math.min(15, 11 + Math.floor((elapsed - 1680) / 130));
}

/** Growls, leaps against the pane, and didn't do it. */
function impact({ base, draw, home, paint, show, visit: { scene } }: Stage): PetSceneStep2000[] {
  const pattern = crackPattern(Math.floor(draw() * 2 ** 32));
  const trotFace = home % 2 === 1 ? 1 : -1;
  const isIntro = scene === "intro";
  const front = (factor: number, y: number, frame: number, more?: Partial<Sprite>) =>
    show([0.51, y], { size: base * factor, atlas: "front", frame, ...more });
  const cracks = (alpha: number, scale = 1) => paint.cracks(home, pattern, alpha, scale);
  return [
    {
      name: "grollen",
      duration: isIntro ? 1100 : 1450,
      effect: "growl",
      paint(progress, elapsed) {
        const factor = isIntro
          ? lerp(0.53, 0.91, smooth(clamp(4 * progress)))
          : lerp(0.7, 0.91, smooth(progress));
        front(factor, 0.88, Math.floor(elapsed / 140) % 4);
      },
    },
    {
      name: "er-nimmt-anlauf",
      duration: 1130,
      paint(progress, elapsed) {
        const far = smooth(progress);
        front(lerp(0.91, 0.35, far), lerp(0.88, 0.49, far), 8 + Math.min(3, Math.floor(elapsed / 300)));
      },
    },
    {
      name: "sprung-gegen-die-scheibe",
      duration: 620,
      paint: (progress, elapsed) =>
        front(
          lerp(0.35, 1.3, progress ** 1.4),
          lerp(0.49, 0.91, progress),
          4 + (Math.floor(elapsed / 69) % 4),
          {
            closeUp: smooth(clamp((progress - 0.65) / 0.32)),
          },
        ),
    },
    {
      name: "risse-und-sterne",
      duration: 2210,
      effect: "impact",
      paint(progress, elapsed) {
        front(
          lerp(1.3, 0.97, smooth(clamp(6 * progress))),
          lerp(0.91, 0.96, smooth(progress)),
          8 + Math.min(3, Math.floor(elapsed / 470)),
          {
            closeUp: 1 - smooth(clamp((elapsed - 240) / 380)),
            angle: Math.sin(elapsed / 31) * Math.max(0, (360 - elapsed) / 360) * 0.066,
          },
        );
        cracks(0.94, 0.16 + 0.84 * smooth(clamp(7 * progress)));
        paint.stars(home, progress);
      },
    },
    {
      name: "unschuldiger-blick",
      duration: 1500,
      paint(progress, elapsed) {
        show([0.51, 0.94], { size: base * 0.92, face: trotFace, frame: blinking(elapsed - 375) });
        cracks(lerp(0.94, 0.52, smooth(progress)));
      },
    },
    {
      name: "kleine-verbeugung",
      duration: 820,
      paint(progress, elapsed) {
        const bow = Math.sin(Math.PI * progress);
        front(lerp(0.92, 0.75, bow), 0.91 + 0.035 * bow, elapsed >= 250 && elapsed < 530 ? 11 : 8);
        cracks(lerp(0.52, 0.32, progress));
      },
    },
    {
      name: "er-trottet-davon",
      duration: 1720,
      paint(progress, elapsed) {
        show([lerp(0.51, trotFace === 1 ? 1.65 : -0.65, smooth(progress)), 0.93], {
          size: base * 0.76,
          face: trotFace,
          frame: walking(elapsed),
        });
        cracks(0.32 * (1 - progress));
      },
    },
  ];
}
