import { expect, test } from "vitest";
import { numbersOnAlbums, rangeFromLast } from "./list-numbers";

const songs = [
  ["a", "Sommer", "3/12"],
  ["b", "Sommer", null],
  ["c", "Sommer", 5],
  ["d", "Winter", ""],
  ["e", "Winter", "0"],
].map(([id, album, trackNumber]) => ({
  id: String(id),
  album: String(album),
  artist: "Mira Tal",
  trackNumber,
}));

test("songs are counted by their albums", () => {
  expect(numbersOnAlbums(songs)).toEqual([3, 2, 5, 1, 2]);
});

test("a range begins at the song that was chosen last, in either direction", () => {
  expect(rangeFromLast(songs, new Set(["e", "b"]), "d")).toEqual(["b", "c", "d"]);
  expect(rangeFromLast(songs, new Set(["d"]), "b")).toEqual(["d", "c", "b"]);
  expect(rangeFromLast(songs, new Set(), "b")).toEqual(["b"]);
  expect(rangeFromLast(songs, new Set(["on another page"]), "b")).toEqual(["b"]);
});
