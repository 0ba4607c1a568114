/*
 * Checks how a restore merges a backup into a collection and its catalogue, by comparing whole
 * plans with expected ones. Small builders make records, rows, releases and backups, and each test
 * hands them to `planRestore` along with the current state. The tests cover the order and counts
 * of records, the refusals, the shared Discogs data and the catalogue switch. The shared `current`
 * list is only read, so the tests don't depend on their order.
 */
import { expect, test } from "vitest";
import type { CatalogRow } from "../records/catalogue-kinds";
import { audioKinds, type MediaKind } from "../records/kinds";
import type { MediaRecord } from "../records/record";
import type { DiscogsRelease } from "../records/release";
import { normalizePreferences } from "../records/settings/preferences";
import { medium } from "../records/testing/media";
import { assembleBackup, type KlangfachBackup, restrictBackupToKinds } from "./backup-document";
import { planRestore } from "./restore-plan";

const of = (kind: MediaKind, id: string, change?: Partial<MediaRecord>) => medium(id, { kind, ...change });
const row = (release_id: number, Format: string, Title = ""): CatalogRow => {
  return { Artist: "", Title, Format, release_id, tracks: [] };
};
const release = (id: number, name: string, title = ""): DiscogsRelease => {
  return { id, title, formats: [{ name }], tracklist: [] };
};

/**
 * `change` is spread last, so a field given as undefined overwrites the assembled one. That is how
 * the tests below get a backup that lacks its catalogue fields.
 */
function backupOf(albums: MediaRecord[], change: Partial<KlangfachBackup> = {}): KlangfachBackup {
  const content = { catalogEnabled: true, catalog: [], releaseDetails: {}, collectionRevision: 1 };
  return { ...assembleBackup({ ...content, items: albums, preferences: {}, exportedAt: "" }), ...change };
}

const current = [of("CD", "cd 1"), of("VC", "vc 1"), of("CD", "cd 2"), of("MC", "mc 1")];
const ids = ({ items }: { items: readonly MediaRecord[] }) => items.map(({ id }) => id);

test("the restored kinds take the place of their records, the others stay where they are", () => {
  const backup = backupOf([of("MC", "mc 2"), of("CD", "cd 1"), of("CD", "cd 3", { title: "Neu" })]);
  // "cd 1" and "cd 3" go where the first CD stood, at index 0, and the backup's "mc 2" is left out
  // as MC isn't chosen. "cd 3" is added, "cd 2" deleted, and "cd 1", "vc 1" and "mc 1" are
  // unchanged.
  const plan = planRestore(current, [], {}, backup, ["CD"]);
  expect(ids(plan)).toEqual(["cd 1", "cd 3", "vc 1", "mc 1"]);
  expect(plan).toMatchObject({ added: 1, edited: 0, deleted: 1, unchanged: 3, fullRestore: false });
  // Checks identity, not equality: the plan counts unchanged records by comparing objects.
  expect(plan.items[0]).toBe(current[0]);

  // The collection has no book yet, so there is no place to take over and the book goes to the
  // end.
  const books = backupOf([of("Buch", "book")]);
  expect(ids(planRestore(current, [], {}, books, ["Buch"]))).toEqual([...ids({ items: current }), "book"]);
  // Without chosen kinds a full backup replaces everything: "cd 1" is edited by its new year, and
  // the other three are deleted.
  const full = planRestore(current, [], {}, backupOf([of("CD", "cd 1", { year: "1987" })]));
  expect(full).toMatchObject({ added: 0, edited: 1, deleted: 3, fullRestore: true });
  expect(full.preferences).toEqual(normalizePreferences({}));

  // A backup cut down to audio kinds leaves "vc 1" alone even if it is marked as full, since its
  // kinds aren't all there are.
  for (const fullBackup of [true, false]) {
    const audio = { ...restrictBackupToKinds(backup, audioKinds), fullBackup };
    expect(ids(planRestore(current, [], {}, audio))).toEqual(["mc 2", "cd 1", "cd 3", "vc 1"]);
  }
});

