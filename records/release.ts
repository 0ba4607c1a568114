/*
 * Checks a Discogs release and translates it into the fields of a record. `recordFromRelease` is
 * the centre: it refuses an invalid release or one of another kind, then derives each comparable
 * field and cuts texts to what a record may hold. `releaseDifferences` and `applyReleaseFields`
 * both build on its result, so the values shown as proposed are the ones taken over. The keys of
 * `discogsCompareLabels` decide which fields take part, in types and at run time alike. Records
 * passed in are left unchanged.
 */
import { isOptionalText, isWholeNumber } from "../shared/checks";
import { cutText } from "../shared/cut-text";
import { isPlainRecord, sortedKeyJson } from "../shared/json";
import { fourDigitYear } from "./display";
import type { MediaKind } from "./kinds";
import type { MediaRecord, MediaTrack, ReleaseCredit, ReleaseFormat, ReleaseIdentifier } from "./record";
import {
  areOptionalTexts,
  isListOf,
  isOptionalListOf,
  isOptionalTextList,
  isValidCoverImage,
  isValidReleaseCredit,
  isValidReleaseFormat,
  isValidReleaseIdentifier,
  LONGEST_LIST,
  LONGEST_NAME,
  LONGEST_TEXT,
} from "./validate";

/** A release as Discogs describes it, as far as records take something from it. */
export interface DiscogsRelease {
  id: number;
  title?: string;
  /**
   * A whole number from 0 to 2999, or a text that is empty, "0" or four digits beginning with 1 or
   * 2.
   */
  year?: number | string;
  country?: string | null;
  released?: string;
  notes?: string;
  uri?: string;
  resource_url?: string;
  artists?: ReleaseCredit[];
  extraartists?: ReleaseCredit[];
  genres?: string[];
  styles?: string[];
  labels?: { name: string; catno?: string }[];
  formats: ReleaseFormat[];
  identifiers?: ReleaseIdentifier[];
  images?: { uri?: string; uri150?: string; type?: string; resource_url?: string }[];
  tracklist: ReleaseTrack[];
}

interface ReleaseTrack {
  /**
   * May be empty; such a line gives no track, though its parts still do.
   */
  title: string;
  position?: string;
  duration?: string;
  /** "heading" for a line that is no track. */
  type_?: string;
  artists?: ReleaseCredit[];
  /**
   * Validated like `artists`, but not carried over into the flattened tracks.
   */
  extraartists?: ReleaseCredit[];
  /** The parts of a longer work, which then is no track itself. */
  sub_tracks?: ReleaseTrack[];
}

/** The German names of the fields that a record can take over from a release; screens translate them. */
export const discogsCompareLabels = {
  artist: "Interpret",
  title: "Albumtitel",
  year: "Jahr der Druckliste",
  discs: "Medienanzahl",
  format: "Format",
  genres: "Genres",
  styles: "Stilrichtungen",
  labels: "Label / Katalognummer",
  released: "Veröffentlicht",
  identifiers: "Kennungen",
  credits: "Mitwirkende",
  cover: "Cover",
  discogs_notes: "Discogs-Notizen",
  tracks: "Liedliste",
  formats: "Discogs-Formatangaben",
  discogs_year: "Jahr der Discogs-Ausgabe",
  discogs_country: "Land",
} as const satisfies Partial<Record<keyof MediaRecord, string>>;

export type DiscogsCompareField = keyof typeof discogsCompareLabels;
/**
 * `Object.keys` gives plain strings, hence the cast. The order of the labels above is also the
 * order in which differences are listed.
 */
export const discogsCompareFields = Object.keys(discogsCompareLabels) as readonly DiscogsCompareField[];

/** What a release says about a record. */
type ReleaseFields = Required<Pick<MediaRecord, DiscogsCompareField>>;

export interface DiscogsFieldDiff {
  key: DiscogsCompareField;
  label: string;
  /**
   * Undefined where the record lacks the field; `proposed` is always filled, if only with an empty
   * value.
   */
  current: MediaRecord[DiscogsCompareField];
  proposed: ReleaseFields[DiscogsCompareField];
}

