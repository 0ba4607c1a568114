import { expect, test } from "vitest";
import { type Alike, findNewNames } from "./new-names";

/** A file of a song of its own. */
const fileAt = (relativePath: string) => ({ record: {}, location: { relativePath } });

function alike(gone: readonly string[], arrived: readonly string[], hasOthers = false) {
  return { gone: gone.map(fileAt), arrived: arrived.map(fileAt), hasOthers };
}

async function pairsOf(...files: Alike<ReturnType<typeof fileAt>>[]): Promise<string[]> {
  const found = await findNewNames(files);
  return [...found].map(
    ([before, after]) => `${before.location.relativePath} > ${after.location.relativePath}`,
  );
}

const parts = (pattern: string, numbers: string) =>
  [...numbers].map((number) => pattern.replace("*", number));

test.each<[what: string, gone: string[], arrived: string[], hasOthers: boolean, found: number[]]>([
  ["any new name, where no other file is alike", ["a/Lied.mp3"], ["b/7.mp3"], false, [0]],
  ["a renamed folder", parts("Buch/0*.mp3", "123"), parts("Neu/0*.mp3", "123"), false, [0, 1, 2]],
  [
    "one of which parts were deleted",
    parts("Buch/*.mp3", "1234"),
    parts("Neu/*.mp3", "24"),
    false,
    [-1, 0, -1, 1],
  ],
  [
    "parts with other names and the same numbers",
    parts("B/*.mp3", "124"),
    parts("B/Teil 0*.mp3", "14"),
    false,
    [0, -1, 1],
  ],
  [
    "a number that all of them have",
    parts("B/*.mp3", "123"),
    parts("B/Buch 7 - *.mp3", "13"),
    false,
    [0, -1, 1],
  ],
  [
    "parts that began with 0 and now with 1",
    parts("B/*.mp3", "012"),
    parts("C/*.mp3", "123"),
    false,
    [0, 1, 2],
  ],
  [
    "titles in place of numbers",
    ["B/01 Ebbe.mp3", "B/02 Flut.mp3"],
    ["B/Flut.mp3", "B/Ebbe.mp3"],
    false,
    [1, 0],
  ],
  ["a part that got a title beside others", ["B/2.mp3"], ["B/Vorwort.mp3"], true, [0]],
  ["a deleted part, and the next ones took the numbers", ["B/1.mp3"], ["B/5.mp3"], true, [-1]],
  ["titles of which nobody can tell anything", parts("B/*.mp3", "12"), ["B/Ebbe.mp3"], true, [-1, -1]],
  [
    "folders with parts of the same names",
    ["B/CD 1/1.mp3", "B/CD 2/1.mp3"],
    ["C/Disc 2/1.mp3", "C/Disc 1/1.mp3"],
    true,
    [1, 0],
  ],
  [
    "two books of which nobody can tell which is which",
    ["A/1.mp3", "B/1.mp3"],
    ["C/1.mp3", "D/1.mp3"],
    false,
    [-1, -1],
  ],
])("files that look alike are known by their names: %s", async (_, gone, arrived, hasOthers, found) => {
  const expected = found.flatMap((place, number) => (place < 0 ? [] : `${gone[number]} > ${arrived[place]}`));
  expect((await pairsOf(alike(gone, arrived, hasOthers))).sort()).toEqual(expected.sort());
});

test("where one file of a folder went, the others did too", async () => {
  const ends = alike(["A/3.mp3"], ["C/3.mp3"]);
  const books = alike(["A/1.mp3", "B/1.mp3"], ["D/1.mp3", "C/1.mp3"], true);
  expect(await pairsOf(books, ends)).toEqual(["A/3.mp3 > C/3.mp3", "A/1.mp3 > C/1.mp3", "B/1.mp3 > D/1.mp3"]);
});
