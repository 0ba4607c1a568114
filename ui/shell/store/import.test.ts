/*
 * Runs applyImportPlan against a real store and lets the data change at chosen moments while it
 * works. Before each test the store is filled and an import context is read from it, so every
 * later change makes that context out of date. The apply helper hands over the store with hooks
 * around its steps, in the order in which they come: saving the backup, marking it, writing the
 * collection. The import must either add the new medium on top of a saved backup or leave the
 * collection without it.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { validateBackup } from "../../../documents/backup-document";
import type { ImportCandidate } from "../../../documents/import/candidate";
import type { ImportDecision } from "../../../documents/import/decide/plan";
import { type AppPreferences, normalizePreferences } from "../../../records/settings/preferences";
import { medium } from "../../../records/testing/media";
import { joinText } from "../../../shared/long-text";
import { settled } from "../base/storage";
import { applyImportPlan, type ImportContext, readImportContext } from "./import";
import { createPageStore, type PageStore } from "./page-store";
import { createStateDatabase } from "./state-database";

const name = "import-test";
const media = [medium("1", { title: "Kreise" }), medium("2", { title: "Leer" })];

const candidate: ImportCandidate = {
  key: "CSV:2",
  album: { kind: "CD", artist: "Bo", title: "Neu", shelf: "9", position: "9" },
  present: ["kind", "artist", "title", "shelf", "position"],
  errors: [],
  sourceRows: [2],
  identifiersComplete: false,
};
const source = { candidates: [candidate] };
/**
 * The key must be that of the candidate above, because it ties the decision to the row.
 */
const decisions = new Map<string, ImportDecision>([["CSV:2", { action: "add" }]]);

let store: PageStore;
let preferences: AppPreferences;
let isEditIdle: boolean;
let context: ImportContext;
let saved: string[];

beforeEach(async () => {
  store = createPageStore({ state: createStateDatabase(name), readShippedText: async () => "[]" });
  await store.saveCollection(media, { catalog: [], restoreCatalog: true });
  preferences = normalizePreferences({});
  isEditIdle = true;
  context = await readImportContext(store, preferences);
  saved = [];
});
afterEach(() => settled(indexedDB.deleteDatabase(name)));

interface Moments {
  whileSaving?(): Promise<unknown>;
  afterMarking?(): Promise<unknown>;
  beforeWriting?(): Promise<unknown>;
}

function apply({ whileSaving, afterMarking, beforeWriting }: Moments = {}) {
  return applyImportPlan(context, source, decisions, {
    store: {
      ...store,
      async markBackedUp(revision) {
        // Marks first and then runs the hook, so the change falls between the finished mark and
        // the next step.
        const status = await store.markBackedUp(revision);
        await afterMarking?.();
        return status;
      },
      async applyCollectionTransaction(...request) {
        // The last moment at which something can change before the collection is written.
        await beforeWriting?.();
        return store.applyCollectionTransaction(...request);
      },
    },
    // Passed as functions, so a value that a hook changes halfway is seen by the next check.
    preferences: () => preferences,
    isEditIdle: () => isEditIdle,
    async saveBackup(text) {
      // The hook runs before the text is noted, so one that rejects leaves no saved backup behind.
      await whileSaving?.();
      saved.push(joinText(text));
    },
  });
}

test("the new medium joins the others once the backup is safe", async () => {
  const { items, revision } = await apply();
  expect(items.map(({ title }) => title)).toEqual(["Kreise", "Leer", "Neu"]);
  expect(await store.loadCollection()).toEqual(items);
  const status = await store.readCollectionRevision();
  // The backup holds the state before the import, which is one revision behind the result. The
  // collection therefore counts as not backed up again.
  expect(status).toMatchObject({ revision, backedUpRevision: revision - 1, dirty: true });
  expect(validateBackup(JSON.parse(saved[0] ?? "")).albums).toEqual(media);
});

const changes = {
  "another medium is saved": async () => {
    await store.saveCollection([...media, medium("3")], { replaces: media });
  },
  "a setting changes": async () => {
    preferences = { ...preferences, theme: "soft" };
  },
  "an edit begins": async () => {
    isEditIdle = false;
  },
};
/**
 * Only "before" is no hook: the test makes that change itself, and apply ignores the name. Four
 * moments with three changes each give twelve cases.
 */
const moments = ["before", "whileSaving", "afterMarking", "beforeWriting"] as const;
const cases = moments.flatMap((moment) =>
  Object.entries(changes).map(([what, change]) => ({ moment, what, change })),
);

test.each(cases)("$what ($moment): nothing is taken over", async ({ moment, change }) => {
  if (moment === "before") await change();
  await expect(apply({ [moment]: change })).rejects.toThrow(
    /^(?:Daten haben sich geändert\. |Bitte zuerst die laufende|Offenen Entwurf zuerst)/,
  );
  // A change made beforehand is noticed before any backup is written. At the other moments the
  // backup is already being saved or done, so exactly one exists although the import fails.
  expect(saved).toHaveLength(moment === "before" ? 0 : 1);
  // Looks only for the new title, because one of the changes rightly adds a medium of its own.
  expect((await store.loadCollection()).map(({ title }) => title)).not.toContain("Neu");
});

test("without a saved backup nothing happens", async () => {
  const full = () => Promise.reject(new Error("Datei nicht gespeichert"));
  await expect(apply({ whileSaving: full })).rejects.toThrow("Schutzsicherung wurde nicht gespeichert.");
  expect(await store.loadCollection()).toEqual(media);
  // A backup that failed to save must not be marked as made, or the user would rely on a file that
  // doesn't exist.
  expect(await store.readCollectionRevision()).toMatchObject({ lastBackupAt: null });
});
