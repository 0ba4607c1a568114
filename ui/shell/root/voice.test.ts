import { afterEach, beforeEach, expect, test } from "vitest";
import { createRecord, type MediaRecord } from "../../../records/record";
import { startTestRoot, type TestRoot } from "./testing/start-root";
import type { Root } from "./types";

const album: MediaRecord = {
  ...createRecord(),
  id: "1",
  title: "Kreise",
  artist: "Trio Abendlicht",
  shelf: "4",
  position: "2",
};

let program: TestRoot;
let root: Root;
/** What is said to the person, and the dictation that waits for an answer. */
let spoken: string[];
let waiting: string | undefined;
beforeEach(async () => {
  program = await startTestRoot({ items: [album] });
  root = program.root;
  root.voice.setVoiceEnabled1010(true);
  root.savePreference("pause", 0);
  spoken = [];
  waiting = undefined;
  Object.assign(window.KFNative ?? {}, {
    speakRequest(text: string, _: string, requestId: string) {
      spoken.push(text);
      queueMicrotask(() => send("kf-speech-end", { requestId }));
    },
    startListeningRequest(_: string, requestId: string) {
      waiting = requestId;
    },
  });
});
afterEach(() => program.stop());

function send(name: string, detail: object): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}
/** Answers the dictation that waits, or the given one, however late that is. */
async function say(text: string, requestId?: string): Promise<string> {
  if (requestId === undefined) await expect.poll(() => waiting).toBeDefined();
  const id = requestId ?? waiting ?? "";
  if (waiting === id) waiting = undefined;
  send("kf-speech", { text, requestId: id, final: true });
  return id;
}
const draft = () => root.editor.state.get().record;

test("six answers make a medium, which the person saves", async () => {
  const entry = root.runGuidedVoiceEntry();
  for (const answer of ["eine Kassette", " Odile Vauclair ", "Le quai", "12", "B 3", "neunzehnhundert"])
    await say(answer);
  await entry;
  expect(draft()).toMatchObject({
    kind: "MC",
    artist: "Odile Vauclair",
    title: "Le quai",
    shelf: "12",
    position: "B 3",
    year: "neunzehnhundert",
  });
  expect(spoken[4]).toBe("Welche Mediennummer hat es in diesem Fach?");
  expect(root.state.get()).toMatchObject({
    items: [album],
    listening: false,
    spokenQuestion: "",
    noticeText: "Bitte Angaben prüfen und anschließend speichern.",
  });
});

test("an answer that names no kind ends the entry and leaves the medium as it is", async () => {
  const entry = root.runGuidedVoiceEntry();
  await say("keine CD");
  await entry;
  expect(root.state.get()).toMatchObject({ errorText: "Medium fehlt", listening: false });
  expect(root.editor.changed()).toBe(false);
  expect(spoken).toHaveLength(1);
});

test("what is heard after a stop changes nothing, not even while the next turn listens", async () => {
  const entry = root.runGuidedVoiceEntry();
  await say("Platte");
  await expect.poll(() => waiting).toBeDefined();
  const late = waiting;
  root.stopVoiceActivity();
  await entry;
  await say("Trio Abendlicht", late);
  expect(draft()).toMatchObject({ kind: "Schallplatte", artist: "" });

  root.editor.closeEditor();
  waiting = undefined;
  const question = root.search.askSpokenSearch();
  await expect.poll(() => waiting).toBeDefined();
  await say("Wo steht Kreise?", late);
  expect(root.search.state.get().criteria.album).toBe("");
  expect(root.state.get()).toMatchObject({ listening: true, errorText: "" });
  await say("Wo steht Kreise?");
  await question;
  expect(root.search.state.get()).toMatchObject({
    heardQuestion: "Wo steht Kreise?",
    criteria: { album: "kreise" },
  });
  await expect.poll(() => spoken.at(-1)).toContain("Trio Abendlicht. Kreise. ");
});

test("the first question turns the voice module on, and a new search forgets the place that it asked for", async () => {
  root.voice.setVoiceEnabled1010(false);
  const question = root.search.askSpokenSearch();
  await say("Was steht in Fach vier?");
  await question;
  expect(root.state.get().voiceEnabled).toBe(true);
  expect(root.search.state.get().criteria).toMatchObject({ shelf: "4", query: "" });
  root.search.resetSearch();
  expect(root.search.state.get()).toMatchObject({ heardQuestion: "", criteria: { shelf: "all" } });
});

test("a year is asked for without a question back, though a title begins with it", async () => {
  await root.saveCollectionItems([
    { ...album, year: "1984" },
    { ...album, id: "2", title: "1984" },
  ]);
  const question = root.search.askSpokenSearch();
  await say("Was habe ich von 1984?");
  await question;
  expect(root.search.state.get().searchModeChoice).toBeUndefined();
  await expect.poll(() => spoken.at(-1)).toContain("Kreise");
});
