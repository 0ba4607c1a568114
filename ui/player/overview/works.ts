/** An album or single in all forms in which it is owned: its media on the shelf, and the folders of its files. */

import { derived } from "../../../records/derived";
import type { MediaRecord } from "../../../records/record";
import { collatorFor, rankTexts } from "../../../shared/collate";
import type { MediaOverviewRow1500 } from "../../../shared/music";
import { type Steps, takeAllSteps } from "../../../shared/steps";
import { artistKey, matchText } from "../../../shared/text";
import { physicalFormat } from "../media-filter";

/**
 * A folder linked to media of several works gets an entry in each of them.
 */
export interface WorkFolder {
  readonly folder: MediaOverviewRow1500;
  /** How it came to the work: by the user's links, by artist and album, or there is nothing else of it. */
  readonly match: "explicit" | "metadata" | "digital-only";
}

export interface MediaWork {
  /**
   * The prefix tells how the work arose: "work:" from artist and title, "edition:" from one medium
   * without such a key, "digital:" from a folder of an unknown artist.
   */
  readonly id: string;
  /**
   * Artist and title keep the spelling of the medium or folder that came first.
   */
  readonly artist: string;
  readonly title: string;
  readonly editions: MediaRecord[];
  readonly digital: WorkFolder[];
  /**
   * This and the track count stay empty until completeWork has seen all editions and folders.
   */
  formats: readonly string[];
  digitalTracks: number;
}

export type FormatFilter = "all" | "cd" | "vinyl" | "digital" | "other";

/**
 * Serves both as the vinyl filter and as part of the display order.
 */
const vinylFormats = ["LP", "Single", "Maxi", "EP", "Vinyl"];
const tapeFormats = ["MC", "TB", "MD"];
/**
 * A format that is missing here never appears in a work's formats.
 */
const formatOrder = ["CD", ...vinylFormats, ...tapeFormats, "MP3", "WAV", "FLAC", "M4A"];
/** Other places of music folders come before these. */
const sourceOrder = ["primary", "fallback", "legacy"];

/** The same for all editions and folders of one album; nothing where the artist or the title is missing. */
export function workKey(artist: string, title: string): string | undefined {
  const key = [artistKey(artist), matchText(title)];
  // On an array, includes looks for an empty element, not for a part of a text. JSON keeps the
  // border between the two names, so "ab" with "c" differs from "a" with "bc".
  return key.includes("") ? undefined : JSON.stringify(key);
}

const keyOfEdition = derived(({ artist, title }: MediaRecord) => workKey(artist, title));
const keyOfFolder = derived(({ album, artist }: MediaOverviewRow1500) => workKey(artist, album));
const formatOf = derived(physicalFormat);

/** How many things are looked at between two turns of other work. */
const STEP = 64;

export function groupWorks(...given: Parameters<typeof groupInSteps>): MediaWork[] {
  return takeAllSteps(groupInSteps(...given));
}

/**
 * Media go first, because folders look up their linked media and are labelled by whether a work
 * already has editions. Formats, track counts and the order follow once everything is assigned.
 */
export function* groupInSteps(
  records: readonly MediaRecord[],
  rows: readonly MediaOverviewRow1500[],
  language = "de",
): Steps<MediaWork[]> {
  const works = new Map<string, MediaWork>();
  const workOfRecord = new Map<string, MediaWork>();
  /** Albums of unknown artists, by their name and one of their recordings. */
  const namelessWorks = new Map<string, MediaWork>();

  function workWith(id: string, artist: string, title: string): MediaWork {
    let work = works.get(id);
    if (!work) {
      work = { id, artist, title, editions: [], digital: [], formats: [], digitalTracks: 0 };
      works.set(id, work);
    }
    return work;
  }

  function namelessWork({ album, artist, id, recordIds }: MediaOverviewRow1500): MediaWork {
    const name = matchText(album);
    // One recording in common is enough, if the album name agrees too. A folder without recordings
    // has no keys and gets a work of its own.
    const keys = recordIds.map((recordId) => `${name}\n${recordId}`);
    const known = keys.map((key) => namelessWorks.get(key)).find((work) => work !== undefined);
    const work = known ?? workWith(`digital:${id}`, artist, album);
    // All recordings of the folder now lead to this work, so later folders can join through them:
    // a, b, then b, c, then c end up together.
    for (const key of keys) namelessWorks.set(key, work);
    return work;
  }

  for (const [index, record] of records.entries()) {
    if (index % STEP === 0) yield;
    // What has no physical format is no edition, and a folder's link to it finds nothing either.
    if (!formatOf(record)) continue;
    const key = keyOfEdition(record);
    // Without a key the record's own id is used, so media with missing names never merge.
    const work = workWith(key ? `work:${key}` : `edition:${record.id}`, record.artist, record.title);
    work.editions.push(record);
    workOfRecord.set(record.id, work);
  }
  for (const [index, folder] of rows.entries()) {
    if (index % STEP === 0) yield;
    // Several linked media can belong to one work, which must get the folder only once. Ids that
    // lead nowhere drop out.
    const linked = new Set(folder.albumIds.flatMap((id) => workOfRecord.get(id) ?? []));
    for (const work of linked) work.digital.push({ folder, match: "explicit" });
    // Tags count only when no link led to a work and the folder's association is by tags.
    if (linked.size > 0 || folder.association !== "album-tags" || folder.album.trim() === "") continue;
    const key = keyOfFolder(folder);
    const work = key ? workWith(`work:${key}`, folder.artist, folder.album) : namelessWork(folder);
    work.digital.push({ folder, match: work.editions.length > 0 ? "metadata" : "digital-only" });
  }

  const list = [...works.values()];
  const texts = new Intl.Collator(language, { numeric: true });
  for (const [index, work] of list.entries()) {
    if (index % STEP === 0) yield;
    completeWork(work, texts);
  }
  // Sorting runs in one piece, so other work gets a turn before it.
  yield;
  return sortWorks(list, language);
}

