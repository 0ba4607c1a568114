/*
 * Makes a short tagged sound in each of several formats and checks that reading it stays orderly
 * when its bytes are damaged. A sound must first read without issues. Then seeded damage is
 * applied again and again, and each result is either a refusal with an accepted error code or a
 * record that problemOf finds plausible.
 */
import { expect, test } from "vitest";
import { randomSeeds } from "../shared/testing/random-cases";
import type { MusicMetadata1500 } from "./record";
import { damage, randomNumbers } from "./testing/damage";
import { makeSounds, readSound } from "./testing/sounds";

const tags = ["-metadata", "title=Title", "-metadata", "artist=Artist", "-metadata", "genre=Rock"];
const sounds: readonly [name: string, ...options: string[]][] = [
  ["a.mp3", "-b:a", "128k", "-id3v2_version", "3", "-write_id3v1", "1"],
  ["b.mp3", "-q:a", "4", "-id3v2_version", "4"],
  ["a.wav", "-write_id3v2", "1"],
  ["a.flac"],
  ["a.m4a"],
  ["b.m4a", "-c:a", "alac", "-movflags", "faststart"],
  ["a.ogg", "-c:a", "libvorbis"],
  ["a.opus"],
  ["a.aac"],
  ["a.aiff"],
];

test.each(sounds)("no damage of %s does more than spoil its record", async (name) => {
  const all = makeSounds(...sounds.map(([name, ...options]) => [name, 1, ...options, ...tags] as const));
  const sound = all[name] ?? Buffer.alloc(0);
  expect(await readSound(name, sound)).toMatchObject({ durationSec: expect.closeTo(1, 0), errors: [] });
  for (const seed of randomSeeds(250)) {
    const damaged = damage(sound, randomNumbers(seed));
    // Both handlers go to one call, so an exception thrown inside problemOf isn't taken for a
    // refusal by the reader.
    const problem = await readSound(name, damaged).then(problemOf, (error) =>
      ["invalid_audio", "unsupported_codec"].includes(error.code) ? undefined : error,
    );
    // The seed stands on both sides so that a failure shows which damage to repeat.
    expect([seed, problem]).toEqual([seed, undefined]);
  }
});

function problemOf({ errors, durationSec, bitrate, sha256 }: MusicMetadata1500): string | undefined {
  if (!errors.every((code) => /^(audio|id3|id3v2|mp3|wav|flac|ogg):[a-z0-9-]+$/.test(code)))
    return "unknown issue";
  for (const number of [durationSec, bitrate]) {
    if (number !== null && !(Number.isFinite(number) && number > 0)) return `impossible number ${number}`;
  }
  return sha256 === null ? "no digest" : undefined;
}
