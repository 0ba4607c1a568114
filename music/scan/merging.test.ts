import { rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { testLibrary } from "../testing/library";
import { createFileRecords } from "./file-records";
import { createMerging } from "./merging";
import { filesByTitle, put, recordOf, scan, song, startLibrary } from "./testing/test-library";

const bytes = (letter: string) => ({ sha256: letter.repeat(64) });
const audio = (letter: string) => ({ audioHash: letter.repeat(64) });

/** A library whose records have one file each, merged by what the files prove. */
async function merge(...rows: { file?: object; [field: string]: unknown }[]) {
  const { catalogue, merging } = testLibrary({}, { merging: createMerging, records: createFileRecords });
  await catalogue.loadRecords(
    rows.map(({ file, ...fields }, number) => {
      const id = `${number}`;
      return { id, ...fields, locations: [{ id, relativePath: `${id}.mp3`, size: 9, ...file }] };
    }),
  );
  catalogue.playlists = [
    { id: "list", name: "Liste", albumMode: false, recordIds: rows.map((_, number) => `${number}`) },
  ];
  const merged = await merging.mergeVerified();
  return { catalogue, merged, ids: [...catalogue.records.keys()] };
}

test("copies and retagged copies of a file are one recording, also after a restart", async () => {
  const folder = testFolder();
  put(folder, "a.mp3", song(0.3, { title: "Lied" }));
  put(folder, "B/a.mp3", song(0.3, { title: "Lied" }));
  put(folder, "B/c.mp3", song(0.3, { title: "Track 7", genre: "Pop" }));
  put(folder, "d.mp3", song(0.4, { title: "Anderes" }));
  const library = await startLibrary(folder);
  await scan(library);
  const files = { Lied: ["a.mp3", "B/a.mp3", "B/c.mp3"], Anderes: ["d.mp3"] };
  expect(filesByTitle(library)).toEqual(files);
  const again = await startLibrary(folder);
  await scan(again);
  expect(filesByTitle(again)).toEqual(files);
  expect(recordOf(again, "Lied").id).toBe(recordOf(library, "Lied").id);

  // A title of the shared folder is read when it is played, and the next scan finds no other change.
  const [file] = recordOf(again, "Anderes").locations;
  const shared = { ...file, id: "shared-file", rootId: "share1990", role: "share1990" };
  await again.catalogue.loadRecords([{ id: "shared", title: "Geteilt", locations: [shared] }]);
  again.catalogue.touch();
  await scan(again);
  expect(filesByTitle(again)).toEqual({ ...files, Anderes: ["d.mp3", "d.mp3"] });

  // A recording goes by the tags of what is left of it.
  for (const gone of ["a.mp3", "B/a.mp3"]) rmSync(join(folder, "Musik", gone));
  await scan(again);
  expect(filesByTitle(again)).toMatchObject({ "Track 7": ["(a.mp3)", "(B/a.mp3)", "B/c.mp3"] });
});

test.each<[what: string, ids: string[], files: object[]]>([
  ["equal files", ["0"], [bytes("a"), bytes("A"), bytes("a")]],
  ["equal audio", ["0"], [audio("a"), audio("a"), audio("a")]],
  ["a chain of proofs", ["0"], [bytes("a"), { ...bytes("a"), ...audio("b") }, audio("b")]],
  ["two formats", ["0", "1"], [audio("a"), { ...audio("a"), format: "flac" }, audio("a")]],
  ["two sizes", ["0", "1"], [bytes("a"), { ...bytes("a"), size: 8 }, bytes("a")]],
  ["a file whose name another recording took", ["0"], [{ ...bytes("a"), superseded: true }, bytes("a")]],
  [
    "an archive of duplicates",
    ["0", "1"],
    [bytes("a"), { ...bytes("a"), relativePath: "Dublettenarchiv/a.mp3" }],
  ],
])("%s leave the records %o", async (_what, expected, files) => {
  const { catalogue, ids, merged } = await merge(...files.map((file) => ({ file })));
  expect([ids, merged]).toEqual([expected, files.length - expected.length]);
  expect(catalogue.playlists[0]?.recordIds.toSorted()).toEqual(expected);
});

test("what the user made of either record holds for the one that stays", async () => {
  const { catalogue } = await merge(
    {
      file: bytes("a"),
      favourite: true,
      topFavourite110: true,
      albumIds: ["lp"],
      genres: ["rock"],
      languages: ["fr"],
    },
    { file: bytes("a"), disliked: true, albumIds: ["cd", "lp"], genres: ["pop"], userGenres: true },
    { file: bytes("a"), genres: ["jazz"], userGenres: true, languages: ["en"], userLanguages: true },
  );
  expect(catalogue.findRecord("2")).toMatchObject({
    id: "0",
    disliked: true,
    favourite: false,
    topFavourite110: false,
    albumIds: ["lp", "cd"],
    genres: ["pop", "jazz"],
    languages: ["en"],
    languageAssignment: { source: "user-assigned" },
    identityKind: "bytes",
    verification: "complete-file-sha256",
  });
});

test("acoustic evidence outlasts merges by equal files", async () => {
  const evidence = { locationA: "x", locationB: "y", algorithm: "a", score: 1, reason: "r" };
  const proven = { acousticEvidence: [evidence], verification: "strong-acoustic-evidence-a" };
  for (const rows of [
    [proven, {}],
    [{}, proven],
  ]) {
    const { catalogue } = await merge(...rows.map((row) => ({ ...row, file: bytes("a") })));
    expect(catalogue.findRecord("1")).toMatchObject({ id: "0", identityKind: "acoustic", ...proven });
  }
});
