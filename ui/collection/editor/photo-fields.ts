/** Brings pictures, and what photos or a catalogue suggest, into a medium. */
import { type PhotoFields, tracksFromTextLines } from "../../../catalogue/photos/content-lines";
import { plainGtin } from "../../../catalogue/photos/gtin";
import type { CoverSource, MediaRecord, MediaTrack } from "../../../records/record";

const sources = { cover: "cover_source", cover_back: "cover_back_source" } as const;

/** A medium or a film with another picture, or with none. */
export function withCover<Holder extends MediaRecord | MediaTrack>(
  holder: Holder,
  side: keyof typeof sources,
  picture: string,
  source?: CoverSource,
): Holder {
  const changed = { ...holder, [side]: picture, [sources[side]]: source };
  if (!source) delete changed[sources[side]];
  return changed;
}

/** What the medium says already stays. */
export function mergePhotoFields(record: MediaRecord, fields: PhotoFields): MediaRecord {
  const { title, artist, year, ean, contents } = fields;
  const isVideo = record.kind === "VC";
  const tracks = record.kind === "Buch" ? [] : tracksFromTextLines(contents, record.tracks, isVideo);
  const merged: MediaRecord = {
    ...record,
    title: record.title || title,
    year: record.year || year,
    tracks: [...record.tracks, ...tracks],
  };
  const identifiers = record.identifiers ?? [];
  const isKnown = identifiers.some(
    // Discogs has them as they are printed, in groups.
    ({ type, value }) => type === "Barcode" && plainGtin(value.replace(/\D/g, "")) === ean,
  );
  if (ean && !isKnown) {
    merged.identifiers = [...identifiers, { type: "Barcode", value: ean }];
  }
  if (record.kind === "Buch") {
    const { book = {} } = record;
    const isbn = /^97[89]/.test(ean) ? ean : "";
    merged.book = { ...book, author: book.author || artist, isbn: book.isbn || isbn };
  } else if (isVideo) {
    const { video = {} } = record;
    const contents_state = video.contents_state === "not_itemized" ? "partial" : "detailed";
    if (tracks.length > 0) merged.video = { ...video, contents_state };
  } else {
    merged.artist = record.artist || artist;
  }
  return merged;
}

/** A film on a video cassette. */
export function filmFields(film: MediaTrack, { title, artist, year }: PhotoFields): Partial<MediaTrack> {
  return {
    title: film.title || title,
    lead_actor: film.lead_actor || artist,
    year: film.year || year,
  };
}
