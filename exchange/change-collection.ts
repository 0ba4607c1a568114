import type { MediaRecord } from "../records/record";
import type { PageStore } from "../ui/shell/store/page-store";

/**
 * Changes the collection. What has to follow may fail after the change itself was stored, and then the page must not
 * go on with the old records.
 */
export async function changeCollection(
  store: PageStore,
  change: () => Promise<void>,
  takeOver: (items: readonly MediaRecord[]) => Promise<void>,
): Promise<void> {
  const { revision } = await store.readCollectionRevision();
  try {
    await change();
  } catch (error) {
    const now = await store.readCollectionRevision();
    if (now.revision !== revision) await takeOver(await store.loadCollection());
    throw error;
  }
}
