/*
 * Checks the two layers of comment reading apart. The rules for keys get plain pairs through the
 * read helper, while readComments gets raw bytes from the list helper, which writes the numbers it
 * is given, even wrong ones.
 */
import { expect, test } from "vitest";
import { createCommentRules, readComments } from "./comments";
import { createMetadata, issueSink } from "./record";
import { createMemorySource } from "./source";

function read(comments: readonly [key: string, value: string][]) {
  const meta = createMetadata(0, null);
  // One set of rules serves the whole list, because it remembers whether the artist came from the
  // album.
  const apply = createCommentRules(meta);
  for (const [key, value] of comments) apply(key, value);
  return meta;
}

test("each key fills its field, and the first value stays", () => {
  // A value that is empty after cleaning doesn't take the field, so "Album" still gets in after
  // "\0". Likewise "spring" has no four digits and leaves the year to "0987-01". A genre stays
  // whole where a language is split, and "engdeu" is kept although "eng" and "deu" are already
  // there.
  const comments: [string, string][] = [
    ["title", " Song \0"],
    ["TITLE", "Other"],
    ["ALBUM", "\0"],
    ["ALBUM", "Album"],
    ["DATE", "spring"],
    ["YEAR", "0987-01"],
    ["TRACKNUMBER", "3/12"],
    ["DISCNUMBER", "1"],
    ["GENRE", "17; Rock"],
    ["GENRE", "Pop"],
    ["LANGUAGE", "eng, deu;; engdeu"],
    ["MOOD", "calm"],
  ];
  expect(read(comments)).toMatchObject({
    title: "Song",
    album: "Album",
    year: 987,
    trackNumber: "3/12",
    discNumber: "1",
    genres: ["17; Rock", "Pop"],
    languages: ["eng", "deu", "engdeu"],
  });
});

test("the artist of an album stands in only where the track has none", () => {
  const cases: Record<string, string[]> = {
    Track: ["ALBUMARTIST=Various", "ARTIST=Track", "ARTIST=Second", "ALBUMARTIST=Late"],
    First: ["ARTIST=First", "ALBUMARTIST=Various", "ARTIST=Second"],
    Various: ["ALBUMARTIST=Various", "ALBUMARTIST=Late", "ARTIST="],
  };
  for (const [artist, comments] of Object.entries(cases)) {
    const pairs = comments.map((comment): [string, string] => {
      const [key = "", value = ""] = comment.split("=");
      return [key, value];
    });
    expect(read(pairs).artist).toBe(artist);
  }
});

/** A comment list; a number stands for its four bytes. */
function list(...parts: (number | string)[]): Buffer {
  // A typed array uses the byte order of the machine, which is little-endian on usual processors,
  // as readComments expects.
  return Buffer.concat(
    parts.map((part) =>
      typeof part === "string" ? Buffer.from(part) : Buffer.from(new Uint32Array([part]).buffer),
    ),
  );
}

test("a comment list is read to its end or refused by its fault", async () => {
  // With its key this has 65,542 bytes, 6 above the limit.
  const long = `COVER=${"x".repeat(65_536)}`;
  // The title comes last, so it is found only if the reader steps correctly over an empty key, an
  // oversized comment and a text without "=".
  const sound = list(4, "tool", 4, 3, "=ab", long.length, long, 5, "plain", 7, "TITLE=A");
  // A vendor size of 90 is refused at once for FLAC; for Ogg the position moves past the end, and
  // reading the count fails instead.
  const cases: [Buffer, "FLAC" | "Ogg", string][] = [
    [sound, "FLAC", "A flac:oversized-comment"],
    [sound, "Ogg", "A ogg:oversized-comment"],
    [list(90, "tool"), "FLAC", "Invalid FLAC vendor size"],
    [list(90, "tool"), "Ogg", "Truncated Ogg comments"],
    [list(4, "tool"), "FLAC", "Truncated FLAC comments"],
    [list(0, 100_001), "FLAC", "FLAC comment count limit"],
    [list(0, 100_001), "Ogg", "Ogg comment count limit"],
    [list(0, 1, 8, "TITLE=A"), "FLAC", "Invalid FLAC comment size"],
    [list(0, 1, 8, "TITLE=A"), "Ogg", "Invalid Ogg comment size"],
    [list(0, 2, 7, "TITLE=A"), "FLAC", "Truncated FLAC comments"],
  ];
  for (const [bytes, container, expected] of cases) {
    const meta = createMetadata(0, null);
    const range = { start: 0, end: bytes.length };
    // An error of another kind is passed on as it is, so the comparison fails and shows it.
    const outcome = readComments(createMemorySource(bytes), range, container, meta, issueSink(meta)).then(
      () => `${meta.title} ${meta.errors}`,
      (error) => (error.code === "invalid_audio" ? error.message : error),
    );
    expect(await outcome).toBe(expected);
  }
});
