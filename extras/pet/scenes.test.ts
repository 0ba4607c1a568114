/*
 * Checks the guest's scenes in two ways: by the steps that are built, with their durations and
 * sounds, and by the pixels that a window shows at a given time. For the pixels, numberedImages()
 * gives sheets whose colours tell the sheet and the frame, and look() paints one moment and reads
 * them back. Several tests draw from the same seed as the scene, so they depend on the order in
 * which the scenes draw their numbers.
 */
import { expect, test } from "vitest";
import type { PetWindowRect2000 } from "../../shared/bridge";
import type { PetImages } from "./images";
import { crackPattern } from "./painter";
import { petRandom2000 } from "./random";
import { buildPetScene2000 } from "./scenes";
import { type PetVisit2000, receivedPetVisit } from "./visit";

/**
 * The two windows differ in height on the screen, so a mix-up of window and screen coordinates
 * shows.
 */
const left: PetWindowRect2000 = { role: "main", x: 100, y: 50, w: 600, h: 400 };
const right: PetWindowRect2000 = { role: "library", x: 900, y: 150, w: 500, h: 400 };
const visitOf = (visit: Partial<PetVisit2000>): PetVisit2000 => ({
  id: "1",
  scene: "patrol",
  seed: 1,
  start: "main",
  count: 2,
  rooms: [left, right],
  at: 0,
  ...visit,
});
/**
 * Forty seeds from 0 to 4,187,593,098, spread over the whole range of 32 bits.
 */
const seeds = Array.from({ length: 40 }, (_, index) => index * 107_374_182);
/**
 * Builds the scene without a canvas or pictures, as durations need neither.
 */
const lengthOf = (visit: PetVisit2000) =>
  buildPetScene2000(visit).reduce((sum, { duration }) => sum + duration, 0);

test("every window draws its chances in one order, so all of them have the same steps", () => {
  for (const seed of seeds) {
    const draw = petRandom2000(seed);
    // The second number decides about the run and the fourth about the farewell. The others are
    // drawn only to keep the count.
    const [, runs, , farewell] = [draw(), draw(), draw(), draw()] as [number, number, number, number];
    // Four lengths are possible: 10,950 or 12,950, each with or without 1450 more.
    const length = (runs < 0.5 ? 10_950 : 12_950) + (farewell < 0.65 ? 1450 : 0);
    expect(lengthOf(visitOf({ scene: "approach", seed }))).toBe(length);
  }
  const sounds = (scene: PetVisit2000["scene"]) => {
    let time = 0;
    return buildPetScene2000(visitOf({ scene })).flatMap(({ duration, effect }) => {
      // The step's own duration is already added here, so taking it off again below gives the time
      // at which its sound begins.
      time += duration;
      return effect ? [[effect, time - duration]] : [];
    });
  };
  expect(sounds("impact")).toEqual([
    ["growl", 0],
    ["impact", 3200],
  ]);
  expect(sounds("intro")).toEqual([
    ["growl", 0],
    ["impact", 2850],
  ]);
  expect([lengthOf(visitOf({ scene: "impact" })), lengthOf(visitOf({ scene: "intro" }))]).toEqual([
    9450, 9100,
  ]);
  // No window has the role `queue` here, so the patrol has nowhere to start.
  expect(buildPetScene2000(visitOf({ start: "queue" }))).toEqual([]);
  expect(crackPattern(7)).toEqual(crackPattern(7));
});

/** Sheets whose pictures are plain squares, each with its number as its red. */
function numberedImages(): PetImages {
  // Green tells the sheet and red, from 100 up, the frame. Frame 11 is a square with a red of 111
  // at 30 across and 20 down.
  const sheet = (green: number) => {
    const canvas = new OffscreenCanvas(40, 40) as unknown as HTMLCanvasElement;
    const context = canvas.getContext("2d") as CanvasRenderingContext2D;
    for (let frame = 0; frame < 16; frame++) {
      context.fillStyle = `rgb(${100 + frame} ${green} 0)`;
      context.fillRect((frame % 4) * 10, Math.floor(frame / 4) * 10, 10, 10);
    }
    return canvas;
  };
  // The close-up is painted whole and not by frames, so only its green says something.
  return { walk: sheet(0), rest: sheet(80), front: sheet(160), impact: sheet(240) };
}

/** What is seen of the guest in a window after so many milliseconds. */
function look(visit: PetVisit2000, own: number, time: number, isStill = false) {
  const room = visit.rooms[own] as PetWindowRect2000;
  const canvas = new OffscreenCanvas(room.w, room.h);
  const context = canvas.getContext("2d") as unknown as CanvasRenderingContext2D;
  // Smoothing would blend neighbouring squares, and the colours could no longer be read as
  // numbers.
  context.imageSmoothingEnabled = false;
  // The painter works in screen coordinates. This puts the window's corner at the canvas's own.
  context.translate(-room.x, -room.y);
  let elapsed = time;
  // Takes off the steps that are over until the time falls into one, then paints only that one,
  // with its share and its own milliseconds.
  for (const step of buildPetScene2000(visit, context, own, numberedImages(), isStill)) {
    if (elapsed < step.duration) {
      step.paint(elapsed / step.duration, elapsed);
      break;
    }
    elapsed -= step.duration;
  }
  const { data } = context.getImageData(0, 0, room.w, room.h);
  // Begins with the edges crossed over, so the first pixel found sets all four, and a right of -1
  // still means that nothing was seen.
  const seen = { left: room.w, right: -1, top: room.h, bottom: -1, frame: -1, sheet: -1 };
  for (let y = 0; y < room.h; y++) {
    for (let x = 0; x < room.w; x++) {
      const [red, green, , alpha] = data.subarray(4 * (y * room.w + x)) as unknown as number[];
      // Leaves out empty pixels and the shadow, which is dark and half transparent. Half-blended
      // pictures don't count either.
      if (alpha !== 255 || red === undefined || red < 100) continue;
      seen.left = Math.min(seen.left, x);
      seen.right = Math.max(seen.right, x);
      seen.top = Math.min(seen.top, y);
      seen.bottom = Math.max(seen.bottom, y);
      seen.frame = red - 100;
      seen.sheet = green ?? -1;
    }
  }
  return seen.right < 0 ? undefined : seen;
}