/** What Discogs calls the media of each kind, in lower case; books aren't listed there. */
const FORMAT_NAMES: Readonly<Record<MediaKind, readonly string[]>> = {
  CD: ["cd"],
  Schallplatte: ["vinyl"],
  VC: ["vhs", "video"],
  MC: ["cassette"],
  TB: ["reel-to-reel"],
  MD: ["minidisc"],
  Buch: [],
};

/**
 * Bounds the raw texts of a release. It isn't the limit of a record: `recordFromRelease` cuts
 * longer texts afterwards.
 */
const LONGEST_RELEASE_TEXT = 1_000_000;
/**
 * Counts nested lists, the outermost included. `flattenTracks` recurses without a limit of its own
 * and relies on this check.
 */
const MOST_TRACK_LEVELS = 20;

/** The messages of everything that is wrong with a release, each once; none for a valid one. */
export function validateDiscogsRelease(value: unknown): string[] {
  // Without a proper id nothing else is examined, so this message then stands alone.
  if (!isPlainRecord(value) || !isWholeNumber(value.id, 1)) return ["Ungültige Discogs-Ausgabe"];
  // A set drops repeated messages and keeps the order of the checks; `recordFromRelease` throws
  // the first one.
  const messages = new Set<string>();
  const check = (valid: boolean, message = "Ungültige Discogs-Ausgabe") => {
    if (!valid) messages.add(message);
  };
  const { formats, year } = value;
  check(isTrackList(value.tracklist), "Liedliste ungültig");
  check(
    isListOf(formats, isValidReleaseFormat) && (formats as unknown[]).length > 0,
    "Ungültige Formatangaben",
  );
  check(isOptionalTextList(value.genres) && isOptionalTextList(value.styles));
  // Null is turned into undefined for `country` alone, whose type allows it.
  check(
    [
      value.title,
      value.country ?? undefined,
      value.released,
      value.notes,
      value.uri,
      value.resource_url,
    ].every((text) => isOptionalText(text, LONGEST_RELEASE_TEXT)),
  );
  // 1987, "1987", "0" and "" pass; 3000, 19.5 and "87" don't.
  check(
    year === undefined ||
      isWholeNumber(year, 0, 2999) ||
      (typeof year === "string" && /^(?:0|[12]\d{3})?$/.test(year)),
  );
  check(areCredits(value), "Ungültige Mitwirkendenangaben");
  check(isOptionalListOf(value.identifiers, isValidReleaseIdentifier), "Ungültige Kennungen");
  check(isOptionalListOf(value.labels, isLabel) && isOptionalListOf(value.images, isImage));
  return [...messages];
}

function isTrackList(value: unknown, level = 0): boolean {
  // The level is tested first, so a list that is too deep is rejected without being walked. Levels
  // 0 to 19 pass.
  return level < MOST_TRACK_LEVELS && isListOf(value, (track) => isTrack(track, level));
}

function isTrack(value: unknown, level: number): boolean {
  return (
    isPlainRecord(value) &&
    typeof value.title === "string" &&
    areOptionalTexts(value, ["position", "duration", "type_"]) &&
    areCredits(value) &&
    (value.sub_tracks === undefined || isTrackList(value.sub_tracks, level + 1))
  );
}

/**
 * Used for the release itself and for each of its tracks.
 */
function areCredits(value: Record<string, unknown>): boolean {
  return [value.artists, value.extraartists].every((list) => isOptionalListOf(list, isValidReleaseCredit));
}

/**
 * The name has no length limit here, because the joined label text is cut later.
 */
function isLabel(value: unknown): boolean {
  return isPlainRecord(value) && typeof value.name === "string" && isOptionalText(value.catno, LONGEST_TEXT);
}

/**
 * Whether an address can serve as a cover is decided later, by `isValidCoverImage`.
 */
