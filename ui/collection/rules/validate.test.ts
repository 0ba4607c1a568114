import { expect, test } from "vitest";
import { createRecord, type MediaRecord } from "./record";
import { isValidCoverImage, isValidTrack, validateMediaRecord } from "./validate";

const track = { title: "", position: "", duration: "" };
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

test.each<[changed: Record<string, unknown>, ...messages: string[]]>([
  [{}],
  [{ kind: "VC", artist: " ", shelf: "", position: "" }],
  [{ location_pending: true, shelf: "", position: "" }],
  [{ tape_speed: 38.1, discs: 0, series: "" }],
  [{ tape_speed: null, discs: null, discogs_id: null }],
  [{ location_pending: true, artist: "" }, "Interpret fehlt"],
  [{ location_pending: 1, quality: "vg+" }, "Ungültige Standortangabe", "Ungültige Qualitätsstufe"],
  [
    { kind: "LP", id: "", artist: "", shelf: " ", position: "" },
    "Medium fehlt",
    "Kennung fehlt",
    "Interpret fehlt",
    "Fach-Nr. fehlt",
    "Medien-Nr. fehlt",
  ],
  [{ title: 5, year: null, notes: "n".repeat(12_001), labels: {}, series: null }, "Ungültiger Eintrag"],
  [{ verified: "true" }, "Ungültiger Eintrag"],
  [{ source_row: -1 }, "Ungültiger Eintrag"],
  [{ discs: undefined, availability: "" }, "Medienanzahl ungültig", "Verfügbarkeit ungültig"],
  [{ discs: 1000 }, "Medienanzahl ungültig"],
  [{ discs: 1.5 }, "Medienanzahl ungültig"],
  [{ tracks: null }, "Liedliste ungültig"],
  [{ tracks: Array(20_001).fill(track) }, "Liedliste ungültig"],
  [
    { tracks: [null, { ...track, id: "a" }, { ...track, id: "a" }] },
    "Liedliste ungültig",
    "Doppelte Liedkennung",
  ],
  [{ discogs_id: 0, discogs_match: null }, "Ungültige Discogs-Nummer", "Ungültige Discogs-Zuordnung"],
  [
    { formats: [{ name: "LP", qty: Number.NaN }], identifiers: [{ type: "Barcode" }], credits: [null] },
    "Ungültige Formatangaben",
    "Ungültige Kennungen",
    "Ungültige Mitwirkendenangaben",
  ],
  [
    { packaging: "", tape_speed: 40 },
    "Ungültige Verpackungsart",
    "Bandgeschwindigkeit muss zwischen 4,75 und 38,1 cm/s liegen",
  ],
  [{ cover: undefined }, "Ungültiges Cover"],
  [{ cover_source: { provider: "", url: "", release_id: 5 } }, "Ungültiges Cover"],
  [
    {
      book: { volume_sort: -1 },
      video: [],
      archive_source: { ...full.archive_source, sha256: "0F".repeat(32) },
    },
    "Ungültige Buchangaben",
    "Ungültige Videoangaben",
    "Ungültiger Herkunftsbeleg",
  ],
  [{ record_format: "LP" }, "Ungültiges Plattenformat"],
])("A record with %o gives its messages, each once", (changed, ...messages) => {
  expect(validateMediaRecord({ ...full, ...changed })).toEqual(messages);
});

test("What is no record gives one message", () => {
  const messages = [null, undefined, "text", 5, [], [full]].map(validateMediaRecord);
  expect(new Set(messages.map((list) => list.join()))).toEqual(new Set(["Ungültiger Eintrag"]));
});

test.each([
  ["", true],
  ["http://example.org/a.jpg", false],
  ["data:image/gif;base64,AAAA", false],
  ["data:image/webp;base64,", false],
  ["data:image/png;base64,AA AA", false],
  ['data:image/png;base64,AAAA" onerror="', false],
  [cover.padEnd(1_500_000, "A"), true],
  [cover.padEnd(1_500_001, "A"), false],
])("The cover address %.40s is valid: %s", (address, valid) => {
  expect(isValidCoverImage(address)).toBe(valid);
});

test("A track needs its three texts, which may be empty", () => {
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