test("a restore never touches a kind that wasn't chosen", () => {
  // The id belongs to a video record that would stay, so restoring the CD would leave two records
  // with one id.
  const stolen = backupOf([of("CD", "vc 1")]);
  expect(() => planRestore(current, [], {}, stolen, ["CD"])).toThrow(
    "Eine interne Kennung gehört zu einer nicht ausgewählten Medienart.",
  );
  const onlyCds = restrictBackupToKinds(backupOf([]), ["CD"]);
  expect(() => planRestore(current, [], {}, onlyCds, ["Buch"])).toThrow(
    "Bitte mindestens eine gültige Medienart auswählen.",
  );
});

test("Discogs data that other kinds use stays, and what differs is told", () => {
  // The VC that stays links release 1, which protects both its rows. Releases 2 and 3 belong to
  // CDs and go, and release 4 stays because of its VHS format.
  const items = [of("VC", "vc", { discogs_id: 1 }), of("CD", "cd", { discogs_id: 2 })];
  const rows = [row(1, "Box Set"), row(1, "Box Set", "twin"), row(2, "CD"), row(3, "CD"), row(4, "VHS")];
  const releases = { 1: release(1, "Box Set"), 2: release(2, "CD"), 4: release(4, "VHS") };
  const backup = backupOf([of("CD", "cd", { discogs_id: 1 })], {
    catalog: [row(1, "Box Set"), row(1, "Box Set", "other"), row(5, "CD")],
    releaseDetails: { 1: release(1, "Box Set", "other"), 5: release(5, "CD") },
  });
  const plan = planRestore(items, rows, releases, backup, ["CD"]);
  expect(plan.catalog).toEqual([rows[0], rows[1], rows[4], row(5, "CD")]);
  expect(plan.releaseDetails).toEqual({ 1: releases[1], 4: releases[4], 5: release(5, "CD") });
  expect(plan.conflicts).toEqual([
    {
      type: "catalog",
      releaseId: "1",
      current: [rows[0], rows[1]],
      incoming: row(1, "Box Set", "other"),
      resolution: "keep-current",
    },
    {
      type: "release",
      releaseId: "1",
      current: releases[1],
      incoming: release(1, "Box Set", "other"),
      resolution: "keep-current",
    },
  ]);
});

test("the catalogue is on whenever a restore leaves something in it", () => {
  const cd = row(5, "CD");
  // The keys must be present as undefined to remove the defaults of `backupOf`.
  const early = { catalogEnabled: undefined, catalog: undefined, releaseDetails: undefined };
  const cases: [Partial<KlangfachBackup>, CatalogRow[], boolean, { full: unknown[]; partial: unknown[] }][] =
    [
      // What the backup says, the rows and the switch before, and afterwards.
      [{ catalog: [cd] }, [], false, { full: [true, [cd]], partial: [true, [cd]] }],
      [{ ...early, catalog: [cd] }, [], false, { full: [true, [cd]], partial: [true, [cd]] }],
      [early, [], false, { full: [false, []], partial: [false, []] }],
      [early, [cd], true, { full: [true, [cd]], partial: [true, [cd]] }],
      [
        { catalogEnabled: false },
        [cd, row(1, "VHS")],
        true,
        { full: [false, []], partial: [true, [row(1, "VHS")]] },
      ],
    ];
  for (const [change, rows, enabled, expected] of cases) {
    // Called without kinds it restores everything, with "CD" only a part, so each case runs
    // through both ways of treating the catalogue.
    const result = (kinds?: MediaKind[]) => {
      const plan = planRestore([], rows, {}, backupOf([], change), kinds, enabled);
      return [plan.catalogEnabled, plan.catalog];
    };
    expect({ full: result(), partial: result(["CD"]) }).toEqual(expected);
  }
});
