/*
 * Checks how an import is planned, with candidates built by hand instead of read from a table. One
 * helper wraps album fields into a candidate, another pairs decisions with candidates by their
 * index and plans them against a shared collection of two media. The tests then look at the rows,
 * the counts and the resulting items, while the rules for songs are mostly tried on the merging
 * function directly. Plans and rows are remembered by the identity of the candidate list, so the
 * test of reuse has to pass the same array each time.
 */
import { expect, test } from "vitest";
import type { MediaRecord, MediaTrack } from "../../../records/record";
import { medium } from "../../../records/testing/media";
import type { ImportCandidate } from "../candidate";
import { mergeTrackLists } from "../compare/merge-tracks";
import { guardImportCommit, type ImportDecision, planImport, preparePlan } from "./plan";

/**
 * Both stand on shelf 1, which leaves shelf 2 free for new media.
 */
const items = [
  medium("a", { title: "Kreise", shelf: "1", position: "7" }),
  medium("b", { title: "Leer", shelf: "1", position: "8" }),
];

function candidate(
  number: number,
  album: Partial<MediaRecord>,
  more: Partial<ImportCandidate> = {},
): ImportCandidate {
  // The key joins sheet and row, and tests use it to address decisions ("Blatt 1:2"). Fields given
  // as empty text count as present too. What is passed in "more" comes last and wins.
  return {
    key: `Blatt 1:${number}`,
    album,
    present: Object.keys(album),
    errors: [],
    sourceRows: [number],
    identifiersComplete: false,
    ...more,
  };
}

function plan(candidates: ImportCandidate[], ...decided: (ImportDecision | undefined)[]) {
  // An undefined decision leaves its candidate undecided but keeps the index, so a later one can
  // be decided alone. The map is new on each call, so a remembered plan is never returned whole.
  const decisions = new Map(
    decided.flatMap((decision, index) =>
      decision ? [[candidates[index]?.key ?? "", decision] as const] : [],
    ),
  );
  return planImport(items, { candidates }, decisions);
}

/**
 * Has a kind, a title and a whole place, so nothing but the surroundings can block it.
 */
const fresh = { kind: "CD", artist: "Bo", title: "Neu", shelf: "2", position: "1" } as const;
const add = { action: "add" } as const;
const update = { action: "update" } as const;

test("a new medium waits for a decision, takes a free place and says where it is from", () => {
  expect(plan([candidate(2, fresh)])).toMatchObject({ unresolved: 1, canCommit: false });
  // Both want shelf 2, position 1. The first reserves it when it is added, so the second finds it
  // occupied although the collection has nothing there.
  const added = plan([candidate(2, fresh), candidate(3, fresh)], add, add);
  expect(added.rows.map(({ status }) => status)).toEqual(["new", "invalid"]);
  expect(added).toMatchObject({ added: 1, unresolved: 1, canCommit: false });
  // Without an id of its own, the medium gets one made from the key, with the space turned into an
  // underscore.
  expect(added.items.at(-1)).toMatchObject({
    id: "kf-import-Blatt_1:2",
    source: "Import",
    source_sheet: "Blatt 1",
    source_row: 2,
  });
  const moved = { ...add, album: { position: "2" } };
  expect(plan([candidate(2, fresh), candidate(3, fresh)], add, moved)).toMatchObject({
    added: 2,
    canCommit: true,
  });
});

test("a medium that is there keeps its identity and its place, and changes once at most", () => {
  // Only the title is taken over: kind and shelf are protected and merely reported, and the empty
  // year says nothing.
  const edited = candidate(2, { id: "a", kind: "MC", title: "Kreis", year: "", shelf: "5" });
  const undecided = plan([edited]);
  expect(undecided.rows[0]).toMatchObject({ status: "conflict", targetId: "a", resolved: false });
  expect(undecided.rows[0]?.issues).toEqual([
    "Vorhandene Angaben weichen ab: title",
    "Medienart des vorhandenen Exemplars bleibt erhalten",
    "Vorhandener Standort bleibt erhalten",
  ]);
  // The second candidate is pointed at "a" too, which the first has already completed, so it is
  // refused and its title "Leere" goes nowhere.
  const updated = plan([edited, candidate(3, { title: "Leere" })], update, { ...update, targetId: "a" });
  expect(updated.items[0]).toEqual({ ...items[0], title: "Kreis", version: 1 });
  expect(updated.rows[1]).toMatchObject({ status: "invalid", resolved: false });
  // A version that can't be raised any further starts again at 1.
  const outworn = [medium("a", { version: Number.MAX_SAFE_INTEGER })];
  const decided = new Map([[edited.key, update]]);
  expect(planImport(outworn, { candidates: [edited] }, decided).items[0]).toMatchObject({ version: 1 });
  expect(plan([edited], { ...update, targetId: "gone" }).rows[0]?.issues).toContain(
    "Zieleintrag ist nicht mehr vorhanden",
  );
  // Skipping settles the row, yet with nothing added or updated there is nothing to commit.
  expect(plan([edited], { action: "skip" })).toMatchObject({ skipped: 1, unresolved: 0, canCommit: false });
});

test("a barcode joins what a medium is known by, and the complete list replaces it", () => {
  const identifiers = [
    { type: "Barcode", value: "1" },
    { type: "Matrix", value: "M" },
  ];
  const known = [medium("a", { title: "Kreise", identifiers })];
  const barcode = [{ type: "Barcode", value: "2" }];
  const after = (more: Partial<ImportCandidate>) =>
    planImport(
      known,
      { candidates: [candidate(2, { id: "a", identifiers: barcode }, more)] },
      new Map([["Blatt 1:2", update]]),
    ).items[0]?.identifiers;
  // The file's barcode "2" takes the place of "1", while the matrix number stays and comes first.
  expect(after({})).toEqual([identifiers[1], ...barcode]);
  expect(after({ identifiersComplete: true })).toEqual(barcode);
});

