import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createRecord, type MediaRecord } from "../../../records/record";
import { trackRows } from "../../../records/rows";
import { startTestRoot, type TestRoot } from "./testing/start-root";

let program: TestRoot;
beforeEach(async () => {
  program = await startTestRoot();
});
afterEach(() => program.stop());

const medium = (fields: Partial<MediaRecord>): MediaRecord => ({ ...createRecord(), ...fields });

test.each<[fields: Partial<MediaRecord>, label: string]>([
  [{ discs: 1 }, "Einzelalbum"],
  [{ discs: 2 }, "Doppelalbum · 2 CDs"],
  [{ kind: "Schallplatte", discs: 4, packaging: "box" }, "Box · 4 Platten"],
  [{ discs: null }, "Medienanzahl unbekannt"],
  [{ discs: null, packaging: "box" }, "Box"],
  [{ artist: "Z-Boxen - Anna", discs: 3 }, "Box – bitte prüfen · 3 CDs"],
  [{ kind: "VC", discs: 1, video: { tape_type: "E-180" } }, "1 Videokassette · E-180"],
  [{ kind: "VC", discs: null }, "Videokassette"],
  [{ kind: "Buch", discs: 3 }, "3 Bände"],
])("What a package holds: %j", (fields, label) => {
  expect(program.root.texts.mediaCountLabel(medium(fields))).toBe(label);
});

test("Where a medium stands, how fast a tape runs and on which disc a track lies, in the user's language", () => {
  const { texts, savePreference } = program.root;
  savePreference("lang", "en");
  const tape = medium({ kind: "TB", tape_speed: 9.525, shelf: "A 7", discs: 2 });
  expect(texts.locationPhrase(tape)).toBe("Compartment A 7 · Tape no. —");
  expect(texts.tapeSpeedText(tape)).toBe("9.53 cm/s");
  const onSecond = { title: "", position: "CD2-3", duration: "" };
  expect(texts.discLabelOf(medium({ discs: 3 }), onSecond)).toBe("CD 2 of 3");
  expect(texts.discLabelOf(medium({ discs: null }), onSecond)).toBe("CD 2");
});

test("A cover from the internet waits for the user's consent, and a local copy takes its place", () => {
  const { root } = program;
  const url = "https://example.org/cover.jpg";
  expect([root.texts.showsCover(""), root.texts.showsCover(url)]).toEqual([false, false]);
  root.state.set({ coverMap: { [url]: "app://klangfach/kf-cover/1.jpg" } });
  expect(root.texts.showsCover(url)).toBe(true);
  expect(root.texts.coverAddress(url)).toBe(`${location.origin}/kf-cover/1.jpg`);
  expect(root.texts.coverAddress(url, true)).toBe(`${location.origin}/kf-cover/1.jpg?small`);
  expect(root.texts.coverAddress("https://example.org/a.jpg", true)).toBe("https://example.org/a.jpg");
});

test("Places and results are said aloud only with the voice switched on", async () => {
  const { root, services } = program;
  const speak = vi.spyOn(services.voice, "speakText").mockResolvedValue();
  const track = { title: "Regen", position: "1", duration: "" };
  const record = medium({
    kind: "MC",
    artist: "Various",
    title: "Kreise",
    shelf: "3",
    position: "8",
    tracks: [track, track, track, track],
  });
  const rows = () => trackRows(record);
  await root.announcements.announceLocation(record);
  await root.announcements.announceResults(rows);
  expect(speak).not.toHaveBeenCalled();

  root.state.set({ voiceEnabled: true });
  await root.announcements.announceLocation({ ...record, availability: "missing", discogs_id: 5 });
  await root.announcements.announceResults(rows);
  const place = "Fach 3 · Kassetten-Nr. 8.";
  const row = `Interpret unbekannt. Regen. Kreise. ${place}`;
  expect(speak.mock.calls.map(([text]) => text)).toEqual([
    `Various. Kreise. MC. ${place} Leere Hülle – Medium fehlt Discogs-Referenz – Ausgabe noch ungeprüft`,
    `4 Treffer. Die ersten drei Ergebnisse: ${row} ${row} ${row}`,
  ]);
});
