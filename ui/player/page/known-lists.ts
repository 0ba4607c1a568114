/** Lists whose beginning is known before the library is asked for them: nobody has to wait until they show. */
import type { MusicQuery1500, MusicQueryResult1500, MusicRecord1500 } from "../../../shared/music";
import { resultPageSize1500 } from "../list-values";
import type { MusicPage } from "./state";

export interface KnownList {
  readonly answer: MusicQueryResult1500;
  /** Not everything that changes in the library is told to the page. */
  readonly isOld: boolean;
}

interface KnownLists {
  /** Takes the answer to the question that the list asks next. */
  expect(question: MusicQuery1500, answer: MusicQueryResult1500): void;
  /** Keeps the list that stands there when nothing is looked for, to which every search goes back. */
  keepFirst(records: readonly MusicRecord1500[], total: number): void;
  /** What is known of the list that is looked for now. What was expected counts only once. */
  take(): KnownList | undefined;
}

export function createKnownLists(page: MusicPage): KnownLists {
  let expected: { question: string; answer: MusicQueryResult1500 } | undefined;
  let first: typeof expected;
  /** Once the library told of a change, earlier answers are none to the same question. */
  const nameOf = (question = page.musicQueryArguments1500()) =>
    JSON.stringify([question, page.state.get().refreshes]);

  return {
    expect(question, answer) {
      expected = { question: nameOf(question), answer };
    },

    keepFirst(records, total) {
      const { languages } = page.state.get();
      const answer = { records: records.slice(0, resultPageSize1500), total, languages: [...languages] };
      first = { question: nameOf(), answer };
    },

    take() {
      const question = nameOf();
      const next = expected;
      expected = undefined;
      if (next?.question === question) return { answer: next.answer, isOld: false };
      if (first?.question !== question) return undefined;
      // Ratings and other changes that the page knows of show from the start.
      const records = first.answer.records.map((record) => page.recordOf(record.id) ?? record);
      return { answer: { ...first.answer, records }, isOld: true };
    },
  };
}