function isImage(value: unknown): boolean {
  return isPlainRecord(value) && areOptionalTexts(value, ["uri", "uri150", "type", "resource_url"]);
}

export function releaseMatchesKind(kind: MediaKind, formats: readonly ReleaseFormat[]): boolean {
  return formats.some((format) => isFormatOfKind(kind, format));
}

/**
 * The whole name is compared, ignoring case: "CD" is a `CD`, "CDr" isn't. The same test picks the
 * formats whose quantities are added up.
 */
function isFormatOfKind(kind: MediaKind, { name }: ReleaseFormat): boolean {
  return FORMAT_NAMES[kind].includes(name.toLowerCase());
}

/** The tracks in their order, without headings; the parts of a work are grouped under its title. */
export function flattenTracklist(release: Partial<Pick<DiscogsRelease, "tracklist">>): MediaTrack[] {
  // The outermost level has no work, hence the empty texts. The cut comes after flattening, so it
  // counts finished tracks and not headings or works.
  return flattenTracks(release.tracklist ?? [], { group: "", position: "", artist: "" }).slice(
    0,
    LONGEST_LIST,
  );
}

/** What the parts of a work take over from it. */
interface Work {
  group: string;
  position: string;
  artist: string;
}

/**
 * Works are replaced by their parts at any depth, and each level hands its group, position and
 * artist down to the next.
 */
function flattenTracks(tracks: readonly ReleaseTrack[], work: Work): MediaTrack[] {
  return tracks.flatMap((track, index) => {
    const { title, duration = "", type_, sub_tracks = [] } = track;
    // `||` is needed because `artistNames` gives an empty text, not undefined, when there are no
    // artists.
    const artist = artistNames(track.artists) || work.artist;
    // The second part of a work at "5" gets "5.2". The index counts all lines of the list, so a
    // dropped heading leaves a gap in the numbers. Without a position above, it stays empty.
    const position = track.position || (work.position && `${work.position}.${index + 1}`);
    // This comes before the test for headings and empty titles; otherwise the parts below such a
    // line would be lost.
    if (sub_tracks.length > 0) {
      // A work without a title leaves its parts in the group of the work around it.
      return flattenTracks(sub_tracks, { group: title || work.group, position, artist });
    }
    if (title === "" || type_ === "heading") return [];
    // Outside a work `group` is left out altogether, as absent fields of a record are missing
    // properties.
    return {
      title: cutText(title, LONGEST_TEXT),
      position: cutText(position, LONGEST_NAME),
      duration: cutText(duration, LONGEST_NAME),
      artist: cutText(artist, LONGEST_TEXT),
      ...(work.group !== "" && { group: cutText(work.group, LONGEST_TEXT) }),
    };
  });
}

export function artistNames(credits: readonly ReleaseCredit[] = []): string {
  return credits.map(({ name }) => name).join(", ");
}

/**
 * What the release says about the record. Texts are cut to what a record may hold, so that a record that took them
 * over can be saved.
 */
export function recordFromRelease(record: Pick<MediaRecord, "kind">, release: DiscogsRelease): ReleaseFields {
  // Callers needn't validate first, but they must expect an error that carries only the first
  // message.
  const [message] = validateDiscogsRelease(release);
  if (message !== undefined) throw new Error(message);
  const { formats, images = [], labels = [] } = release;
  if (!releaseMatchesKind(record.kind, formats)) throw new Error("Diese Ausgabe passt nicht zum Medium");

  const year = fourDigitYear(release.year);
  // The first picture marked as primary wins, otherwise the first of the list. If its address
  // isn't valid for a record, the cover becomes empty and no other picture is tried.
  const cover = (images.find(({ type }) => type === "primary") ?? images[0])?.uri;
  // What the release lacks becomes an empty text or list, so no field is undefined. Lists such as
  // `genres` and `formats` are still those of the release, not copies.
  return {
    artist: cutText(artistNames(release.artists), LONGEST_NAME),
    title: cutText(release.title ?? "", LONGEST_NAME),
    year,
    discs: countDiscs(formats.filter((format) => isFormatOfKind(record.kind, format))),
    format: cutText(formats.map(describeFormat).join(" / "), LONGEST_NAME),
    genres: release.genres ?? [],
    styles: release.styles ?? [],
    labels: labels.map(({ name, catno }) => cutText([name, catno].filter(Boolean).join(" · "), LONGEST_TEXT)),
    released: cutText(release.released ?? "", LONGEST_TEXT),
    identifiers: release.identifiers ?? [],
    credits: release.extraartists ?? [],
    cover: isValidCoverImage(cover) ? cover : "",
    discogs_notes: cutText(release.notes ?? "", LONGEST_TEXT),
    tracks: flattenTracklist(release),
    formats,
    discogs_year: year,
    discogs_country: cutText(release.country ?? "", LONGEST_TEXT),
  };
}

