import { expect, test } from "vitest";
import type { MusicMetadata1500 } from "./record";
import { makeSound, readSound } from "./testing/sounds";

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
const COPIES = 250;

test.each(sounds)("no damage of %s does more than spoil its record", async (name, ...options) => {
  const sound = makeSound(name, 1, ...options, ...tags);
  expect(await readSound(name, sound)).toMatchObject({ durationSec: expect.closeTo(1, 0), errors: [] });
  for (let seed = 1; seed <= COPIES; seed++) {
    const damaged = damage(sound, randomNumbers(seed));
    const problem = await readSound(name, damaged).then(problemOf, (error) =>
      ["invalid_audio", "unsupported_codec"].includes(error.code) ? undefined : error,
    );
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

type Random = (below: number) => number;

/** Made-up numbers that are the same at every run. */
function randomNumbers(seed: number): Random {
  let state = seed * 0x9e3779b9;
  return (below) => {
    state = Math.imul(state ^ (state >>> 15), state | 1) + 0x6d2b79f5;
    state ^= state + Math.imul(state ^ (state >>> 7), state | 61);
    return ((state ^ (state >>> 14)) >>> 0) % below;
  };
}

/** Does to a copy what bad disks, broken programs and ended downloads do, mostly where the sizes stand. */
function damage(sound: Buffer, random: Random): Buffer {
  let bytes = Buffer.from(sound);
  for (let times = 1 + random(3); times > 0 && bytes.length > 8; times--) {
    const place = random([64, 2000, bytes.length][random(3)] ?? 1) % (bytes.length - 4);
    const position = random(4) === 0 ? bytes.length - 4 - place : place;
    switch (random(6)) {
      case 0:
        bytes[position] = random(256);
        break;
      case 1:
        bytes.writeUInt32BE([0, 1, 0x7f7f7f7f, 0x7fffffff, 0xffffffff][random(5)] ?? 0, position);
        break;
      case 2:
        bytes = bytes.subarray(0, position);
        break;
      case 3:
        bytes = Buffer.concat([bytes.subarray(0, position), bytes.subarray(position + random(3000))]);
        break;
      case 4:
        bytes = Buffer.concat([bytes.subarray(0, position + random(3000)), bytes.subarray(position)]);
        break;
      case 5:
        for (let index = position; index < bytes.length; index++) bytes[index] = random(256);
        break;
    }
  }
  return bytes;
}
