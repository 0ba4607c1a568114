import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createRecord } from "../../../records/record";
import { waitUntil } from "../../../shared/testing/wait";
import { startTestRoot, type TestRoot } from "./testing/start-root";

let program: TestRoot;
beforeEach(async () => {
  program = await startTestRoot();
});
afterEach(() => program.stop());

const askToClose = () => window.dispatchEvent(new CustomEvent("kf-window-close"));

function typeMedium(artist: string): void {
  program.root.editor.openEditor({ ...createRecord(), title: "Kreise", shelf: "A", position: "1" });
  program.root.editor.setEditorField("artist", artist);
}

test("the program closes at once when nothing is typed, and only once", async () => {
  program.root.editor.openEditor();
  askToClose();
  askToClose();
  await waitUntil(() => program.closeApp.mock.calls.length > 0);
  expect(program.closeApp).toHaveBeenCalledOnce();
  expect(program.root.state.get()).toMatchObject({ closing: true, exitDialog: false });
});

test("the open medium is stored and backed up before the program closes", async () => {
  const { root, services, store, closeApp } = program;
  typeMedium("Trio Abendlicht");
  askToClose();
  expect(root.state.get()).toMatchObject({ closing: false, exitDialog: true });

  services.exportTextFile.mockRejectedValueOnce(new Error("aborted"));
  await root.backupAndExit();
  expect(store.saveCollection).toHaveBeenCalledOnce();
  expect(root.state.get()).toMatchObject({ exitDialog: true, errorText: "" });
  expect(closeApp).not.toHaveBeenCalled();

  await root.backupAndExit();
  expect(services.exportTextFile.mock.lastCall).toContainEqual(expect.stringContaining("Trio Abendlicht"));
  expect(store.saveCollection).toHaveBeenCalledOnce();
  expect(closeApp).toHaveBeenCalledOnce();
});

test("what is still being looked over for a medium is asked about like what was typed", () => {
  const { editor, state } = program.root;
  editor.openEditor();
  editor.holdSuggestion(() => editor.setEditorField("title", "Kreise"));
  askToClose();
  expect(state.get()).toMatchObject({ closing: false, exitDialog: true });
});

test("choices that nothing has taken over are asked about, until they are given up", async () => {
  const { root, closeApp } = program;
  const release = root.openChoices.hold({ question: "Drop?", atExit: "Lost." });
  askToClose();
  expect(root.state.get()).toMatchObject({ closing: false, exitDialog: true });
  root.state.set({ exitDialog: false });

  const [stay, leave] = [vi.fn(), vi.fn()];
  for (const isYes of [false, true]) {
    root.openChoices.leave(leave, stay);
    root.openChoices.state.get().asked?.onAnswer(isYes);
    expect([stay, leave].map(({ mock }) => mock.calls.length)).toEqual([1, isYes ? 1 : 0]);
  }
  root.openChoices.leave(leave, stay);
  askToClose();
  expect(root.openChoices.state.get().asked).toBeUndefined();
  expect(stay).toHaveBeenCalledTimes(2);
  expect(root.state.get().exitDialog).toBe(true);
  root.state.set({ exitDialog: false });
  release();
  askToClose();
  await waitUntil(() => closeApp.mock.calls.length > 0);
});

test("a medium that can't be stored keeps the program open and shows why", async () => {
  typeMedium(" ");
  askToClose();
  await program.root.backupAndExit();
  expect(program.services.exportTextFile).not.toHaveBeenCalled();
  expect(program.root.state.get()).toMatchObject({
    exitDialog: false,
    errorText: expect.stringContaining("Interpret"),
  });
  expect(program.root.editor.state.get().record).toBeDefined();
});

test("an entry that is being typed inside the editor asks its own question first", () => {
  const { root } = program;
  const requestClose = vi.fn();
  root.editor.setHandle({ requestClose, hasUnsavedEntry: () => true });
  askToClose();
  expect(requestClose).toHaveBeenCalledOnce();
  expect(root.state.get()).toMatchObject({ closing: false, exitDialog: false });
});

test("a close request waits for the running operation", async () => {
  const work = Promise.withResolvers<void>();
  const running = program.root.runBusyOperation(() => work.promise);
  askToClose();
  expect(program.root.state.get().closing).toBe(true);
  expect(program.closeApp).not.toHaveBeenCalled();
  work.resolve();
  await running;
  await waitUntil(() => program.closeApp.mock.calls.length > 0);
});

test("a last write that fails keeps the program open once", async () => {
  const listening = new AbortController();
  window.addEventListener("kf-before-exit110", ({ detail }) => detail.push(Promise.reject(new Error())), {
    signal: listening.signal,
  });
  await program.root.exitNow();
  expect(program.closeApp).not.toHaveBeenCalled();
  expect(program.root.state.get()).toMatchObject({
    closing: false,
    errorText: "Die Wiedergabeliste konnte nicht gespeichert werden.",
  });
  await program.root.exitNow();
  expect(program.closeApp).toHaveBeenCalledOnce();
  listening.abort();
});
