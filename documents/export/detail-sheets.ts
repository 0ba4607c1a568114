/** The sheets for books and for video cassettes, with what only these media have. The import reads them as well. */
import { displayTitle } from "../../records/display";
import { bookShelfLabel } from "../../records/location";
import { volumeTypes } from "../../records/media-labels";
import type { MediaRecord, MediaTrack, VideoKind } from "../../records/record";
import type { SheetRow } from "../sheets/workbook-sheet";

type Translate = (german: string) => string;

/** The first column of each; the others have titles in the language of the file. */
export const BOOK_ID = "KF Buch-ID";
export const CASSETTE_ID = "KF VC-ID";

/** By what they show: a field of the medium, or one of its `book`. */
export const bookColumns = {
  series: "Reihe",
  volume_label: "Bandbezeichnung",
  edition: "Edition / Ausgabe",
  title: "Titel",
  author: "Autor",
  year: "Erscheinungsjahr",
  shelf: bookShelfLabel,
  position: "Eigene lfd. Nummer",
  publisher: "Verlag",
  editor: "Herausgeber",
  binding: "Einband",
  volume_type: "Bandart",
  condition: "Zustand",
  category: "Sparte",
  isbn: "ISBN",
} as const;

export function* bookRows(books: readonly MediaRecord[], translateText: Translate): Iterable<SheetRow> {
  const fields = Object.keys(bookColumns) as (keyof typeof bookColumns)[];
  yield [BOOK_ID, ...Object.values(bookColumns).map(translateText)];
  for (const { id, series, title, year, shelf, position, book = {} } of books) {
    const volume_type = book.volume_type && translateText(volumeTypes[book.volume_type]);
    const cells = { ...book, series, title, year, shelf, position, volume_type };
    yield [id, ...fields.map((field) => cells[field])];
  }
}

/** By what they show: a field of the medium, its `tape_type`, or a field of one of its contents. */
export const cassetteColumns = {
  shelf: "Fach",
  position: "Medien-Nr.",
  title: "Kassettenbezeichnung",
  tape_type: "Bandtyp / Laufzeit",
} as const;

export const contentColumns = {
  video_kind: "Inhaltsart",
  position: "Position",
  title: "Inhaltstitel",
  artist: "Interpret",
  lead_actor: "Hauptdarsteller",
  year: "Erscheinungsjahr",
  counter: "Anfangszählerstand",
  counter_end: "Endzählerstand",
  duration: "Dauer",
} as const satisfies Partial<Record<keyof MediaTrack, string>>;

export const contentKinds = {
  film: "Spielfilm",
  collection: "Musikvideosammlung",
  other: "Weiterer Videoinhalt",
  clip: "Musikvideo",
} as const satisfies Record<VideoKind, string>;

export function* cassetteRows(
  cassettes: readonly MediaRecord[],
  withTracks: boolean,
  translateText: Translate,
): Iterable<SheetRow> {
  const fields = Object.keys(contentColumns) as (keyof typeof contentColumns)[];
  const titles = [...Object.values(cassetteColumns), ...Object.values(contentColumns)];
  yield [CASSETTE_ID, ...titles.map(translateText)];
  for (const record of cassettes) {
    const own = [record.id, record.shelf, record.position, displayTitle(record), record.video?.tape_type];
    if (!withTracks || record.tracks.length === 0) yield [...own, ...fields.map(() => "")];
    else {
      for (const track of record.tracks) {
        const cells = { ...track, video_kind: translateText(contentKinds[track.video_kind ?? "clip"]) };
        yield [...own, ...fields.map((field) => cells[field])];
      }
    }
  }
}
