/** Finding, sorting and counting in a large collection, as its page does it. */
import { listRows } from "../../records/list-rows";
import type { MediaRecord } from "../../records/record";
import { prepareSearch } from "../../records/search";
import { type SortKey, sortKeys, usesTrackSort } from "../../records/sort";
import { collectionStatistics } from "../../records/statistics";
import { makeMedia } from "./media";
import { median } from "./median";
import type { Row } from "./run";

type SearchField = "query" | "artist" | "album" | "track";

const TYPED = "love night";

export async function* bench(): AsyncIterable<Row> {
  yield* measure(20_000, ["query", "artist", "album", "track"], sortKeys);
  // Beyond the size that a keystroke has to hold, time may grow with the collection.
  yield* measure(100_000, ["query", "track"], ["shelf", "title", "song"]);
}

async function* measure(
  count: number,
  fields: readonly SearchField[],
  keys: readonly SortKey[],
): AsyncIterable<Row> {
  const media = makeMedia(count);
  const scale = count / 20_000;
  const size = `${count.toLocaleString("en")} media`;
  yield {
    what: `${size}: the first search, with nothing prepared`,
    milliseconds: time(() => listRows(media, { filters: { query: TYPED } })),
    goal: 1000 * scale,
  };
  for (const _ of prepareSearch(media));
  for (const field of fields) {
    yield {
      what: `${size}: the slowest keystroke of "${TYPED}" as ${field}`,
      milliseconds: await median(5, () => slowestKeystroke(media, field)),
      goal: 100 * scale,
    };
  }
  for (const key of keys) {
    const ofTracks = usesTrackSort([{ key, direction: "asc" }]);
    yield {
      what: `${size}${ofTracks ? " with all their tracks" : ""} sorted by ${key}`,
      milliseconds: await median(5, () => sortTime(media, key)),
      goal: (ofTracks ? 1000 : 100) * scale,
    };
  }
  yield {
    what: `${size}: all statistics`,
    milliseconds: await median(3, () => time(() => collectionStatistics(media))),
    goal: 1000 * scale,
  };
}

function time(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

/** Whoever types has the sorted list before them. After a change, the page prepares its search anew, so nothing is yet. */
function slowestKeystroke(media: readonly MediaRecord[], field: SearchField): number {
  const list = [...media];
  listRows(list);
  const texts = Array.from(TYPED, (_, index) => TYPED.slice(0, index + 1));
  return Math.max(...texts.map((text) => time(() => listRows(list, { filters: { [field]: text } }))));
}

/** A list that was never sorted is sorted by place first, as after each change. */
function sortTime(media: readonly MediaRecord[], key: SortKey): number {
  const list = [...media];
  return time(() => listRows(list, { sort: [{ key, direction: "asc" }] }));
}
