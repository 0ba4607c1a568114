import { expect, test } from "vitest";
import { createTagGenres, genreIndex } from "./genres";
import { testLibrary } from "./testing/library";

const genres = () => [
  { id: "hiphop", name: "Hip-Hop", enabled: true, tagAliases: ["Rap"] },
  { id: "g2", name: "Unbekannt", enabled: true, tagAliases: ["Sonstiges"] },
];

test("a tag leads to its genre however it is written, and to a new one only once", () => {
  const { catalogue } = testLibrary();
  catalogue.genres = genres();
  const { forgetTagGenres, genreForTag } = createTagGenres(catalogue);
  expect(["hip hop", "HipHop", "RAP", "hiphop"].map(genreForTag)).toEqual(Array(4).fill("hiphop"));
  expect(["unknown", "Unbekannt", "UNKNOWN!"].map(genreForTag)).toEqual(Array(3).fill("unknown"));
  const { revision } = catalogue;
  const id = genreForTag("Chanson Française");
  expect(["chanson francaise", "Chanson-Française"].map(genreForTag)).toEqual([id, id]);
  expect(catalogue.genres.slice(2)).toEqual([
    { id, name: "Chanson Française", enabled: true, tagAliases: ["Chanson Française"] },
  ]);
  expect(catalogue.revision).toBe(revision + 1);

  Object.assign(catalogue.genres[0] ?? {}, { tagAliases: [] });
  forgetTagGenres();
  expect(genreForTag("Rap")).not.toBe("hiphop");
});

test("a tag of any length makes a genre that the list can save, also after a restart", () => {
  const { catalogue } = testLibrary();
  const { genreForTag } = createTagGenres(catalogue);
  const tag = "Volksmusik ".repeat(60);
  const id = genreForTag(tag);
  expect(catalogue.genres[0]?.name).toHaveLength(100);
  catalogue.genres = catalogue.genres.map((genre) => ({ ...genre, tagAliases: [tag.slice(0, 500)] }));
  expect(genreForTag(tag)).toBe(id);
});

test("values of a genre are the same by its id, names and aliases", () => {
  const identity = genreIndex(genres());
  expect(["hiphop", "Hip Hop", "hip-hop", "rap"].map(identity)).toEqual(Array(4).fill("hiphop"));
  expect(["unknown", "Unbekannt", "g2", "sonstiges"].map(identity)).toEqual(Array(4).fill("unknown"));
  expect([identity("Krautrock"), identity("constructor")]).toEqual(["krautrock", "constructor"]);
});
