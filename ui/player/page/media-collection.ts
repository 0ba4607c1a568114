/** Tells the music library the collection, by which it knows the recordings of physical media. */

import type { MediaRecord } from "../../../records/record";
import { createSerialQueue } from "../../../shared/async";
import { sendAhead } from "../../../shared/long-text";
import { tellTexts } from "../../shell/base/bridge";
import { mediaFilterCollection1503 } from "../media-filter";
import { requestMusic1500 } from "../request";

/** Their text is made without a pause. */
const MEDIA_OF_TEXT = 100;

function* textsOf(records: readonly MediaRecord[]): Iterable<string> {
  let start = 0;
  do {
    const media = mediaFilterCollection1503(records.slice(start, start + MEDIA_OF_TEXT));
    yield `${media.map((medium) => JSON.stringify(medium)).join("\n")}\n`;
    start += MEDIA_OF_TEXT;
  } while (start < records.length);
}

/** Whoever asks for the recordings of media waits for it; what the library knows already isn't told again. */
export function createCollectionTeller(collection: () => readonly MediaRecord[]): () => Promise<void> {
  const tellings = createSerialQueue();
  let told: readonly MediaRecord[] | undefined;
  return () =>
    tellings.run(async () => {
      const records = collection();
      if (records === told) return;
      const text = sendAhead(textsOf(records));
      await tellTexts([text]);
      await requestMusic1500("mediaCollection1503", { collection: text.name });
      told = records;
    });
}
