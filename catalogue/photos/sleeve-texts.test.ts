import { expect, test } from "vitest";
import { parseContentsFromText, tracksFromTextLines } from "./content-lines";
import { findBarcodes, isValidGtin } from "./gtin";
import { suggestFields } from "./suggested-fields";

test("an article number counts when its last digit proves the others", () => {
  const proven = ["4006381333931", "96385074", "036000291452"];
  const others = ["4006381333932", "40063813339", "40063813339310", " 96385074", ""];
  expect(proven.filter(isValidGtin)).toEqual(proven);
  expect(others.filter(isValidGtin)).toEqual([]);
  expect(findBarcodes("EAN 4 006381-333931 (1987)\n4006381333931 3:45")).toEqual(["4006381333931"]);
  expect(findBarcodes("40063813339310")).toEqual([]);
});

test("lines of a track list are told from all else on a sleeve", () => {
  const lines = {
    "3. Yesterday 2:05": [true, "3", "Yesterday", "2:05"],
    "A 1 - Intro": [true, "A1", "Intro", ""],
    "b12: Finale": [true, "b12", "Finale", ""],
    "B2) Song Title 10:45": [true, "B2", "Song Title", "10:45"],
    "7. Märzwind               3 33": [true, "7", "Märzwind 3 33", ""],
    "7. Märzwind               333": [true, "7", "Märzwind", "3:33"],
    "1985 Tour": [false, "", "1985 Tour", ""],
  };
  const read = parseContentsFromText(Object.keys(lines).join("\r\n"));
  expect(
    read.map(({ selected, position, title, duration }) => [selected, position, title, duration]),
  ).toEqual(Object.values(lines));
  expect(parseContentsFromText(`ab\n3:45\nEAN 4006381333931\n${"a".repeat(1000)}`)).toEqual([]);
  expect(parseContentsFromText("B2) Song Title 10:45", true)).toMatchObject([
    { title: "Song Title 10:45", duration: "" },
  ]);
});

test("chosen lines become tracks behind those that are there", () => {
  const line = { selected: true, position: "", artist: "", duration: "", original: "as read" };
  const existing = Array.from({ length: 5 }, () => ({ title: "Song", position: "", duration: "" }));
  const lines = [
    { ...line, title: " One " },
    { ...line, title: "  " },
    { ...line, title: "Two", selected: false },
    { ...line, title: "Three", position: "B1" },
    { ...line, title: "Four" },
  ];
  const tracks = tracksFromTextLines(lines, existing, true);
  expect(tracks.map(({ title, position }) => [title, position])).toEqual([
    ["One", "6"],
    ["Three", "B1"],
    ["Four", "8"],
  ]);
  expect(tracks[0]).toMatchObject({ notes: "as read", video_kind: "clip" });
});

test("artist, title, year and number are suggested as far as they are clear", () => {
  const text = "— —\n1. Intro\n4006381333931\nTHE   BAND\nGreat Album\n℗ 1999 © 1999";
  expect(suggestFields({ text, barcodes: ["4006381333931"] }, false)).toMatchObject({
    artist: "THE BAND",
    title: "Great Album",
    year: "1999",
    ean: "4006381333931",
    searchText: "1. Intro 4006381333931 THE BAND",
  });
  const unclear = { text: `${"a".repeat(200)}\n1999, 2003`, barcodes: ["96385074", "4006381333931"] };
  const { year, ean, searchText } = suggestFields(unclear, false);
  expect([year, ean, searchText]).toEqual(["", "", "a".repeat(160)]);
  expect(suggestFields({ text: "", barcodes: [] }, false)).toMatchObject({
    artist: "",
    title: "",
    contents: [],
  });
});
