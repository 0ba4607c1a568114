import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createRecord, type MediaRecord } from "../../../records/record";
import { createStore } from "../base/store";
import { createEditor, type Editor } from "./editor";
import type { RootState } from "./types";

let root: ReturnType<typeof createTestRoot>;
let editor: Editor;
beforeEach(() => {
  root = createTestRoot();
  editor = createEditor(root);
  for (const field of ["artist", "shelf", "position", "tape_speed", "track_title"]) {
    document.body.appendChild(document.createElement("input")).dataset.field = field;
  }
});
afterEach(() => document.body.replaceChildren());

/** The root's services, with a store that only remembers what it was given. */
function createTestRoot() {
  const state = createStore({
    items: [] as readonly MediaRecord[],
    busy: false,
    panelBusy: false,
    errorText: "",
    preferences: { visibleKinds: ["CD", "TB"] },
  } as unknown as RootState);
  const root = {
    state,
    saves: 0,
    voicePending: false,
    refusal: "",
    translateText: (german: string) => german,
    showError: (errorText: string) => state.set({ errorText }),
    showNotice: (noticeText: string) => state.set({ noticeText }),
    stopVoiceActivity: () => {},
    voiceCancelPending: () => root.voicePending,
    async saveCollectionItems(items: readonly MediaRecord[]) {
      await Promise.resolve();
      if (root.refusal) throw new Error(root.refusal);
      root.saves += 1;
      state.set({ items });
    },
    async runBusyOperation(task: () => Promise<void>) {
      const { busy, panelBusy } = state.get();
      if (busy || panelBusy) return;
      state.set({ busy: true, errorText: "" });
      try {
        await task();
      } catch (error) {
        state.set({ errorText: (error as Error).message });
      }
      state.set({ busy: false });
    },
  };
  return root;
}

function medium(change: Partial<MediaRecord>): MediaRecord {
  return { ...createRecord(), artist: "ABBA", shelf: "3", position: "7", ...change };
}

const untitled = { title: " ", position: "1", duration: "" };
const focused = () => (document.activeElement as HTMLElement).dataset.field;

test("blanks around what was pasted aren't stored", async () => {
  const pasted = { artist: " ABBA", title: "Arrival ", shelf: " 3", position: "7 " };
  const stored = { artist: "ABBA", title: "Arrival", shelf: "3", position: "7" };
  for (const save of [() => editor.saveEditorDraft(), () => editor.saveEditor()]) {
    editor.openEditor(medium({ ...pasted, tracks: [{ title: " Tiger", position: "1", duration: "" }] }));
    await save();
    expect(root.state.get().items.at(0)).toMatchObject({ ...stored, tracks: [{ title: "Tiger" }] });
    root.state.set({ items: [] });
  }
});

test("a new medium is stored first, as confirmed, once it has a place", async () => {
  const older = medium({ title: "Arrival" });
  root.state.set({ items: [older] });
  editor.openEditor();
  editor.setEditorField("artist", "Νάνα Μούσχουρη");
  editor.setEditorField("shelf", "3");

  for (const tryToPass of [() => editor.goToEditorStep(2), () => editor.saveEditor()]) {
    await tryToPass();
    expect({ error: root.state.get().errorText, step: editor.state.get().step, saves: root.saves }).toEqual({
      error: "Bitte Fach und Nummer im Fach eingeben.",
      step: 1,
      saves: 0,
    });
    await expect.poll(focused).toBe("position");
    (document.activeElement as HTMLElement).blur();
  }

  editor.setEditorField("position", "12");
  editor.setEditorField("verified", false);
  await Promise.all([editor.saveEditor(), editor.saveEditor()]);
  const { items, errorText, noticeText } = root.state.get();
  expect(items.map(({ artist, verified }) => [artist, verified])).toEqual([
    ["Νάνα Μούσχουρη", true],
    ["ABBA", true],
  ]);
  expect({ saves: root.saves, errorText, noticeText, open: editor.state.get().record }).toEqual({
    saves: 1,
    errorText: "",
    noticeText: "Gespeichert",
    open: undefined,
  });
});

test.each<[name: string, record: Partial<MediaRecord>, error: string, step: number, field: string]>([
  ["a track without title", { tracks: [untitled] }, "Liedtitel fehlt", 3, "track_title"],
  ["no artist", { artist: "", tracks: [untitled] }, "Interpret fehlt\nLiedtitel fehlt", 0, "artist"],
  [
    "an impossible tape speed",
    { kind: "TB", tape_speed: 40 },
    "Bandgeschwindigkeit muss zwischen 4,75 und 38,1 cm/s liegen",
    0,
    "tape_speed",
  ],
  ["a lost place", { shelf: "" }, "Fach-Nr. fehlt", 1, "shelf"],
])("%s keeps the editor open at the fault", async (_, change, error, step, field) => {
  const record = medium(change);
  root.state.set({ items: [record] });
  editor.openEditor(record);
  editor.state.set({ unsavedDialog: true });
  await editor.saveEditor();
  expect({ ...editor.state.get(), record: undefined, error: root.state.get().errorText }).toMatchObject({
    error,
    step,
    unsavedDialog: false,
  });
  expect(editor.state.get().record).toEqual(record);
  await expect.poll(focused).toBe(field);
  expect(root.saves).toBe(0);
});

