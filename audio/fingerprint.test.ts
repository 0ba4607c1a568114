import { readFileSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../host/files/testing/test-folder";
import { linuxTest } from "../host/testing/linux-test";
import { waitFor } from "../shared/testing/wait";
import { compareAcoustic1500 } from "./compare-fingerprints";
import { type AcousticFingerprint1500, readAcousticFingerprint1500 } from "./fingerprint";
import { randomNumbers } from "./testing/damage";
import { makeSound } from "./testing/sounds";

const toolPath = resolve(import.meta.dirname, "../tools/fpcalc.sh");

/** A tool that runs these lines of a shell. */
function makeTool(script: string, mode = 0o755): string {
  const tool = join(testFolder(), "fpcalc");
  writeFileSync(tool, `#!/bin/sh\n${script}\n`, { mode });
  return tool;
}

const answer = (duration: unknown, values: unknown) => JSON.stringify({ duration, fingerprint: values });
const print = (text: string) => `cat <<'END'\n${text}\nEND`;

linuxTest("the same recording in two formats gives matching fingerprints, another one doesn't", async () => {
  const folder = testFolder({
    "a.flac": makeSound("a.flac", 30),
    "a.mp3": makeSound("a.mp3", 30, "-b:a", "192k"),
    "b.flac": makeSound("b.flac", 30, "-af", "areverse"),
    "cut.m4a": makeSound("cut.m4a", 5).subarray(0, 5000),
  });
  const read = (name: string) => readAcousticFingerprint1500(join(folder, name), { toolPath });
  const [flac, mp3, other] = await Promise.all(["a.flac", "a.mp3", "b.flac"].map(read));
  if (!flac || !mp3 || !other) throw new Error("No fingerprint");
  expect(flac).toMatchObject({
    durationSec: 30,
    coverageSec: 30,
    algorithm: "chromaprint-1.6.2",
    complete: true,
  });
  expect(compareAcoustic1500(flac, mp3)).toMatchObject({ match: true, reason: "strong-acoustic-evidence" });
  expect(compareAcoustic1500(flac, other).match).toBe(false);
  await expect(read("cut.m4a")).rejects.toMatchObject({ code: "acoustic_decode" });
});

linuxTest("the tool is called with plain arguments, and its numbers lose their signs", async () => {
  const tool = makeTool(`
    [ "$*" = "-json -raw -algorithm 2 -length 0 /music/a b;c.mp3" ] || exit 9
    ${print(answer(5, [-1, -2147483648, 7, 4294967295]))}`);
  const { fingerprint } = await readAcousticFingerprint1500("/music/a b;c.mp3", { toolPath: tool });
  expect(fingerprint).toEqual([4294967295, 2147483648, 7, 4294967295]);
});

linuxTest("each way to fail has its own code", async () => {
  const values = (count: number) => Array(count).fill(1);
  const cases: [tool: string, code: string][] = [
    [join(testFolder(), "missing"), "acoustic_unavailable"],
    [makeTool("", 0o644), "acoustic_unavailable"],
    [makeTool("exit 1"), "acoustic_decode"],
    [makeTool("kill -9 $$"), "acoustic_decode"],
    [makeTool(print("null")), "acoustic_invalid"],
    [makeTool(print('{"duration": 60')), "acoustic_invalid"],
    [makeTool(print(answer(60, values(384)))), "acoustic_invalid"],
    [makeTool(print(answer(60, values(557)))), "acoustic_invalid"],
    [makeTool(print(answer("60", values(400)))), "acoustic_invalid"],
    [makeTool(print(answer(60, [...values(399), 2 ** 32]))), "acoustic_invalid"],
    [makeTool("head -c 4194305 /dev/zero"), "acoustic_limit"],
  ];
  for (const [index, [tool, code]] of cases.entries()) {
    const failure = await readAcousticFingerprint1500("/a.mp3", { toolPath: tool }).catch((error) => error);
    expect([index, failure.code]).toEqual([index, code]);
  }
  await readAcousticFingerprint1500("/a.mp3", { toolPath: makeTool(print(answer(60, values(385)))) });
  for (const path of ["a.mp3", "/a\n.mp3", "/a\0.mp3"]) {
    await expect(readAcousticFingerprint1500(path, { toolPath })).rejects.toMatchObject({
      code: "invalid_path",
    });
  }
});

linuxTest("a tool that doesn't listen is ended by force, after its time or when nobody waits", async () => {
  const notes = join(testFolder(), "notes");
  // It doesn't listen from the moment that it says which process it is: only force can end it then.
  const tool = makeTool(`trap '' TERM\necho $$ > ${notes}\nwhile :; do sleep 0.01; done`);
  const ended = async () => {
    const note = readFileSync(notes, "utf8");
    // Its time may be over before a busy machine has let it begin.
    if (note !== "") await waitFor(() => expect(() => process.kill(Number(note), 0)).toThrow("ESRCH"));
  };
  writeFileSync(notes, "");
  await expect(readAcousticFingerprint1500("/a.mp3", { toolPath: tool, timeoutMs: 1 })).rejects.toMatchObject(
    { code: "acoustic_timeout" },
  );
  await ended();

  writeFileSync(notes, "");
  const controller = new AbortController();
  const reading = readAcousticFingerprint1500("/a.mp3", { toolPath: tool, signal: controller.signal });
  const stopped = expect(reading).rejects.toMatchObject({ code: "aborted", name: "AbortError" });
  await waitFor(() => expect(readFileSync(notes, "utf8")).not.toBe(""));
  controller.abort();
  await stopped;
  await ended();
});

/** Numbers without a pattern, eight for each second. */
function makeFingerprint(
  count: number,
  change: (values: number[]) => void = () => {},
): AcousticFingerprint1500 {
  const random = randomNumbers(1);
  const fingerprint = Array.from({ length: count }, () => random(2 ** 32));
  change(fingerprint);
  const durationSec = count / 8;
  return {
    fingerprint,
    durationSec,
    coverageSec: durationSec,
    algorithm: "chromaprint-1.6.2",
    complete: true,
  };
}

/** Turns the lowest bits of some values around. */
const flip = (start: number, count: number, bits: number) => (values: number[]) => {
  for (let index = start; index < start + count; index++) {
    values[index] = ((values[index] ?? 0) ^ (2 ** bits - 1)) >>> 0;
  }
};

const repeat = (period: number) => (values: number[]) => {
  for (let index = period; index < values.length; index++) values[index] = values[index - period] ?? 0;
};

test("only strong evidence is a match", () => {
  const whole = makeFingerprint(2000);
  const seconds = whole.durationSec;
  const [loop, longLoop, wideLoop] = [
    makeFingerprint(2000, repeat(16)),
    makeFingerprint(300, repeat(100)),
    makeFingerprint(2000, repeat(600)),
  ];
  const cases: [AcousticFingerprint1500, AcousticFingerprint1500, string][] = [
    [whole, makeFingerprint(2000, flip(3, 1, 6)), "strong-acoustic-evidence"],
    [whole, makeFingerprint(2000, flip(3, 1, 7)), "boundary_uncertain"],
    [whole, makeFingerprint(2000, flip(1996, 1, 7)), "boundary_uncertain"],
    [whole, makeFingerprint(2000, flip(0, 4, 6)), "boundary_uncertain"],
    [whole, makeFingerprint(2000, flip(1000, 8, 3)), "strong-acoustic-evidence"],
    [whole, makeFingerprint(2000, flip(1000, 8, 4)), "different_or_uncertain"],
    [whole, makeFingerprint(2000, flip(1000, 1, 7)), "different_or_uncertain"],
    [whole, { ...whole, durationSec: seconds + 0.8, coverageSec: seconds + 0.8 }, "duration"],
    [whole, { ...whole, fingerprint: whole.fingerprint.slice(5) }, "duration"],
    [makeFingerprint(119), makeFingerprint(119), "too_short"],
    [makeFingerprint(120), makeFingerprint(120), "strong-acoustic-evidence"],
    [loop, loop, "not_distinctive"],
    [longLoop, longLoop, "not_distinctive"],
    [wideLoop, wideLoop, "strong-acoustic-evidence"],
    [whole, { ...whole, coverageSec: seconds + 0.02 }, "incomplete"],
    [{ ...whole, algorithm: "chromaprint-1.5.1" }, whole, "incomplete"],
  ];
  for (const [index, [a, b, reason]] of cases.entries()) {
    expect([index, compareAcoustic1500(a, b).reason]).toEqual([index, reason]);
  }
  expect(compareAcoustic1500(whole, whole)).toEqual({
    match: true,
    score: 1,
    reason: "strong-acoustic-evidence",
    maxLocalDifference: 0,
    alignmentFrames: 0,
  });
});

test("a recording that begins a moment later is found at its shift", () => {
  // Values that change slowly, so that the edges agree in spite of the shift, as in real recordings.
  const slow = makeFingerprint(2000, (values) => {
    for (let index = 1; index < values.length; index++) {
      const bit = 1 << ((values[index] ?? 0) % 31);
      values[index] = ((values[index - 1] ?? 0) ^ bit) >>> 0;
    }
  });
  const later = { ...slow, fingerprint: slow.fingerprint.slice(2) };
  expect(compareAcoustic1500(slow, later)).toMatchObject({ match: true, score: 1, alignmentFrames: -2 });
  expect(compareAcoustic1500(later, slow)).toMatchObject({ match: true, score: 1, alignmentFrames: 2 });
});
