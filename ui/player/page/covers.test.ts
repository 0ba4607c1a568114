/*
 * Checks where a recording's cover comes from: its own artwork, a linked medium, or the album on
 * the shelf, with an empty text when none fits.
 */
import { expect, test } from "vitest";
import type { MediaRecord } from "../../../records/record";
import { coverOf } from "./covers";

const medium = (id: string, title: string, cover = `${id}.jpg`) =>
  ({ id, kind: "CD", artist: "Mira Tal", title, cover, tracks: [] }) as unknown as MediaRecord;
/**
 * The first "Sommer" has no picture, so the search must go on to the second.
 */
const shelf = [medium("empty", "Sommer", ""), medium("cd", "Sommer"), medium("lp", "Winter")];

test.each([
  ["its album on the shelf", {}, "cd.jpg"],
  ["the medium that the user linked", { albumIds: ["gone", "lp"] }, "lp.jpg"],
  ["its own picture", { artwork6800: { url: "own.jpg" } }, "own.jpg"],
  ["nothing without an album", { album: "" }, ""],
  ["nothing for an album that isn't there", { album: "Herbst" }, ""],
])("a recording shows %s", (_what, changes, cover) => {
  const record = { album: "SOMMER", artist: "Mira Tal", albumIds: [], ...changes };
  expect(coverOf(record as never, shelf)).toBe(cover);
});
