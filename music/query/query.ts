/** Answers searches in the library: one page of recordings, or the ids of all that were found. */
import { CodedError } from "../../shared/errors";
import type { MusicQuery1500, MusicQueryResult1500, MusicRecord1500 } from "../../shared/music";
import { MOST_QUEUED } from "../catalogue/catalogue";
import { checkpoint1970 } from "../lanes";
import type { Library, MusicHandlers } from "../library";
import { pageOf, visitInTurns } from "../values";
import { compareTracks } from "./compare";
import { keepFound } from "./found-lists";
import { createQueryJobs, type QueryJob } from "./jobs";
import { createMediaTests } from "./media-test";
import { findNearRows } from "./near-rows";
import { inListOrder, readOrder, rowsAt, sortKeyOf } from "./orders";
import { canonicalIds, createRowTests, isTopFavourite, playlistIds } from "./row-tests";
import { createSearchIndex, type SearchData, type SearchRow } from "./search-data";
import { sortedQueryRows } from "./sorted-rows";
import { suggestNames } from "./suggestions";
import { createLooseMatch, createTextMatch, queryText, type TextMatch } from "./text-match";

export interface QueryEngine {
  readonly actions: MusicHandlers<"query" | "mediaCollection1503">;
  /** Works out what the first search needs, so that nobody waits for it. */
  prepare(): Promise<void>;
  /** Marks a query cancelled, also one that hasn't arrived yet; tells whether it was running. */
  cancelQuery(queryId: unknown): { cancelled: boolean };
  /** Cancels all that run. */
  close(): void;
}

/** Stands where a search has no relevance for a row. */
const NOT_FOUND = 255;

