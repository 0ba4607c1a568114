/** What the animal does: the pictures of each sheet in their order. */
import type { Pose } from "./pose";
import { mix, mixed, type Vector } from "./space";

type Feet = readonly Vector[];

/**
 * The body counts from the animal's place on the floor, the head from the body's middle. Without
 * pitch or roll, the head thus stands 0.235 + 0.165 = 0.4 above the floor.
 */
const BODY: Vector = [-0.055, 0.235, 0];
const HEAD: Vector = [0.165, 0.165, 0];
const STAND: Feet = [
  [0.06, 0, 0.085],
  [0.06, 0, -0.085],
  [-0.17, 0, 0.085],
  [-0.17, 0, -0.085],
];
/**
 * Starts and ends without a jerk: 0.25 gives about 0.16, and 0.5 gives 0.5. It holds for parts
 * from 0 to 1, so callers limit what they pass.
 */
const smooth = (part: number) => part * part * (3 - 2 * part);
const wave = (part: number) => Math.sin(2 * Math.PI * part);

/** Half turned to the viewer, so that both eyes are seen. */
const SIDEWAYS = 1.12;

/** Has a curious look at the viewer. */
const looking = (changes: Partial<Pose> = {}): Pose => ({
  body: { turn: SIDEWAYS, place: BODY, pitch: -0.05 },
  head: { turn: 0.3, place: [0.21, 0.15, 0], roll: -0.06 },
  feet: STAND,
  ears: 0.05,
  ...changes,
});

/** A springing trot: two feet push off together, the body rises, sinks and gives way when the other two land. */
function trot(part: number): Pose {
  // Without its sign the sine has two peaks in a round, one for each pair of feet.
  const rise = Math.abs(Math.sin(2 * Math.PI * (part + 0.06)));
  const feet = STAND.map(([forward, , left], index) => {
    // Front left and back right move together, the other two half a round later.
    const own = (part + (index === 0 || index === 3 ? 0 : 0.5)) % 1;
    const isDown = own < 0.45;
    // On the floor the foot slides back evenly, as the ground passes under a walking animal; in
    // the air it swings forward to where it began. A step on the floor takes less than half a
    // round, so between 0.45 and 0.5 both pairs are up.
    const along = isDown ? mix(0.095, -0.095, own / 0.45) : mix(-0.095, 0.095, smooth((own - 0.45) / 0.55));
    const lift = isDown ? 0 : 0.07 * Math.sin(Math.PI * ((own - 0.45) / 0.55));
    return [forward + along + 0.015, lift + 0.018 * rise, left * 0.9] as const;
  });
  return {
    body: {
      turn: SIDEWAYS + 0.08,
      place: [BODY[0], BODY[1] - 0.012 + 0.036 * rise, 0],
      pitch: 0.05 * wave(part * 2 + 0.1),
      stretch: 0.95 + 0.08 * rise,
    },
    // It follows a little later than the body.
    head: {
      turn: 0.78,
      place: [HEAD[0] + 0.01, HEAD[1] + 0.012 * wave(2 * part - 0.28), 0],
      pitch: 0.05 * wave(2 * part - 0.2),
    },
    feet,
    ears: 0.3 - 0.42 * wave(2 * part - 0.05),
    tail: wave(part * 2),
  };
}

/**
 * Eighths stop before 1, which would repeat the picture at 0 when the trot starts again.
 */
const walk: Pose[] = [
  ...Array.from({ length: 8 }, (_, index) => trot(index / 8)),
  looking(),
  looking({ head: { turn: 0.3, place: [0.21, 0.15, 0], roll: 0.12 }, ears: 0.3 }),
  looking({ eyes: "half" }),
  looking({ eyes: "closed", ears: -0.05 }),
];

/** From standing (0) to curled up on the floor (1). */
function lying(part: number, breath = 0): Pose {
  // The body is down at a part of 0.8, while the head starts to sink only after 0.375. At 0.5 the
  // body has gone about 68% of its way and the head about 10%.
  const down = smooth(Math.min(1, part * 1.25));
  const nod = smooth(Math.max(0, part * 1.6 - 0.6));
  // In the order of STAND, since the feet are paired by index.
  const tucked: Feet = [
    [0.17, 0, 0.07],
    [0.15, 0, -0.075],
    [-0.02, 0, 0.11],
    [-0.02, 0, -0.12],
  ];
  return {
    body: {
      turn: SIDEWAYS,
      place: [BODY[0], mix(BODY[1], 0.156 + 0.006 * breath, down), 0],
      stretch: mix(1, 0.9 + 0.05 * breath, down),
      // The front knees bend first.
      pitch: -0.16 * Math.sin(Math.PI * down),
    },
    head: {
      turn: mix(0.42, 0.62, down),
      place: [mix(HEAD[0], 0.2, nod), mix(HEAD[1], 0.02 + 0.006 * breath, nod), 0],
      pitch: mix(0, -0.12, nod),
      roll: mix(0, 0.14, nod),
    },
    feet: STAND.map((foot, index) => mixed(foot, tucked[index] as Vector, down)),
    ears: mix(0.25, -0.15, nod),
    eyes: part < 0.4 ? "open" : part < 0.75 ? "half" : "closed",
  };
}

