import { expect, test } from "vitest";
import { parseContentsFromText, tracksFromTextLines } from "./content-lines";
import { findBarcodes, isValidGtin } from "./gtin";
import { mendAlphabet } from "./lookalikes";
import { readLines } from "./read-lines";
import { suggestFields } from "./suggested-fields";

test("an article number counts when its last digit proves the others", () => {
  const proven = ["4006381333931", "96385074", "036000291452"];
  const others = ["4006381333932", "40063813339", "40063813339310", " 96385074", ""];
  expect(proven.filter(isValidGtin)).toEqual(proven);
  expect(others.filter(isValidGtin)).toEqual([]);
  expect(findBarcodes("EAN 4 006381-333931 (1987)\n4006381333931 3:45")).toEqual(["4006381333931"]);
  expect(findBarcodes("40063813339310")).toEqual([]);
  expect([isValidGtin("19671970"), findBarcodes("THE BEATLES\n1967-1970")]).toEqual([true, []]);
});

test("lines of a track list are told from all else on a sleeve", () => {
  const lines = {
    "3. Yesterday 2:05": [true, "3", "Yesterday", "2:05"],
    "A 1 - Intro": [true, "A1", "Intro", ""],
    "b12: Finale": [true, "b12", "Finale", ""],
    "B2) Song Title 10:45": [true, "B2", "Song Title", "10:45"],
    "7. Märzwind               3 33": [true, "7", "Märzwind 3 33", ""],
    "7. Märzwind               333": [true, "7", "Märzwind", "3:33"],
    "8. Halleluhwah            1832": [true, "8", "Halleluhwah", ""],
    "8. Halleluhwah            1045": [true, "8", "Halleluhwah", "10:45"],
    "1985 Tour": [false, "", "1985 Tour", ""],
    "45 RPM Stereo": [false, "45", "RPM Stereo", ""],
    "33 1/3 U/min": [false, "33", "1/3 U/min", ""],
    "45 Minuten": [true, "45", "Minuten", ""],
  };
  const read = parseContentsFromText(Object.keys(lines).join("\r\n"));
  expect(
    read.map(({ selected, position, title, duration }) => [selected, position, title, duration]),
  ).toEqual(Object.values(lines));
  // The digits below a barcode are no fourth song, though one of them was misread.
  const others = ["ab", "3:45", "EAN 4006381333931", "4 606381 333931", "a".repeat(1000)];
  expect(parseContentsFromText(others.join("\n"))).toEqual([]);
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
  const text = "— —\n1. Intro\n4006381333931\n4 606381 333931\nTHE   BAND\nGreat Album\n℗ 1999 © 1999";
  expect(suggestFields({ text, barcodes: ["4006381333931"] }, false)).toMatchObject({
    artist: "THE BAND",
    title: "Great Album",
    year: "1999",
    ean: "4006381333931",
    searchText: "1. Intro 4006381333931 4 606381 333931",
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

test("the words of a photo become lines, with the times beside their songs and without the table around", () => {
  const rows = [
    [1, 1, 1, 0, 0, 500, 40, 15, "ο"],
    [1, 1, 1, 600, 0, 400, 40, 55, "eee"],
    [2, 1, 1, 160, 290, 120, 80, 92, "Great"],
    [2, 1, 1, 300, 290, 300, 80, 95, "Album"],
    [3, 1, 1, 160, 556, 37, 38, 93, "1."],
    [3, 1, 1, 219, 556, 213, 39, 92, "Overture"],
    [3, 1, 2, 158, 646, 38, 38, 95, "2."],
    [3, 1, 2, 217, 644, 92, 41, 93, "Orchard"],
    [3, 1, 2, 1808, 645, 104, 39, 96, "3:33"],
    [4, 1, 1, 1809, 560, 103, 39, 96, "3:45"],
    [5, 1, 1, 1000, 1670, 1020, 399, 95, " "],
  ].map(([block, part, line, ...place]) => [5, 1, block, part, line, 1, ...place].join("\t"));
  const frame = "4\t1\t1\t1\t1\t0\t0\t0\t1017\t40\t-1\t";
  expect(readLines([frame, ...rows, ""].join("\n"))).toBe(
    "Great Album\n\n1. Overture    3:45\n2. Orchard    3:33",
  );
});

test("songs in two columns follow each other, and their sides are told from words", () => {
  const row = (line: number, ...words: [left: number, text: string][]) =>
    words.map(([left, text]) =>
      [5, 1, 1, 1, line, 1, left, line * 60, text.length * 15, 24, 95, text].join("\t"),
    );
  const table = [
    ...row(1, [0, "Al"], [50, "Green"], [800, "3:45"], [1000, "Bl"], [1050, "Fluss"]),
    ...row(2, [0, "A2"], [50, "Regen"], [800, "4:12"], [1000, "Cl"], [1050, "Ufer"]),
    ...row(3, [0, "A3"], [50, "See"], [1000, "B3"], [1050, "Meer"]),
    "5 1 2 1 1 1 1800 182 60 20 95 5:01".replaceAll(" ", "\t"),
  ].join("\n");
  expect(readLines(table)).toBe(
    "A1 Green    3:45\nA2 Regen    4:12\nA3 See\n\nBl Fluss\nCl Ufer\nB3 Meer    5:01",
  );
});

test("Greek and Russian words come in their own letters", () => {
  expect(mendAlphabet("Ta τραγούδια µου by Mikis", "el")).toBe("Τα τραγούδια μου by Mikis");
  expect(mendAlphabet("A cнег идёт", "ru")).toBe("А снег идёт");
  expect(mendAlphabet("TOXIC TAXI µου", "el")).toBe("TOXIC TAXI μου");
  expect(mendAlphabet("Ta τα", "de")).toBe("Ta τα");
});
