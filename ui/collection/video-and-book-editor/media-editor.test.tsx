/*
 * Runs the editor for cassettes and books in a real browser page, with a test root holding one
 * cassette. The tests click and type like a user, find controls by their number in
 * data-field-id1988, and then look at the focus, the open dialogs and the stored collection.
 * Saving and focusing take a moment, so such results are polled; what must be there at once is
 * expected directly. Each test starts with a new root and a new page.
 */
import { flushSync } from "react-dom";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import catalogue from "../../../web/data/zodozuda-catalog1200.json";
import { RootDialogs } from "../../shell/frame/dialogs";
import { drawWithRoot } from "../../shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../../shell/root/testing/start-root";
import "../../shell/base/theme/theme.css";
import { isExtendedKind } from "../../../records/kinds";
import { changeKind, createRecord, type MediaRecord } from "../../../records/record";
import { validateMediaRecord } from "../../../records/validate";

const clips = ["Regen", "Hafen", "Kreise"];
/**
 * Starts as "not_itemized" although it has contents, so that a test can see the state turn to
 * "partial" on the first stored content. The ids equal the titles.
 */
const cassette: MediaRecord = {
  ...changeKind(createRecord(), "VC"),
  title: "Clips 1987",
  video: { tape_type: "E180", contents_state: "not_itemized" },
  tracks: clips.map((title, place) => ({ id: title, title, position: String(place + 1), duration: "" })),
};

let program: TestRoot;
let clearPage: () => void;
beforeEach(async () => {
  // The root has to be up before the dialogs are drawn, since they are drawn with it. The cleanup
  // goes the other way round.
  program = await startTestRoot({ items: [cassette] });
  clearPage = drawWithRoot(program.root, <RootDialogs />);
});
afterEach(() => {
  vi.restoreAllMocks();
  clearPage();
  program.stop();
});

const controls = (number: number) =>
  document.querySelectorAll<HTMLInputElement>(`[data-field-id1988="${number}"]`);
/**
 * The cast hides that nothing may be found. The result is then undefined, and some tests wait for
 * just that to see a control go away.
 */
const control = (number: number, place = 0) => controls(number)[place] as HTMLInputElement;
const press = (number: number, place?: number) => userEvent.click(control(number, place));
const focused = () => (document.activeElement as HTMLElement).dataset.field;
const titles = () => [...document.querySelectorAll(".dialog-head")].map((head) => head.textContent);
/**
 * Takes the last item: the given cassette while it is the sole one, or a record that was added
 * behind it.
 */
const stored = () => program.root.state.get().items.at(-1);
const contents = () => stored()?.tracks.map(({ position, title }) => `${position} ${title}`);

async function open(record: MediaRecord): Promise<void> {
  flushSync(() => program.root.editor.openEditor(record));
  // Waits until the editor has put the cursor in its first field, as the tests type without
  // clicking first. That field depends on the kind of the record.
  await expect.poll(focused).toBe(isExtendedKind(record) ? "title" : "artist");
}

test("two films are entered one after the other, once the cassette has a name", async () => {
  await open(changeKind(createRecord(), "VC"));
  await press(3229);
  // The second button of the choice, at place 1, stands for two films.
  await press(3230, 1);
  expect(control(3209).disabled).toBe(true);
  // Enter submits the film while the cassette still lacks a title. Saving is refused, the cursor
  // goes to the cassette's title, and the film's text must survive in its form.
  await userEvent.keyboard("Das Haus{Enter}");
  await expect
    .poll(() => document.querySelector("[role=alert]")?.textContent)
    .toBe("Bitte einen Titel eingeben.");
  await expect.poll(focused).toBe("title");
  expect(control(3234).value).toBe("Das Haus");

  await userEvent.keyboard("Filme");
  expect(control(3237).textContent).toBe("Film 1 speichern und weiter zu Film 2");
  await press(3237);
  // The empty title shows that the first film is stored and the form for the second is open.
  await expect.poll(() => control(3234).value).toBe("");
  expect(focused()).toBe("content_title");
  expect(control(3237).textContent).toBe("Film speichern und Eingaben beenden");
  await userEvent.keyboard("Der Fluss{Enter}");
  await expect.poll(() => control(3237)).toBeUndefined();
  // The button that opened the run is gone, so the focus falls back to the first button of the
  // section.
  expect(document.activeElement).toBe(control(3227));
  expect(contents()).toEqual(["1 Das Haus", "2 Der Fluss"]);
  expect(stored()).toMatchObject({ title: "Filme", video: { contents_state: "detailed" } });
});

