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
    "a book that is renumbered beside another one",
    parts("B/*.mp3", "124"),
    parts("B/Buch 7 - 0*.mp3", "124"),
    true,
    [0, 1, 2],
  ],
  [
    "parts that began with 0 and now with 1",
    parts("B/*.mp3", "012"),
    parts("C/*.mp3", "123"),
    false,
    [0, 1, 2],
  ],
  ["a part that got a title beside others", ["B/2.mp3"], ["B/Vorwort.mp3"], true, [0]],
  ["a deleted part, and the next ones took the numbers", ["B/1.mp3"], ["B/5.mp3"], true, [-1]],
  ["titles of which nobody can tell anything", parts("B/*.mp3", "12"), ["B/Ebbe.mp3"], true, [-1, -1]],
  [
    "CDs with parts of the same names, of which one was deleted",
    ["B/CD 1/1.mp3", "B/CD 1/2.mp3", "B/CD 2/1.mp3"],
    ["C/CD 2/1.mp3", "C/CD 1/1.mp3"],
    false,
    [1, -1, 0],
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

test("files of one song go together", async () => {
  const record = {};
  const gone = ["A/Lied.mp3", "B/Lied.mp3"].map((path) => ({ ...fileAt(path), record }));
  const arrived = ["C/Lied.mp3", "D/Lied.mp3"].map(fileAt);
  const found = await findNewNames([{ gone, arrived, hasOthers: false }]);
  expect(new Set(found.values())).toEqual(new Set(arrived));
});

/** Each file with its new name, if it wasn't deleted; those of one list look alike. */
test.each<[what: string, ...files: string[][]]>([
  [
    "a part was deleted, and the others got other names",
    ["B/1.mp3", "B/3.mp3 > B/Teil 3.mp3", "B/4.mp3 > B/Teil 4.mp3"],
  ],
  ["titles took the place of numbers", ["B/01 Ebbe.mp3 > B/Ebbe.mp3", "B/02 Flut.mp3 > B/Flut.mp3"]],
  [
    "a book without its last part began with 0 and begins with 1 elsewhere",
    ["B/0.mp3 > C/1.mp3", "B/1.mp3 > C/2.mp3", "B/2.mp3 > C/3.mp3", "B/4.mp3"],
  ],
  [
    "two books went, and one part tells where",
    ["A/3.mp3 > C/3.mp3"],
    ["A/1.mp3 > C/1.mp3", "B/1.mp3 > D/1.mp3"],
  ],
  [
    "a book got the names of one that was deleted",
    ["B/Teil 3.mp3 > C/3.mp3"],
    ["A/1.mp3", "A/2.mp3", "B/Teil 1.mp3 > C/1.mp3", "B/Teil 2.mp3 > C/2.mp3"],
  ],
])("what hardly anybody does is found or left open, never at a wrong song: %s", async (_, ...files) => {
  for (const hasOthers of [false, true]) {
    const found = await pairsOf(
      ...files.map((names) => {
        const [gone, arrived] = [0, 1].map((place) =>
          names.flatMap((name) => name.split(" > ")[place] ?? []),
        );
        return alike(gone ?? [], arrived?.reverse() ?? [], hasOthers);
      }),
    );
    expect(files.flat()).toEqual(expect.arrayContaining(found));
  }
});
