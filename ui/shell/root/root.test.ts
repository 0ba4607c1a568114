/*
 * Exercises a complete root over an in-memory store, so what is checked is how loading, the
 * editor, busy operations, preferences, backups and the sample offer act on the one shared state.
 * Each test assigns `program` itself, because the starting options differ, and `afterEach` stops
 * it. That stop also empties localStorage, without which stored preferences would reach the next
 * test.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createRecord, type MediaRecord } from "../../../records/record";
import { startTestRoot, type TestRoot } from "./testing/start-root";

const cd: MediaRecord = {
  ...createRecord(),
  artist: "Trio Abendlicht",
  title: "Kreise",
  shelf: "A",
  position: "1",
};

let program: TestRoot;
afterEach(() => program.stop());

test("a collection that could not be read is never replaced", async () => {
  program = await startTestRoot({
    // `startTestRoot` waits for `loaded`, so a failed load has to set that flag too, or this test
    // would never get past its start.
    loadCollection: () => Promise.reject(new Error("Ungültiger Datenbestand")),
  });
  const { root, store } = program;
  root.navigateTo("collection");
  root.editor.openEditor(cd);
  await root.editor.saveEditor();
  expect(store.saveCollection).not.toHaveBeenCalled();
  // Over a readable empty collection, closing the editor brings the sample offer, as the last test
  // shows. After a failed read it must stay away, because sample media would replace data that is
  // still stored.
  root.editor.closeEditor();
  expect(root.state.get()).toMatchObject({ startFailure: "Ungültiger Datenbestand", demoOfferShown: false });
});

test("a page that is mounted twice loads its collection once", async () => {
  program = await startTestRoot({ items: [cd] });
  program.restart();
  expect(program.store.loadCollection).toHaveBeenCalledOnce();
  expect(program.root.state.get().items).toEqual([cd]);
});

test("one operation runs at a time, and a cancelled one has nothing to say", async () => {
  program = await startTestRoot();
  const { root } = program;
  const second = vi.fn();
  // Keeps the first operation open until `reject` is called below, so that the second one
  // certainly meets a busy root.
  const first = Promise.withResolvers<void>();
  root.openDetails(cd);
  root.showNotice("Gespeichert");
  const running = root.runBusyOperation(() => first.promise);
  root.showError("Liedtitel fehlt");
  // What the operation itself closes ends no failure of it.
  root.state.set({ details: undefined });
  // This resolves while the first operation is still running: the second task is dropped, not
  // queued.
  await root.runBusyOperation(second);
  expect(second).not.toHaveBeenCalled();
  // A rejection with "aborted" counts as a cancel. It ends `busy` but leaves the error text that
  // was shown during the run.
  first.reject(new Error("aborted"));
  await running;
  expect(root.state.get()).toMatchObject({ busy: false, errorText: "Liedtitel fehlt", noticeText: "" });
});

test("both of two settings changed in one turn are stored", async () => {
  program = await startTestRoot();
  program.root.savePreference("lang", "el");
  // Must build on the preferences that the line before has just set; starting from an older copy
  // would lose "el".
  program.root.savePreference("theme", "soft");
  const stored = JSON.parse(localStorage.getItem("kf-preferences") ?? "");
  expect(stored).toMatchObject({ lang: "el", theme: "soft" });
  expect(document.documentElement).toMatchObject({ lang: "el", dataset: { theme: "soft" } });
});

test("no file is saved when the collection changes while its backup is made", async () => {
  program = await startTestRoot({ items: [cd] });
  const { root, services, store } = program;
  // Saves in the middle of the backup, which raises the store's revision from 1 to 2. It applies
  // to one call; the second backup gets the default, which writes its albums as JSON, "[]" for
  // none.
  services.buildBackupText.mockImplementationOnce(async () => {
    await store.saveCollection([]);
    return "";
  });
  await expect(root.writeAutomaticBackup()).rejects.toThrow("Daten haben sich geändert");
  await root.writeAutomaticBackup(["CD"]);
  expect(services.exportTextFile).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/^DI-Z-3\.0\.0-Teilsicherung-.*\.json$/),
    "[]",
    "application/json",
  );
  // A backup of chosen kinds doesn't mark the collection as backed up: revision 2 still stands
  // against 0.
  expect(root.state.get().backupStatus?.dirty).toBe(true);
});

test("an empty collection is offered sample media until it has held something", async () => {
  program = await startTestRoot({ loadDemoExamples: async () => [cd] });
  const { root } = program;
  const isOffered = () => root.state.get().demoOfferShown;
  const offered = [isOffered()];
  root.editor.openEditor();
  root.navigateTo("collection");
  offered.push(isOffered());
  root.editor.closeEditor();
  offered.push(isOffered());
  await root.loadDemoData();
  offered.push(isOffered());
  await root.saveCollectionItems([]);
  offered.push(isOffered());
  // In order: after the start, in the collection with the editor open, once it is closed, with the
  // sample loaded, and emptied again. The third and fifth steps both have no items; only the past
  // content tells them apart.
  expect(offered).toEqual([false, false, true, false, false]);
});