test("a patrol leaves one window at the side where it enters the next, and is only ever in one", () => {
  // From the left side and without a bounce, which would move its feet.
  const seed = seeds.find((each) => {
    // These are the second to fourth numbers with the limits that patrol() uses. If its draws
    // change, this must change with them.
    const draw = petRandom2000(each);
    const [, fromTop, enterLeft, bob] = [draw(), draw(), draw(), draw()] as [number, number, number, number];
    return fromTop >= 0.3 && enterLeft < 0.5 && bob >= 0.68;
  });
  const visit = visitOf({ seed: seed as number });
  const [first, second] = buildPetScene2000(visit).map(({ duration }) => duration) as [number, number];
  // Halfway through one window's step the other window must be empty.
  expect(look(visit, 1, first * 0.5)).toBeUndefined();
  expect(look(visit, 0, first + second * 0.5)).toBeUndefined();
  const start = look(visit, 0, first * 0.2);
  const going = look(visit, 0, first * 0.85);
  const coming = look(visit, 1, first + second * 0.15);
  // Touching the edge shows that the figure is cut off there, still on its way in or out.
  expect(start?.left).toBe(0);
  expect(going?.right).toBe(left.w - 1);
  expect(coming?.left).toBe(0);
  // The screen's height is the same on both sides.
  expect(Math.abs((going?.bottom ?? 0) + left.y - ((coming?.bottom ?? 0) + right.y))).toBeLessThan(25);
  // Its steps go on where they were.
  expect(coming?.frame).toBe(Math.floor((first + second * 0.15) / 111) % 8);
});

test("a patrol is seen in every window on its way, also where it has to turn back", () => {
  // From `main` the nearest window is `spectrum`, then come `library` and `queue`. The guest
  // enters `library` on the left and also leaves it there for `queue`, so it has to turn back
  // whatever the seed.
  const third: PetWindowRect2000 = { role: "queue", x: -700, y: 0, w: 600, h: 500 };
  const above: PetWindowRect2000 = { role: "spectrum", x: 200, y: -400, w: 500, h: 380 };
  for (const seed of seeds.slice(0, 12)) {
    const visit = visitOf({ seed, count: 4, rooms: [left, right, third, above] });
    const steps = buildPetScene2000(visit);
    expect(steps).toHaveLength(4);
    let time = 0;
    for (const { duration } of steps) {
      // Looks into all four windows in the middle of each step, where a guest that only touched
      // the edge would be missed.
      const isSeen = visit.rooms.map((_, room) => look(visit, room, time + duration / 2) !== undefined);
      expect(isSeen.filter(Boolean)).toHaveLength(1);
      time += duration;
    }
  }
});

test("single moments: peeking, leaping, napping, and keeping still", () => {
  const peek = visitOf({ scene: "peek", start: "library" });
  // The first number drawn decides on which side it peeks in.
  const isLeft = petRandom2000(peek.seed)() < 0.5;
  expect(look(peek, 1, 1300)).toMatchObject({
    frame: 11,
    ...(isLeft ? { left: 0 } : { right: right.w - 1 }),
  });
  const leap = visitOf({ scene: "impact" });
  expect(look(leap, 0, 200)).toMatchObject({ sheet: 160, frame: 1 });
  // Ten milliseconds before the impact sounds, only the close-up is left.
  expect(look(leap, 0, 3190)?.sheet).toBe(240);
  expect(look(leap, 0, 4500)).toMatchObject({ sheet: 160, frame: 10 });
  const approach = visitOf({ scene: "approach" });
  const steps = buildPetScene2000(approach);
  const nap = steps.findIndex(({ name }) => name === "kurzes-nickerchen");
  // Adds up the steps before the nap, so the check holds however long they take with this seed.
  const asleep = steps.slice(0, nap).reduce((sum, { duration }) => sum + duration, 0);
  expect(look(approach, 0, asleep + 1100)).toMatchObject({ sheet: 80, frame: 8 });

  // Who wants less motion gets a short look, and no leap.
  expect(look(leap, 0, 1000, true)).toMatchObject({ sheet: 0, frame: 11 });
  // Without a canvas and with no own window the steps can still be built: a single one of 2300
  // milliseconds that keeps the growl and drops the impact.
  const still = buildPetScene2000(leap, undefined, -1, undefined, true);
  expect(still.map(({ duration, effect }) => [duration, effect])).toEqual([[2300, "growl"]]);
});

test("the display window takes only visits that it can show now", () => {
  const now = 1_000_000;
  // The second window has no usable width and the third repeats the role of the first. Only the
  // first may come through, and the visit itself stays valid.
  const visit = visitOf({ at: now, rooms: [left, { ...right, w: Number.NaN }, { ...left, x: 7 }] });
  expect(receivedPetVisit(visit, now)?.rooms).toEqual([left]);
  // Each change is tried alone on the visit that was just accepted, so a refusal can only come
  // from it. The first is one millisecond more than a minute old.
  const wrong = [
    { at: now - 60_001 },
    { id: "x".repeat(61) },
    { count: 5 },
    { seed: 0.5 },
    { start: "radio" },
    { scene: "sleep" },
  ];
  for (const change of wrong) expect(receivedPetVisit({ ...visit, ...change }, now)).toBeUndefined();
});
