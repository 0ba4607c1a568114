/*
 * Tests the song list editor in a browser, with real clicks and key presses. A small owner
 * component holds the songs, as the editor expects of its parent, and mirrors its state into
 * module variables so that a test can read the songs or replace them from outside. What is visible
 * is compared as one line of text for each row.
 */
import { useState } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { MediaTrack } from "../../../records/record";
import { control } from "../../shell/root/testing/control";
import { TrackListEditor, type TrackListEditorProps } from "./track-list-editor";

let root: Root;
let tracks: readonly MediaTrack[];
let setTracks: (tracks: readonly MediaTrack[]) => void;
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement("div")));
});
// React has to unmount first, while its nodes are still in the document; then the rest of the body
// is cleared.
afterEach(() => {
  flushSync(() => root.unmount());
  document.body.replaceChildren();
});

function Owner({ value, ...rest }: Pick<TrackListEditorProps, "value" | "kind" | "counterEnabled">) {
  // Assigned anew at each render, so `tracks` is the list drawn last and `setTracks` changes it as
  // a parent would.
  [tracks, setTracks] = useState(value);
  return <TrackListEditor {...rest} value={tracks} onChange={setTracks} tr={(german) => german} />;
}

function show(
  value: Partial<MediaTrack>[],
  kind: TrackListEditorProps["kind"] = "CD",
  counterEnabled = true,
) {
  // Fills in the texts that the type demands. No id is added, so these rows get their keys from
  // their index.
  const complete = value.map((track) => ({ title: "", position: "", duration: "", ...track }));
  flushSync(() => root.render(<Owner value={complete} kind={kind} counterEnabled={counterEnabled} />));
}

/**
 * The parts follow the order in the page: title, details, number. A new song without details reads
 * "Neues Lied||1", with nothing between the two bars.
 */
const summaries = () =>
  [...document.querySelectorAll(".list-row")].map((row) =>
    [...row.querySelectorAll("strong, .quiet, .number")].map((part) => part.textContent).join("|"),
  );

test("songs are typed one after the other, and an empty one ends the list", async () => {
  show([]);
  expect(document.body.textContent).toContain("Liedliste (0)Noch keine Lieder erfasst.");
  await userEvent.click(control(3852));
  expect(summaries()).toEqual(["Neues Lied||1"]);
  // The first Enter opens a second song, Tab goes from its title to its artist, and Enter there
  // opens a third. That one is only pending, which is why three rows are shown while the owner has
  // two songs.
  await userEvent.keyboard("Kreise{Enter}Wellen{Tab}Trio Abendlicht{Enter}");
  expect(summaries()).toHaveLength(3);
  // Who saves now has two songs, and none without a title.
  expect(tracks.map(({ title, artist }) => [title, artist])).toEqual([
    ["Kreise", undefined],
    ["Wellen", "Trio Abendlicht"],
  ]);
  // Nothing was typed into the third song, so Enter drops it and the focus goes to the button that
  // adds songs.
  await userEvent.keyboard("{Enter}");
  expect(document.activeElement).toBe(control(3852));
});

test("a song is deleted on the second question, and the others keep their numbers", async () => {
  show([1, 2, 3].map((number) => ({ title: `Lied ${number}`, position: String(number) })));
  await userEvent.click(document.querySelectorAll(".list-row")[1] as Element);
  await userEvent.click(control(3874));
  // The question puts the focus on its cancel button, so Enter declines: three songs remain and
  // the delete button has the focus again.
  await userEvent.keyboard("{Enter}");
  expect([tracks.length, document.activeElement]).toEqual([3, control(3874)]);
  await userEvent.click(control(3874));
  await userEvent.click(control(3873));
  // The last row is now the second one but still reads 3, because its stored position is shown
  // rather than its place in the list.
  expect(summaries()).toEqual(["Lied 1||1", "Lied 3||3"]);
});

test.each([
  ["MC", true, "Kreise|Trio · Seite A · 3:12 · Anfangszählerstand: 012|A1"],
  ["MC", false, "Kreise|Trio · Seite A · 3:12|A1"],
  ["CD", true, "Kreise|Trio · Seite A · 3:12|A1"],
] as const)("a song of a %s with counters %s reads %s", async (kind, counters, summary) => {
  const track = { title: "Kreise", artist: "Trio", side: "A", position: "A1", duration: "3:12" };
  show([{ ...track, counter: "012" }], kind, counters);
  expect(summaries()).toEqual([summary]);
  await userEvent.click(control(3853));
  // The input for the counter has the number 3865 and must exist exactly when the summary mentions
  // the counter.
  expect(control(3865) !== undefined).toBe(summary.includes("012"));
});

test("an open song stays open when the list grows, and closes when it is gone", async () => {
  show([{ title: "Kreise" }, { title: "Wellen" }]);
  await userEvent.click(document.querySelectorAll(".list-row")[1] as Element);
  flushSync(() => setTracks([...tracks, { title: "Ufer", position: "3", duration: "" }]));
  expect(control(3855)).toMatchObject({ value: "Wellen" });
  flushSync(() => setTracks(tracks.slice(0, 1)));
  expect(control(3855)).toBeUndefined();
  // With one song left, the open row 1 no longer existed. Growing to two songs brings that row
  // back, and it has to stay closed: the choice was cleared, not merely hidden.
  flushSync(() => setTracks([...tracks, ...tracks]));
  expect(control(3855)).toBeUndefined();
});
