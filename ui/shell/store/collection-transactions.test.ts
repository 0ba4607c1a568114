/*
 * Checks how a page store replaces its whole collection in one go, and how such a change is
 * confirmed, taken back or refused. A typical test saves records, lets request describe the stored
 * state, applies a change with it and then goes on with the journalId and revision that came back.
 * Many results are read through a newly opened store, so they come from the database and not from
 * what the first store remembers. All stores share one database name, and the database is deleted
 * after each test.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import {
  assembleBackup,
  type KlangfachBackup,
  restrictBackupToKinds,
} from "../../../documents/backup-document";
import type { CatalogRow } from "../../../records/catalogue-kinds";
import type { MediaRecord } from "../../../records/record";
import { medium } from "../../../records/testing/media";
import { createDatabase, settled } from "../base/storage";
import type { CollectionTransactionRequest } from "./collection-transactions";
import { createPageStore, type PageStore } from "./page-store";
import { createStateDatabase } from "./state-database";

const name = "transactions-test";
const CHANGED = "Daten haben sich geändert. Bitte Vorschau neu laden.";

let store: PageStore;
beforeEach(() => {
  store = openStore();
});
afterEach(async () => {
  await settled(indexedDB.deleteDatabase(name));
});

/** What a page does that starts anew. */
function openStore(): PageStore {
  return createPageStore({ state: createStateDatabase(name), readShippedText: async () => "[]" });
}

test("a collection whose count can't be raised still changes, and counts as not backed up", async () => {
  await store.saveCollection([medium("1")]);
  await createStateDatabase(name).write(async (entries) => {
    const stored = (await entries.get("collection")) as object;
    // No higher whole number can be counted reliably, so revision + 1 is no longer usable. The
    // store starts again at 1 and reports the collection as dirty, although a backup of the
    // revision just below was noted.
    const revision = Number.MAX_SAFE_INTEGER;
    await entries.put("collection", { ...stored, revision, backedUpRevision: revision - 1 });
  }, "");
  const later = openStore();
  expect(await later.readCollectionRevision()).toMatchObject({ revision: 1, dirty: true });
  // The helper request reads through this variable, so it has to point to the store that sees the
  // altered entry.
  store = later;
  const { journalId, revision } = await store.applyCollectionTransaction([], await request());
  await store.confirmCollectionTransaction(journalId, revision);
  expect(await store.loadCollection()).toEqual([]);
});

function storedKeys(prefix: string): Promise<string[]> {
  return createStateDatabase(name).read((entries) => entries.keys(prefix));
}

const row: CatalogRow = { Artist: "", Title: "", Format: "CD", release_id: 3, tracks: [] };
const release = { id: 3, formats: [{ name: "CD" }], tracklist: [] };

/** What a preview of the stored collection would pass on. */
async function request(change: Partial<CollectionTransactionRequest> = {}) {
  // These reads are separate transactions, so nothing may be saved in between. A change is refused
  // if the revision or the records of the backup differ from what is stored when it is applied.
  const items = await store.loadCollection();
  const { revision } = await store.readCollectionRevision();
  const priorBackup: KlangfachBackup = assembleBackup({
    items,
    preferences: {},
    collectionRevision: revision,
    catalogEnabled: true,
    catalog: [...(await store.loadDiscogsCatalog())],
    releaseDetails: (await store.readReleaseDetailsMap()) ?? {},
    exportedAt: "",
  });
  // The change is spread last, so a test can override each of the fields before it.
  return { expectedRevision: revision, priorBackup, reason: "sync", ...change } as const;
}

/** Everything that a person could miss. */
async function wholeState(of = openStore()) {
  // The revision is left out because taking a change back raises it further instead of restoring
  // it. A release that can't be loaded counts as undefined, so states without it can still be
  // compared.
  return {
    items: await of.loadCollection(),
    catalog: await of.loadDiscogsCatalog(),
    release: await of.loadRelease(3).catch(() => undefined),
    backup: (await of.readCollectionRevision()).backedUpRevision,
  };
}

