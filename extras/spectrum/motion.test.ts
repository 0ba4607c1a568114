import { expect, test } from "vitest";
import { RANGE_DB } from "./bands";
import { createSpectrumAutoGain, createSpectrumBandEnvelope } from "./motion";

const level = (decibels: number) => 1 + decibels / RANGE_DB;

test("quiet and loud music stand equally high, and a loud passage never leaves the picture", () => {
  const gain = createSpectrumAutoGain();
  const loudestAt = (decibels: number, now: number) => Math.max(...gain.apply([level(decibels), 0], now));
  expect(loudestAt(-60, 0)).toBeCloseTo(0.84);
  // Sixty decibels louder at once: the picture stays below its edge, and settles where it was.
  expect(loudestAt(-6, 40)).toBeCloseTo(0.98);
  let shown = 0;
  for (let now = 80; now < 1000; now += 40) shown = loudestAt(-6, now);
  expect(shown).toBeCloseTo(0.84);
  // A quiet passage comes up slowly.
  expect(loudestAt(-50, 1040)).toBeLessThan(0.5);
  for (let now = 1080; now < 9000; now += 40) shown = loudestAt(-50, now);
  expect(shown).toBeCloseTo(0.84);
  // After a quarter of a second without a sound, the next one is measured anew.
  for (let now = 9000; now < 9400; now += 40) expect(loudestAt(-1000, now)).toBe(0);
  expect(loudestAt(-70, 9400)).toBeCloseTo(0.84);
});

test("bars rise fast and sink slowly, and their marks stay a moment before they fall", () => {
  const heightsAfter = (reaction: number, time: number, target: number, from: number) => {
    const envelope = createSpectrumBandEnvelope();
    envelope.setReaction(reaction);
    envelope.apply([from], 0);
    return envelope.apply([target], time).bands[0];
  };
  for (const reaction of [0.25, 1, 3]) {
    expect(heightsAfter(reaction, 10 * reaction, 1, 0)).toBeCloseTo(1 - Math.exp(-1));
    expect(heightsAfter(reaction, 70 * reaction, 0, 1)).toBeCloseTo(Math.exp(-1));
  }
  const envelope = createSpectrumBandEnvelope();
  envelope.apply([1], 0);
  const peakAt = (now: number) => envelope.apply([0], now).peaks[0];
  expect([peakAt(100), peakAt(150)]).toEqual([1, 1]);
  expect(peakAt(250)).toBeCloseTo(1 - 0.18);
  // A stalled window goes on as if a quarter of a second had passed.
  expect(peakAt(60_000)).toBeCloseTo(1 - 0.18 - 0.45);
});