/** Null when the quantities don't tell. */
function countDiscs(formats: readonly ReleaseFormat[]): number | null {
  // Quantities come as numbers or as digits in a text. Anything else, such as "2+1" or an absent
  // one, becomes 0, which marks it as unknown.
  const quantities = formats.map(({ qty }) => (/^\d+$/.test(String(qty)) ? Number(qty) : 0));
  const sum = quantities.reduce((total, quantity) => total + quantity, 0);
  // One unknown quantity spoils the whole sum: "2" and 1 give 3, but "2" and "2+1" give null.
  return quantities.includes(0) || sum > 999 ? null : sum;
}

/** For example "2 × Vinyl (LP, Album) Blue". */
function describeFormat({ qty, name, descriptions = [], text }: ReleaseFormat): string {
  const details = descriptions.length > 0 ? `(${descriptions.join(", ")})` : "";
  // Empty parts are filtered out before joining, so a format without quantity and details is just
  // its name, with no stray spaces.
  return [qty ? `${qty} ×` : "", name, details, text].filter(Boolean).join(" ");
}

/** The fields in which the release says something else than the record. */
export function releaseDifferences(record: MediaRecord, release: DiscogsRelease): DiscogsFieldDiff[] {
  // Throws for an invalid release or one of another kind, instead of reporting no differences.
  const proposed = recordFromRelease(record, release);
  // Comparing as JSON with sorted keys ignores the order of keys, but an absent field still
  // differs from an empty list.
  return discogsCompareFields
    .filter((key) => sortedKeyJson(record[key]) !== sortedKeyJson(proposed[key]))
    .map((key) => ({
      key,
      label: discogsCompareLabels[key],
      current: record[key],
      proposed: proposed[key],
    }));
}

/** Links the record to the release and takes over the chosen fields. */
export function applyReleaseFields(
  record: MediaRecord,
  release: DiscogsRelease,
  fields: readonly DiscogsCompareField[],
): MediaRecord {
  // The types don't hold at run time, so the choice is checked before anything is built.
  if (!isFieldChoice(fields)) throw new Error("Ungültige Feldauswahl");
  const proposed = recordFromRelease(record, release);
  // Cloned, so that the record shares no list or object with the release.
  const taken = Object.fromEntries(fields.map((field) => [field, structuredClone(proposed[field])]));
  // The order of the spreads matters: chosen fields replace those of the record, and the link
  // comes last. The link is also set when no field was chosen.
  const changed: MediaRecord = {
    ...record,
    ...taken,
    discogs_id: release.id,
    discogs_match: "confirmed",
    discogs_manual: true,
    synced_at: new Date().toISOString(),
  };
  // It names the origin of the picture that was there before.
  if (changed.cover !== record.cover) delete changed.cover_source;
  return changed;
}

/**
 * An empty list is a valid choice. The set is smaller than the list as soon as a field occurs
 * twice.
 */
function isFieldChoice(value: unknown): boolean {
  return (
    Array.isArray(value) &&
    value.every((field) => discogsCompareFields.includes(field)) &&
    new Set(value).size === value.length
  );
}
