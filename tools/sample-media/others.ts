/*
 * Holds the two media that are neither albums nor mixes: a video cassette with its recordings, and
 * a comic book. Both are incomplete records. The record builder turns the minutes of the
 * recordings into durations and counter readings, and fills in the comic's title, year and volume
 * from the comic catalogue.
 */
import type { MediaRecord, MediaTrack } from "../../ui/collection/rules/record";

/** An item on the video cassette: title, minutes and what else its kind has. */
export type VideoItem = Pick<
  MediaTrack,
  "title" | "video_kind" | "artist" | "lead_actor" | "year" | "notes"
> & {
  /**
   * May be a fraction: 4.4 stands for 4:24. It is removed before the item becomes a track.
   */
  minutes: number;
};

/**
 * Checking with satisfies keeps the exact literal types, so the kind stays "VC" when this object
 * is spread into a draft.
 */
export const cassette = {
  kind: "VC",
  title: "Musikvideos und ein Spätfilm",
  year: "1991",
  notes:
    "Mit der Zeitschaltuhr aufgenommen. Deshalb fehlt dem Film der Anfang und der Nachrichtensprecherin das Ende.",
  video: {
    tape_type: "E180",
    recording_mode: "Normalgeschwindigkeit",
    origin: "Aufnahmen aus dem Fernsehen",
    duration_minutes: 180,
    contents_state: "detailed",
    counter_semantics: "time",
  },
} satisfies Partial<MediaRecord>;

/**
 * In the order on the tape, since each item starts where the one before it ends. Together they
 * take 158.5 of the 180 minutes.
 */
export const cassetteItems: readonly VideoItem[] = [
  { video_kind: "clip", artist: "Bruna Falchetti", title: "Telefono a gettoni", year: "1989", minutes: 4 },
  { video_kind: "clip", artist: "Odile Vauclair", title: "Le quai des absents", year: "1991", minutes: 4.4 },
  { video_kind: "clip", artist: "Telefon Nr. 5", title: "Neonregen", year: "1982", minutes: 3.6 },
  { video_kind: "clip", artist: "Gina Valmare", title: "Gelato a mezzanotte", year: "1984", minutes: 3.9 },
  { video_kind: "clip", artist: "Paper Lifeboats", title: "The Weatherman Lied", year: "1983", minutes: 3.2 },
  { video_kind: "clip", artist: "Dusty Harlan Pike", title: "Exit 49", year: "1987", minutes: 3.8 },
  { video_kind: "clip", artist: "Slavka Horvatinec", title: "Stari tramvaj", year: "1988", minutes: 4.1 },
  { video_kind: "clip", artist: "Isobar", title: "Schwachwind aus Nordost", year: "1989", minutes: 6.3 },
  {
    video_kind: "collection",
    artist: "Verschiedene",
    title: "Nachtschleife, Folge 12",
    year: "1990",
    notes: "Eine halbe Stunde Musikvideos, einzeln noch nicht erfasst.",
    minutes: 29,
  },
  {
    video_kind: "film",
    lead_actor: "Leonore Vandrey",
    title: "Sieben Stufen zum Meer",
    year: "1958",
    minutes: 94,
  },
  { video_kind: "other", title: "Wetterbericht, versehentlich", year: "1991", minutes: 2.2 },
];

/**
 * Its book fields are merged with those from the catalogue, which win where both have the same
 * one.
 */
export const comic = {
  kind: "Buch",
  notes: "Auf Seite 31 klebt ein Stück Pflaster. Es gehört zur Geschichte, nur nicht zu dieser.",
  book: {
    author: "Ida Sonnwald",
    category: "Comic",
    condition: "Ecken leicht bestoßen",
  },
} satisfies Partial<MediaRecord>;
