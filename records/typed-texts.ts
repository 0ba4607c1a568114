/** What somebody typed into a search, and the rows that say it. */
import { isHalfAnd } from "../shared/and-words";
import { foldName } from "../shared/text";
import { displayTitle, recordArtist, trackArtist } from "./display";
import { type FoldedQuery, foldLines, foldQuery, linesMatch } from "./names";
import type { MediaRecord, MediaTrack } from "./record";
import type { ListRow } from "./rows";
import {
  type FieldQueries,
  findTracks,
  foldFieldQueries,
  matchesFields,
  type SearchFilters,
} from "./search-filters";
import { foldNames, ownArtist, tracksWords, wordsOf } from "./search-texts";
import { type IndexedText, rowsWithNames, rowsWithWords } from "./word-index";

export interface TypedTexts {
  fields: FieldQueries;
  /** The free query. */
  words: FoldedQuery;
}

export function foldTypedTexts(query: string, filters: SearchFilters): TypedTexts {
  return { fields: foldFieldQueries(filters), words: foldQuery(foldName(query), filters.matchMode) };
}

/**
 * "Simon u" is on its way to "Simon und Garfunkel". As long as the word isn't complete it would hide "Simon & Garfunkel",
 * so it doesn't count where nothing else has it.
 */
export function withoutHalfAnd({ fields, words }: TypedTexts): TypedTexts | undefined {
  const isOnItsWay = ({ mode, words }: FoldedQuery) =>
    mode === "half" && words.length > 1 && isHalfAnd(words.at(-1)?.text ?? "");
  const { artist, album, track } = fields;
  if (![artist, album, track, words].some((query) => query && isOnItsWay(query))) return undefined;
  const shorten = (query: FoldedQuery) =>
    isOnItsWay(query) ? { ...query, words: query.words.slice(0, -1) } : query;
  return {
    fields: {
      ...fields,
      artist: artist && shorten(artist),
      album: album && shorten(album),
      track: track && shorten(track),
    },
    words: shorten(words),
  };
}

/** In the order in which they decide how well a row fits. */
function sortedTexts({ fields: { artist, album, track }, words }: TypedTexts) {
  const texts: { name: IndexedText; query: FoldedQuery }[] = [];
  if (artist) texts.push({ name: "artist", query: artist });
  if (album) texts.push({ name: "album", query: album });
  if (track) texts.push({ name: "track", query: track });
  if (words.text !== "") texts.push({ name: words.mode === "start" ? "names" : "words", query: words });
  return texts;
}

export function rowsWithTexts(rows: readonly ListRow[], typed: TypedTexts): readonly ListRow[] {
  const { fields, words } = typed;
  const [text, ...others] = sortedTexts(typed);
  if (!text) return rows;
  const indexed = rowsWithWords(rows, text.name, text.query);
  // The words of a free query may stand there without belonging together, and of a beginning only one was looked for.
  const isCertain = text.query.words.length === 1 || (text.query !== words && text.query.mode !== "start");
  const isAll = others.length === 0 && (!fields.artist || fields.includeCompilations);
  if (indexed && isCertain && isAll) return indexed;
  const hasWords = words.mode === "start" ? startTest(words, fields) : wordsTest(words, fields, rows);
  return (indexed ?? rows).filter(
    (row) => matchesFields(row.lines, fields) && (words.text === "" || hasWords(row)),
  );
}

/** The rows with a name that begins like the first of the typed texts: whatever fits better than by its words. */
export function rowsInFront(rows: readonly ListRow[], typed: TypedTexts): readonly ListRow[] | undefined {
  const [text] = sortedTexts(typed);
  return text && rowsWithNames(rows, text.name === "words" ? "names" : text.name, text.query);
}

type Test = (row: ListRow) => boolean;

/** Whether a record says every word, by itself or together with one of its tracks. */
function wordsTest(query: FoldedQuery, fields: FieldQueries, rows: readonly ListRow[]): Test {
  // Most of them do so by themselves.
  const known = new Set(rowsWithWords(rows, "record", query));
  return (row) => {
    if (known.has(row)) return true;
    const record = row.album;
    const words = wordsOf(record);
    if (linesMatch([words.record, words.artist], query)) return true;
    if (!linesMatch([words.record, words.artist, words.tracks], query)) return false;
    const tracks = new Set(findTracks(record, fields));
    return record.tracks.some((track, index) => {
      if (!tracks.has(track)) return false;
      const ofTrack = [tracksWords(record)[index] ?? "", words.record];
      // Next to a track's own artist the record's doesn't count.
      return linesMatch(ownArtist(track) === "" ? [...ofTrack, words.artist] : ofTrack, query);
    });
  };
}

/** Whether a name of the record or of one of its tracks begins with the query, or artist and title together do. */
function startTest(query: FoldedQuery, fields: FieldQueries): Test {
  const [first, ...others] = query.words;
  return ({ album: record }) => {
    const tracks = findTracks(record, fields);
    const { lines } = foldNames(record, tracks);
    if (linesMatch([lines], query)) return true;
    if (others.length === 0 || !lines.includes(`\n${first?.text}`)) return false;
    return linesMatch([foldLines(joinedNames(record, tracks))], query);
  };
}

function joinedNames(record: MediaRecord, tracks: readonly MediaTrack[]): string[] {
  const pairs = [[recordArtist(record), displayTitle(record)]];
  for (const track of tracks) pairs.push([trackArtist(record, track), track.title]);
  return pairs.flatMap(([artist, title]) => [`${artist} ${title}`, `${title} ${artist}`]);
}