test("what was missing isn't said any more once it is there", async () => {
  const record = medium({ artist: "", shelf: "", tracks: [untitled] });
  root.state.set({ items: [record] });
  editor.openEditor(record);
  await editor.saveEditor();
  const said = () => root.state.get().errorText;
  expect(said()).toBe("Interpret fehlt\nFach-Nr. fehlt\nLiedtitel fehlt");
  editor.setEditorField("title", "Arrival");
  editor.setEditorField("artist", "A");
  expect(said()).toBe("Fach-Nr. fehlt\nLiedtitel fehlt");
  editor.setEditorField("tracks", [{ ...untitled, title: "Tiger" }]);
  editor.setEditorField("shelf", "3");
  expect(said()).toBe("");
});

test("what only one kind of medium lacks isn't said of another", async () => {
  editor.openEditor(medium({ kind: "TB", tape_speed: 99 }));
  await editor.saveEditor();
  expect(root.state.get().errorText).toContain("Bandgeschwindigkeit");
  editor.setEditorField("kind", "CD");
  expect(root.state.get().errorText).toBe("");
});

test("a note that is too long is named until it is shorter", async () => {
  editor.openEditor(medium({ notes: "x".repeat(12_001) }));
  await editor.saveEditor();
  const said = () => root.state.get().errorText;
  expect(said()).toBe("Die Notizen sind zu lang. Höchstens 12.000 Zeichen haben Platz.");
  editor.setEditorField("notes", "x".repeat(12_000));
  expect(said()).toBe("");
});

test("a draft is stored last, keeps the editor open and leaves nothing to ask about", async () => {
  const record = medium({ kind: "VC", title: "", artist: "", shelf: "", position: "", verified: false });
  root.state.set({ items: [medium({ title: "Arrival" })] });
  editor.openEditor(record);
  expect(await editor.saveEditorDraft((open) => ({ ...open, tracks: [untitled] }))).toBe(false);
  expect(root.state.get().errorText).toBe("Bitte einen Titel eingeben.");

  const titled = { ...record, title: "Urlaub 1994" };
  root.state.set({ panelBusy: true });
  expect(await editor.saveEditorDraft(() => titled)).toBe(false);
  root.state.set({ panelBusy: false });
  root.refusal = "Daten haben sich geändert. Bitte Vorschau neu laden.";
  expect(await editor.saveEditorDraft(() => titled)).toBe(false);
  expect(root.state.get()).toMatchObject({ errorText: root.refusal, busy: false });
  root.refusal = "";

  expect(await editor.saveEditorDraft(() => titled)).toBe(true);
  expect(await editor.saveEditorDraft((open) => ({ ...open, title: "Urlaub 1995" }))).toBe(true);
  expect(root.state.get().items.map(({ title, verified }) => [title, verified])).toEqual([
    ["Arrival", true],
    ["Urlaub 1995", false],
  ]);
  editor.requestEditorClose();
  expect(editor.state.get()).toMatchObject({ record: undefined, unsavedDialog: false });
});

test("only what says something new is asked about before closing", () => {
  const record = medium({ compilation: true });
  root.state.set({ items: [record] });
  const changes: [change: () => void, asks: boolean][] = [
    [() => editor.goToEditorStep(2), false],
    [() => editor.setEditorField("title", ""), false],
    [() => editor.setEditorField("music_year", ""), false],
    [() => editor.setEditorField("series", ""), true],
    [() => editor.setEditorField("compilation", undefined), true],
    [() => editor.setEditorField("tracks", [untitled]), true],
    // Somebody looks over what a photo says.
    [() => editor.holdSuggestion(() => editor.setEditorField("year", "1974")), true],
    [() => editor.holdSuggestion(() => editor.setEditorField("year", "1974"))(), false],
  ];
  const asked = changes.map(([change]) => {
    editor.openEditor(record);
    change();
    editor.requestEditorClose();
    return editor.state.get().unsavedDialog;
  });
  expect(asked).toEqual(changes.map(([, asks]) => asks));

  editor.openEditor(record);
  editor.setEditorField("compilation", undefined);
  expect(editor.state.get().record).not.toHaveProperty("compilation");
  editor.setEditorField("compilation", true);
  editor.requestEditorClose();
  expect(editor.state.get().record).toBeUndefined();
});

test("the tape speed follows the kind of medium", () => {
  const seen = [12, 50, 19.05].map((speed) => {
    editor.openEditor(medium({ kind: "TB", tape_speed: speed }));
    const { customSpeed } = editor.state.get();
    editor.chooseTapeSpeed("custom");
    editor.setEditorField("kind", "CD");
    const { record, customSpeed: customAfter } = editor.state.get();
    return [customSpeed, record?.tape_speed, customAfter];
  });
  expect(seen).toEqual([
    [true, 12, true],
    [true, null, false],
    [false, 19.05, false],
  ]);
});

test("nothing opens while a panel works or a spoken stop waits", () => {
  root.state.set({ panelBusy: true });
  editor.openEditor();
  root.state.set({ panelBusy: false });
  root.voicePending = true;
  editor.openEditor();
  expect(editor.state.get().record).toBeUndefined();
  root.voicePending = false;
  vi.spyOn(root, "stopVoiceActivity");
  editor.openEditor();
  expect(root.stopVoiceActivity).toHaveBeenCalledOnce();
  root.voicePending = true;
  editor.setEditorField("title", "Arrival");
  editor.discardEditorChanges();
  expect(editor.state.get().record?.title).toBe("Arrival");
});
