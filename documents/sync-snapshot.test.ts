/*
 * Plays two devices that change one small collection, and checks what their clocks, merges, files
 * and limits make of it. Most cases go the same way: `medium` makes a record, `recordLocalChanges`
 * turns a list of them into a snapshot with clocks, and a merge, a file or a check takes that
 * snapshot on. Results are mostly read back through `snapshotItems`, which validates the snapshot
 * first, so a merge that left an invalid one would fail there too. The cases share no snapshots,
 * only the device names and the helpers.
 */
import { expect, it } from "vitest";
import { createRecord, type MediaRecord } from "../records/record";
import { advanceLocalClock, changeIdFor, compareClocks, mergeClocks } from "./sync-clocks";
import { combineSyncFiles } from "./sync-combine";
import { pickSyncedFields } from "./sync-fields";
import { buildSyncFile, readSyncFile } from "./sync-file";
import {
  mergeAndResolve,
  mergeSyncSnapshots,
  publishedRecords,
  recordLocalChanges,
  resolveSyncConflicts,
  type SyncChoices,
} from "./sync-merge";
import { createSyncReader } from "./sync-reader";
import { checkRoom } from "./sync-room";
import {
  diffCollections,
  emptySyncSnapshot,
  type KlangfachSync,
  restoreDiff,
  type SyncRecord,
  snapshotItems,
  snapshotOf,
  validateSyncSnapshot,
} from "./sync-snapshot";
import { richMedia } from "./testing/rich-media";

const HERE = "device-here";
const THERE = "device-there";

/**
 * Lists made with it hold versions of one medium, since the id stays `m1` unless `change` names
 * another. Each call gives a new object, so what is equal here is equal by content and not by
 * identity.
 */
function medium(change: Partial<MediaRecord> = {}): MediaRecord {
  return { ...createRecord(), id: "m1", artist: "Bo", title: "Alt", shelf: "1", position: "2", ...change };
}

/** The state both know, and what each made of it. */
function changeBoth(here: MediaRecord[], there: MediaRecord[], before = [medium()]) {
  // A third device records the common state. Each side then counts under its own name, so where
  // both made a change neither clock covers the other.
  const base = recordLocalChanges(emptySyncSnapshot(), before, "device-first");
  return {
    local: recordLocalChanges(base, here, HERE),
    remote: recordLocalChanges(base, there, THERE),
  };
}

it("tells from their clocks which of two changes knew the other", () => {
  // The third member is the answer: 0 for equal clocks, 1 when the first knows more, -1 when the
  // second does, 2 when neither knows the other. A device that isn't named counts as 0. In the
  // fourth case `device-a` is behind with 1 against 2 and `device-b` ahead with 2 against 1, which
  // gives 2.
  const cases = [
    [{}, {}, 0],
    [{ "device-a": 2 }, {}, 1],
    [{}, { "device-a": 2 }, -1],
    [{ "device-a": 1, "device-b": 2 }, { "device-a": 2, "device-b": 1 }, 2],
    [{ toString1: 1 }, { valueOf1: 1 }, 2],
  ] as const;
  for (const [a, b, order] of cases) expect(compareClocks(a, b)).toBe(order);
  const merged = mergeClocks({ "device-b": 1, "device-a": 3 }, { "device-a": 2, "device-c": 1 });
  // Compared as text because `toEqual` ignores the order of keys. The higher count wins for each
  // device, 3 over 2 for `device-a`, and the names come out sorted although `device-b` was put in
  // first.
  expect(JSON.stringify(merged)).toBe('{"device-a":3,"device-b":1,"device-c":1}');
  expect(() => advanceLocalClock({ [HERE]: Number.MAX_SAFE_INTEGER }, HERE)).toThrow("Revision overflow");
});

it("keeps private members at home and refuses what no device knows", () => {
  const record = { ...medium(), draftTitle: "x", discogs_export: { Note: "a", accessToken: "b" } };
  expect(pickSyncedFields(record)).toMatchObject({ title: "Alt", discogs_export: { Note: "a" } });
  expect(pickSyncedFields(record)).not.toHaveProperty("draftTitle");
  // A private member is left out silently, but an unknown one throws, so a new field can't get
  // lost in the sync unnoticed. The cast gets `colour` past the type.
  expect(() => pickSyncedFields({ ...record, colour: "red" } as MediaRecord)).toThrow(
    "Unsupported media metadata: colour",
  );
});

