/** What a person chooses from the lines of a photographed track list. */
import type { MediaTrack } from "../../records/record";
import { findBarcodes, isCodeLine } from "./gtin";

export interface ContentLine {
  /** Lines with a number are most likely songs. */
  selected: boolean;
  title: string;
  position: string;
  artist: string;
  duration: string;
  /** The whole line, as it was read. */
  original: string;
}

/** What photos or a catalogue suggest for a medium. Its editor fills only what is still empty. */
export interface PhotoFields {
  title: string;
  artist: string;
  year: string;
  /** An article number with a true check digit, or empty. */
  ean: string;
  contents: ContentLine[];
}

const NUMBERED = /^([A-D]\s*\d{1,3}|\d{1,3})[.)\s:-]+(.+)$/i;
/** How fast a record turns stands on many a sleeve, and is no song. */
const SPEED = /^(?:33|45|78)\s*(?:1\/3|⅓)?\s*(?:r\.?\s?p\.?\s?m|u\.?\s?p\.?\s?m|u\.?\/min|tours|giri|об)/i;
const TIMED = /^(.*)\s(\d{1,3}:\d{2})\s*$/;
/** Where a time stands in a column of its own, a colon that was too faint to read is no loss. */
const FAINTLY_TIMED = /^(.*?)\s{3,}(\d{1,2})[.,;]?([0-5]\d)\s*$/;
/** A column of years is no column of times, and belongs to no title. */
const WITH_YEAR = /^(.*?)\s{3,}(?:1[89]|20)\d\d\s*$/;
const ONLY_TIME = /^\d{1,3}:\d{2}$/;
const SHORTEST_LINE = 3;
const LONGEST_LINE = 999;

export function parseContentsFromText(text: string, video = false): ContentLine[] {
  return linesOf(text)
    .filter(({ length }) => length >= SHORTEST_LINE && length <= LONGEST_LINE)
    .filter((line) => findBarcodes(line).length === 0 && !isCodeLine(line) && !ONLY_TIME.test(line))
    .map((original) => {
      const [, position = "", numbered = original] = NUMBERED.exec(original) ?? [];
      const [title, duration] = video ? [numbered, ""] : splitTime(numbered);
      return {
        selected: position !== "" && !SPEED.test(original),
        title: title.trim().replace(/\s+/g, " "),
        position: position.replace(/\s/g, ""),
        artist: "",
        duration,
        original,
      };
    });
}

function splitTime(line: string): [title: string, duration: string] {
  const [, timed = "", duration] = TIMED.exec(line) ?? [];
  if (duration) return [timed, duration];
  const [, dated] = WITH_YEAR.exec(line) ?? [];
  if (dated) return [dated, ""];
  const [, title = line, minutes, seconds] = FAINTLY_TIMED.exec(line) ?? [];
  return [title, minutes ? `${minutes}:${seconds}` : ""];
}

/** The lines of a text without the room around them; empty ones stay. */
export function linesOf(text: string): string[] {
  return text.split(/\r?\n/).map((line) => line.trim());
}

/** New tracks of the selected lines, for the end of a medium's list. */
export function tracksFromTextLines(
  lines: readonly ContentLine[],
  existing: readonly MediaTrack[],
  video = false,
): MediaTrack[] {
  return lines
    .filter(({ selected, title }) => selected && title.trim() !== "")
    .map(({ title, position, artist, duration, original }, place) => ({
      id: crypto.randomUUID(),
      title: title.trim(),
      position: position || String(existing.length + place + 1),
      artist: artist.trim(),
      duration,
      notes: original,
      ...(video && { video_kind: "clip" as const }),
    }));
}