/**
 * Eight pictures lie down from 0 to 1 with both ends, three breathe in, and five get up again in
 * larger steps, which ends in the first picture.
 */
const rest: Pose[] = [
  ...Array.from({ length: 8 }, (_, index) => lying(index / 7)),
  lying(1, 0),
  lying(1, 0.6),
  lying(1, 1),
  ...[0.9, 0.66, 0.42, 0.2, 0].map((part) => lying(part)),
];

const FRONT_BODY: Vector = [-0.06, 0.235, 0];
const FRONT_HEAD: Vector = [0.17, 0.145, 0];
const FRONT_FEET: Feet = [
  [0.07, 0, 0.1],
  [0.07, 0, -0.1],
  [-0.15, 0, 0.125],
  [-0.15, 0, -0.125],
];

/** It makes itself big, or tries to. */
function growling(index: number): Pose {
  // Changes sides with each picture, so that the pictures in turn make it shake.
  const tremble = index % 2 === 0 ? 1 : -1;
  return {
    body: { turn: 0.02 * tremble, place: [-0.06, 0.22 + 0.006 * index, 0], stretch: 1.03 },
    head: {
      turn: 0.03 * tremble,
      place: [0.19, 0.095 + 0.006 * (index % 3), 0.006 * tremble],
      pitch: -0.1,
      roll: 0.035 * tremble,
    },
    feet: FRONT_FEET.map(([forward, , left]) => [forward, 0, left * 1.25] as const),
    ears: 0.75 + 0.08 * tremble,
    eyes: "cross",
    mouth: "growl",
  };
}

/** In the air, with all that it has. */
function leaping(index: number): Pose {
  // Gives 0, 1, 0 and -1 for the four pictures, so the paws of a pair move against each other and
  // the last leads back to the first.
  const beat = wave(index / 4);
  return {
    body: { turn: 0.05 * beat, place: [-0.08, 0.31, 0], pitch: 0.3, stretch: 1.04 },
    head: { turn: 0.04 * beat, place: [0.17, 0.13, 0], pitch: 0.08, roll: 0.05 * beat, size: 1.08 },
    feet: [
      [0.22, 0.3 + 0.035 * beat, 0.2],
      [0.22, 0.3 - 0.035 * beat, -0.2],
      [-0.02, 0.05 - 0.02 * beat, 0.13],
      [-0.02, 0.05 + 0.02 * beat, -0.13],
    ],
    paws: 1.15,
    ears: 0.9 + 0.25 * beat,
    eyes: "wide",
    mouth: "cheer",
  };
}

/**
 * A change replaces a whole field: whoever passes a body or head has to give its turn and place
 * too.
 */
const facing = (changes: Partial<Pose> = {}): Pose => ({
  body: { turn: 0, place: FRONT_BODY },
  head: { turn: 0, place: FRONT_HEAD },
  feet: FRONT_FEET,
  ears: 0.2,
  ...changes,
});

const wiggling = (side: number): Pose =>
  facing({
    body: { turn: 0.16 * side, place: [-0.06, 0.205, 0.012 * side], roll: 0.07 * side, stretch: 0.95 },
    head: { turn: 0.05 * side, place: [0.17, 0.11, 0], roll: -0.1 * side },
    ears: 0.3 - 0.2 * side,
    tail: side,
  });

/**
 * The order fixes the cells of the sheet: 0 to 3 growl and 4 to 7 leap. The test of the sheets
 * lets just those four leave the floor.
 */
const front: Pose[] = [
  ...[0, 1, 2, 3].map(growling),
  ...[0, 1, 2, 3].map(leaping),
  facing(),
  wiggling(1),
  wiggling(-1),
  facing({
    body: { turn: 0, place: [-0.07, 0.2, 0], pitch: -0.2, stretch: 0.94 },
    head: { turn: 0, place: [0.2, 0.03, 0], pitch: -0.3 },
    eyes: "closed",
    ears: -0.1,
  }),
];

/** Flat against the pane. */
const impact: Pose = {
  body: { turn: 0, place: [-0.1, 0.23, 0], pitch: 0.2 },
  head: { turn: 0, place: [0.2, 0.11, 0], size: 1.38 },
  feet: [
    [0.3, 0.25, 0.27],
    [0.3, 0.25, -0.27],
    [-0.02, 0.02, 0.14],
    [-0.02, 0.02, -0.14],
  ],
  paws: 1.5,
  ears: 0.35,
  eyes: "squeezed",
  mouth: "pressed",
};

export const sheets = { walk, rest, front, impact: [impact] };
