import { assembleBackup, validateReleaseDetails } from "../../exchange/backup-document";
import type { MediaKind } from "../collection/rules/kinds";
import type { MediaRecord } from "../collection/rules/record";
import type { PageStore } from "./page-store";
import type { AppPreferences } from "./preferences";

/** The backup of the given kinds, or of all, as JSON text. */
export async function buildBackupText(
  store: PageStore,
  items: MediaRecord[],
  preferences: AppPreferences,
  kinds?: readonly MediaKind[],
): Promise<string> {
  const releaseDetails = (await store.readPageStoreKey("details")) ?? {};
  validateReleaseDetails(releaseDetails);
  const backup = assembleBackup(
    {
      items,
      preferences,
      collectionRevision: (await store.readCollectionRevision()).revision,
      catalogEnabled: (await store.readPageStoreKey("catalogEnabled")) !== false,
      catalog: [...(await store.loadDiscogsCatalog())],
      releaseDetails,
      exportedAt: new Date().toISOString(),
    },
    kinds,
  );
  return JSON.stringify(backup);
}
