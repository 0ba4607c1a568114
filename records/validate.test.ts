/*
 * Checks the rules for a record from both sides. One record, filled up to its limits, has to pass,
 * and small changes to it have to give exactly the messages listed. Messages are compared in
 * order, so the lists also fix the order in which the checks run. Covers and tracks are tested
 * directly as well, with values that pass and values that don't.
 */
import { expect, test } from "vitest";
import { createRecord, type MediaRecord } from "./record";
import { isValidCoverImage, isValidTrack, validateMediaRecord } from "./validate";

/**
 * Has no id, so it can be repeated without counting as a duplicate: 20,001 copies give only the
 * message about the list.
 */
const track = { title: "", position: "", duration: "" };
/**
 * Not a valid cover by itself, because at least one character has to follow the comma.
 */
const cover = "data:image/jpeg;base64,";

/** A medium with every field that has a rule, all at their limits. */
const full: MediaRecord = {
  ...createRecord(),
  artist: "a".repeat(1000),
  shelf: "1",
  position: "1",
  notes: "n".repeat(12_000),
  discs: 999,
  source_row: Number.MAX_SAFE_INTEGER,
  tracks: [
    { ...track, id: "" },
    { ...track, id: "" },
    { ...track, video_kind: "film", cover: `${cover}AAA=` },
  ],
  discogs_id: 1,
  discogs_match: "reference",
  tape_speed: 4.75,
  genres: ["\ud800"],
  formats: [{ name: "LP", qty: 2, descriptions: [] }],
  identifiers: [{ type: "Barcode", value: "1" }],
  credits: [{ name: "", resource_url: null }],
  cover: "HTTPS://example.org/a.jpg",
  cover_source: { provider: "Eigenes Foto", url: "" },
  book: { volume_sort: 1_000_000, volume_type: "special" },
  video: { duration_minutes: null, contents_state: "partial" },
  archive_source: { file: "", sha256: "0f".repeat(32), table: "", ids: [""] },
  record_format: "ep",
};

// Each case names the expected messages and the fields that replace those of the full record.
// Several broken fields may share a message: a wrong title, year, list of labels and series fail
// three checks, but "Ungültiger Eintrag" comes once.
test.each<[messages: string[], changed: Record<string, unknown>]>([
  [[], {}],
  [[], { kind: "VC", artist: " ", shelf: "", position: "" }],
  [[], { location_pending: true, shelf: "", position: "" }],
  [[], { tape_speed: 38.1, discs: 0, series: "" }],
  [[], { tape_speed: null, discs: null, discogs_id: null }],
  [["Interpret fehlt"], { location_pending: true, artist: "" }],
  [["Ungültige Standortangabe", "Ungültige Qualitätsstufe"], { location_pending: 1, quality: "vg+" }],
  [
    ["Medium fehlt", "Kennung fehlt", "Interpret fehlt", "Fach-Nr. fehlt", "Medien-Nr. fehlt"],
    { kind: "LP", id: "", artist: "", shelf: " ", position: "" },
  ],
  [["Ungültiger Eintrag"], { title: 5, year: null, labels: {}, series: null }],
  [["Ungültiger Eintrag"], { notes: "n".repeat(12_001) }],
  [["Ungültiger Eintrag"], { verified: "true" }],
  [["Ungültiger Eintrag"], { source_row: -1 }],
  [["Medienanzahl ungültig", "Verfügbarkeit ungültig"], { discs: undefined, availability: "" }],
  [["Medienanzahl ungültig"], { discs: 1000 }],
  [["Medienanzahl ungültig"], { discs: 1.5 }],
  [["Liedliste ungültig"], { tracks: null }],
  [["Liedliste ungültig"], { tracks: Array(20_001).fill(track) }],
  [
    ["Liedliste ungültig", "Doppelte Liedkennung"],
    { tracks: [null, { ...track, id: "a" }, { ...track, id: "" }, { ...track, id: "a" }] },
  ],
  [["Ungültige Discogs-Nummer", "Ungültige Discogs-Zuordnung"], { discogs_id: 0, discogs_match: null }],
  [
    ["Ungültige Formatangaben", "Ungültige Kennungen", "Ungültige Mitwirkendenangaben"],
    { formats: [{ name: "LP", qty: Number.NaN }], identifiers: [{ type: "Barcode" }], credits: [null] },
  ],
  [
    ["Ungültige Verpackungsart", "Bandgeschwindigkeit muss zwischen 4,75 und 38,1 cm/s liegen"],
    { packaging: "", tape_speed: 40 },
  ],
  [["Ungültiges Cover"], { cover: undefined }],
  [["Ungültiges Cover"], { cover_source: { provider: "", url: "", release_id: 5 } }],
  [
    ["Ungültige Buchangaben", "Ungültige Videoangaben", "Ungültiger Herkunftsbeleg"],
    {
      book: { volume_sort: -1 },
      video: [],
      archive_source: { ...full.archive_source, sha256: "0F".repeat(32) },
    },
  ],
  [["Ungültiges Plattenformat"], { record_format: "LP" }],
])("A record gives %j", (messages, changed) => {
  // The changes are spread last, so a field given as undefined replaces the valid one and counts
  // as absent.
  expect(validateMediaRecord({ ...full, ...changed })).toEqual(messages);
});

test("What is no record gives one message", () => {
  // The last value is a valid record inside a list, which is still no record.
  const messages = [null, undefined, "text", 5, [], [full]].map(validateMediaRecord);
  // Two messages for one value would be joined by a comma and make a second entry in the set.
  expect(new Set(messages.map((list) => list.join()))).toEqual(new Set(["Ungültiger Eintrag"]));
});

test("A cover is an https address or a picture of its own, at most 1.5 million characters long", () => {
  // The length counts the whole address: the last one is filled up to exactly 1,500,000
  // characters, prefix included.
  const valid = ["", "HTTPS://example.org/a.jpg", `${cover}AAA=`, cover.padEnd(1_500_000, "A")];
  const invalid = [
    "http://example.org/a.jpg",
    "data:image/gif;base64,AAAA",
    cover,
    `${cover}AA AA`,
    `${cover}AAAA" onerror="`,
    cover.padEnd(1_500_001, "A"),
    null,
  ];
  expect(valid.map(isValidCoverImage)).not.toContain(false);
  expect(invalid.map(isValidCoverImage)).not.toContain(true);
});

test("A track needs its three texts, which may be empty", () => {
  // A key set to undefined is a missing text, which the duration may not be. Null isn't the same
  // as absent, so it fails even for the optional counter and cover.
  const changes = [
    {},
    { duration: undefined },
    { counter: null },
    { digital_marked: "yes" },
    { cover: null },
  ];
  expect(changes.map((change) => isValidTrack({ ...track, ...change }))).toEqual([
    true,
    false,
    false,
    false,
    false,
  ]);
});