// The parameter hides the imported `readSyncFile`, so one body runs with both readers.
// `createSyncReader()` is called once, when the table is built: all reads of the second run share
// what it has seen.
it.each([
  ["alone", readSyncFile],
  ["among others of its collection", createSyncReader()],
])("takes any medium there and back in a file that is read %s", async (_how, readSyncFile) => {
  const snapshot = recordLocalChanges(emptySyncSnapshot(), richMedia, HERE);
  const text = await buildSyncFile(snapshot, "Meine „Sammlung“");
  const read = await readSyncFile(text, "Meine „Sammlung“");
  // `diffCollections` compares only what is synced, so members that stay at home make no
  // difference here.
  expect(diffCollections(richMedia, snapshotItems(read))).toEqual({ added: [], edited: [], deleted: [] });
  // Another program may lay the same content out in another way.
  const { snapshot: content, ...head } = JSON.parse(text);
  // Neither the order nor the spaces are those of `buildSyncFile`, so the reader from
  // `createSyncReader` can't take its quick way and falls back to `readSyncFile`.
  await readSyncFile(JSON.stringify({ snapshot: content, ...head }, undefined, 2), "Meine „Sammlung“");

  await expect(readSyncFile(text, "meine „Sammlung“")).rejects.toThrow("Different collection scope");
  // The content changes while the checksum stays. In the quick way this only leads to no result;
  // the message comes from the slower way that follows.
  await expect(readSyncFile(text.replace("Intro", "Outro"), "Meine „Sammlung“")).rejects.toThrow(
    "Sync checksum mismatch",
  );
  await expect(readSyncFile(text.slice(0, -9), "Meine „Sammlung“")).rejects.toThrow(SyntaxError);
  // The replaced title breaks the checksum as well, so this message shows that the depth is
  // checked before it.
  const deep = text.replace('"title":"Intro"', `"title":${"[".repeat(60_000)}${"]".repeat(60_000)}`);
  await expect(readSyncFile(deep, "Meine „Sammlung“")).rejects.toThrow("Invalid nesting");
  // The first medium becomes a tombstone and the others keep their text. The second reader
  // therefore mixes records it knows with a new version of an id it has seen, and must still give
  // exactly `later`.
  const later = recordLocalChanges(snapshot, richMedia.slice(1), HERE);
  expect(await readSyncFile(await buildSyncFile(later, "Meine „Sammlung“"), "Meine „Sammlung“")).toEqual(
    later,
  );
  await expect(buildSyncFile(snapshot, "x".repeat(513))).rejects.toThrow("Collection scope missing");
});

it("refuses a snapshot that no sound device writes", () => {
  const sound = recordLocalChanges(emptySyncSnapshot(), [medium()], HERE).records.m1 as SyncRecord;
  // The defaults make a valid entry, with the clock of the record itself. `entry` is spread last,
  // so a case breaks just what it names, even with an explicit `undefined`.
  const withField = (name: string, entry: object): SyncRecord => ({
    ...sound,
    fields: { ...sound.fields, [name]: { clock: sound.clock, missing: false, value: "x", ...entry } },
  });
  // The later cases get further into the check. A field clock that names only `THERE` is unknown
  // to the record's clock, so the comparison gives 2 where 0 or 1 is needed. `Film` is a sound
  // entry and fails only when the whole medium is checked. The id `m2` fails because the record is
  // stored under `m1`.
  const cases: [unknown, string][] = [
    [{ ...sound, extra: 1 }, "Invalid media identity"],
    [{ ...sound, clock: { short: 1 } }, "Invalid causal revision"],
    [{ ...sound, deleted: true }, "Invalid tombstone"],
    [withField("colour", {}), "Invalid business field"],
    [withField("series", { value: undefined }), "Invalid business field"],
    [withField("discogs_export", { value: { userPassword: "x" } }), "Private local state in snapshot"],
    [withField("series", { clock: { [THERE]: 1 } }), "Invalid field causality"],
    [withField("kind", { value: "Film" }), "Invalid album in sync snapshot"],
    [withField("id", { value: "m2" }), "Invalid album in sync snapshot"],
  ];
  for (const [record, message] of cases) {
    expect(() => validateSyncSnapshot({ ...emptySyncSnapshot(), records: { m1: record } })).toThrow(message);
  }
  expect(() => validateSyncSnapshot({ ...emptySyncSnapshot(), product: "X" })).toThrow("Unsupported");
  // The entry still has the value "x", which is allowed for a missing field. It must not come back
  // to life in the medium.
  const stray = withField("series", { missing: true });
  expect(snapshotItems({ ...emptySyncSnapshot(), records: { m1: stray } })[0]).not.toHaveProperty("series");
});

