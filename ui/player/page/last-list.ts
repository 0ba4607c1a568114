/** The list that stands there after a start is the one of the last time, until the library has read its catalogue. */

import { isPlainRecord, recordsOf } from "../../../shared/json";
import type { MusicQuery1500, MusicRecord1500 } from "../../../shared/music";
import { PASSING, readStored, writeStored } from "../../shell/base/storage";
import { keepPlayerPicture } from "./last-picture";

interface LastList {
  records: readonly MusicRecord1500[];
  total: number;
}

const KEY = `${PASSING}list`;
/** More than a large screen shows. */
const ROWS = 60;
const LONGEST = 200_000;
/** The rows come little by little. */
const DRAWN_AFTER_MS = 1000;

/** Nothing when the last list was another one. */
export function readLastList(query: MusicQuery1500): LastList | undefined {
  try {
    const stored: unknown = JSON.parse(readStored(KEY) ?? "null");
    if (!isPlainRecord(stored) || stored.query !== JSON.stringify(query)) return undefined;
    const records = recordsOf(stored.records) as unknown as MusicRecord1500[];
    return records.length > 0 ? { records, total: Number(stored.total) || records.length } : undefined;
  } catch {
    return undefined;
  }
}

/** In an idle moment: the list has to be drawn first. */
export function keepLastList(query: MusicQuery1500, { records, total }: LastList): void {
  const keep = () => {
    const text = JSON.stringify({ query: JSON.stringify(query), total, records: records.slice(0, ROWS) });
    if (text.length <= LONGEST && text !== readStored(KEY)) writeStored(KEY, text);
  };
  scheduler.postTask(keep, { priority: "background" }).catch(reportError);
  scheduler
    .postTask(() => keepPlayerPicture(records, KEY), { priority: "background", delay: DRAWN_AFTER_MS })
    .catch(reportError);
}
