/** Finds out which line of an exported list of songs was which song. No line says it; some songs have an id. */
import type { MediaTrack } from "../../../records/record";
import { plainText } from "../understand/retyped-cells";
import { asAdded, likeness, nameOf, nearestFirst, originOf, type SongField } from "./track-origins";

type Sign = (track: MediaTrack) => string | undefined;

const wholeLine = (track: MediaTrack) => plainText(lineFields.map((field) => track[field] ?? "").join("\0"));
const lineFields = [
  "position",
  "title",
  "duration",
  "artist",
  "group",
  "side",
  "counter",
  "year",
  "id",
] as const;

const byId: Sign = ({ id }) => id;
const surely: readonly Sign[] = [wholeLine, byId, (track) => plainText(nameOf(track))];
const byTitle: Sign = ({ title }) => plainText(title);
const byPosition: Sign = ({ position }) => position;
const byDuration: Sign = ({ duration }) => duration;

/** What somebody may have done to a list: numbered it anew, written other titles, or both. */
const ways: readonly (readonly Sign[])[] = [
  [...surely, byTitle, byPosition, byDuration],
  [...surely, byPosition, byTitle, byDuration],
  [wholeLine, byId, byTitle, byPosition],
  [wholeLine, byId, byPosition, byTitle],
];

interface CompleteOptions {
  /** What another list of the workbook makes of the known songs, and which of their cells are empty there. */
  rewritten?: Partners;
  emptied?: ReadonlyMap<MediaTrack, readonly SongField[]>;
  /** Those that the list has. */
  columns?: ReadonlySet<SongField>;
}

/**
 * The songs of a list, with what only the program's data sheet knows of them.
 */
export function completeTracks(
  tracks: readonly MediaTrack[],
  known: readonly MediaTrack[],
  { rewritten = new Map(), emptied = new Map(), columns = new Set() }: CompleteOptions = {},
) {
  const partners = findPartners(tracks, known);
  const ids = new Set(known.map(({ id }) => id));
  return {
    partners: tracks.map((track) => partners.get(track)),
    tracks: tracks.map((track) => {
      const partner = partners.get(track);
      if (!partner) return track.id && ids.has(track.id) ? asAdded(track) : track;
      const edited = Object.entries(track).filter(
        ([field, text]) =>
          Boolean(text) && plainText(String(partner[field as keyof MediaTrack] ?? "")) !== plainText(text),
      );
      return { ...(rewritten.get(partner) ?? partner), ...Object.fromEntries(edited) };
    }),
    origins: tracks.map((track) => {
      const partner = partners.get(track);
      if (!partner) return undefined;
      const empty = [...columns].filter((field) => !track[field]);
      return originOf(partner, [...new Set([...empty, ...(emptied.get(partner) ?? [])])]);
    }),
  };
}

/** The lines without those that stand there more often than the songs that they were made of, and say nothing else. */
export function leaveOutCopies(tracks: readonly MediaTrack[], known: readonly MediaTrack[]): MediaTrack[] {
  const lines = Map.groupBy(tracks, wholeLine);
  const songs = Map.groupBy(known, wholeLine);
  const left = new Map([...songs].map(([line, same]) => [line, same.length]));
  // A song without a line of its own may have been made to say the same as another one.
  let edited = 0;
  for (const [line, same] of songs) edited += Math.max(0, same.length - (lines.get(line)?.length ?? 0));
  return tracks.filter((track) => {
    const line = wholeLine(track);
    const count = left.get(line);
    if (count === undefined) return true;
    if (count > 0) left.set(line, count - 1);
    else edited -= 1;
    return count > 0 || edited >= 0;
  });
}

type Partners = ReadonlyMap<MediaTrack, MediaTrack>;

/** Of all ways to tell which line was which song the one by which somebody has changed the fewest cells. */
function findPartners(tracks: readonly MediaTrack[], known: readonly MediaTrack[]): Partners {
  let best: Partners = new Map();
  let fewest = Number.POSITIVE_INFINITY;
  const inOrder = new Map(
    tracks.flatMap((track, index) => {
      const partner = known[index];
      return partner && tracks.length === known.length ? [[track, partner] as const] : [];
    }),
  );
  for (const find of [() => inOrder, ...ways.map((signs) => () => pairBySigns(tracks, known, signs))]) {
    const partners = find();
    const edits = countEdits(tracks, partners);
    if (edits >= fewest) continue;
    [best, fewest] = [partners, edits];
    if (edits === 0) break;
  }
  return best;
}

function countEdits(tracks: readonly MediaTrack[], partners: Partners): number {
  let edits = 0;
  for (const track of tracks) {
    const partner = partners.get(track);
    for (const field of lineFields) {
      if (plainText(track[field] ?? "") !== plainText(partner?.[field] ?? "")) edits += 1;
    }
  }
  return edits;
}

function pairBySigns(
  tracks: readonly MediaTrack[],
  known: readonly MediaTrack[],
  signs: readonly Sign[],
): Partners {
  const partners = new Map<MediaTrack, MediaTrack>();
  const left = new Set(known);
  for (const sign of signs) {
    const open = tracks.filter((track) => !partners.has(track));
    if (open.length === 0) break;
    const there = Map.groupBy(left, sign);
    for (const [text, lines] of Map.groupBy(open, sign)) {
      const found = text ? (there.get(text) ?? []) : [];
      const same = nearestFirst(lines, found.length, (track) => likeness(track, found[0]));
      // Where some of them are missing only a whole name tells which.
      if (!surely.includes(sign) && found.length !== same.length) continue;
      for (const [index, partner] of found.entries()) {
        const track = same[index];
        if (!track) break;
        partners.set(track, partner);
        left.delete(partner);
      }
    }
  }
  return partners;
}