test("a change of one decision gives what a fresh plan would, and keeps all other rows", async () => {
  const candidates = [
    candidate(2, fresh),
    candidate(3, { id: "b", title: "Leer" }),
    candidate(4, { ...fresh, position: "3" }),
  ];
  // Fills the rows remembered for this array, which the plans below take up again.
  await preparePlan(items, { candidates });
  const first = plan(candidates);
  const next = plan(candidates, undefined, undefined, add);
  // Only the third decision differs, so the first two rows must be the same objects, not just
  // equal ones.
  expect(next.rows.map((row, index) => row === first.rows[index])).toEqual([true, true, false]);
  // A copied collection and cloned candidates match nothing remembered, so this plan is worked out
  // from scratch.
  expect(next).toEqual(
    planImport([...items], { candidates: structuredClone(candidates) }, new Map([["Blatt 1:4", add]])),
  );
  expect(() => guardImportCommit(items, next)).toThrow("Importentscheidungen sind noch nicht vollständig");
  // This plan is incomplete as well, but changed data is reported first.
  expect(() => guardImportCommit(items.slice(1), next)).toThrow("Daten haben sich geändert.");
});

const song = (title: string, position = "", more: Partial<MediaTrack> = {}): MediaTrack => ({
  title,
  position,
  duration: "",
  ...more,
});

test.each([
  ["could mean two that are there", [song("C", "1")]],
  ["stands there twice", [song("C", "2"), song("C", "2", { duration: "3:07" })]],
])("no import leaves out a song that %s", (_, tracks) => {
  // Two songs share position 1, so a "C" at 1 could replace either. Such an issue blocks the row
  // even though an update was decided.
  const known = [medium("a", { title: "Kreise", tracks: [song("A", "1"), song("B", "1")] })];
  const source = { candidates: [candidate(2, { id: "a" }, { tracks })] };
  const { rows, canCommit } = planImport(known, source, new Map([["Blatt 1:2", update]]));
  expect(rows).toMatchObject([{ status: "conflict", resolved: false }]);
  expect(canCommit).toBe(false);
});

// Songs are written as "position title", so one without a number begins with a space. In the case
// with a song in front, "A" moves from 1 to 2 and "B" from 2 to 3, each reporting one difference,
// and "Neu" follows after the songs that were there.
test.each<{ name: string; has: MediaTrack[]; file: MediaTrack[]; gets: string[]; says?: string[] }>([
  {
    name: "songs without numbers all stay",
    has: [],
    file: [song("A"), song("B"), song("C")],
    gets: [" A", " B", " C"],
  },
  {
    name: "two discs that both begin at 1",
    has: [],
    file: [song("A", "1"), song("B", "1")],
    gets: ["1 A", "1 B"],
  },
  {
    name: "another title at a number replaces the old one",
    has: [song("A", "1")],
    file: [song("Ä", "1")],
    gets: ["1 Ä"],
    says: ["Abweichender Liedtitel an derselben Position", "Vorhandene Liedangaben weichen ab"],
  },
  {
    name: "unless the file names the old one too",
    has: [song("A", "1")],
    file: [song("B", "1"), song("A", "1")],
    gets: ["1 A", "1 B"],
  },
  {
    name: "an id finds its song, which keeps what the file leaves out",
    has: [song("A", "1", { id: "x", artist: "Bo" })],
    file: [song("Z", "9", { id: "x", artist: "" })],
    gets: ["9 Z"],
    says: ["Vorhandene Liedangaben weichen ab"],
  },
  {
    name: "songs that were numbered anew are the same",
    has: [song("A", "1"), song("B", "2")],
    file: [song("A", "A1"), song("B", "A2")],
    gets: ["A1 A", "A2 B"],
    says: ["Vorhandene Liedangaben weichen ab", "Vorhandene Liedangaben weichen ab"],
  },
  {
    name: "a song in front, with the others counted on",
    has: [song("A", "1"), song("B", "2", { duration: "3:07" })],
    file: [song("Neu", "1"), song("A", "2"), song("B", "3")],
    gets: ["2 A", "3 B", "1 Neu"],
    says: ["Vorhandene Liedangaben weichen ab", "Vorhandene Liedangaben weichen ab"],
  },
  {
    name: "a file without numbers says nothing of them",
    has: [song("A", "1", { id: "x" }), song("B", "2")],
    file: [song("A", "", { id: "x" }), song("B")],
    gets: ["1 A", "2 B"],
  },
  {
    name: "several candidates are no answer",
    has: [song("A", "1"), song("B", "1")],
    file: [song("C", "1")],
    gets: ["1 A", "1 B"],
    says: ["Liedzuordnung ist mehrdeutig"],
  },
  {
    name: "a repeated line",
    has: [],
    file: [song("A", "1"), song("A", "1")],
    gets: ["1 A"],
    says: ["Doppelte Liedzeile in der Importdatei"],
  },
])("songs of a file: $name", ({ has, file, gets, says = [] }) => {
  const issues: string[] = [];
  // The last argument applies the file's values, as a decided update does.
  const merged = mergeTrackLists(has, file, issues, true);
  expect(merged.map(({ position, title }) => `${position} ${title}`)).toEqual(gets);
  // The merge adds its messages to the list passed in. They are compared exactly, so two changed
  // songs give the same message twice; only a plan's row drops such repeats.
  expect(issues).toEqual(says);
});