test("no way out loses a content that is being entered", async () => {
  await open(cassette);
  await press(3241, 1);
  // A blank differs from "Hafen", so the entry counts as changed and leaving it raises the
  // question. It is no title either, so saving is refused further down.
  await userEvent.fill(control(3234), " ");
  await userEvent.keyboard("{Escape}");
  expect(titles()).toEqual(["Eintrag bearbeiten", "Ungespeicherter Inhalt"]);
  // This Escape answers the question by going on: the upper dialog closes and the entry stays
  // open.
  await userEvent.keyboard("{Escape}");
  expect(titles()).toEqual(["Eintrag bearbeiten"]);

  await press(3246);
  await press(3247);
  await expect.poll(focused).toBe("content_title");
  expect(control(3236).textContent).toBe("Bitte einen Titel eingeben.");
  // The entry checks the title before it turns to the editor, so nothing may have been written.
  expect(program.store.saveCollection).not.toHaveBeenCalled();

  await userEvent.keyboard("Brücke");
  // Leaving the program has to raise the same question. Saving from there stores the content and
  // closes the editor as well.
  program.root.requestExit();
  await expect.poll(() => titles()).toHaveLength(2);
  await press(3247);
  await expect.poll(titles).toEqual([]);
  expect(contents()).toEqual(["1 Regen", "2 Brücke", "3 Kreise"]);
  expect(stored()?.video).toEqual({ tape_type: "E180", contents_state: "partial" });
});

test("the microphone is off while it is asked what becomes of a content", async () => {
  const { root } = program;
  root.voice.setVoiceEnabled1010(true);
  Object.assign(window.KFNative ?? {}, { startListeningRequest: () => {} });
  await open(cassette);
  await press(3227);
  await userEvent.keyboard("Brücke");
  await press(3235);
  expect(root.state.get().listening).toBe(true);
  await userEvent.keyboard("{Escape}");
  expect(titles()).toEqual(["Eintrag bearbeiten", "Ungespeicherter Inhalt"]);
  await expect.poll(() => root.state.get().listening).toBe(false);
});

test("discarding a content leaves the changes of its cassette to their own question", async () => {
  await open(cassette);
  // Typed into the cassette's own title, so that the record has a change apart from the content.
  await userEvent.keyboard("!");
  await press(3227);
  await userEvent.keyboard("Brücke");
  await press(3238);
  await press(3248);
  // Discarding ends the entry alone: its form is gone, while the editor stays open with the
  // cassette's change.
  expect([titles(), controls(3234)]).toMatchObject([["Eintrag bearbeiten"], { length: 0 }]);
  await press(3227);
  await userEvent.keyboard("Brücke");
  // This time the way out is that of the whole editor. After the content is discarded, the
  // cassette's change gets a question of its own.
  await press(3245);
  await press(3248);
  expect(titles()).toEqual(["Eintrag bearbeiten", "Ungespeicherte Änderungen"]);
});

test("the kind can be chosen with the arrow keys, past those that have another editor", async () => {
  await open(changeKind(createRecord(), "Schallplatte"));
  for (const kind of ["VC", "MC"]) {
    // Looked up anew in each round, because another kind may bring another editor with another
    // select.
    const choice = document.querySelector('[data-field="kind"]') as HTMLSelectElement;
    choice.focus();
    await userEvent.keyboard("{ArrowDown}");
    await expect.poll(focused).toBe("kind");
    expect((document.activeElement as HTMLSelectElement).value).toBe(kind);
  }
});

test("contents are moved in the whole list and deleted after a question", async () => {
  await open(cassette);
  await userEvent.fill(control(3240), "KREI");
  expect(controls(3241)).toHaveLength(1);
  // One row is visible, so its button is the first on the page, yet the content is third in the
  // list. Moving it up must put it before "Hafen", the hidden neighbour.
  await press(3242);
  await expect.poll(contents).toEqual(["1 Regen", "2 Kreise", "3 Hafen"]);
  await press(3244);
  expect(titles().at(-1)).toBe("Diesen Inhalt wirklich löschen?");
  await userEvent.keyboard("{Escape}");
  expect([titles(), contents()]).toMatchObject([["Eintrag bearbeiten"], { length: 3 }]);
  await press(3244);
  await userEvent.click(document.querySelector("[role=alertdialog] .danger") as HTMLElement);
  // Deleting leaves the positions of the others alone, hence 1 and 3; moving is what numbers them
  // anew.
  await expect.poll(contents).toEqual(["1 Regen", "3 Hafen"]);
  await expect.poll(() => document.activeElement?.tagName).toBe("OL");
});

test("a book is filled in from the catalogue, where that can be read", async () => {
  // The request succeeds but its body is no JSON, which has to count as a failed load as well.
  const fetched = vi.spyOn(window, "fetch").mockResolvedValueOnce(new Response("<html>"));
  await open({
    ...changeKind(createRecord(), "Buch"),
    year: "1990",
    book: { author: "Jan Reet", isbn: "978" },
  });
  await press(3222);
  await expect.poll(() => control(3223)?.textContent).toBe("Der Katalog konnte nicht geladen werden.");
  fetched.mockResolvedValueOnce(Response.json(catalogue));
  await press(3222);
  await expect.poll(() => control(3224)).toBeDefined();
  expect(controls(3223)).toHaveLength(0);

  // A special volume is chosen because its type differs from "main", which the form shows when
  // there is none.
  const special = catalogue.find((entry) => entry.volume_type === "special");
  await userEvent.selectOptions(control(3224), special?.id ?? "");
  const { record } = program.root.editor.state.get();
  // Year and ISBN are emptied rather than kept from the former book, while the author typed before
  // stays.
  expect(record).toMatchObject({
    title: special?.title,
    series: special?.series,
    year: "",
    book: { author: "Jan Reet", volume_label: "", volume_sort: null, volume_type: "special", isbn: "" },
  });
  expect(validateMediaRecord(record)).toEqual([]);
});
