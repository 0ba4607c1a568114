/** Keeps what the page told of its collection, and in which formats that has each recording. */
import { CodedError } from "../../shared/errors";
import { isTextInParts } from "../../shared/long-text";
import { type FormatsOf, mediaPredicate, type RecordTest, readCollectionText } from "../albums/media-filter";
import type { Catalogue } from "../catalogue/catalogue";
import type { Turn } from "./compare";

interface MediaTests {
  /** Takes the collection for all filters that come without one, because it is too large to come with each. */
  takeCollection(collection: unknown, turn: Turn): Promise<void>;
  /** The test of a query's filter, if it has one. */
  read(filter: unknown, turn: Turn): Promise<RecordTest | undefined>;
}

export function createMediaTests(catalogue: Catalogue): MediaTests {
  let told: FormatsOf | undefined;

  return {
    async takeCollection(collection, turn) {
      if (!isTextInParts(collection)) throw new CodedError("invalid_album", "Invalid collection filter");
      told = await readCollectionText(collection, turn);
    },

    async read(filter, turn) {
      if (filter === undefined || filter === null) return undefined;
      return mediaPredicate(filter, turn, told && rememberFormats(catalogue, told));
    },
  };
}

/** A recording's formats stay until the catalogue changes. */
function rememberFormats({ caches }: Catalogue, formatsOf: FormatsOf): FormatsOf {
  if (caches.mediaFormats?.formatsOf !== formatsOf) caches.mediaFormats = { formatsOf, known: new Map() };
  const { known } = caches.mediaFormats;
  return (record) => {
    let formats = known.get(record);
    if (formats === undefined) {
      formats = formatsOf(record);
      known.set(record, formats);
    }
    return formats;
  };
}