export function createQueryEngine(library: Library): QueryEngine {
  const { catalogue } = library;
  const jobs = createQueryJobs(library);
  const mediaTests = createMediaTests(catalogue);
  const readSearchData = createSearchIndex(library);

  async function listDisliked(query: MusicQuery1500, job: QueryJob): Promise<MusicQueryResult1500> {
    const disliked: MusicRecord1500[] = [];
    await visitInTurns([...catalogue.records.values()], job.turn, (record) => {
      if (record.disliked) disliked.push(record);
    });
    const compare = compareTracks(library);
    const sorted = await sortedQueryRows(
      disliked,
      (a, b) => compare(a, b) || library.collator.compare(a.id, b.id),
      job.turn,
    );
    return { records: pageOf(sorted, query, 20, 100).map(catalogue.expose), total: sorted.length };
  }

  /** Tells which titles of a queue can be played, which needs no search data. */
  async function checkIds(query: MusicQuery1500, job: QueryJob): Promise<MusicQueryResult1500> {
    if ((query.recordIds ?? []).length > MOST_QUEUED) throw tooManyIds();
    const passesMedia = await mediaTests.read(query.mediaFilter, job.turn);
    const isAvailable = library.sources.sourceAvailability();
    const recordIds: string[] = [];
    await visitInTurns(canonicalIds(library, query.recordIds), job.turn, (id) => {
      const record = catalogue.records.get(id);
      if (!record || !library.sources.usable(record, isAvailable)) return;
      if (query.excludeDisliked && record.disliked) return;
      if (query.topFavourite110 && !isTopFavourite(record)) return;
      if (!passesMedia || passesMedia(record)) recordIds.push(id);
    });
    return { records: [], recordIds, total: recordIds.length };
  }

  /** The last text's are kept, for whoever asks for it in another way. */
  async function readNearRows(data: SearchData, text: string, job: QueryJob): Promise<readonly number[]> {
    const { caches } = catalogue;
    const near = await findNearRows(data, text, caches.near, job.turn);
    if (caches.searchData === data) caches.near = near;
    return near.places;
  }

  async function findRows(
    data: SearchData,
    query: MusicQuery1500,
    text: string,
    job: QueryJob,
  ): Promise<SearchRow[]> {
    const passesMedia = await mediaTests.read(query.mediaFilter, job.turn);
    const order = await readOrder(library, data, query, job.turn);
    const tests = createRowTests(library, data, query, passesMedia);
    const isSorted = sortKeyOf(query) !== undefined;

    const { rows } = data;
    if (text === "" && tests.length === 0) return rowsAt(rows, order);
    const near = text === "" ? rows.keys() : await readNearRows(data, text, job);

    /** Looks at the rows as they lie in memory, which takes half the time of any other order. */
    async function findBy(match: TextMatch): Promise<SearchRow[]> {
      const relevances = new Uint8Array(rows.length).fill(NOT_FOUND);
      let isFound = false;
      await visitInTurns(near, job.turn, (place) => {
        const row = rows[place] as SearchRow;
        for (const test of tests) if (!test(row)) return;
        const relevance = match(row);
        if (relevance === undefined) return;
        relevances[place] = isSorted ? 0 : relevance;
        isFound = true;
      });
      const found: SearchRow[] = [];
      if (!isFound) return found;
      for (const wanted of isSorted ? [0] : [0, 1, 2]) {
        await job.turn();
        for (const place of order) if (relevances[place] === wanted) found.push(rows[place] as SearchRow);
      }
      return found;
    }

    let all = await findBy(createTextMatch(text, query, isSorted));
    if (all.length === 0 && text !== "") all = await findBy(createLooseMatch(text, query));
    return query.playlistId && !isSorted ? inListOrder(all, playlistIds(library, query), job.turn) : all;
  }

  async function search(query: MusicQuery1500, job: QueryJob): Promise<MusicQueryResult1500> {
    await job.turn(true);
    const data = await readSearchData(job);
    job.check();
    const text = queryText(query.q);
    const find = async () => {
      const found = await findRows(data, query, text, job);
      return { found, suggestions: found.length === 0 ? await suggestNames(data.rows, text, job.turn) : [] };
    };
    // What was found in data from before a change is no answer for later searches.
    const isCurrent = catalogue.caches.searchData === data;
    const { found, suggestions } = await (isCurrent ? keepFound(catalogue, query, find) : find());
    job.check();
    if (query.idsOnly && found.length > MOST_QUEUED) throw tooManyIds();
    const { genres, languages, stats } = data;
    const page = query.idsOnly ? [] : pageOf(found, query, 100, 300);
    return {
      records: page.map(({ record }) => catalogue.expose(record)),
      ...(query.idsOnly && { recordIds: found.map(({ record }) => record.id) }),
      total: found.length,
      genres,
      languages,
      stats,
      suggestions: [...suggestions],
      classification: {
        languageUnknown: stats.languageUnknown,
        languageClassified: stats.languageClassified,
        genreUnknown: stats.genreUnknown,
        scanned: stats.scanned,
        total: stats.records,
      },
    };
  }

  return {
    actions: {
      query: (fields) =>
        jobs.run(fields.queryId, (job) => {
          const query = fields as MusicQuery1500;
          if (query.dislikedOnly1900 === true) return listDisliked(query, job);
          return asksOnlyForIds(query) ? checkIds(query, job) : search(query, job);
        }),
      async mediaCollection1503({ collection }) {
        await mediaTests.takeCollection(collection, checkpoint1970);
        return {};
      },
    },
    async prepare() {
      await jobs.run(undefined, readSearchData).catch(() => undefined);
    },
    cancelQuery: jobs.cancel,
    close: jobs.cancelAll,
  };
}

function tooManyIds(): CodedError {
  return new CodedError("queue_limit", `Music queue exceeds ${MOST_QUEUED} records`);
}

function asksOnlyForIds(query: MusicQuery1500): boolean {
  const { album, albumId, favourite, letter, oldies, playlistId, q, sortBy, source110, view } = query;
  const others = [album, albumId, favourite, letter, oldies, playlistId, q, sortBy, source110, view];
  const { genres, idsOnly, languages, recordIds, yearFrom110, yearTo110 } = query;
  return (
    idsOnly === true &&
    Array.isArray(recordIds) &&
    ![...others, yearFrom110, yearTo110, genres?.length, languages?.length].some(Boolean)
  );
}
