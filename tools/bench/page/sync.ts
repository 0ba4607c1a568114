/** Runs in the program's page: a collection that another computer changes one medium at a time. */
import { buildSyncFile } from "../../../documents/sync-file";
import { recordLocalChanges } from "../../../documents/sync-merge";
import { emptySyncSnapshot, type KlangfachSync } from "../../../documents/sync-snapshot";
import { createCloudFolder } from "../../../exchange/sync/cloud-folder";
import { createCloudSync } from "../../../exchange/sync/cloud-sync";
import type { MediaRecord } from "../../../records/record";
import { normalizePreferences } from "../../../records/settings/preferences";
import { type CloudFolderStatus, DEFAULT_CLOUD_SCOPE } from "../../../shared/cloud-folder";
import { createPageStore } from "../../../ui/shell/store/page-store";
import { makeMedia } from "../media";
import { createStopwatch, type LongTask } from "./stopwatch";

interface SharedFile {
  name: string;
  sha256: string;
  content: string;
}

const preferences = normalizePreferences({});
const status: CloudFolderStatus = {
  syncEnabled: true,
  backupEnabled: false,
  connected: true,
  mode: "folder",
  folderName: "Daten",
  binding: "bench",
  scope: "",
  deviceId: "computer-here",
};

/** Writes what the other computer would. */
function createOtherComputer(media: readonly MediaRecord[], files: SharedFile[]) {
  let items = media;
  let snapshot: KlangfachSync = emptySyncSnapshot();
  return async () => {
    const place = files.length;
    items = items.map((medium, index) =>
      index === place ? { ...medium, title: `${medium.title} ${place}` } : medium,
    );
    snapshot = recordLocalChanges(snapshot, items, "computer-there");
    const text = await buildSyncFile(snapshot, DEFAULT_CLOUD_SCOPE);
    const name = `kf-sync-${String(place).padStart(4, "0")}.json`;
    // In one piece, as the host hands it over.
    const content = new TextDecoder().decode(new TextEncoder().encode(text));
    files.push({ name, sha256: name, content });
  };
}

export async function measureSync(count: number, fileCount: number): Promise<LongTask[]> {
  const files: SharedFile[] = [];
  const fingerprint = () => String(files.length);
  const folder = createCloudFolder({
    cloudStatus: async () => status,
    async runCloudOperation(op: string, fields: object = {}): Promise<never> {
      const { name, content = "" } = fields as Record<string, string>;
      if (op === "list") return { files: [...files], fingerprint: fingerprint() } as never;
      if (op === "read") return { content: files.find((file) => file.name === name)?.content } as never;
      files.push({ name: name ?? "", sha256: name ?? "", content });
      return { name, verified: true } as never;
    },
  });
  let checked = () => {};
  const store = createPageStore();
  const watched: typeof store = {
    ...store,
    async readCollectionRevision() {
      const revision = await store.readCollectionRevision();
      checked();
      return revision;
    },
  };
  const open = () => createCloudSync({ store: watched, folder });
  const media = makeMedia(count);
  const publish = createOtherComputer(media, files);
  await publish();
  await store.saveCollection(media, { replaces: await store.loadCollection() });
  const { measure, tasks } = createStopwatch();
  const first = open();
  const start = await first.previewCloudSync();
  const choices = Object.fromEntries(start.conflicts.map(({ key }) => [key, "remote" as const]));
  const chosen = await first.buildSyncPreview(start, choices);
  await measure("applying a sync", () => first.applySyncPreview(chosen, preferences));

  while (files.length < fileCount) await publish();
  const sync = open();
  await measure(`merging ${fileCount} files after a start`, () => sync.previewCloudSync());
  await publish();
  await measure("merging a new file of one changed medium", () => sync.previewCloudSync());

  // The watcher looks again whenever its timer tells it to.
  let look = () => {};
  const { setInterval } = window;
  window.setInterval = ((act: () => void) => {
    look = act;
    return 0;
  }) as typeof window.setInterval;
  await new Promise<void>((resolve) => sync.watchCloudSync(() => resolve()));
  window.setInterval = setInterval;
  await measure(
    "looking at an unchanged folder",
    () =>
      new Promise<void>((resolve) => {
        checked = resolve;
        look();
      }),
  );
  return tasks;
}
