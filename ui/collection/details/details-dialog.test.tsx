/*
 * Tests the details of a medium and its deletion on a real page in the browser. Each test begins
 * with open, which starts a root with three media, sets a search for "Regen" and draws the dialogs
 * for one of them. The tests then read texts by selector and press controls by their field number.
 * The variables program and clearPage are filled by open and used up by afterEach, so a test that
 * leaves out open has nothing to clean up with.
 */
import { flushSync } from "react-dom";
import { afterEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { RootDialogs } from "../../shell/frame/dialogs";
import { drawWithRoot } from "../../shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../../shell/root/testing/start-root";
import "../../shell/base/theme/theme.css";
import { createRecord, type MediaRecord, type MediaTrack } from "../../../records/record";
import { control } from "../../shell/root/testing/control";

/**
 * The songs differ in what they lack: the first has no artist and is listed with that of the tape,
 * the second has no position and is listed under its place in the order, 2.
 */
const songs: MediaTrack[] = [
  { title: "Regen", position: "A1", duration: "3:10", side: "A", counter: "0040" },
  { title: "Kreise", position: "", duration: "4:00", artist: "Odile Vauclair", group: "Finale" },
];
const tape: MediaRecord = {
  ...createRecord(),
  id: "tape",
  kind: "TB",
  artist: "Trio Abendlicht",
  title: "Kreise",
  shelf: "B 3",
  position: "117",
  format: "Tonband",
  tape_speed: 9.5,
  discs: 2,
  discogs_id: 4711,
  tracks: songs,
};
/**
 * It has no title of its own, so the heading is made of its tracks. The 0 minutes and the null
 * discs tell a known zero from an unknown number: the first shows as "0", the second as
 * "Unbekannt".
 */
const cassette: MediaRecord = {
  ...createRecord(),
  id: "cassette",
  kind: "VC",
  shelf: "V",
  position: "34",
  format: "",
  discs: null,
  video: { duration_minutes: 0, contents_state: "detailed" },
  tracks: [
    { title: "Das Haus", position: "", duration: "", video_kind: "film", year: "1961", counter_end: "2210" },
    { title: "Regen", position: "2", duration: "", video_kind: "clip" },
  ],
};
const book: MediaRecord = {
  ...createRecord(),
  id: "book",
  kind: "Buch",
  title: "Kompass",
  position: "88",
  format: "",
  discs: null,
  tracks: songs,
};

let program: TestRoot;
let clearPage: () => void;
/**
 * The search is set before drawing, because the dialog looks up the criteria while it draws.
 */
async function open(record: MediaRecord): Promise<void> {
  program = await startTestRoot({ items: [tape, cassette, book] });
  program.root.state.set({ page: "collection" });
  program.root.search.setCriteria({ track: "Regen" });
  program.root.openDetails(record);
  clearPage = drawWithRoot(program.root, <RootDialogs />);
}
afterEach(() => {
  clearPage();
  program.stop();
});

/**
 * The texts of nested elements are joined without a gap, which is why label and value read
 * "REGALFACHB 3" below.
 */
const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map((found) => found.textContent);
/**
 * Takes the direct children of one list of facts, so labels and values take turns in the result.
 */
const facts = (list: number) => texts(`[data-field-id1988="${list}"] > *`);

test("a tape tells its place, its songs and what the search was about", async () => {
  await open(tape);
  expect(texts(".badge")).toEqual(["TB · 9,5 cm/s · 2 Medien"]);
  expect(texts(".details-place p")).toEqual(["REGALFACHB 3", "Tonband-Nr.117"]);
  // The tape has a Discogs number but no confirmed match, and it is no CD, which leads to the
  // warning.
  expect(texts(".notice")).toEqual([
    "Fach und Platz sind bestätigt. Die Discogs-Zuordnung ist ein ungeprüfter Vorschlag.",
  ]);
  // Counter readings of tapes show only when the user wants them.
  expect(texts(".track-list li")).toEqual([
    "A1RegenTrio Abendlicht3:10Seite A",
    "2KreiseOdile Vauclair · Finale4:00",
  ]);
  expect(texts("mark")).toEqual(["Regen"]);
  // Outside of an event React may draw later, so flushSync makes the page ready for the next line.
  flushSync(() => program.root.savePreference("counterTB", true));
  // The dialog was opened with the old tape object. It still shows shelf C, because it takes the
  // item with the same id from the state.
  flushSync(() => program.root.state.set({ items: [{ ...tape, shelf: "C" }] }));
  expect(texts(".details-place p")[0]).toBe("REGALFACHC");
  expect(texts(".track-list li")[0]).toBe("A1RegenTrio Abendlicht3:10Seite AAnfangszählerstand: 0040");
});

test("a video cassette shows its films, and a book only what it says", async () => {
  await open(cassette);
  expect(texts(".dialog h2")).toEqual(["Mediendetails", "Das Haus / Regen"]);
  expect(texts(".track-list li")).toEqual([
    "1.Das HausHauptdarsteller: — · 1961 · Endzählerstand: 2210",
    "2.Regen",
  ]);
  expect(facts(3251)).toEqual(["Laufzeit in Minuten", "0"]);
  expect(facts(3118)).toEqual(["Verpackung", "Videokassette", "Medienanzahl", "Unbekannt"]);
  // The book takes the place of the cassette without a closing in between. It holds the same two
  // songs as the tape, yet none of them is listed.
  flushSync(() => program.root.openDetails(book));
  expect(facts(3251)).toEqual(["Eigene lfd. Nummer", "88"]);
  expect(texts(".track-list")).toEqual([]);
});

test("a medium is deleted with two taps, of which a double click is one", async () => {
  await open(tape);
  await userEvent.click(control(3124));
  // Only the first click of the two may lead on, to the second confirmation. If the other one
  // counted as well, the medium would be deleted by now.
  await userEvent.dblClick(control(3174));
  expect(texts(".dialog-head h2")).toEqual(["Mediendetails", "Zweite Bestätigung"]);
  expect(program.store.saveCollection).not.toHaveBeenCalled();

  // The saving fails once. The message shows, all three media stay, and the confirmation remains
  // open, so that the same button can be pressed again.
  program.store.saveCollection.mockRejectedValueOnce(new Error("Daten haben sich geändert."));
  await userEvent.click(control(3174));
  await expect.poll(() => texts("[role=alert]")).toEqual(["Daten haben sich geändert."]);
  expect(program.root.state.get().items).toHaveLength(3);

  // This time the saving works, and with the tape both the confirmation and the details go away.
  await userEvent.click(control(3174));
  await expect.poll(() => texts(".dialog")).toEqual([]);
  expect(program.root.state.get()).toMatchObject({
    items: [cassette, book],
    noticeText: "Bestand aktualisiert",
  });
  expect(program.services.exportTextFile).not.toHaveBeenCalled();
});

// One press closes one dialog, the upper one first, and nothing is deleted on the way.
test("Escape closes the confirmation before the details", async () => {
  await open(tape);
  await userEvent.click(control(3124));
  await userEvent.keyboard("{Escape}");
  expect(texts(".dialog-head h2")).toEqual(["Mediendetails"]);
  await userEvent.keyboard("{Escape}");
  expect(texts(".dialog")).toEqual([]);
  expect(program.root.state.get().items).toHaveLength(3);
});
