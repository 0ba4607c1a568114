/*
 * Checks the filters of a print selection from three sides: which media they let through, how they
 * are read back from storage, and how they are described in words. Each case states only what
 * differs from the default filters.
 */
import { afterEach, expect, test } from "vitest";
import type { MediaRecord } from "../../../records/record";
import { medium } from "../../../records/testing/media";
import {
  defaultPrintFilters,
  describeFilters,
  filterPrintSelection,
  loadPrintFilters,
  type PrintFilters1604,
} from "./selection";

// The tests share one storage, so filters left by one case could reach the next.
afterEach(() => localStorage.clear());

/**
 * The sampler has two years, and the one of the music counts: it is found up to 1983 and missed
 * from 1985, despite its 1990. The video has no title and is found by that of its track.
 */
const records: MediaRecord[] = [
  medium("sampler", {
    artist: "Verschiedene",
    music_year: "1983",
    year: "1990",
    genres: ["Rock"],
    tracks: [{ title: "", position: "", duration: "", artist: "Björn & Co." }],
  }),
  medium("video", {
    kind: "VC",
    title: "",
    year: "1985",
    tracks: [{ title: "Große Fahrt", position: "", duration: "" }],
  }),
  medium("plain", { genres: ["Folk, World"] }),
];

// "985" and " - " filter nothing, as one lacks four digits and the other folds to an empty text.
// An empty genre list lets nothing through.
test.each<[filters: Partial<PrintFilters1604>, found: string]>([
  [{}, "sampler video plain"],
  [{ artist: "bjorn co" }, "sampler"],
  [{ album: "GROSSE" }, "video"],
  [{ artist: " - " }, "sampler video plain"],
  [{ yearFrom: "1985" }, "video"],
  [{ yearTo: "1983" }, "sampler"],
  [{ yearFrom: "985" }, "sampler video plain"],
  [{ genres: ["rock", "FOLK WORLD"] }, "sampler plain"],
  [{ genres: [] }, ""],
  [{ kinds: ["VC"] }, "video"],
])("%j leaves %s", (filters, found) => {
  const left = filterPrintSelection(records, { ...defaultPrintFilters, ...filters });
  expect(left.map(({ id }) => id).join(" ")).toBe(found);
});

test.each<[stored: string, filters: Partial<PrintFilters1604>]>([
  ["{", {}],
  ["null", {}],
  ['{"artist":7,"genres":"Rock","kinds":["CD",5]}', { kinds: ["CD"] }],
  [JSON.stringify({ album: "a".repeat(600) }), { album: "a".repeat(500) }],
])("stored filters that are damaged count as far as they are sound: %s", (stored, filters) => {
  localStorage.setItem("kf-print-filters1604", stored);
  expect(loadPrintFilters()).toEqual({ ...defaultPrintFilters, ...filters });
});

test("the head of the list names the filters in the language of the interface", () => {
  const filters = {
    ...defaultPrintFilters,
    artist: "Anna",
    genres: [],
    kinds: ["CD", "LP"],
    yearFrom: "985",
  };
  // The "!" shows which labels went through the translator. The year 985 is named although it
  // filters nothing, and the empty genre list still appears.
  expect(describeFilters(filters, "en-GB", (text) => `${text}!`)).toBe(
    "Interpret!: Anna · Genre!:  · Media type: CD, LP · Jahr!: 985 – …",
  );
});