it("moves clocks only where something changed", () => {
  const { notes: _, ...rest } = medium({ notes: "weg", series: "Reihe" });
  const before = { ...rest, notes: "weg" };
  const base = recordLocalChanges(emptySyncSnapshot(), [before], HERE);
  // `location_conflict` is worked out on each device and not synced, so a change of it moves no
  // clock.
  expect(recordLocalChanges(base, [{ ...before, location_conflict: true }], HERE)).toEqual(base);

  const { series: _series, ...shorter } = before;
  // A field that is gone leaves an entry without a value, whose clock tells others that it was
  // removed. Only this field and the record go to 2; the title stays at 1.
  const { fields, clock } = recordLocalChanges(base, [shorter], HERE).records.m1 as SyncRecord;
  expect(clock).toEqual({ [HERE]: 2 });
  expect(fields.series).toEqual({ clock: { [HERE]: 2 }, missing: true });
  expect(fields.title?.clock).toEqual({ [HERE]: 1 });

  const gone = recordLocalChanges(base, [], HERE);
  expect(gone.records.m1).toEqual({ deleted: true, clock: { [HERE]: 2 }, fields: {} });
  // The tombstone has no fields to compare with, so the title counts as changed too. Its 3 is
  // above the 2 of the deletion, which therefore can't undo the return.
  expect(recordLocalChanges(gone, [before], HERE).records.m1?.fields.title?.clock).toEqual({ [HERE]: 3 });
  expect(() => recordLocalChanges(base, [before, before], HERE)).toThrow("Invalid or duplicate media ID");
  expect(() => recordLocalChanges(base, [before], "short")).toThrow("Invalid local device ID");
});

it("joins changes of different fields, and asks once where both changed the same", () => {
  const apart = changeBoth([medium({ title: "Hier" })], [medium({ year: "1999" })]);
  const joined = mergeSyncSnapshots(apart.local, apart.remote);
  expect(joined.conflicts).toEqual([]);
  expect(snapshotItems(joined.snapshot)).toMatchObject([{ title: "Hier", year: "1999" }]);

  const { local, remote } = changeBoth([medium({ title: "Hier" })], [medium({ title: "Dort" })]);
  // Without a choice `mergeAndResolve` hands back the open conflicts, where `resolveSyncConflicts`
  // throws.
  const open = mergeAndResolve(local, remote, {}, HERE);
  expect(open.conflicts).toEqual([
    { key: "m1#title", id: "m1", field: "title", local: "Hier", remote: "Dort", deletion: false },
  ]);
  expect(() => resolveSyncConflicts(local, remote, {}, HERE)).toThrow("Choose every conflict");
  const decided = resolveSyncConflicts(local, remote, { "m1#title": "remote" }, HERE);
  // The decision must know both changes. If its clock covered only one of them, the other device
  // would be asked again.
  for (const other of [local, remote]) {
    const again = mergeSyncSnapshots(other, decided);
    expect(again.conflicts).toEqual([]);
    expect(snapshotItems(again.snapshot)).toMatchObject([{ title: "Dort" }]);
  }
});

it("asks before a deletion and a change cancel each other", () => {
  const { local, remote } = changeBoth([], [medium({ title: "Dort" })]);
  const { conflicts, snapshot } = mergeSyncSnapshots(local, remote);
  expect(conflicts).toMatchObject([
    { key: "m1", field: "", local: null, remote: { title: "Dort" }, deletion: true },
  ]);
  // Until someone chooses, the local side stands, which is the deletion here.
  expect(snapshotItems(snapshot)).toEqual([]);
  expect(snapshotItems(resolveSyncConflicts(local, remote, { m1: "remote" }, HERE))).toHaveLength(1);

  // The local side changed nothing, so its clock is still the one the deletion knew, and there is
  // nothing to ask.
  const plain = changeBoth([medium()], []);
  expect(snapshotItems(mergeSyncSnapshots(plain.local, plain.remote).snapshot)).toEqual([]);
});

