import { expect, test } from "vitest";
import { formatOf, mediaType } from "./formats";
import { arr, idFor, positive, trackOrdinal } from "./values";

test("lists keep their texts, short, once and not too many", () => {
  expect(arr([" a ", "a", "", "  ", 1, null, "b"])).toEqual(["a", "b"]);
  expect(arr(["x".repeat(600)])).toEqual(["x".repeat(500)]);
  const many = Array.from({ length: 1500 }, (_, number) => `${number}`);
  expect(arr(many)).toEqual(many.slice(0, 1000));
  expect([arr("a"), arr(undefined)]).toEqual([[], []]);
});

test("numbers count only above zero, and tracks without one come last", () => {
  expect([1.5, 0, -1, Number.POSITIVE_INFINITY, "1", null].map(positive)).toEqual([
    1.5,
    ...Array(5).fill(null),
  ]);
  const last = Number.MAX_SAFE_INTEGER;
  expect([7, "3/12", "07", "A1", "0", null].map(trackOrdinal)).toEqual([7, 3, 7, last, last, last]);
});

test("an id is always the same", () => {
  expect(idFor("primary|a.mp3")).toBe("m1500-ef7f9ef9c846878d5a878889");
});

test.each([
  ["a/b.MP3", "mp3", "audio/mpeg"],
  ["b.wave", "wav", "audio/wav"],
  ["b.mp4", "m4a", "audio/mp4"],
  ["b.oga", "ogg", "audio/ogg"],
  ["b.opus", "opus", "audio/ogg"],
  ["b.aifc", "aiff", "audio/aiff"],
  ["b.jpg", undefined, "application/octet-stream"],
  ["mp3", undefined, "application/octet-stream"],
])("%s is %s", (name, format, type) => {
  expect([formatOf(name), mediaType(format ?? "")]).toEqual([format, type]);
});
