/** The little space in which the animal stands: forward, up and to its left, in parts of a picture's side. */
export type Vector = readonly [forward: number, up: number, left: number];

/** Where something is on the picture, and how near to the viewer. */
export interface Seen {
  x: number;
  y: number;
  near: number;
}

/** In radians. A turn of 0 faces the viewer, a quarter turn faces right. */
export interface Turn {
  turn: number;
  /** Nose upwards. */
  pitch?: number;
  /** To its side. */
  roll?: number;
}

/** Units of the drawing for a picture's side. */
export const SIDE = 1000;
export const GROUND = 0.88 * SIDE;
/** The viewer looks down a little. */
const TILT = 0.13;

export const add = (a: Vector, b: Vector): Vector => [a[0] + b[0], a[1] + b[1], a[2] + b[2]];
export const scale = (a: Vector, by: number): Vector => [a[0] * by, a[1] * by, a[2] * by];
export const mix = (a: number, b: number, part: number) => a + (b - a) * part;
export const mixed = (a: Vector, b: Vector, part: number): Vector => add(scale(a, 1 - part), scale(b, part));

/** Turns a part about its own middle; the result still counts from the animal's place, but to right, up and near. */
export function turned([forward, up, left]: Vector, { turn, pitch = 0, roll = 0 }: Turn): Vector {
  const high = up * Math.cos(roll) - left * Math.sin(roll);
  const side = up * Math.sin(roll) + left * Math.cos(roll);
  const ahead = forward * Math.cos(pitch) - high * Math.sin(pitch);
  const above = forward * Math.sin(pitch) + high * Math.cos(pitch);
  return [
    ahead * Math.sin(turn) + side * Math.cos(turn),
    above,
    ahead * Math.cos(turn) - side * Math.sin(turn),
  ];
}

export function seen([right, up, near]: Vector): Seen {
  return {
    x: SIDE / 2 + right * SIDE,
    y: GROUND + (near * Math.sin(TILT) - up * Math.cos(TILT)) * SIDE,
    near: near * Math.cos(TILT) + up * Math.sin(TILT),
  };
}

/** A direction on a ball: from straight ahead to the left, and upwards. */
export const towards = (left: number, up: number): Vector => [
  Math.cos(up) * Math.cos(left),
  Math.sin(up),
  Math.cos(up) * Math.sin(left),
];