it("asks for the whole medium where the changes of both together make none", () => {
  const book = medium({ kind: "Buch" });
  // Each side is valid alone, and the changes are in different fields. Joined they would give an
  // `MC` without a shelf, so the conflict is about the whole medium and its `field` is empty.
  const { local, remote } = changeBoth([{ ...book, kind: "MC" }], [{ ...book, shelf: "" }], [book]);
  const published = publishedRecords([{ name: "file", snapshot: remote }]);
  const look = (choices: SyncChoices) => combineSyncFiles({ published, local, choices, deviceId: HERE });
  const [conflict] = look({}).conflicts;
  expect(conflict).toMatchObject({
    field: "",
    deletion: false,
    local: { kind: "MC" },
    remote: { shelf: "" },
  });
  const decided = look({ [conflict?.key ?? ""]: "remote" }).snapshot;
  expect(snapshotItems(decided)).toMatchObject([{ kind: "Buch", shelf: "" }]);
  expect(mergeSyncSnapshots(local, decided).conflicts).toEqual([]);
});

it("uses no number twice after this device's data went back to an older state", () => {
  const base = recordLocalChanges(emptySyncSnapshot(), [medium()], HERE);
  const later = recordLocalChanges(base, [medium({ title: "Später", year: "1999" })], HERE);
  const published = publishedRecords([{ name: "", snapshot: later }]);

  // `later` already used the second number of this device. An edit of the older `base` that took
  // it again would have an equal clock with other content, and one of the two titles would vanish
  // without a question.
  const edited = recordLocalChanges(base, [medium({ title: "Anders" })], changeIdFor(HERE), published);
  const { conflicts, snapshot } = mergeSyncSnapshots(edited, later);
  expect(conflicts).toMatchObject([{ field: "title", local: "Anders", remote: "Später" }]);
  expect(snapshotItems(snapshot)).toMatchObject([{ title: "Anders", year: "1999" }]);
  // The folder was moved, so no base is known. What is there already is no change.
  const items = snapshotItems(later);
  // `published` holds the same content, so its clocks are taken over instead of new ones being
  // counted.
  expect(recordLocalChanges(emptySyncSnapshot(), items, HERE, published)).toEqual(later);
});

it("goes on when a number has reached its limit, and after any number of exchanges", () => {
  // Neither number can be counted up: `advanceLocalClock` throws at this value. Changes need
  // another name to go on, which `changeIdFor` provides.
  const clock = { [HERE]: Number.MAX_SAFE_INTEGER, [THERE]: Number.MAX_SAFE_INTEGER };
  const { fields } = recordLocalChanges(emptySyncSnapshot(), [medium()], HERE).records.m1 as SyncRecord;
  const entries = Object.entries(fields).map(([name, entry]) => [name, { ...entry, clock }]);
  const base = snapshotOf({ m1: { deleted: false, clock, fields: Object.fromEntries(entries) } });
  const titleOf = (snapshot: KlangfachSync) => snapshotItems(snapshot)[0]?.title;
  const edit = (before: KlangfachSync, title: string) =>
    recordLocalChanges(before, [medium({ title })], changeIdFor(HERE));

  const here = edit(base, "Hier");
  const there = edit(base, "Dort");
  expect(titleOf(mergeSyncSnapshots(base, here).snapshot)).toBe("Hier");
  const decided = resolveSyncConflicts(here, there, { "m1#title": "remote" }, changeIdFor(HERE));
  expect(titleOf(mergeSyncSnapshots(here, decided).snapshot)).toBe("Dort");

  let last = base;
  // A clock holds 256 names, so 300 changes in a row go past that. Each must still count as newer
  // than the one before it.
  for (let count = 0; count < 300; count += 1) {
    const next = edit(last, `${count}`);
    expect(titleOf(mergeSyncSnapshots(last, next).snapshot)).toBe(`${count}`);
    last = next;
  }
  // Older data are put back, and edited there: neither side knows the other.
  let later = last;
  for (let count = 0; count < 5; count += 1) later = edit(later, `später ${count}`);
  // The inputs are the same in each round, so the conflict must show whatever names the changes
  // get.
  for (let count = 0; count < 50; count += 1) {
    expect(mergeSyncSnapshots(edit(last, "Anders"), later).conflicts).toMatchObject([{ field: "title" }]);
  }
});

