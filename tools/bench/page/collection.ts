/** Runs in the program's page, on its own store. */
import { createPageStore } from "../../../ui/shell/store/page-store";
import { makeMedia } from "../media";

export async function fillCollection(media: number): Promise<void> {
  const store = createPageStore();
  await store.saveCollection(makeMedia(media), { replaces: await store.loadCollection() });
}
