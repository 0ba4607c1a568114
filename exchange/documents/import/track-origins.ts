/**
 * The program's own tables know what each song was called when they were written. So a song stays the same one, whatever
 * somebody has made of its number and title since.
 */
import type { MediaTrack } from "../../../ui/collection/rules/record";
import type { TrackName, TrackOrigins } from "./candidate";
import { plainText } from "./retyped-cells";

export const nameOf = ({ position, title }: TrackName) => `${position}\0${title}`;

export function trackName({ title = "", position = "", id }: Partial<MediaTrack>): TrackName {
  return { title, position, ...(id && { id }) };
}

/**
 * Finds the songs of which the lines of a file were made, and takes them from those that are left. Who copies a line and
 * gives it another title adds a song, as does who writes a new one.
 */
export function followOrigins(
  existing: readonly MediaTrack[],
  left: Set<number>,
  imported: readonly MediaTrack[],
  settled: ReadonlySet<MediaTrack>,
  origins: TrackOrigins | undefined,
) {
  const found = new Map<MediaTrack, number>();
  const added = new Set<MediaTrack>();
  const names = new Map<MediaTrack, TrackName>();
  for (const [index, track] of imported.entries()) {
    if (!origins || settled.has(track)) continue;
    const origin = origins[index];
    if (origin) names.set(track, origin);
    else added.add(track);
  }
  const ids = new Map(existing.flatMap(({ id }, place) => (id ? [[id, place] as const] : [])));
  const places = Map.groupBy(existing.keys(), (place) => nameOf(existing[place] as MediaTrack));
  const lines = Map.groupBy(names.keys(), (track) => {
    const { id, ...name } = names.get(track) as TrackName;
    return (id ? ids.get(id) : undefined) ?? nameOf(name);
  });
  for (const [origin, tracks] of lines) {
    const known = typeof origin === "number" ? [origin] : (places.get(origin) ?? []);
    const free = known.filter((place) => left.has(place));
    const nearest = nearestFirst(tracks, free.length, (track) => likeness(track, names.get(track)));
    for (const [index, track] of nearest.entries()) {
      const place = free[index];
      if (place !== undefined) {
        found.set(track, place);
        left.delete(place);
      } else if (known.length > 0) added.add(track);
    }
  }
  return { found, isAdded: (track: MediaTrack) => added.has(track) };
}

/** Of several lines that were made of one song the one that is still called like it is that song. */
function likeness({ title, position }: MediaTrack, origin: TrackName | undefined): number {
  return Number(title === origin?.title) * 2 + Number(position === origin?.position);
}

/** Lines that are called the same stand in one order, unless there are more of them than songs. */
function nearestFirst<Line>(lines: readonly Line[], songs: number, nearness: (line: Line) => number) {
  return lines.length > songs ? lines.toSorted((one, other) => nearness(other) - nearness(one)) : lines;
}

/** The others with its id are songs that somebody has added. */
export function addCopiedTracks(tracks: MediaTrack[], origins: (TrackName | undefined)[]): void {
  const byId = Map.groupBy(tracks.keys(), (index) => tracks[index]?.id ?? "");
  byId.delete("");
  for (const same of byId.values()) {
    const names = new Set(same.map((index) => nameOf(tracks[index] as MediaTrack)));
    if (names.size < same.length) continue;
    const [, ...copies] = nearestFirst(same, 1, (index) =>
      likeness(tracks[index] as MediaTrack, origins[index]),
    );
    for (const index of copies) {
      tracks[index] = asAdded(tracks[index] as MediaTrack);
      origins[index] = undefined;
    }
  }
}

/** With what people see of it. */
function asAdded({ id, source_id, notes, digital_marked, ...track }: MediaTrack): MediaTrack {
  const { cover, cover_back, cover_source, cover_back_source, ...shown } = track;
  return shown;
}

type Sign = (track: MediaTrack) => string | undefined;

const wholeLine: Sign = (track) => plainText(lineFields.map((field) => track[field] ?? "").join("\0"));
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

/** The songs of a list, with what only the program's data sheet knows of them. */
export function completeTracks(tracks: readonly MediaTrack[], known: readonly MediaTrack[]) {
  const partners = findPartners(tracks, known);
  const ids = new Set(known.map(({ id }) => id));
  return {
    tracks: tracks.map((track) => {
      const partner = partners.get(track);
      if (!partner) return track.id && ids.has(track.id) ? asAdded(track) : track;
      const edited = Object.entries(track).filter(
        ([field, text]) =>
          text !== "" && plainText(String(partner[field as keyof MediaTrack] ?? "")) !== plainText(text),
      );
      return { ...partner, ...Object.fromEntries(edited) };
    }),
    origins: tracks.map((track) => {
      const partner = partners.get(track);
      return partner && trackName(partner);
    }),
  };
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
