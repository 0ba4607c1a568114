/** One medium of each kind and more, with everything that is hard to bring back from a spreadsheet. */
import { createRecord, type MediaRecord } from "../../records/record";

function medium(id: string, change: Partial<MediaRecord>): MediaRecord {
  return { ...createRecord(), id, shelf: "7", position: id.replace(/\D/g, ""), ...change };
}

const photo = `data:image/jpeg;base64,${"Zm90bw".repeat(15_000)}`;

export const richMedia: readonly MediaRecord[] = [
  medium("cd-001", {
    position: "001",
    artist: "Änna & die „Töne“",
    title: '=1+1; "gut"',
    year: "ca. 1985",
    notes: "- leise\n+ laut\t'fein'",
    genres: ["Rock", "Folk, World, & Country"],
    labels: ["Blau · 12-7"],
    discs: 2,
    discogs_id: 4711,
    discogs_notes: "Eins\r\nZwei",
    discogs_match: "reference",
    discogs_year: "1985",
    released: "1985-03",
    formats: [{ name: "CD", qty: "2", descriptions: ["Album"] }],
    identifiers: [
      { type: "Barcode", value: "4006408", description: "Text" },
      { type: "Barcode", value: "4 006408" },
      { type: "Matrix / Runout", value: "X-1 | A" },
    ],
    credits: [{ name: "Bo", role: "Bass", resource_url: null }],
    synced_at: "2026-01-31T09:05:07.000Z",
    tracks: [
      { title: "Intro", position: "", duration: "" },
      { title: "Intro", position: "", duration: "" },
      { title: "", position: "3", duration: "1:00" },
      { title: "@home", position: "2-01", duration: "3:07", artist: "Gast", group: "Suite", id: "t-4" },
    ],
  }),
  medium("lp-2", {
    kind: "Schallplatte",
    format: "LP",
    record_format: "maxi",
    artist: "Z-BOXEN - Kuschelrock",
    title: "Hits des Jahres 1987",
    availability: "missing",
    quality: "G+",
    cover: photo,
    cover_back: photo,
    cover_source: { provider: "Foto", url: "" },
    identifiers: Array.from({ length: 700 }, (_, index) => ({
      type: index === 0 ? "Barcode" : "Matrix / Runout",
      value: `47 11 ${index}`,
    })),
    credits: Array.from({ length: 500 }, (_, index) => ({
      name: `Chor, Stimme ${index}`,
      role: "Gesang",
      tracks: "",
    })),
    tracks: [{ title: "Eins", position: "A1", duration: "2:59", side: "A", year: "1986" }],
  }),
  medium("mc-3", { kind: "MC", format: "MC", artist: "Bo", title: "0815", year: "1999", version: 3 }),
  medium("tb-4", { kind: "TB", format: "TB", artist: "Bo", title: "Band", tape_speed: 19.05, discs: null }),
  medium("005", {
    kind: "MD",
    format: "MD",
    artist: "Bo",
    title: "MD 🎵",
    series: "Reihe",
    verified: false,
  }),
  medium("vc-6", {
    kind: "VC",
    format: "VC",
    artist: "",
    title: "Videokassette 6",
    position: "6",
    video: { tape_type: "E-240", contents_state: "detailed", duration_minutes: 240 },
    tracks: [
      { title: "Der Film", position: "1", duration: "1:30:00", video_kind: "film", lead_actor: "Cora" },
      {
        title: "Clip",
        position: "2",
        duration: "",
        video_kind: "clip",
        counter: "0047",
        counter_end: "0100",
      },
    ],
  }),
  medium("buch-7", {
    kind: "Buch",
    format: "Bücher / Comics",
    artist: "",
    title: "Das Haus",
    series: "Häuser",
    book: { author: "Dora", volume_label: "12a", volume_sort: 12, volume_type: "special", isbn: "3-16" },
  }),
  medium("vc-9", {
    kind: "VC",
    format: "VC",
    artist: "",
    title: "",
    video: { contents_state: "partial" },
    tracks: Array.from({ length: 60 }, (_, clip) => ({
      title: `Ein Clip mit langem Namen ${clip}`,
      position: "",
      duration: "",
      video_kind: "clip",
    })),
  }),
  medium("vc-11", {
    kind: "VC",
    format: "VC",
    artist: "",
    title: "Casablanca / Intro / Intro",
    discs: null,
    tracks: [
      // It was taken for a clip at first.
      {
        title: "Casablanca",
        position: "",
        duration: "1:42:00",
        video_kind: "film",
        artist: "Bo",
        cover: photo,
      },
      { title: "Intro", position: "", duration: "", notes: "eins" },
      { title: "Intro", position: "", duration: "", notes: "zwei" },
    ],
  }),
  medium("buch-10", { kind: "Buch", format: "Bücher / Comics", artist: "Eva", title: "", position: "" }),
  medium("cd-8", { shelf: "", position: "", location_pending: true, artist: "Ohne Platz", title: "Neu" }),
];
