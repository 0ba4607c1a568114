/** Reads the track of a table's line. */

import type { MediaTrack } from "../../../records/record";
import { isPlainRecord } from "../../../shared/json";
import { RAW_TRACK, RAW_TRACK_ARTIST } from "../../export/columns";
import type { TrackOrigin } from "../candidate";
import { originOf, type SongField, songColumns, songFields } from "../join/track-origins";
import { parseStrictJson } from "../read/strict-json";
import { editedText, editedTime, editedTrackArtist } from "./edited-cells";
import type { ImportField } from "./fields";
import { isCutOff, sameTextIn } from "./retyped-cells";
import { isCellTime, isSimilarTime, LONG_TIME, typedTime } from "./retyped-times";
import type { TableLine } from "./table-line";

export const INVALID_TRACKS = "Ungültige Inhaltsdaten";

interface LineTrack {
  /** Not yet checked. */
  track: object;
  /** What it was called when the program wrote the line. */
  origin?: TrackOrigin;
  /** All that the program wrote of it, as one text. */
  stored?: string;
}

/** The track of the line, if it has one. */
export function readTrack(line: TableLine, album: Readonly<Record<string, unknown>>): LineTrack | undefined {
  const raw = line.isOwn ? line.cell(RAW_TRACK) : undefined;
  // Whoever empties the title in a line of the program still means its song.
  const hasTrack = line.value("trackTitle") || (line.isOwn && line.value("trackPosition"));
  if (!raw && !hasTrack) return undefined;
  const stored = raw ? readStored(raw) : {};
  const isSame = sameTextIn(line);
  const textOf = (name: "title" | "position" | "group" | "side" | "year" | "id", field: ImportField) =>
    editedText(stored[name], line.value(field), isSame);
  const shownArtist = line.value("trackArtist");
  const storedArtist = line.isOwn ? (stored.artist ?? line.cell(RAW_TRACK_ARTIST)) : undefined;
  const artist =
    storedArtist === undefined
      ? shownArtist
      : editedTrackArtist(album, stored, storedArtist, shownArtist, isSame);
  // Tables show who plays the lead in a film as its artist.
  const hasOtherLead = stored.video_kind === "film" && artist !== storedArtist;
  const optional = {
    artist: hasOtherLead ? storedArtist : artist,
    lead_actor: hasOtherLead ? artist : stored.lead_actor,
    group: textOf("group", "group"),
    side: textOf("side", "side"),
    counter: readTime(line, "counter", stored),
    year: textOf("year", "trackYear"),
    id: textOf("id", "trackId") || stored.id,
  };
  const track: Record<string, unknown> = {
    ...stored,
    title: textOf("title", "trackTitle"),
    position: textOf("position", "trackPosition"),
    duration: readTime(line, "duration", stored, album.kind),
  };
  for (const [field, text] of Object.entries(optional)) {
    if (text) track[field] = text;
    else if (track[field]) delete track[field];
  }
  if (!raw) return { track };
  // Of a film that column shows who plays the lead.
  const shown = (field: SongField) =>
    stored.video_kind === "film" && field === "artist" ? "lead_actor" : field;
  const empty = songFields.filter((field) => line.value(songColumns[field]) === "").map(shown);
  const origin = originOf(stored, empty);
  const isShown = !storedArtist && !hasOtherLead && artist;
  return { track, origin: { ...origin, ...(isShown && { shownArtist: artist }) }, stored: raw };
}

function readStored(text: string): Partial<MediaTrack> {
  const track = parseStrictJson(isCutOff(text) ? endObject(text) : text);
  if (!isPlainRecord(track)) throw new Error(INVALID_TRACKS);
  return track;
}

/** Covers stand at the end of a track and are all that can be too long for a cell. */
function endObject(text: string): string {
  for (let end = text.length, object = text; end > 0; ) {
    try {
      JSON.parse(object);
      return object;
    } catch {
      end = text.lastIndexOf(',"', end - 1);
      object = `${text.slice(0, end)}}`;
    }
  }
  return text;
}

function readTime(
  line: TableLine,
  field: "duration" | "counter",
  stored: Partial<MediaTrack>,
  kind?: unknown,
): string {
  const text = line.value(field);
  if (text === undefined) return stored[field] ?? "";
  // What is on a cassette may as well take hours.
  const isUnknown = kind === "VC" && stored.title === undefined;
  if (isUnknown) return isCellTime(text) ? typedTime(text, LONG_TIME) : text;
  if (!line.hasRetypedTimes && !isCellTime(text)) return text;
  const before = stored[field];
  if (isFilm(stored)) return editedTime(before, text, before || LONG_TIME);
  // Whoever corrects the time of a long song writes a similar one; few songs take hours.
  const isModel = before && (field === "counter" || isSimilarTime(before, text));
  return editedTime(before, text, isModel ? before : line.typedTimes);
}

const isFilm = ({ video_kind }: Partial<MediaTrack>) => video_kind !== undefined && video_kind !== "clip";