test("what was applied can be taken back as often as it fails, and confirmed once it doesn't", async () => {
  const items = [medium("1"), medium("2", { kind: "VC" })];
  await store.saveCollection(items, { catalog: [row], releaseDetails: { 3: release } });
  await store.markBackedUp(1);
  const before = await wholeState();

  const others = [medium("2", { kind: "VC" }), medium("3")];
  const change = { catalog: [], releaseDetails: {}, catalogEnabled: false, proposedBase: ["a", "b"] };
  let journalId = "";
  let revision = 1;
  // The save made revision 1. The first round applies revision 2 and takes it back as 3, the
  // second goes to 4 and 5, and the change after the loop gets 6.
  for (const _ of [1, 2]) {
    ({ revision, journalId } = await store.applyCollectionTransaction(others, await request(change)));
    expect(await store.loadCollection()).toEqual(others);
    expect(await store.loadDiscogsCatalog()).toEqual([]);
    expect(await store.readPageStoreKey(`cloud-proposed:${journalId}`)).toEqual(["a", "b"]);
    expect(await store.rollBackCollectionTransaction(journalId)).toBe(true);
    // The second state comes from the store that made the change, so it also shows that its
    // catalogue caches were reset on the way back.
    expect([await wholeState(), await wholeState(store)]).toEqual([before, before]);
    // In the first round the collection now stands at 3 while the journal leads to 2, so there is
    // nothing left to take back and nothing is written.
    expect(await store.rollBackCollectionTransaction(journalId)).toBe(false);
    expect((await store.readCollectionRevision()).revision).toBe(revision + 1);
  }
  // Neither attempt left more than its own record and copy.
  expect(await storedKeys("record-")).toHaveLength(3);

  ({ revision, journalId } = await store.applyCollectionTransaction(others, await request(change)));
  // The wrong revision makes the whole write fail, which leaves the journal as it was, so the
  // right revision can still confirm it.
  await expect(store.confirmCollectionTransaction(journalId, revision - 1)).rejects.toThrow(
    "Bestand wurde während der Bestätigung geändert",
  );
  // The base passed here is the one that gets stored, not the proposed one from the request. Once
  // confirmed, the change can't be taken back.
  await store.confirmCollectionTransaction(journalId, revision, ["c", "d", "e"]);
  expect(await store.rollBackCollectionTransaction(journalId)).toBe(false);
  expect(await openStore().readSyncState()).toMatchObject({
    base: ["c", "d", "e"],
    revision,
    journal: { id: journalId, phase: "confirmed", toRevision: revision },
  });
  expect(await storedKeys("cloud-proposed:")).toEqual([]);
  expect(await openStore().loadCollection()).toEqual(others);
});

test("a backup that was made before a change is taken back stays known", async () => {
  const { journalId, revision } = await store.applyCollectionTransaction([medium("1")], await request());
  const backedUp = await store.markBackedUp(revision);
  await store.rollBackCollectionTransaction(journalId);
  // Taking back restores the old records but keeps the present marks, so the backup made in
  // between isn't forgotten. The collection counts as dirty because the revision has moved past
  // that backup.
  expect(await store.readCollectionRevision()).toEqual({ ...backedUp, revision: revision + 1, dirty: true });
});

test("every state that was replaced can still be read, whatever is saved later", async () => {
  let items = await store.saveCollection([medium("1"), medium("2", { kind: "MC" })]);
  const states: MediaRecord[][] = [];
  for (const title of ["a", "b", "c"]) {
    states.push(items);
    // The journal is written as confirmed at once, so no call to confirm follows.
    const localConfirmed = true;
    const replaced = [medium("1", { title }), medium("2", { kind: "MC" })];
    await store.applyCollectionTransaction(replaced, await request({ localConfirmed }));
    const [changed, other] = await store.loadCollection();
    // This save changes record 1, drops record 2 and adds record 3. The copy made just before must
    // not follow any of that.
    items = await store.saveCollection([medium("3"), { ...(changed as MediaRecord), year: "1987" }], {
      replaces: [changed, other] as MediaRecord[],
    });
  }
  const copies = await openStore().listSafetyCopies();
  expect(copies.map(({ createdAt }) => createdAt)).toEqual(
    copies
      .map(({ createdAt }) => createdAt)
      .sort()
      .reverse(),
  );
  // The order is ignored here, since copies made within the same millisecond have equal times.
  const kept = await Promise.all(copies.map(({ id }) => openStore().readSafetyCopy(id)));
  expect(kept.map(({ albums }) => albums)).toEqual(expect.arrayContaining(states));

  // One that got damaged hides no other.
  const [newest, ...older] = copies;
  const key = `cloud-safety:${newest?.id}`;
  const database = createDatabase({ name, version: 1, store: "state" });
  // Overwrites one copy with an entry that has no backup in it, past the page store. The others
  // must stay readable.
  await database.write((entries) => void entries.put({ format: "KlangfachInternalCloudSafety" }, key));
  await expect(store.readSafetyCopy(newest?.id ?? "")).rejects.toThrow("Schutzkopie nicht gefunden");
  expect(await store.readSafetyCopy(older[0]?.id ?? "")).toMatchObject({ fullBackup: true });
  // One character over the limit of 200, so it is refused before the database is read.
  await expect(store.readSafetyCopy("x".repeat(201))).rejects.toThrow("Ungültige Schutzkopie");
});

