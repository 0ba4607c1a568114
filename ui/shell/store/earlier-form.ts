/** Lets an earlier program find the collection, to which the user may go back at any time. */
import { isPlainRecord } from "../../../shared/json";
import { isLongText, joinText } from "../../../shared/long-text";
import { BASE_PREFIX } from "./collection-transactions";
import type { StateDatabase } from "./state-database";

/**
 * Earlier programs read the collection, its Discogs catalogue and what a sync starts from only as one value each. They
 * would take all else for damaged, and the next medium that is entered there for the whole collection.
 */
export function writeEarlierForm(state: StateDatabase): Promise<void> {
  return state.write(async (entries) => {
    for (const key of ["collection", "catalog", "details"]) {
      const value = await entries.get(key);
      if (value !== undefined) await entries.putWhole(key, value);
    }
    const bases = (await entries.keys(BASE_PREFIX)).filter((key) => !/#\d+$/.test(key));
    for (const key of bases) {
      const base = await entries.get(key);
      if (isPlainRecord(base)) continue;
      const snapshot = snapshotIn(base);
      if (snapshot) await entries.putWhole(key, snapshot);
      else entries.deleteLarge(key);
    }
  }, "Speichern abgebrochen");
}

/** Nothing for a damaged file, or one of which a part is lost. Without it a sync compares everything anew. */
function snapshotIn(file: unknown): unknown {
  try {
    return isLongText(file) ? JSON.parse(joinText(file)).snapshot : undefined;
  } catch {
    return undefined;
  }
}
