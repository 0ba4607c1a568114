/*
 * Checks how rows and releases are sorted into kinds: by format text alone, then with the stored
 * release as a fallback, then for a whole catalogue. The shared row's format names no kind, so its
 * release, a link or a Format of the test's own decides.
 */
import { expect, test } from "vitest";
import {
  type CatalogRow,
  catalogEntryMatchesKinds,
  catalogEntryOrReleaseInKinds,
  catalogForKinds,
} from "./catalogue-kinds";
import { createRecord, type MediaRecord } from "./record";
import type { DiscogsRelease } from "./release";

const row: CatalogRow = { Artist: "", Title: "", Format: "Box Set", release_id: 42, tracks: [] };

function release(id: number, name: string): DiscogsRelease {
  return { id, formats: [{ name }], tracklist: [] };
}

test("A row belongs to the kinds that its format text names, else to those of its release", () => {
  // A leading count is cut off each part, so '2x12"' leaves '12"' and "2 x" leaves nothing. A
  // hyphen doesn't split, so "CD-ROM" stays whole and matches no word.
  const formats = ["2 × Vinyl, LP", '2x12"', "CDr/DVD", "Cass; Album", "CD-ROM", "2 x", ""];
  const kindsOf = (Format: string) =>
    (["CD", "Schallplatte", "MC", "Buch"] as const).filter((kind) =>
      catalogEntryMatchesKinds({ Format }, [kind]),
    );
  expect(formats.map(kindsOf)).toEqual([["Schallplatte"], ["Schallplatte"], ["CD"], ["MC"], [], [], []]);

  // The text "0042" becomes the key "42" by way of a number, so it finds the release stored under
  // 42.
  const box = { ...row, release_id: "0042" };
  expect(catalogEntryOrReleaseInKinds(box, ["CD"])).toBe(false);
  expect(catalogEntryOrReleaseInKinds(box, ["CD"], { 42: release(42, "CDr") })).toBe(true);
  expect(catalogEntryOrReleaseInKinds(box, ["CD"], { 42: release(42, "Box Set") })).toBe(false);
});

test("The part of some kinds is what their records link to and what is of these kinds itself", () => {
  const linkedRecord = (kind: MediaRecord["kind"], discogs_id: number | null): MediaRecord => ({
    ...createRecord(),
    kind,
    discogs_id,
  });
  const items = [linkedRecord("CD", 1), linkedRecord("MC", 2), linkedRecord("CD", null)];
  const catalog = [
    { ...row, release_id: "01" },
    { ...row, release_id: 2 },
    { ...row, release_id: 3, Format: "CD" },
    { ...row, release_id: 4 },
  ];
  // Release 1 stays by its link and 3 by its row, though "File" names no kind; 5 stays by its own
  // format.
  const releases = {
    1: release(1, "File"),
    2: release(2, "Cassette"),
    3: release(3, "File"),
    5: release(5, "CD"),
  };
  expect(catalogForKinds(items, ["CD"], catalog, releases)).toEqual({
    catalog: [catalog[0], catalog[2]],
    releaseDetails: { 1: releases[1], 3: releases[3], 5: releases[5] },
  });
  expect(catalogForKinds(items, ["CD"])).toEqual({ catalog: [], releaseDetails: {} });
});