function completeWork(work: MediaWork, texts: Intl.Collator): void {
  const { digital, editions } = work;
  if (editions.length > 1) {
    // The id comes last to settle ties, so the order doesn't depend on how the records arrived.
    editions.sort(
      (a, b) =>
        comparePlain(a.kind, b.kind) ||
        texts.compare(a.shelf, b.shelf) ||
        texts.compare(a.position, b.position) ||
        comparePlain(a.id, b.id),
    );
  }
  if (digital.length > 1) {
    // A role that isn't listed gives -1 and so sorts ahead of "primary" at 0.
    const placeOf = ({ folder }: WorkFolder) => sourceOrder.indexOf(folder.sourceRole);
    digital.sort(
      (a, b) =>
        placeOf(a) - placeOf(b) ||
        texts.compare(a.folder.relativeFolder, b.folder.relativeFolder) ||
        comparePlain(a.folder.id, b.folder.id),
    );
  }
  const formats = new Set<string | undefined>(editions.map(formatOf));
  for (const { folder } of digital) for (const format of folder.formats) formats.add(format.toUpperCase());
  // Filtering the fixed list, not the set, gives the order: WAV, OGG and CD become CD, WAV.
  work.formats = formatOrder.filter((format) => formats.has(format));
  const [only, ...others] = digital;
  // Several folders may hold the same recording, which counts once: x, y and y make 2. No folder
  // gives 0.
  work.digitalTracks =
    others.length === 0
      ? (only?.folder.recordIds.length ?? 0)
      : new Set(digital.flatMap(({ folder }) => folder.recordIds)).size;
}

function comparePlain(a: string, b: string): number {
  // Compares by character codes, the same in every language, and gives -1, 0 or 1.
  return a < b ? -1 : Number(a > b);
}

/** Each artist's name is compared only once: of a large collection nearly all comparisons are of equal ones. */
function sortWorks(works: MediaWork[], language: string): MediaWork[] {
  const collator = collatorFor(language);
  const ranks = rankTexts(new Set(works.map(({ artist }) => artist)), collator);
  const entries = works.map((work) => ({ work, rank: ranks.get(work.artist) ?? 0 }));
  entries.sort(
    (a, b) =>
      a.rank - b.rank || collator.compare(a.work.title, b.work.title) || comparePlain(a.work.id, b.work.id),
  );
  return entries.map(({ work }) => work);
}

const trackText = derived(({ tracks }: MediaRecord) => matchText(tracks.map(({ title }) => title).join(" ")));
/**
 * The parts are joined by spaces, so one search can take words from artist, title and tracks of
 * any edition.
 */
const searchText = derived(({ artist, editions, title }: MediaWork) =>
  [matchText(`${artist} ${title}`), ...editions.map(trackText)].join(" "),
);
/**
 * Lets "acdc" find "AC/DC", which the plain text of the names might not.
 */
const searchArtist = derived(({ artist }: MediaWork) => artistKey(artist));

/** Works out beforehand what the first search would have to. */
export function* prepareSearch(works: readonly MediaWork[]): Generator<undefined, void> {
  for (const [index, work] of works.entries()) {
    if (index % STEP === 0) yield;
    // The results are dropped here; the calls matter only for what derived keeps of them.
    searchText(work);
    searchArtist(work);
  }
}

function hasFormat({ digital, formats }: MediaWork, filter: FormatFilter): boolean {
  switch (filter) {
    case "all":
      return true;
    case "cd":
      return formats.includes("CD");
    case "vinyl":
      return formats.some((format) => vinylFormats.includes(format));
    // Looks at the folders themselves, so one whose formats are all unlisted still counts as
    // digital.
    case "digital":
      return digital.length > 0;
    case "other":
      return formats.some((format) => tapeFormats.includes(format));
  }
}

export function filterWorks(
  works: readonly MediaWork[],
  search: string,
  filter: FormatFilter = "all",
  multipleOnly = false,
): MediaWork[] {
  // Splitting an empty text gives one empty word; without it, no words remain and every work
  // matches.
  const words = matchText(search).split(" ").filter(Boolean);
  const artist = artistKey(search);
  // The cheap checks come first, so texts are needed only for works that pass them. The order of
  // the works is kept.
  return works.filter(
    (work) =>
      !(multipleOnly && work.formats.length < 2) &&
      hasFormat(work, filter) &&
      (words.every((word) => searchText(work).includes(word)) || searchArtist(work).includes(artist)),
  );
}
