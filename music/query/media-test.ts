/** Keeps the filter by media, because the page sends its whole collection with every search. */
import type { MediaFilter1503 } from "../../shared/music";
import { mediaPredicate, type RecordTest } from "../albums/media-filter";
import type { Catalogue } from "../catalogue/catalogue";

type Medium = MediaFilter1503["collection"][number];

export type ReadMediaTest = (filter: unknown, turn: () => Promise<void>) => Promise<RecordTest | undefined>;

export function createMediaTests(catalogue: Catalogue): ReadMediaTest {
  let last: { readonly filter: MediaFilter1503; readonly passes: RecordTest } | undefined;

  return async (filter, turn) => {
    if (filter === undefined || filter === null) return undefined;
    if (!last || !isSameFilter(last.filter, filter)) {
      const passes = await mediaPredicate(filter, turn);
      last = { filter: filter as MediaFilter1503, passes };
    }
    return rememberAnswers(catalogue, last.passes);
  };
}

/** A recording's answer holds until the catalogue changes. */
function rememberAnswers({ caches }: Catalogue, passes: RecordTest): RecordTest {
  if (caches.mediaTest?.passes !== passes) caches.mediaTest = { passes, answers: new Map() };
  const { answers } = caches.mediaTest;
  return (record) => {
    let answer = answers.get(record);
    if (answer === undefined) {
      answer = passes(record);
      answers.set(record, answer);
    }
    return answer;
  };
}

function isSameFilter(known: MediaFilter1503, filter: unknown): boolean {
  const { collection, formats } = filter as Partial<MediaFilter1503>;
  return (
    isSameList(known.formats, formats, (a, b) => a === b) &&
    isSameList(known.collection, collection, isSameMedium)
  );
}

function isSameMedium(a: Medium, b: Partial<Medium> | undefined): boolean {
  return (
    a.id === b?.id &&
    a.format === b.format &&
    a.artist === b.artist &&
    a.album === b.album &&
    isSameList(
      a.tracks,
      b.tracks,
      (one, other) => one?.artist === other?.artist && one?.title === other?.title,
    )
  );
}

function isSameList<Item>(
  known: readonly Item[],
  list: readonly Item[] | undefined,
  isSame: (a: Item, b: Item | undefined) => boolean,
): boolean {
  return (
    Array.isArray(list) &&
    known.length === list.length &&
    known.every((item, index) => isSame(item, list[index]))
  );
}
