import type { ConditionGrade } from "./condition";
import { kindLabel, type MediaKind } from "./kinds";

/**
 * One physical medium that the user owns. Records are never changed in place: every change makes a new object, and an
 * unchanged record stays the same object.
 *
 * An absent field is a missing property. Set no field to undefined, delete it.
 */
export interface MediaRecord
  extends RecordLocation,
    RecordCatalogue,
    RecordDiscogs,
    RecordCovers,
    RecordProvenance {
  tracks: MediaTrack[];
  /** Used by the kind `Buch`. */
  book?: BookDetails;
  /** Used by the kind `VC`. */
  video?: VideoDetails;
}

/** What a medium is and where it stands. */
interface RecordLocation {
  id: string;
  kind: MediaKind;
  shelf: string;
  /** The number of the medium within its shelf. */
  position: string;
  /** The medium has no place yet. */
  location_pending?: boolean;
  /** Another medium of this kind has the same place; worked out by `markLocationConflicts`. */
  location_conflict: boolean;
  /** `missing`: the case is there, the medium isn't. */
  availability: "available" | "missing";
  /** The user looked at the medium and confirmed the entry. */
  verified: boolean;
  quality?: ConditionGrade;
}

/** What a medium holds. */
interface RecordCatalogue {
  artist: string;
  title: string;
  /** The year as the user wrote it. */
  year: string;
  format: string;
  /** How many single media the package holds; null when nobody counted them. */
  discs: number | null;
  notes: string;
  /** Absent: derived from the artist. Empty: none. */
  series?: string;
  /** The year of the music, where it differs from `year`. */
  music_year?: string;
  packaging?: Packaging;
  /** Format of a `Schallplatte`; absent: derived from the format texts. */
  record_format?: RecordFormat;
  /** In cm/s. */
  tape_speed?: number | null;
  /** Absent: guessed from the artist. */
  compilation?: boolean;
  genres?: string[];
  styles?: string[];
  /** Name and catalogue number, joined by " · ". */
  labels?: string[];
}

/** `auto` guesses, `box` is one, `album` is none. */
export type Packaging = "auto" | "album" | "box";
export type RecordFormat = "lp" | "single" | "maxi" | "ep" | "other";

/** The link to a Discogs release and what was taken from it. */
interface RecordDiscogs {
  discogs_id: number | null;
  /** `reference`: suggested, not yet confirmed for this copy. */
  discogs_match?: "reference" | "confirmed";
  /** The user made or confirmed the link. */
  discogs_manual?: boolean;
  discogs_year?: string;
  discogs_country?: string;
  released?: string;
  discogs_notes?: string;
  /** When release fields were last taken over, as ISO time. */
  synced_at?: string;
  formats?: ReleaseFormat[];
  identifiers?: ReleaseIdentifier[];
  credits?: ReleaseCredit[];
  /** These three come from imports and are carried unchanged. */
  discogs_export?: Record<string, string>;
  discogs_match_method?: string;
  match_warning?: string;
}

/** Covers are empty, an https address or a base64 data address of a JPEG, PNG or WebP picture. */
export interface RecordCovers {
  cover: string;
  cover_back?: string;
  cover_source?: CoverSource;
  cover_back_source?: CoverSource;
}

/** Where an entry came from. */
interface RecordProvenance {
  /** "Manuell", "Discogs", "Import" or the name that an import gave. */
  source: string;
  source_sheet: string;
  /** 0 when there is none. */
  source_row: number;
  archive_source?: ArchiveSource;
  /** Raised when an import updates the entry. */
  version?: number;
  demoDataset?: string;
  demoVersion?: number;
}

/** A song, a video clip or a film. */
export interface MediaTrack {
  title: string;
  /** For example "1", "A2", "CD2-3" or "2-05". */
  position: string;
  /** "m:ss" or "h:mm:ss"; may be empty. */
  duration: string;
  /** Empty: the record's artist, unless the record is a compilation. */
  artist?: string;
  /** The heading or work that the track belongs to. */
  group?: string;
  year?: string;
  /** Distinct within the record. */
  id?: string;
  side?: string;
  /** Counter readings at start and end, such as "0047" or "00:12:35". */
  counter?: string;
  counter_end?: string;
  lead_actor?: string;
  notes?: string;
  genre?: string;
  /** Identity of the track in an outside source. */
  source_id?: string;
  video_kind?: VideoKind;
  /** The user also has this track in digital form. */
  digital_marked?: boolean;
  cover?: string;
  cover_back?: string;
  cover_source?: CoverSource;
  cover_back_source?: CoverSource;
}

/** A film, a music video, a collection of music videos, or anything else on a cassette. */
export type VideoKind = "film" | "clip" | "collection" | "other";

export interface BookDetails {
  author?: string;
  editor?: string;
  publisher?: string;
  edition?: string;
  binding?: string;
  /** Volume or issue number as printed; `volume_sort` gives its numeric order. */
  volume_label?: string;
  volume_sort?: number | null;
  volume_type?: "main" | "special" | "supplement";
  category?: string;
  /** The book's condition in the user's own words, apart from the record's `quality`. */
  condition?: string;
  isbn?: string;
  original_title?: string;
}

export interface VideoDetails {
  tape_type?: string;
  recording_mode?: string;
  origin?: string;
  duration_minutes?: number | null;
  /** Every item listed, clips not listed yet, or listed in part. */
  contents_state?: "detailed" | "not_itemized" | "partial";
  /** What the `counter` readings of the tracks mean. */
  counter_semantics?: "unknown" | "counter" | "time";
  assignment_open?: boolean;
}

/** The rows of an archive file that an entry was made from. */
interface ArchiveSource {
  file: string;
  sha256: string;
  table: string;
  ids: string[];
  rows_json?: string;
}

export interface CoverSource {
  provider: string;
  url: string;
  title?: string;
  retrieved_at?: string;
  release_id?: string;
}

export interface ReleaseFormat {
  name: string;
  qty?: string | number;
  descriptions?: string[];
  text?: string;
}

/** A barcode, a matrix number and the like. */
export interface ReleaseIdentifier {
  type: string;
  value: string;
  description?: string;
}

export interface ReleaseCredit {
  name: string;
  role?: string;
  tracks?: string;
  anv?: string;
  join?: string;
  resource_url?: string | null;
  thumbnail_url?: string | null;
}

export function createRecord(): MediaRecord {
  return {
    id: crypto.randomUUID(),
    quality: "VG+",
    kind: "CD",
    artist: "",
    title: "",
    shelf: "",
    position: "",
    year: "",
    format: "CD",
    discs: 1,
    availability: "available",
    verified: true,
    notes: "",
    source: "Manuell",
    source_sheet: "",
    source_row: 0,
    location_conflict: false,
    discogs_id: null,
    cover: "",
    tracks: [],
    packaging: "auto",
  };
}

/** The next item for the end of a list of tracks. */
export function createTrack(tracks: readonly MediaTrack[], videoKind: VideoKind = "clip"): MediaTrack {
  return {
    id: crypto.randomUUID(),
    title: "",
    artist: "",
    duration: "",
    counter: "",
    counter_end: "",
    lead_actor: "",
    position: String(tracks.length + 1),
    video_kind: videoKind,
  };
}

/** A release that was confirmed for one kind of medium is only a suggestion for another. */
export function changeKind(record: MediaRecord, kind: MediaKind): MediaRecord {
  if (record.kind === kind) return record;
  const changed: MediaRecord = { ...record, kind, format: kindLabel(kind) };
  if (record.discogs_match === "confirmed") {
    changed.discogs_match = "reference";
    changed.discogs_manual = false;
  }
  return changed;
}
