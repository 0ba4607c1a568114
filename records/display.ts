import { derived } from "./derived";
import type { MediaRecord, MediaTrack, RecordFormat } from "./record";

export type ArtistFields = Pick<MediaRecord, "kind" | "artist" | "book" | "compilation">;
type TitleFields = Pick<MediaRecord, "kind" | "title" | "tracks"> & { position?: string };

/** Letters Z and a hyphen in front of an artist push an entry to the end of the user's own lists. */
const SORT_PREFIX = /^z+-/i;
const MARKER = /^(?:boxen|copy)\s*-\s*/i;

/** Names of compilation series, which stand in the place of an artist. */
export const compilationSeries = new RegExp(
  `^(?:${[
    "kuschelrock",
    "rock\\s*&\\s*pop\\s*diamonds",
    "chartboxx",
    "club[ -]top[ -]13",
    "das goldene schlager[ -]archiv",
    "die geschichte der popmusik",
    "the dome",
    "hot hits",
    "mr music hits",
    "world-hits",
    "hits of the fifties",
  ].join("|")})\\b`,
  "i",
);

const VARIOUS_ARTISTS =
  /^(?:(?:various|(?:country[ -])?sampler|verschiedene|diverse)\b|v\.?\s*a\.?(?:\s|$)|boxen$)/i;

/** Series of hits whose names say which year the music is from. */
const HITS_OF_A_YEAR =
  /rock\s*&?\s*pop\s*diamonds|top\s*hits|hits\s*(?:of|aus|des jahres)|jahreshits|hitparade/i;

/** A book's author stands for its artist. */
export function recordArtist(record: ArtistFields): string {
  return (record.kind === "Buch" && record.book?.author) || record.artist;
}

/** The artist without the marks that the user's lists carry in front of it. */
export function cleanArtist(record: Pick<MediaRecord, "artist">): string {
  return record.artist.replace(SORT_PREFIX, "").replace(MARKER, "").trim();
}

export function seriesName(record: MediaRecord): string {
  if (record.series !== undefined) return record.series.trim();
  const artist = cleanArtist(record);
  return compilationSeries.test(artist) ? artist : "";
}

const looksLikeCompilation = derived((record: Pick<MediaRecord, "artist">): boolean => {
  const artist = cleanArtist(record);
  return compilationSeries.test(artist) || VARIOUS_ARTISTS.test(artist) || /^z+-blues$/i.test(record.artist);
});

export function isCompilation(record: ArtistFields): boolean {
  return record.compilation ?? looksLikeCompilation(record);
}

/** Empty where nobody is named: the tracks of a compilation aren't by the compilation's artist. */
export function trackArtist(record: ArtistFields, track: MediaTrack): string {
  if (track.video_kind === "film") return track.lead_actor?.trim() ?? "";
  return track.artist?.trim() || (isCompilation(record) ? "" : recordArtist(record));
}

/** A video cassette without a title of its own is named after what is on it. */
export function displayTitle(record: TitleFields): string {
  if (record.kind !== "VC") return record.title;
  const title = record.title.trim();
  if (title !== "" && title !== `Videokassette ${record.position?.trim()}`) return record.title;
  const contents = record.tracks.map((track) => track.title).filter((name) => name.trim() !== "");
  return contents.join(" / ") || record.title;
}

/** The same where there is little room: of dozens of clips the first ones are enough to know a cassette by. */
export function briefTitle(record: TitleFields, most = BRIEF): string {
  const title = displayTitle(record);
  if (title === record.title || title.length <= most) return title;
  const end = title.lastIndexOf(" / ", most);
  return end < 0 ? title : `${title.slice(0, end)} / …`;
}

const BRIEF = 150;

export function fourDigitYear(value: unknown): string {
  const text = String(value ?? "").trim();
  return /^[12]\d{3}$/.test(text) ? text : "";
}

/** The year of the music: as entered, or the one year in the name of a hits series. */
export function musicYear(record: MediaRecord): string {
  const entered = fourDigitYear(record.music_year);
  if (entered !== "") return entered;
  const name = `${seriesName(record)} ${record.title}`;
  if (!HITS_OF_A_YEAR.test(name)) return "";
  const [year = "", ...others] = new Set(name.match(/\b(?:19|20)\d{2}\b/g));
  return others.length === 0 ? year : "";
}

export function yearWithSource(record: MediaRecord): { year: string; source: "collection" | "" } {
  return { year: record.year, source: record.year.trim() === "" ? "" : "collection" };
}

/** The year that filters and sorting look at. */
export function searchYear(record: MediaRecord): string {
  return record.year;
}

export const recordFormatNames: Readonly<Record<RecordFormat, string>> = {
  lp: "LP",
  single: "Single",
  maxi: "Maxi-Single",
  ep: "EP",
  other: "Weitere",
};

export function recordFormat(record: MediaRecord): RecordFormat {
  if (record.record_format) return record.record_format;
  const formats = record.formats ?? [];
  const text = [
    record.format,
    ...formats.flatMap(({ name, descriptions = [] }) => [name, ...descriptions]),
  ].join(" ");
  if (/maxi/i.test(text)) return "maxi";
  if (/\bsingle\b/i.test(text)) return "single";
  if (/\bEP\b/.test(text)) return "ep";
  return /\blp\b/i.test(text) ? "lp" : "other";
}

/** The number of the disc that a track lies on, from positions such as "CD2-3" or "2-05"; empty when none is named. */
export function discNumberOfTrack(record: MediaRecord, track: MediaTrack): string {
  const position = track.position.trim();
  const prefixed = /^(?:cd|disc|disk|lp|mc|tb|md)\s*(\d{1,3})(?:\s*[-.:/–]\s*|\s+)(?:\d+|[a-z]\d*)$/i.exec(
    position,
  );
  // On records and tapes "2-05" may as well mean a side.
  const hasSides = record.kind === "Schallplatte" || record.kind === "MC" || record.kind === "TB";
  const plain = hasSides ? null : /^(\d{1,3})[-.]\d{1,3}$/.exec(position);
  const disc = Number((prefixed ?? plain)?.[1] ?? 0);
  const known = record.discs ?? 0;
  return disc === 0 || (known > 0 && disc > known) ? "" : String(disc);
}

/** The seconds of "95", "3:07" or "1:02:03"; null for anything else. */
export function parseDuration(text: string): number | null {
  const parts = text.trim().split(":");
  if (parts.length > 3 || !parts.every((part) => /^\d+$/.test(part))) return null;
  const numbers = parts.map(Number);
  if (numbers.slice(1).some((number) => number >= 60)) return null;
  const seconds = numbers.reduce((sum, number) => sum * 60 + number, 0);
  return Number.isSafeInteger(seconds) ? seconds : null;
}

/** What a record holds besides its main fields, as one text to search in. */
export function extrasText(record: MediaRecord): string {
  const values: unknown[] = [record.series];
  if (record.book) values.push(...Object.values(record.book));
  if (record.video) values.push(record.video.origin, record.video.tape_type);
  for (const track of record.tracks) values.push(track.title, track.lead_actor, track.genre);
  return joinPresent(values);
}

/** Joins values by spaces, leaving out absent ones. */
export function joinPresent(values: readonly unknown[]): string {
  return values.filter((value) => value !== undefined && value !== null).join(" ");
}
