import type { Turn, Vector } from "./space";

/** How the animal stands, and what it makes of it. */
export interface Pose {
  body: BodyPose;
  head: HeadPose;
  /** Front left, front right, back left, back right. */
  feet: readonly Vector[];
  /** The front paws are stretched towards the viewer, so large, and show their pads. */
  paws?: number;
  /** From hanging (0) to lifted (1). */
  ears?: number;
  eyes?: "open" | "half" | "closed" | "cross" | "squeezed" | "wide";
  mouth?: "calm" | "growl" | "cheer" | "pressed";
  /** To which side it wags. */
  tail?: number;
}

export interface BodyPose extends Turn {
  place: Vector;
  /** Taller above 1, flatter below. */
  stretch?: number;
}

export interface HeadPose extends Turn {
  /** Counts from the body's middle. */
  place: Vector;
  /** Larger when it comes close to the viewer. */
  size?: number;
}
