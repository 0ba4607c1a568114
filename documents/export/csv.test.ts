import { expect, test } from "vitest";
import { medium } from "../../records/testing/media";
import { joinText } from "../../shared/long-text";
import { parseCsv } from "../import/read/delimited-text";
import { padLocation } from "./cells";
import { exportCsv } from "./csv";
import { exportSelectionJson } from "./selection-json";

test.each([
  ["7", "07"],
  [" 007 ", "07"],
  ["000", "0"],
  ["12", "12"],
  ["A 7", "A 7"],
  ["", ""],
])("the place %j is written as %j", (stored, written) => {
  expect(padLocation(stored)).toBe(written);
});

const tracks = ["Eins", "Zwei", "Drei"].map((title, index) => ({
  title,
  position: `${index + 1}`,
  duration: "",
}));
const media = [
  medium("7", { title: "Kreise", tracks, cover: "https://a/b" }),
  medium("8", { title: "Leer" }),
];

test("each song has a line, and only the first of a medium carries what is stored beside it", async () => {
  const text = joinText(await exportCsv(media, { includeTracks: true, lang: "en-GB" }));
  expect(text).toMatch(/^\ufeff"Shelf no\.";.*\r\n$/s);
  const { headers, rows } = parseCsv(text);
  expect(headers).toHaveLength(66);
  const column = (name: string) => rows.map((row) => row[headers.indexOf(name)]);
  expect(column("Album title")).toEqual(["Kreise", "Kreise", "Kreise", "Leer"]);
  expect(column("Song title")).toEqual(["Eins", "Zwei", "Drei", ""]);
  expect(column("KF-cover")).toEqual(["https://a/b", "", "", ""]);
  expect(column("KF-position-raw")).toEqual(["7", "7", "7", "8"]);

  const bare = joinText(await exportCsv([], { includeTracks: false, lang: "it" }));
  expect(bare.split(";")).toHaveLength(56);
  expect(bare).toContain('"Fach-Nr."');
});

test("a search for a song exports this song, and the document keeps the whole list beside it", async () => {
  const options = { includeTracks: true, lang: "de", filters: { track: "zwei" } };
  expect(parseCsv(joinText(await exportCsv(media, options))).rows).toHaveLength(1);
  const text = joinText(await exportSelectionJson(media, options));
  const document = JSON.parse(text);
  expect(text).toBe(JSON.stringify(document, undefined, 2));
  expect(document).toMatchObject({
    count: 1,
    rowCount: 1,
    rows: [{ id: '["7","track",1]', albumId: "7", trackIndex: 1 }],
    albums: [{ id: "7", tracks }],
  });
});
