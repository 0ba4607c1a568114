import { expect, test } from "vitest";
import type { PhotoFields } from "../../../catalogue/photos/content-lines";
import { changeKind, createRecord } from "../../../records/record";
import { validateMediaRecord } from "../../../records/validate";
import { mergePhotoFields, withCover } from "./photo-fields";

const song = {
  selected: true,
  title: "Regen",
  position: "",
  artist: "",
  duration: "3:45",
  original: "Regen 3:45",
};
const fields: PhotoFields = {
  title: "Kreise",
  artist: "Trio Abendlicht",
  year: "1974",
  ean: "9783161484100",
  contents: [song, { ...song, selected: false }],
};
const Barcode = { type: "Barcode", value: fields.ean };

test("suggestions fill what is empty, and come a second time without a trace", () => {
  const record = { ...createRecord(), title: "Mine" };
  const merged = mergePhotoFields(record, fields);
  expect(merged).toMatchObject({
    title: "Mine",
    artist: fields.artist,
    year: "1974",
    identifiers: [Barcode],
  });
  expect(merged.tracks).toMatchObject([{ title: "Regen", position: "1", duration: "3:45" }]);
  const again = mergePhotoFields(merged, { ...fields, title: "Other", artist: "Other", contents: [] });
  expect(again).toEqual(merged);
  expect(validateMediaRecord({ ...merged, shelf: "A", position: "1" })).toEqual([]);
});

test("a cassette gets clips, and a book its author and number", () => {
  const cassette = {
    ...changeKind(createRecord(), "VC"),
    video: { contents_state: "not_itemized" as const },
  };
  const filled = mergePhotoFields(cassette, fields);
  expect(filled).toMatchObject({ artist: "", video: { contents_state: "partial" } });
  expect(filled.tracks).toMatchObject([{ title: "Regen", video_kind: "clip" }]);

  const book = mergePhotoFields(changeKind(createRecord(), "Buch"), fields);
  expect(book).toMatchObject({ artist: "", tracks: [], book: { author: fields.artist, isbn: fields.ean } });
  const comic = mergePhotoFields(changeKind(createRecord(), "Buch"), { ...fields, ean: "4006381333931" });
  expect(comic).toMatchObject({ book: { isbn: "" }, identifiers: [{ value: "4006381333931" }] });
});

test("a barcode that Discogs has in groups, or with the scanner's zero, isn't added again", () => {
  const american = { ...fields, ean: "724384960650" };
  for (const value of ["7 24384 96065 0", "0724384960650"]) {
    const identifiers = [{ type: "Barcode", value }];
    expect(mergePhotoFields({ ...createRecord(), identifiers }, american).identifiers).toEqual(identifiers);
  }
});

test("a cover goes with its origin", () => {
  const source = { provider: "Discogs", url: "" };
  const covered = withCover(createRecord(), "cover_back", "https://i.discogs.com/a.jpg", source);
  expect(covered.cover_back_source).toEqual(source);
  expect(withCover(covered, "cover_back", "")).not.toHaveProperty("cover_back_source");
});