test("what doesn't fit the stored collection any more changes nothing", async () => {
  const items = await store.saveCollection([medium("1"), medium("2", { kind: "VC" })]);
  // Taken once for all cases. That works only because each of them fails: a change that got
  // through would raise the revision and spoil the cases after it.
  const fresh = await request();
  const partial = restrictBackupToKinds(fresh.priorBackup, ["CD"]);
  // Each case has the expected message, what differs from the valid request and, if needed, the
  // new records. The third needs preserveUnchangedRaw, as the catalogue is compared only then:
  // with nothing stored about it, it counts as switched on, while the backup says off. In the
  // last, record 2 would lose its stored kind VC.
  const cases: [string, Partial<CollectionTransactionRequest>, MediaRecord[]?][] = [
    [CHANGED, { expectedRevision: 0 }],
    [CHANGED, { priorBackup: { ...fresh.priorBackup, albums: [medium("1")] } }],
    [CHANGED, { preserveUnchangedRaw: true, priorBackup: { ...fresh.priorBackup, catalogEnabled: false } }],
    ["Offenen Entwurf zuerst abschließen oder abbrechen", { canApply: () => false }],
    ["Die Schutzkopie muss vollständig sein.", { priorBackup: partial }],
    ["Ungültiger Discogs-Katalog", { catalog: [{ ...row, release_id: 0 }] }],
    ["Doppelte interne Kennung", {}, [medium("1"), medium("1")]],
    [
      "Eine nicht ausgewählte Medienart darf nicht gelöscht oder geändert werden.",
      { preserveKinds: ["VC"] },
      [medium("1"), medium("2")],
    ],
  ];
  for (const [message, change, next = [medium("3")]] of cases) {
    await expect(store.applyCollectionTransaction(next, { ...fresh, ...change })).rejects.toThrow(message);
  }
  expect(await openStore().loadCollection()).toEqual(items);
  // The safety copy and the journal belong to the same transaction as the change, so a refusal
  // leaves neither behind.
  expect([await storedKeys("cloud-"), (await store.readCollectionRevision()).revision]).toEqual([[], 1]);
});

test("of two changes that were prepared at once, one counts", async () => {
  await store.saveCollection([medium("1")]);
  const prepared = await request();
  // Both changes expect revision 1. Their write transactions run one after the other, so the
  // second finds revision 2 and is refused, and its safety copy isn't kept either.
  const outcomes = await Promise.allSettled(
    [store, openStore()].map((each, index) =>
      each.applyCollectionTransaction([medium(`new ${index}`)], prepared),
    ),
  );
  expect(outcomes.map(({ status }) => status)).toEqual(["fulfilled", "rejected"]);
  expect(await openStore().loadCollection()).toEqual([medium("new 0")]);
  expect(await storedKeys("cloud-safety:")).toHaveLength(1);
});

test("records that shall stay are written as they were stored", async () => {
  const film = medium("1", { kind: "VC", title: "Ferien" });
  const songs = medium("2");
  // An older program wrote them, so they lack what is worked out today.
  const stored = [film, songs].map(({ quality: _, ...record }) => record) as MediaRecord[];
  const modified = "2020-01-01T00:00:00.000Z";
  const collection = { initialized: true, items: stored, modified, schema: 2, revision: 4 };
  await createStateDatabase(name).write((entries) => entries.put("collection", collection), "");
  // The stored records as they read today, with the quality worked out. The backup must hold them
  // in this form, because it is compared with the current records and not with the raw ones.
  const current = stored.map((record) => ({ ...record, quality: "VG+" })) as MediaRecord[];
  const priorBackup = { ...backupOf(current), collectionRevision: 4 };
  const changed = { ...film, title: "Anders" };
  const added = medium("3", { kind: "VC" });

  // Record 1 is of a preserved kind, so its stored form with the title Ferien wins over Anders.
  // Record 2 equals its current form, so it is written back without the quality. Record 3 has no
  // stored counterpart and is written as given.
  const { items } = await store.applyCollectionTransaction([changed, ...current.slice(1), added], {
    expectedRevision: 4,
    priorBackup,
    reason: "merge",
    preserveKinds: ["VC"],
    preserveUnchangedRaw: true,
  });
  expect(items).toEqual([...stored, added]);
  expect((await store.readPageStoreKey("collection")) as object).toMatchObject({ items, revision: 5 });
});

function backupOf(items: MediaRecord[]): KlangfachBackup {
  const content = { catalogEnabled: true, catalog: [], releaseDetails: {}, collectionRevision: 0 };
  return assembleBackup({ ...content, items, preferences: {}, exportedAt: "" });
}

test("an exchange starts from a state only while it is the stored one", async () => {
  const items = await store.saveCollection([medium("1")]);
  await store.saveExchangeBase({ clock: 1 }, 1, items);
  // Each pair breaks one condition alone: first the revision is wrong with the right records, then
  // the records are wrong with the right revision.
  for (const [revision, records] of [
    [0, items],
    [1, []],
  ] as const) {
    await expect(store.saveExchangeBase({ clock: 2 }, revision, records)).rejects.toThrow(
      "Daten haben sich geändert. Austausch erneut starten.",
    );
  }
  // This key is the one that saveExchangeBase writes to, and it still holds the first base.
  expect((await store.readSyncState("cross-kf-v1")).base).toEqual({ clock: 1 });
});