it("lets no medium out with a number that others refuse", () => {
  // `2 ** 53` is one more than `Number.MAX_SAFE_INTEGER`. Neither number goes out, and recording
  // the same items again must not take their absence for an edit.
  const items = [medium({ version: 2 ** 53, demoVersion: 0 })];
  const base = recordLocalChanges(emptySyncSnapshot(), items, HERE);
  expect(snapshotItems(base)).toEqual([medium({ quality: "VG+" })]);
  expect(recordLocalChanges(base, items, HERE)).toEqual(base);
});

it("takes nothing from a phone that leaves the computers no room", () => {
  const clockOf = (count: number) =>
    Object.fromEntries(Array.from({ length: count }, (_, index) => [`device-${index}`, 1]));
  // One record object stands under all ids, so its text is made only once even for 99,998 of them.
  const all = (count: number, record: SyncRecord) =>
    snapshotOf(Object.fromEntries(Array.from({ length: count }, (_, index) => [`x${index}`, record])));
  const gone = (count: number, clock = clockOf(1)) => all(count, { deleted: true, clock, fields: {} });
  // No valid medium, but `checkRoom` looks only at clocks, deletions and lengths.
  const live = (count: number) => all(count, { deleted: false, clock: {}, fields: {} });
  // The value of a missing field is what no page shows. 17,000,000 characters less the usual 8000
  // are still above the 16,000,000 a phone may bring, and far more than 1,000,000 above what was
  // there.
  const hidden = (length: number) => {
    const { m1 } = recordLocalChanges(emptySyncSnapshot(), [medium()], HERE).records as { m1: SyncRecord };
    const notes = { clock: m1.clock, missing: true, value: "x".repeat(length) };
    return snapshotOf({ m1: { ...m1, fields: { ...m1.fields, notes } } });
  };
  // A packet passes if it stays within `most`, doesn't exceed what was there, or adds at most
  // `more` without passing `end`. So 129 names after 1 fail, as only 2 would be a small step,
  // while 201 after 200 pass. 60,001 deletions after 60,000 are within the step of 1000; 90,002
  // after 90,001 are beyond the end of 90,000. Deleting 60,000 live media counts as 0, since only
  // deletions of media that weren't live here are counted.
  const cases: [before: KlangfachSync, packet: KlangfachSync, isTaken: boolean][] = [
    [gone(1), gone(1, clockOf(128)), true],
    [gone(1), gone(1, clockOf(129)), false],
    // A phone adds itself to what it got.
    [gone(1, clockOf(200)), gone(1, clockOf(201)), true],
    [gone(1, clockOf(240)), gone(1, clockOf(241)), false],
    [gone(1), gone(1, { "device-0": Number.MAX_SAFE_INTEGER }), false],
    [gone(0), gone(99_998), false],
    [gone(60_000), gone(60_001), true],
    // The computers' own deletions don't shut the phone out.
    [gone(90_001), gone(90_001), true],
    [gone(90_001), gone(90_002), false],
    // All of a large collection is deleted on the phone.
    [live(60_000), gone(60_000), true],
    [hidden(0), hidden(17_000_000), false],
  ];
  for (const [before, packet, isTaken] of cases) {
    // With "folder" as the place only the upper limit for names would be checked, and the cases
    // about deletions and hidden text would all pass.
    const check = () => checkRoom("phone", before, packet);
    if (isTaken) expect(check).not.toThrow();
    else expect(check).toThrow(expect.objectContaining({ code: "worn" }));
  }
});

it("tells what differs for other devices from what differs at all", () => {
  const before = [medium(), medium({ id: "m2" }), medium({ id: "m3" })];
  const after = [
    medium({ location_conflict: true }),
    medium({ id: "m2", title: "Neu" }),
    medium({ id: "m4" }),
  ];
  // Gives the ids as added, edited, deleted. `m1` differs only in `location_conflict`, so it is
  // missing from the first result and appears as edited in the second.
  const ids = ({ added, edited, deleted }: ReturnType<typeof restoreDiff>) =>
    [added, edited, deleted].map((records) => records.map(({ id }) => id).join());
  expect(ids(diffCollections(before, after))).toEqual(["m4", "m2", "m3"]);
  expect(ids(restoreDiff(before, after))).toEqual(["m4", "m1,m2", "m3"]);
});
